using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Lets something that was picked up follow the pointer until the next release.</summary>
public sealed class MouseFollowMovement : Component, IPointerHover {
    /// <summary>The button was let go.</summary>
    public Action? onPickEnd;
    /// <summary>It moves within this one.</summary>
    public Canvas? m_canvas;

    bool m_bIsPointInside;
    DropTargets m_kPreTrigger;

    /// <summary>It moves within this canvas.</summary>
    public void Init(Canvas? canvas) => m_canvas = canvas;

    /// <inheritdoc/>
    public void OnPointerEnter(PointerEvent e) => m_bIsPointInside = true;
    /// <inheritdoc/>
    public void OnPointerExit(PointerEvent e) => m_bIsPointInside = false;

    protected override void OnEnabled() => Pointer.Progress += Follow;

    protected override void OnDisabled() {
        Pointer.Progress -= Follow;
        m_kPreTrigger.Leave(null);
    }

    void Follow(PointerProgress now) {
        if (now.Event.Button != PointerButton.Left) return;
        if (m_canvas.Alive() && m_canvas.Transform is UIRect room && room.FromScreen(now.Event.Position, m_canvas.Eye()) is { } at)
            ((UIRect)Transform).AnchoredPosition = at;
        if (m_bIsPointInside) m_kPreTrigger.Follow(SceneObject);
        if (now.Released) onPickEnd.Tell(this);
    }
}
