using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Lets a tool for makers draw into the picture.</summary>
[Stored]
public sealed partial class URP_DebugShapeDrawer : RenderFeature {
    /// <summary>Records its shapes; false when there are none.</summary>
    public static Func<CommandList, bool>? m_kDrawAction;

    /// <summary>Ground, sky and water would be drawn over its shapes, which leave no depth.</summary>
    public URP_DebugShapeDrawer() => Position = PassPosition.AfterTransparent;

    protected override void Draw(RenderView view, CommandList commands) { if (m_kDrawAction is { } draw && !draw(commands)) commands.Clear(); }
}
