using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Lets a key press, release and click a control, and shows beside it which key that is.</summary>
public partial class InputBinderBase : Component {
    /// <summary>The key also works while the world is blocked for keys.</summary>
    [Stored] public bool m_ignoreBlock;
    /// <summary>The action whose keys these are.</summary>
    [Stored] public string m_inputKey = "";
    /// <summary>What the key presses.</summary>
    [Stored] public Selectable? m_button;
    /// <summary>The hint with the key.</summary>
    [Stored] public SceneObject? m_view;
    /// <summary>The name of the key.</summary>
    [Stored] public Label? m_tip;
    /// <summary>The key presses the control; else there is only the hint.</summary>
    [Stored] public bool m_bAutoBindInput = true;
    /// <summary>The hint shows only while a pointer is over the control.</summary>
    [Stored] public bool m_bEnterShowView;
    /// <summary>The key also clicks.</summary>
    [Stored] public bool m_bBindClick = true;

    readonly PointerEvent m_kDefaultPointerData = new() { PointerId = -1 };        // no mouse and no finger
    bool m_pressed, m_bViewShow = true;

    /// <summary>A pointer is over the control.</summary>
    protected bool m_bIsPointerEnter { get; private set; }

    // ---- the hint ----

    /// <summary>Shows the name of the key; without one the hint goes.</summary>
    public void OnKeyCodeChange(string? keyCodeName) {
        SetViewShow(!string.IsNullOrEmpty(keyCodeName));
        if (m_bViewShow && m_tip.Alive()) m_tip.Text = keyCodeName!;
    }

    /// <summary>Whether there is a key to show.</summary>
    public void SetViewShow(bool bShow) {
        m_bViewShow = bShow;
        ShowView();
    }

    /// <summary>A pointer has come over the control.</summary>
    public void OnPointerEnter(PointerEvent? eventData) => Hover(true);

    /// <summary>It has gone.</summary>
    public void OnPointerExit(PointerEvent? eventData) => Hover(false);

    void Hover(bool isOver) {
        m_bIsPointerEnter = isOver;
        if (m_bEnterShowView) ShowView();
    }

    void ShowView() { if (m_view.Alive()) m_view.Active = m_bViewShow && (!m_bEnterShowView || m_bIsPointerEnter); }

    // ---- the key ----

    /// <summary>The key went down.</summary>
    public void OnInputKeyDown(bool bInputBlocked) {
        if (bInputBlocked && !m_ignoreBlock) return;
        m_pressed = true;
        if (m_button is { EnabledInTree: true } button) button.OnPointerDown(m_kDefaultPointerData);
    }

    /// <summary>The player let it go: a click, if the control has taken the press as well and was there all the time.</summary>
    public void OnInputKeyClick(bool bInputBlocked) {
        if (!m_pressed || bInputBlocked && !m_ignoreBlock) return;
        if (m_button is IPointerClick click && m_button is { EnabledInTree: true, IsHeld: true }) click.OnPointerClick(m_kDefaultPointerData);
    }

    /// <summary>The key is up, or has another meaning now.</summary>
    public void OnInputKeyUp(bool bInputBlocked) {
        if (!m_pressed) return;
        m_pressed = false;
        if (m_button is { EnabledInTree: true } button) button.OnPointerUp(m_kDefaultPointerData);
    }
}
