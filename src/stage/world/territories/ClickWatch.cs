using System.Numerics;
using Engine.UI;

namespace Client.Stage;

/// <summary>Tells a click from a drag: the pointer goes up within a few pixels of where it went down.</summary>
struct ClickWatch {
    const float CLICK_THRESHOLD = 5;

    Vector2? m_kMouseDownPos;

    public void Begin(PointerEvent e) { if (e.Button == PointerButton.Left && !Pointer.IsOverUI()) m_kMouseDownPos = e.Position; }

    public bool End(PointerEvent e) {
        if (e.Button != PointerButton.Left || m_kMouseDownPos is not { } down) return false;
        m_kMouseDownPos = null;
        return Vector2.Distance(down, e.Position) < CLICK_THRESHOLD;
    }
}
