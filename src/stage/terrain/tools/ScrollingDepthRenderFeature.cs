/*
 * Renders heights from above into a square of 4 by 4 blocks that is used as a ring. For the main
 * camera, Draw finds the block nearest to where the view meets height 0, and after a move of one
 * block renders just the new column or row over the one left behind; larger moves, a first run or
 * another scene renew everything. PlaceOf maps a block to its place in the picture, counted from
 * the block of the last full render. Publish then hands the picture, that block and the matrices
 * to all shaders.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>
/// Keeps a picture of how high things stand round the place that the main camera looks at, seen from straight above. It lies in blocks, and when
/// that place moves on, new blocks take those of the ones that are left behind. Things appear in it whose shaders have a pass "PrebakerDepth".
/// </summary>
[Stored]
public sealed partial class ScrollingDepthRenderFeature : RenderFeature {
    /// <summary>What is drawn, and when.</summary>
    [Stored]
    public sealed partial class FilterSettings {
        /// <summary>
        /// All bits are set, so every layer is drawn.
        /// </summary>
        public LayerMask LayerMask = -1;
        public int Event = PassPosition.BeforeOpaque;
    }

    public FilterSettings Settings = new();

    ScrollingDepthPass? m_Pass;

    protected override void OnDestroyed() {
        m_Pass?.Dispose();
        m_Pass = null;
    }

    protected override void AddPasses(RenderView view) {
        // The settings are read when the pass is made, on the first view of the main camera;
        // changing them later doesn't reach a pass that exists.
        if (view.Camera == Camera.Main) view.Add(m_Pass ??= new(Settings));
    }

    internal sealed class ScrollingDepthPass : RenderPass, IDisposable {
        /// <summary>
        /// Four blocks of 24 metres make 96 metres a side, on 4 x 256 = 1024 pixels.
        /// </summary>
        internal const int m_BlockSize = 24, m_BlockRTPixelSize = 256, m_PathCountPerRow = 4, m_HalfPathCountPerRow = 2;
        /// <summary>
        /// From an eye at 50 metres, near and far take in heights from 49.9 down to -50.
        /// </summary>
        const float Height = 50, Near = 0.1f, Far = 100, LeastMove = 6, Farthest = 655350;      // metres
        static readonly ValueName
            scrollingIndex = "m_ScrollingIndex", scrollingDepthTexture = "_ScollingDepthTexture", cameraPosition = "_PreBakeDepthCameraWorldPos",
            matrixVP = "_PreBakerMatrix_VP", matrixV = "_PreBakerMatrix_V", matrixIV = "_PreBakerMatrix_I_V", matrixIP = "_PreBakerMatrix_I_P";

        readonly ObjectFilter filter;
        const int Side = m_BlockRTPixelSize * m_PathCountPerRow;
        readonly RenderTexture m_ScrollingDepthRT = new(Side, Side, TextureFormat.R16, depth: true) { Name = "ScrollingDepth" };
        /// <summary>
        /// Endlessly far from any place, so the first Draw is never held back by LeastMove.
        /// </summary>
        Vector2 m_LastRefreshPos = new(float.NegativeInfinity);
        Vector2Int last, relocate;                      // the block looked at, and the one for which the whole picture was made
        bool m_IsRenderFullRT = true;
        Scene? scene;                                   // whose things are in the picture
        Matrix4 projection;

        public ScrollingDepthPass(FilterSettings settings) {
            Position = settings.Event;
            filter = new() { Tags = ["PrebakerDepth"], MaxQueue = 2500, Layers = settings.LayerMask };
        }

        internal RenderTexture Picture => m_ScrollingDepthRT;

        protected override void Draw(RenderView view, CommandList commands) {
            var place = GetCenterPosition(view.Camera, 0);
            var at = new Vector2(place.X, place.Z);
            // Strips would leave the former scene in the other blocks, so all are renewed and the
            // distance test is passed.
            if (scene != Scene.Active) (scene, m_IsRenderFullRT, m_LastRefreshPos) = (Scene.Active, true, new(float.NegativeInfinity));
            // Written as a negation so that infinity and NaN, which come from a camera that never
            // meets the ground, are turned away too, before they are cast to whole numbers.
            if (!(Math.Abs(at.X) <= Farthest && Math.Abs(at.Y) <= Farthest) || Vector2.Distance(at, m_LastRefreshPos) <= LeastMove) return;
            m_LastRefreshPos = at;
            // Rounds to the nearest block corner, on which the picture is centred. At 30 metres,
            // 30 / 24 + 0.5 = 1.75 gives 1, so the picture is centred on 24 and reaches from -24
            // to 72.
            var block = new Vector2Int((int)MathF.Floor(at.X / m_BlockSize + 0.5f), (int)MathF.Floor(at.Y / m_BlockSize + 0.5f));
            int x = block.X - last.X, z = block.Y - last.Y;
            commands.SetTarget(m_ScrollingDepthRT);
            // A strip makes up for one step along one axis. A diagonal step counts 1 + 1 = 2 and
            // renews everything.
            if (m_IsRenderFullRT || Math.Abs(x) + Math.Abs(z) > 1) {
                (relocate, m_IsRenderFullRT) = (block, false);
                // With relocate set to this block just before, PlaceOf gives 0 for the first
                // column and row, so the 4 by 4 blocks fill the picture without a cut.
                Render(view, commands, block.X - m_HalfPathCountPerRow, block.Y - m_HalfPathCountPerRow, m_PathCountPerRow, m_PathCountPerRow);
            } else if (x != 0) RenderStrip(view, commands, block, x > 0 ? block.X + 1 : block.X - m_HalfPathCountPerRow, true);
            else if (z != 0) RenderStrip(view, commands, block, z > 0 ? block.Y + 1 : block.Y - m_HalfPathCountPerRow, false);
            last = block;
            Publish(view.Camera);
        }

        /// <summary>Where the middle of the picture meets a height; endlessly far away if it never does.</summary>
        public static Vector3 GetCenterPosition(Camera camera, float height) {
            var (eye, ahead) = (camera.Transform.Position, camera.Transform.Forward);
            // Steps along the view until the height is met: from 30 metres up with a slope of -0.5
            // it is -30 / -0.5 = 60. A negative result lies behind the camera, and NaN fails the
            // test as well.
            float way = (height - eye.Y) / ahead.Y;
            return eye + ahead * (way >= 0 ? way : float.PositiveInfinity);
        }

        // A new column or row. It is cut where the picture goes on at its other side.
        void RenderStrip(RenderView view, CommandList commands, Vector2Int block, int line, bool isColumn) {
            int first = (isColumn ? block.Y : block.X) - m_HalfPathCountPerRow;
            // With relocate at 0 and the block at 1, the strip starts at -1, which lies at place
            // 1. Three blocks fill places 1 to 3, and the fourth, block 2, goes to place 0.
            int wraps = PlaceOf(first, isColumn ? relocate.Y : relocate.X), count = m_PathCountPerRow - wraps;
            Part(first, count);
            if (wraps > 0) Part(first + count, wraps);

            void Part(int from, int length) {
                if (isColumn) Render(view, commands, line, from, 1, length); else Render(view, commands, from, line, length, 1);
            }
        }

        /// <summary>
        /// The remainder of a negative number is negative in C#, hence the second round: index -3
        /// with relocated 0 gives -1, then 3.
        /// </summary>
        static int PlaceOf(int index, int relocated) =>
            ((index - relocated + m_HalfPathCountPerRow) % m_PathCountPerRow + m_PathCountPerRow) % m_PathCountPerRow;

        /// <summary>
        /// Only the start is wrapped, so the area asked for must not run over the edge of the
        /// picture; RenderStrip cuts it for that reason.
        /// </summary>
        void Render(RenderView view, CommandList commands, int column, int row, int columns, int rows) {
            commands.SetViewport(PlaceOf(column, relocate.X) * m_BlockRTPixelSize, PlaceOf(row, relocate.Y) * m_BlockRTPixelSize,
                columns * m_BlockRTPixelSize, rows * m_BlockRTPixelSize);
            commands.ClearTarget(Colour.Black);
            float across = columns * m_BlockSize / 2f, along = rows * m_BlockSize / 2f;
            var moved = new Vector4(-column * m_BlockSize - across, -row * m_BlockSize - along, -Height, 1);
            // Swaps y and z, so that world z runs up the picture and height becomes depth: a thing
            // 10 metres high lies at 10 - 50 = -40 before the eye.
            var fromAbove = new Matrix4(new(1, 0, 0, 0), new(0, 0, 1, 0), new(0, 1, 0, 0), moved);
            // Kept in a field because Publish needs it afterwards, also when the block hasn't
            // changed and nothing was rendered.
            projection = Matrix4.Orthographic(-across, across, -along, along, Near, Far);
            commands.SetCamera(fromAbove, projection);
            commands.Draw(view.Cull(fromAbove, projection, filter.Layers), filter);
        }

        void Publish(Camera camera) {
            var (values, toView) = (ShaderValues.Global, camera.WorldToView);
            // Gives relocate and not the present block, since the places in the picture are
            // counted from it.
            values.SetVector(scrollingIndex, new(relocate.X, relocate.Y, 0, 0));
            values.SetTexture(scrollingDepthTexture, m_ScrollingDepthRT);
            values.SetVector(cameraPosition, new(camera.Transform.Position, 0));
            values.SetMatrix(matrixVP, projection * toView);
            values.SetMatrix(matrixV, toView);
            values.SetMatrix(matrixIV, toView.Inverse);
            values.SetMatrix(matrixIP, projection.Inverse);
        }

        public void Dispose() => m_ScrollingDepthRT.DestroyNow();
    }
}
