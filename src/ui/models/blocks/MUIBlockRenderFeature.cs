using Engine;
using Engine.Graphics;

namespace Client.UI;

/// <summary>Lets panels that nobody sees through spare the world behind them.</summary>
[Stored]
public sealed partial class MUIBlockRenderFeature : RenderFeature {
    public MUIBlockRenderFeature() => (Name, Position) = ("UIBlockBuffer", PassPosition.BeforeOpaque);

    protected override void Draw(RenderView view, CommandList commands) {
        if (MUIBlockBuffer.Instance is { EnabledInTree: true } buffer) buffer.ExecuteUIBlockCommand(commands, view);
    }
}
