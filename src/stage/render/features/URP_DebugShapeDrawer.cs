using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Lets a tool for makers draw into the picture.</summary>
[Stored]
public sealed partial class URP_DebugShapeDrawer : RenderFeature {
    /// <summary>Records its shapes; false when there are none.</summary>
    public static Func<CommandList, bool>? m_kDrawAction;

    public URP_DebugShapeDrawer() => Position = PassPosition.AfterOpaque;

    protected override void Draw(RenderView view, CommandList commands) { if (m_kDrawAction is { } draw && !draw(commands)) commands.Clear(); }
}
