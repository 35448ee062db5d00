using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Moves a window with the pointer. The window is held by its anchors alone, so it stays in its place of a larger or smaller screen.</summary>
public partial class UIWindowDragger : Component, IPointerDrag {
    /// <summary>What moves; none: its own element.</summary>
    [Stored] public UIRect? m_kTargetTransform;
    /// <summary>Shows that it is dragged.</summary>
    [Stored] public UIGraphicSwitchGroup? m_kSwitchGroup;
    /// <summary>The states for that: it lies still, or is dragged.</summary>
    [Stored] public int m_iCommonState, m_iDragState;
    /// <summary>Where the window is at first, as fractions of the screen.</summary>
    [Stored] public Vector2 m_kInitPos;
    /// <summary>The player may drag it.</summary>
    [Stored] public bool m_bCanDrag = true;

    private protected Vector2 cacheStartPos, cacheStartAnchor;
    private protected PointerEvent? drag;               // other fingers don't count meanwhile

    /// <summary>Where the window is, as fractions of the screen.</summary>
    public Vector2 kPos => Target.AnchorMin;

    private protected UIRect Target => m_kTargetTransform.Alive() ? m_kTargetTransform : (UIRect)Transform;

    /// <summary>Whether the player may drag it.</summary>
    public void SetCanDrag(bool bCanDrag) => m_bCanDrag = bCanDrag;

    /// <summary>From now on the anchors alone say where the window is.</summary>
    public void Init() {
        m_kTargetTransform = Target;
        m_kTargetTransform.AnchoredPosition = default;
    }

    /// <summary>Back to the first place.</summary>
    public void ResetPos() => UpdatePos(m_kInitPos);
    /// <summary>Moves the window, in fractions of the screen.</summary>
    public void UpdatePos(float x, float y) => UpdatePos(new Vector2(x, y));
    /// <summary>Moves the window, in fractions of the screen.</summary>
    public void UpdatePos(Vector2 pos) => Target.SetAnchors(pos, pos);

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) {
        if (drag != null || e.Button != PointerButton.Left || !m_bCanDrag || e.Pressed.Alive() && e.Pressed.Get<Selectable>() != null) return;
        (drag, cacheStartPos, cacheStartAnchor) = (e, e.PressPosition, Target.AnchorMin);
        Show(m_iDragState);
    }

    /// <inheritdoc/>
    public virtual void OnDrag(PointerEvent e) {
        if (e == drag) UpdatePos(cacheStartAnchor + (e.Position - cacheStartPos) / new Vector2(Screen.Width, Screen.Height));
    }

    /// <inheritdoc/>
    public virtual void OnEndDrag(PointerEvent e) { if (e == drag) Stop(); }

    protected override void OnCreated() => Init();

    protected override void OnDisabled() => Stop();

    private protected void Stop() {
        if (drag == null) return;
        drag = null;
        Show(m_iCommonState);
    }

    void Show(int state) { if (m_kSwitchGroup.Alive()) m_kSwitchGroup.GraphicSwitch(state); }
}
