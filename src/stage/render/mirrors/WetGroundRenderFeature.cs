using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Lets wet ground mirror what is in the picture, while the rain says so.</summary>
[Stored]
public sealed partial class WetGroundRenderFeature : RenderFeature {
    internal const string Keyword = "_SCREEN_SPACE_REFLECTION";

    static readonly ValueName colourName = "_CameraColourTexture";

    /// <summary>Is laid over the picture.</summary>
    public Material? material;

    public WetGroundRenderFeature() => (Name, Position) = ("Wet ground", PassPosition.BeforeTransparent);

    protected override void AddPasses(RenderView view) {
        if (Gpu.SaveWork || !material.Alive() || !ShaderValues.Global.HasKeyword(Keyword)) return;
        view.NeedsDepth = view.NeedsColour = true;
        view.Add(this);
    }

    protected override void Draw(RenderView view, CommandList commands) => commands.Blit(ShaderValues.Global.GetTexture(colourName), view.Picture, material);
}
