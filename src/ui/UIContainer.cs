using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>The parts of a panel that scripts use, by kind and number. Only these two kinds are here yet.</summary>
public sealed partial class UIContainer : Component {
    [Stored] public Label[] ChildTmpTextNodes = [];
    [Stored] public Button[] ChildBtnNodes = [];
}
