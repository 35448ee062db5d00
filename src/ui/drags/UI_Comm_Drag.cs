using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Tells scripts of drags and clicks, and does nothing else with them.</summary>
public sealed partial class UI_Comm_Drag : Component, IPointerDrag, IPointerClick {
    public Action<PointerEvent>? m_kLuaOnInitializePotentialDrag, m_kLuaOnBeginDrag, m_kLuaOnEndDrag, m_kLuaOnDrag, m_kLuaOnPointerClick;
    /// <summary>How far the pointer has gone since the drag began, there and back, on each axis.</summary>
    public Vector2 m_kdragDelta;

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        m_kdragDelta += Vector2.Abs(e.Movement);
        m_kLuaOnDrag.Tell(e, this);
    }

    /// <inheritdoc/>
    public void OnPotentialDrag(PointerEvent e) => m_kLuaOnInitializePotentialDrag.Tell(e, this);

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) {
        m_kdragDelta = default;
        m_kLuaOnBeginDrag.Tell(e, this);
    }

    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) => m_kLuaOnEndDrag.Tell(e, this);

    /// <inheritdoc/>
    public void OnPointerClick(PointerEvent e) => m_kLuaOnPointerClick.Tell(e, this);
}
