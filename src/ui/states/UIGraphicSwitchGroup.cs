using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Switches several elements together.</summary>
public partial class UIGraphicSwitchGroup : Component {
    /// <summary>Its members, in the order in which they are switched.</summary>
    [Stored] public UIGraphicSwitch?[] uiGraphicSwitches = [];
    /// <summary>What each state is for, so that authors know.</summary>
    [Stored] public string[] stateNames = [];
    /// <summary>Kept for scripts.</summary>
    public bool isInit;

    int _currentIndex = int.MinValue;

    /// <summary>Puts all members into a state.</summary>
    public void GraphicSwitch(int index) {
        _currentIndex = index;
        foreach (var member in uiGraphicSwitches) {
            if (member.Alive()) member.GraphicSwitch(index);
            if (_currentIndex != index) return;         // what a state woke has asked for another one
        }
    }

    /// <summary>Collects all switches from here down, but for those that stay out and those of other groups.</summary>
    public void Refresh() =>
        uiGraphicSwitches = [.. SceneObject.GetAllBelow<UIGraphicSwitch>(includeInactive: true).Where(s => !s.excludeFromGroupAutoRefresh && IsMine(s))];

    /// <summary>How many states the richest member has.</summary>
    public int GetMaxState() {
        int most = 0;
        foreach (var member in uiGraphicSwitches) if (member.Alive()) most = Math.Max(most, member.GetMaxState());
        return most;
    }

    // Members of a group that is hidden itself come to the next one above.
    bool IsMine(UIGraphicSwitch member) =>
        member.SceneObject.GetAbove<UIGraphicSwitchGroup>(includeInactive: true) == this
        || member.SceneObject.GetAbove<UIGraphicSwitchGroup>() is var shown && (shown == null || shown == this);
}
