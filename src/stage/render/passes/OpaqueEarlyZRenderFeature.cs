using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Draws depth first of what has a pass "PreDepth", so that costly pixels behind it are never worked out.</summary>
[Stored]
public sealed partial class OpaqueEarlyZRenderFeature : RenderFeature {
    readonly ObjectFilter filter = new() { Tags = ["PreDepth"], MaxQueue = 2500 };

    public OpaqueEarlyZRenderFeature() => (Name, Position) = ("PreDepth", PassPosition.BeforeOpaque);

    protected override void Draw(RenderView view, CommandList commands) => commands.Draw(view.Visible, filter);
}
