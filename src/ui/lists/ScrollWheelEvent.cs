using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Hands the mouse wheel to scripts.</summary>
public partial class ScrollWheelEvent : Component, IPointerWheel {
    /// <summary>Called with the steps that the wheel was turned over the object.</summary>
    public Action<float>? m_kLuaOnScroll;

    /// <summary>Nobody is called any more.</summary>
    public void ClearScroll() => m_kLuaOnScroll = null;

    /// <inheritdoc/>
    public void OnPointerWheel(PointerEvent e) => m_kLuaOnScroll.Tell(e.Wheel.Y, this);
}
