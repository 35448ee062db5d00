/*
 * Draws the world once more through a view mirrored at the height of the nearest ReflectionPlane,
 * and hands the result to shaders as a global texture. Draw rents the picture and publishes it
 * with its plane; Finish takes both back. When Draw leaves early, the picture stays null and
 * Finish has nothing to undo.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Draws what the nearest mirror shows.</summary>
sealed class PlanarReflectionPass : RenderPass {
    readonly ReflectionRendererFeature owner;
    readonly ObjectFilter opaque = new() { MaxQueue = 2500 }, transparent = new() { MinQueue = 2501, BackToFront = true };
    RenderTexture? picture;

    public PlanarReflectionPass(ReflectionRendererFeature owner) => (this.owner, Position) = (owner, PassPosition.BeforeTransparent - 200);

    protected override void Draw(RenderView view, CommandList commands) {
        var eye = view.Camera.Transform.Position;
        if (ReflectionManager.Instance.Nearest(eye) is not { } mirror) return;
        float height = mirror.Transform.Position.Y;
        if (eye.Y <= height) return;                    // from below nobody sees it
        var (width, tall) = ReflectionRendererFeature.GetTextureSize(owner.m_Quality, view.Picture.Width, view.Picture.Height);
        picture = RenderTexture.Rent(width, tall, view.Picture.Format, depth: true);
        // The last part is minus the height, so points on the mirror give 0. At height 2 a point
        // at 5 is mirrored to -1.
        var plane = new Vector4(0, 1, 0, -height);
        var seen = view.WorldToView * Mirrored.At(plane);
        commands.SetTarget(picture);
        commands.ClearTarget(new Colour(0, 0, 0, 0));
        if (owner.m_PlanarReflectionSetting.renderSkybox) {
            commands.SetCamera(seen, view.Projection);
            commands.DrawSky();
            commands.ClearTarget(null);
        }
        // The plane must be in the space of the mirrored view, hence the inverse transpose. What
        // lies below the mirror is cut off, as it would otherwise cover the picture.
        commands.SetCamera(seen, Mirrored.Oblique(view.Projection, seen.Inverse.Transposed * plane));
        opaque.Layers = transparent.Layers = mirror.m_CullingMask & view.Camera.Layers;      // without what is hidden
        var objects = view.Cull(seen, view.Projection, opaque.Layers);
        commands.Draw(objects, opaque);
        commands.Draw(objects, transparent);
        ShaderValues.Global.SetTexture(ReflectionRendererFeature.REFLECTION_TEX_PROP_ID, picture);
        ShaderValues.Global.SetVector(ReflectionRendererFeature.REFLECTION_PLANE_PROP_ID, new(0, 1, 0, -height));
    }

    protected override void Finish(RenderView view) {
        if (picture == null) return;
        // Comes before Return, so that shaders aren't left with a picture that others may rent.
        ReflectionRendererFeature.TellOfNone();
        picture.Return();
        picture = null;
    }
}
