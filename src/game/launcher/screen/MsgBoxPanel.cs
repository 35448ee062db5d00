using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Game;

/// <summary>The parts of the general box, which has one button or two.</summary>
[Stored]
public sealed class MsgBoxPanel {
    public SceneObject? MsgGo, OKGo, OKCancelGo;
    public Label? TxtMsg, TxtOK1, TxtOK2, TxtCancel;
    public Button? OK1, OK2, Cancel;
}

/// <summary>The parts of the box that offers a new version of the program.</summary>
[Stored]
public sealed class AppUpdateBoxPanel {
    public Label? TxtMsg, TxtUpdate, TxtQuit;
    public Button? BtnUpdate, BtnQuit;
}
