using System.Globalization;
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Engine.UI;

namespace Client.Hud;

/// <summary>
/// Fills one mesh of the HUD with quads in each frame: jobs write them to the native lists, and <see cref="FinishDraw"/> shows them.
/// While a job is on its way only it may touch the lists.
/// </summary>
public abstract class HUDBaseHelper(string mkName = "") {
    /// <summary>What one mesh can hold.</summary>
    internal const int MostVertices = 65536, MostQuads = 16383;

    /// <summary>How large the HUD is drawn; the camera's distance gives it in each frame.</summary>
    public static float m_fGlobalScale = 1;
    /// <summary>From the camera to the player. At 0 distance doesn't count.</summary>
    public static float m_fPlayerDistance = 100;
    /// <summary>None until the data of the HUD have come.</summary>
    public static HUDConfigScriptObject? m_kHUDConfig;

    /// <summary>How large a unit of something is that has its own size at so many metres.</summary>
    internal static float ScaleNow(float metres) =>
        Math.Min(m_fGlobalScale * metres, m_kHUDConfig is { HUDMostScale: > 0 and var most } ? most : float.MaxValue);

    protected static readonly NativeSharedIndices m_kSharedIndices = new();
    /// <summary>Nobody works out how far the quads reach.</summary>
    protected static readonly Bounds m_kMeshBoundsSize = new(new(50, 50, 0), new(25, 25, 0));

    /// <summary>For messages.</summary>
    public readonly string mkName = mkName;

    // Four for each quad: left-bottom, left-top, right-top, right-bottom.
    protected NativeList<Vector3> m_kMeshVertices, m_kMeshUvs;
    protected NativeList<Colour> m_kMeshColors;
    protected MMeshGraphic? m_kMeshGraphic;
    Camera? m_kWorldCamera;
    protected UIRect? m_kHUDRootTransform;

    /// <summary>The most cells, those in use, the quads of this frame, and the cells that its job works on.</summary>
    protected int m_iMaxLen, m_iCellDataNum, m_iPrimOffset, m_iCountOfJob;
    /// <summary>Of a job that the helper has scheduled itself.</summary>
    protected JobHandle m_kJobHandle;
    /// <summary>A job of this frame is on its way.</summary>
    protected bool m_bStartJob;
    int trianglesFor;                                   // so many vertices the mesh has them

    /// <summary>With room for so many quads.</summary>
    protected void _init(MMeshGraphic meshGraphic, int totalUv, Camera worldCam, Camera? uiCam, UIRect hudRootTransform) {
        (m_kWorldCamera, m_kHUDRootTransform, m_kMeshGraphic, m_iCellDataNum, trianglesFor) = (worldCam, hudRootTransform, meshGraphic, 0, 0);
        int room = Math.Min(4 * totalUv, MostVertices);
        (m_kMeshVertices, m_kMeshUvs, m_kMeshColors) = (new(room), new(room), new(room));
        SetLength(room);
        m_kSharedIndices.AddRef();
        m_kSharedIndices.CheckMeshTrianglesSize(room);
    }

    /// <summary>Makes the lists this long, as far as a mesh can be.</summary>
    protected void EnsureMeshCapacity(int requiredVertexCount) {
        if (m_kMeshVertices.Count >= requiredVertexCount) return;
        int room = Math.Min(Math.Max(requiredVertexCount, 2 * m_kMeshVertices.Capacity), MostVertices);
        SetLength(room);
        m_kSharedIndices.CheckMeshTrianglesSize(room);
    }

    /// <summary>Sees what the HUD hovers over; that of the scene when the given one has gone with another scene.</summary>
    protected Camera? WorldCamera => m_kWorldCamera.Alive() ? m_kWorldCamera : Camera.Main;

    /// <summary>What this frame has drawn, once it is finished.</summary>
    internal ReadOnlySpan<Vector3> Vertices => m_kMeshVertices.Span;
    internal int QuadCount => m_iPrimOffset;

    public int GetMeshCapacity() => m_kMeshVertices.Capacity;

    /// <summary>Waits for the job of this frame and shows its quads; without a job and quads the mesh becomes empty.</summary>
    public void FinishDraw() {
        if (m_bStartJob) {
            WaitForJob();
            m_bStartJob = false;
            _applyMeshNative();
        } else if (m_iPrimOffset == 0) m_kMeshGraphic?.mesh?.DrawOnly(0, 0);
    }

    /// <summary>Nobody sees anything in this frame.</summary>
    internal void DrawNothing() {
        WaitForJob();
        (m_bStartJob, m_iPrimOffset) = (false, 0);
    }

    /// <summary>Puts the first <see cref="m_iPrimOffset"/> quads into the mesh, for the coming picture.</summary>
    protected virtual void _applyMeshNative() {
        if (m_kMeshGraphic?.mesh is not { } mesh) return;
        int count = 4 * m_iPrimOffset;
        if (trianglesFor < count) {
            trianglesFor = m_kMeshVertices.Count;
            mesh.Clear();
            mesh.SetIndices(m_kSharedIndices.GetData().Span[..(Math.Min(trianglesFor / 4, MostQuads) * 6)]);
            mesh.Bounds = m_kMeshBoundsSize;
        }
        mesh.DrawOnly(0, 6 * m_iPrimOffset);
        mesh.SetForFrame<Vector3>(m_kMeshVertices.Span[..count], m_kMeshColors.Span[..count], m_kMeshUvs.Span[..count]);
    }

    public virtual void UnInit() {
        if (!m_kMeshVertices.IsCreated) return;
        WaitForJob();
        m_bStartJob = false;
        m_kMeshVertices.Dispose();
        m_kMeshUvs.Dispose();
        m_kMeshColors.Dispose();
        m_kSharedIndices.RemoveRef();
    }

    /// <summary>A cell shows another part of the texture.</summary>
    public virtual void ResetCellUv(int cellIdx) => throw new NotSupportedException("子类实现该方法");

    /// <summary>Says which job of several helpers draws this one.</summary>
    internal void DrawnBy(JobHandle job) => m_kJobHandle = job;

    /// <summary>Before anything that a job of this frame reads is changed. What the job has written is still shown.</summary>
    protected void WaitForJob() => m_kJobHandle.Wait();

    void SetLength(int room) {
        m_kMeshVertices.SetCount(room);
        m_kMeshUvs.SetCount(room);
        m_kMeshColors.SetCount(room);
    }

    /// <summary>Where somebody's cell is. The helper that has the cell keeps it right.</summary>
    public sealed class CellIndexRecorder {
        /// <summary>-1: there is none.</summary>
        public int m_iIndex = -1;

        public void SetValue(int v) => m_iIndex = v;
        public static implicit operator int(CellIndexRecorder recorder) => recorder.m_iIndex;
        public override string ToString() => m_iIndex.ToString(CultureInfo.InvariantCulture);
    }
}
