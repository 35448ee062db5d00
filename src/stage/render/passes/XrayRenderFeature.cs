using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Draws what has a pass "StencilMask" before everything else, which can then ask the stencil whether it lies behind that.</summary>
[Stored]
public sealed partial class XrayRenderFeature : RenderFeature {
    readonly ObjectFilter filter = new() { Tags = ["StencilMask"], MinQueue = 2000, MaxQueue = 2499, RenderLayers = 1 };

    public XrayRenderFeature() => (Name, Position) = ("StencilMask Render", PassPosition.BeforeOpaque);

    protected override void Draw(RenderView view, CommandList commands) => commands.Draw(view.Visible, filter);
}
