using Engine.Scenes;

namespace Client.UI;

/// <summary>Switches several elements together.</summary>
public partial class UIGraphicSwitchGroup : Component {
    /// <summary>Puts all members into a state.</summary>
    public void GraphicSwitch(int index) { }
}
