using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Gives a small copy of the picture, _ScreenTex, to what lies on the second of the renderers' own layers: frosted glass, hot air.</summary>
[Stored]
public sealed partial class ScreenRenderFeature : RenderFeature {
    static readonly ValueName screenTexture = "_ScreenTex";

    /// <summary>How often its sides are halved, 1 to 3.</summary>
    public int downSample = 2;

    readonly ObjectFilter filter = new() { MinQueue = 3000, RenderLayers = 2, BackToFront = true };
    RenderTexture? small;

    public ScreenRenderFeature() => (Name, Position) = ("ScreenRenderObject", PassPosition.AfterTransparent);

    protected override void Draw(RenderView view, CommandList commands) {
        int shift = Math.Clamp(downSample, 1, 3);
        small = RenderTexture.Rent(Math.Max(1, view.Picture.Width >> shift), Math.Max(1, view.Picture.Height >> shift), view.Picture.Format);
        commands.Blit(view.Picture, small);
        ShaderValues.Global.SetTexture(screenTexture, small);
        commands.Draw(view.Visible, filter);
    }

    protected override void Finish(RenderView view) {
        ShaderValues.Global.SetTexture(screenTexture, null);
        small?.Return();
        small = null;
    }
}
