using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A large area whose stick comes under the finger, and goes back when it is let go.</summary>
public sealed partial class ETCRightJoyExtend : Component, IPointerPress, IPointerDrag {
    [Stored] public Joystick? m_kJoyStick;

    Vector2 _touchOrigin;
    PointerEvent? press;                                // that has the stick

    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) {
        if (!m_kJoyStick.Alive() || m_kJoyStick.PointerId >= 0) return;
        _touchOrigin = e.Position;
        m_kJoyStick.Transform.Position = CanvasPlaces.ToWorld(e.Position, m_kJoyStick.Transform.Position, SceneObject.GetAbove<Canvas>().Eye());
        press = e;
        m_kJoyStick.OnPointerDown(e);
    }

    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) {
        if (HandOn(e)) m_kJoyStick!.OnPointerUp(e);
        if (press?.PointerId == e.PointerId && m_kJoyStick is not { PointerId: >= 0 }) PutBack();       // it lets go by itself when it is hidden
    }

    // Its panel may close under the finger.
    protected override void OnDisabled() {
        if (press != null) OnPointerUp(press);
        PutBack();                                      // the stick may have let go before
    }

    void PutBack() {
        if (press != null && m_kJoyStick.Alive()) m_kJoyStick.Transform.Position = Transform.Position;
        press = null;
    }

    /// <inheritdoc/>
    public void OnPotentialDrag(PointerEvent e) { if (HandOn(e)) m_kJoyStick!.OnPotentialDrag(e); }
    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) { if (HandOn(e)) m_kJoyStick!.OnBeginDrag(e); }
    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) { if (HandOn(e)) m_kJoyStick!.OnDrag(e); }
    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) => OnPointerUp(e);

    // For the stick, the press began where it came to the finger.
    bool HandOn(PointerEvent e) {
        if (!m_kJoyStick.Alive() || m_kJoyStick.PointerId != e.PointerId) return false;
        e.PressPosition = _touchOrigin;
        return true;
    }
}
