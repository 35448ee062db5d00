using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Opaque objects from front to back, or those with transparency from back to front.</summary>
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

    RenderTexture? depth, colour;
    (Texture? Depth, Texture? Colour) before;           // of the view in whose middle this one is drawn
    bool isShown;

    public CopyStage() => Position = 425;

    protected internal override void Draw(RenderView view, CommandList commands) {
        var picture = view.Picture;
        (before, isShown) = ((ShaderValues.Global.GetTexture(depthName), ShaderValues.Global.GetTexture(colourName)), true);
        if (view.NeedsDepth && picture.HasDepth) {
            depth = RenderTexture.Rent(picture.Width, picture.Height, TextureFormat.R8, depth: true);
            commands.Copy(picture.Depth, depth.Depth);
            ShaderValues.Global.SetTexture(depthName, depth.Depth);
        }
        if (!view.NeedsColour) return;
        colour = RenderTexture.Rent(picture.Width, picture.Height, picture.Format);
        commands.Blit(picture, colour);
        ShaderValues.Global.SetTexture(colourName, colour);
    }

    /// <summary>After the last pass of the view.</summary>
    public void End() {
        if (!isShown) return;
        isShown = false;
        ShaderValues.Global.SetTexture(depthName, before.Depth);
        ShaderValues.Global.SetTexture(colourName, before.Colour);
        depth?.Return();
        colour?.Return();
        (before, depth, colour) = (default, null, null);
    }
}

/// <summary>Anti-aliasing: softens the steps of slanted edges.</summary>
internal sealed class SmoothStage : RenderPass {
    static Material? material;

    public SmoothStage() => Position = 600;

    protected internal override void Draw(RenderView view, CommandList commands) {
        if (!material.Alive()) material = new(Asset.BuiltIn<Shader>("Smooth")) { Name = "Smooth" };
        view.Picture.Redraw(commands, material);
    }

    public static void Forget() => material = null;
}
