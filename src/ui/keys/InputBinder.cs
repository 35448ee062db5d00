using Client.Base;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Binds a control to an action of the game: its keys press the control, whichever the player has chosen.</summary>
public sealed partial class InputBinder : InputBinderBase, IPointerHover {
    InputSystemManager? manager;                        // where it is registered

    protected override void OnEnabled() => AddInputAction();

    protected override void OnDisabled() => RemoveInputAction();

    /// <summary>Binds it to another action; without a name to none.</summary>
    public void ChangeActionName(string? inputKey) {
        RemoveInputAction();
        m_inputKey = inputKey ?? "";
        if (m_inputKey.Length == 0) OnKeyCodeChange(null);
        else if (EnabledInTree) AddInputAction();
    }

    /// <summary>Listens to its action.</summary>
    public void AddInputAction() {
        if (m_inputKey.Length == 0 || manager.Alive()) return;
        manager = InputSystemManager.Instance;
        if (m_bAutoBindInput) {
            manager.AddInputAction(m_inputKey, InputEventType.Start, OnInputKeyDownChecked);
            manager.AddInputAction(m_inputKey, InputEventType.Canceled, OnInputKeyUpChecked);
            if (m_bBindClick) manager.AddInputAction(m_inputKey, InputEventType.Canceled, OnInputKeyClickChecked);      // the newest listener comes first
        }
        manager.AddKeyCodeChangeAction(m_inputKey, OnKeyCodeChange);
        OnKeyCodeChange(manager.ShowKeyCode ? manager.GetKeyCodeName(m_inputKey) : null);
    }

    /// <summary>Listens no longer. What it has pressed goes up, without a click.</summary>
    public void RemoveInputAction() {
        if (m_bEnterShowView && m_bIsPointerEnter) OnPointerExit(null);
        OnInputKeyUp(true);
        if (!manager.Alive()) return;
        manager.RemoveKeyCodeChangeAction(m_inputKey, OnKeyCodeChange);
        manager.RemoveInputAction(m_inputKey, InputEventType.Start, OnInputKeyDownChecked);
        manager.RemoveInputAction(m_inputKey, InputEventType.Canceled, OnInputKeyUpChecked);
        manager.RemoveInputAction(m_inputKey, InputEventType.Canceled, OnInputKeyClickChecked);
        manager = null;
    }

    /// <summary>A press, if scripts allow it now.</summary>
    public void OnInputKeyDownChecked(bool blocked) { if (IsAllowed) OnInputKeyDown(blocked); }

    /// <summary>What was pressed always goes up.</summary>
    public void OnInputKeyUpChecked(bool blocked) => OnInputKeyUp(blocked);

    /// <summary>A click, if scripts allow it now.</summary>
    public void OnInputKeyClickChecked(bool blocked) { if (IsAllowed) OnInputKeyClick(blocked); }

    bool IsAllowed => InputSystemManager.CheckWhiteList.Ask(m_inputKey, true);
}
