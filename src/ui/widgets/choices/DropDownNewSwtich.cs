using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>The looks of an option in a <see cref="DropDownNew"/>.</summary>
public sealed partial class DropDownNewSwtich : Component, IPointerHover, IRenewed {
    /// <summary>Its states are those of <see cref="DropDownNew.DropDownState"/>. None: the group on its object.</summary>
    [Stored] public UIGraphicSwitchGroup? m_kUIGraphicSwitch;
    /// <summary>State 1: the player can change it.</summary>
    [Stored] public UIGraphicSwitchGroup? m_kEditGraphicSwitch;

    DropDownNew.DropDownState m_eNowDropDownState;
    bool isUsedAgain;

    internal DropDownNew.DropDownState State => m_eNowDropDownState;

    /// <summary>Begins as a normal one.</summary>
    public void Init() {
        if (!m_kUIGraphicSwitch.Alive()) m_kUIGraphicSwitch = SceneObject.Get<UIGraphicSwitchGroup>();
        SetDropDownState(DropDownNew.DropDownState.Normal);
    }

    /// <summary>Takes a look.</summary>
    public void SetDropDownState(DropDownNew.DropDownState eDropDownState) {
        m_eNowDropDownState = eDropDownState;
        if (m_kUIGraphicSwitch.Alive()) m_kUIGraphicSwitch.GraphicSwitch((int)eDropDownState);
    }

    /// <summary>Takes another look, unless it is chosen or locked.</summary>
    public void TryChangeDropDownItemStatue(DropDownNew.DropDownState eDropDownState) {
        bool isFree = m_eNowDropDownState is not (DropDownNew.DropDownState.Select or DropDownNew.DropDownState.Lock);
        if (eDropDownState != m_eNowDropDownState && isFree) SetDropDownState(eDropDownState);
    }

    /// <summary>Whether the player can change it.</summary>
    public void SetCanEdit(bool bCanEdit) { if (m_kEditGraphicSwitch.Alive()) m_kEditGraphicSwitch.GraphicSwitch(bCanEdit ? 1 : 0); }

    /// <inheritdoc/>
    public void OnPointerEnter(PointerEvent e) {
        if (m_eNowDropDownState == DropDownNew.DropDownState.Normal) SetDropDownState(DropDownNew.DropDownState.Hover);
    }
    /// <inheritdoc/>
    public void OnPointerExit(PointerEvent e) {
        if (m_eNowDropDownState == DropDownNew.DropDownState.Hover) SetDropDownState(DropDownNew.DropDownState.Normal);
    }

    void IRenewed.Renew() => isUsedAgain = true;

    protected override void OnCreated() => Init();

    protected override void OnEnabled() {
        if (isUsedAgain) Init();
        isUsedAgain = false;
    }

    protected override void OnDisabled() { if (m_eNowDropDownState == DropDownNew.DropDownState.Hover) SetDropDownState(DropDownNew.DropDownState.Normal); }
}
