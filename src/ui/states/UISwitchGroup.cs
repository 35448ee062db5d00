using Engine.Scenes;

namespace Client.UI;

/// <summary>Shows one of several objects.</summary>
public partial class UISwitchGroup : Component {
    /// <summary>Shows the object with this number and hides the others.</summary>
    public void SwitchByIndex(int index) { }
}
