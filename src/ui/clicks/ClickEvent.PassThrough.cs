using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.UI;

namespace Client.UI;

// A control that lets pointers through to what lies behind, and still hears of them: it looks at the mouse itself.
public partial class ClickEvent {
    static readonly Key[] mouseKeys = [Key.MouseLeft, Key.MouseRight, Key.MouseMiddle];

    PointerEvent? m_SimulatedEventData;
    Vector2 m_LastMousePosition;
    bool m_RaycastPassThrough, m_IsPointerInside;

    /// <summary>What lies behind gets the pointer too.</summary>
    [Stored] public bool RaycastPassThrough {
        get => m_RaycastPassThrough;
        set {
            if (m_RaycastPassThrough == value) return;
            if (value) (m_IsPointerInside, m_LastMousePosition) = (false, default);
            m_RaycastPassThrough = value;
        }
    }

    /// <inheritdoc/>
    public bool Takes(Vector2 screenPoint, Camera? camera) => !m_RaycastPassThrough;

    /// <summary>Whether the mouse is over a control that lets pointers through.</summary>
    public bool IsPointerInsideSelf() => m_RaycastPassThrough && Transform is UIRect rect && rect.Contains(Input.MousePosition);

    /// <summary>Looks at the mouse of this frame.</summary>
    public void HandlePassThroughEvents() {
        var at = Input.MousePosition;
        bool hasMoved = Vector2.DistanceSquared(at, m_LastMousePosition) >= 1e-10f;
        int pressed = Array.FindIndex(mouseKeys, static key => Input.WentDown(key)), released = Array.FindIndex(mouseKeys, static key => Input.WentUp(key));
        if (!hasMoved && pressed < 0 && released < 0) return;
        m_LastMousePosition = at;
        bool wasInside = m_IsPointerInside;
        m_IsPointerInside = IsPointerInsideSelf();
        if (m_IsPointerInside != wasInside) { if (m_IsPointerInside) OnPointerEnter(Simulated(at, 0)); else OnPointerExit(Simulated(at, 0)); }
        if (pressed >= 0 && m_IsPointerInside) {
            var e = Simulated(at, pressed);
            e.PressPosition = at;
            OnPointerDown(e);
        }
        if (released < 0 || !m_IsPointerInside && presses == 0) return;
        OnPointerUp(Simulated(at, released));
        if (m_IsPointerInside) OnPointerClick(Simulated(at, released));
    }

    PointerEvent Simulated(Vector2 at, int button) {
        m_SimulatedEventData ??= new() { PointerId = -2 };
        (m_SimulatedEventData.Position, m_SimulatedEventData.Button) = (at, (PointerButton)button);
        return m_SimulatedEventData;
    }
}
