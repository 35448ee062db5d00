using Engine;
using Engine.UI;

namespace Client.UI;

/// <summary>A scroll view that tells of every step of a drag.</summary>
public partial class CS_UI_ScrollRectHelper : ScrollView {
    /// <summary>Called at each step.</summary>
    public Action? onBeginDrag;

    /// <inheritdoc/>
    public override void OnDrag(PointerEvent e) {
        base.OnDrag(e);
        onBeginDrag.Tell(this);
    }
}
