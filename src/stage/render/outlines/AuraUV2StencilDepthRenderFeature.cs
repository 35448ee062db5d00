using Client.Stage;
using Engine;
using Engine.Graphics;

namespace Vexmoor;

/// <summary>Who is marked, and when.</summary>
[Stored]
public sealed partial class AuraUV2StencilDepthSettings {
    public int Event = PassPosition.AfterOpaque;
    public FilterSettings filterSettings = new();
}

/// <summary>Draws everybody on a layer into depth and stencil alone, as their shaders say, for outlines that come before or after.</summary>
[Stored]
public sealed partial class AuraUV2StencilDepthRenderFeature : RenderFeature {
    public AuraUV2StencilDepthSettings settings = new();

    ObjectFilter? filter;

    protected override void OnCreated() {
        Position = settings.Event = Math.Max(settings.Event, PassPosition.BeforeDepth);
        filter = settings.filterSettings.ToFilter(tags: ["Forward", "StencilDepthOnly"]);
        filter.State = "colour off, depth less-equal on";
    }

    protected override void Draw(RenderView view, CommandList commands) { if (filter != null) commands.Draw(view.Visible, filter); }
}
