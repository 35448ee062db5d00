/*
 * Loads a prefab with one button and its caption, and binds both nodes before telling the caller,
 * so SetData has to wait for Init's callback.
 */
using Engine;
using Engine.UI;

namespace Client.Tools;

/// <summary>A button of the board, with a name.</summary>
public sealed class CommonButton : UIPrefab {
    public CommonButton() => m_Address = "UI_Sys_CommonButton.prefab";

    public override void Init(Action? action) => base.Init(() => {
        BindNode<Button>("m_Button", "Button");
        BindNode<Label>("m_Text", "Button/TmpText");
        action.Tell();
    });

    public void SetData(string name, Action? callBack) {
        if (GetNode<Label>("m_Text") is { } label) label.Text = name;
        // Actions add up: a second call with another one leaves the first in place.
        if (callBack != null) GetNode<Button>("m_Button")?.Clicked.Add(callBack);
    }
}
