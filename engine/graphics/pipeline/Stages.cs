using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Opaque objects from front to back, or transparent ones from back to front.</summary>
internal sealed class ObjectStage : RenderPass {
    readonly ObjectFilter filter;

    public ObjectStage(bool transparent) {
        Position = transparent ? 475 : 275;
        filter = transparent ? new() { MinQueue = VisibleObjects.LastOpaque + 1, BackToFront = true } : new() { MaxQueue = VisibleObjects.LastOpaque };
    }

    protected internal override void Draw(RenderView view, CommandList commands) {
        filter.Tags = RenderPipeline.Current.ForwardTags;
        commands.Draw(view.Visible, filter);
    }
}

/// <summary>The sky, wherever nothing stands before it.</summary>
internal sealed class SkyStage : RenderPass {
    public SkyStage() => Position = 400;
    protected internal override void Draw(RenderView view, CommandList commands) => commands.DrawSky();
}

/// <summary>Copies of depth and colour for those who read them while the picture goes on.</summary>
internal sealed class CopyStage : RenderPass {
    static readonly ValueName depthName = "_CameraDepthTexture", colourName = "_CameraColourTexture";
    static RenderTexture? depth;
    static DepthTexture? depthTexture;

    public CopyStage() => Position = 425;

    protected internal override void Draw(RenderView view, CommandList commands) {
        var picture = view.Picture;
        if (view.NeedsDepth && picture.HasDepth) {
            if (!depth.Alive() || depth.Width != picture.Width || depth.Height != picture.Height) {
                depth.DestroyNow();
                depth = new(picture.Width, picture.Height, TextureFormat.R8, depth: true) { Name = "Camera depth" };
                depthTexture = new(depth);
            }
            commands.Copy(picture.Depth, depthTexture!);
            ShaderValues.Global.SetTexture(depthName, depthTexture);
        }
        if (!view.NeedsColour) return;
        var colour = RenderTexture.Rent(picture.Width, picture.Height, picture.Format);
        commands.Blit(picture, colour);
        ShaderValues.Global.SetTexture(colourName, colour);
    }

    public static void Forget() => (depth, depthTexture) = (null, null);
}

/// <summary>Softens the steps of slanted edges.</summary>
internal sealed class SmoothStage : RenderPass {
    static Material? material;

    public SmoothStage() => Position = 600;

    protected internal override void Draw(RenderView view, CommandList commands) {
        if (!material.Alive()) material = new(Asset.BuiltIn<Shader>("Smooth")) { Name = "Smooth" };
        var copy = RenderTexture.Rent(view.Picture.Width, view.Picture.Height, view.Picture.Format);
        commands.Blit(view.Picture, copy);
        commands.Blit(copy, view.Picture, material);
        commands.Run();
        copy.Return();
    }

    public static void Forget() => material = null;
}
