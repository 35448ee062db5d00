using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Moves a part of a panel, by the size of what is around it. Dropped off the screen it goes back to where it came from.</summary>
public partial class UIWidgetDragger : UIWindowDragger {
    static readonly Vector3[] corners = new Vector3[4];

    /// <summary>Kept for scripts.</summary>
    [Stored] public int m_iParentWidth = 1, m_iParentHeight = 1;
    /// <summary>Sees the interface; none: it lies on the screen.</summary>
    [Stored] public Camera? m_kUICamera;
    /// <summary>What has to stay on the screen.</summary>
    [Stored] public UIRect? m_kOuterScreenCheckNode;
    /// <summary>It was let go.</summary>
    public Action? m_kOnEndDrag;

    /// <summary>Whether a corner lies off the screen, moved by so many pixels.</summary>
    public bool CheckOutOfScreen(Vector2 kOffset) {
        if (!m_kOuterScreenCheckNode.Alive()) return false;
        m_kOuterScreenCheckNode.GetCorners(corners);
        foreach (var corner in corners) {
            var at = CanvasPlaces.ToScreen(corner, m_kUICamera) + kOffset;
            if (at.X < 0 || at.X > Screen.Width || at.Y < 0 || at.Y > Screen.Height) return true;
        }
        return false;
    }

    /// <inheritdoc/>
    public override void OnDrag(PointerEvent e) {
        if (e != drag || Transform.Parent is not UIRect parent) return;
        if (parent.FromScreen(cacheStartPos, e.PressCamera) is not { } from || parent.FromScreen(e.Position, e.PressCamera) is not { } to) return;
        var (way, size) = (to - from, parent.Size);
        UpdatePos(cacheStartAnchor + new Vector2(size.X == 0 ? 0 : way.X / size.X, size.Y == 0 ? 0 : way.Y / size.Y));
    }

    /// <inheritdoc/>
    public override void OnEndDrag(PointerEvent e) {
        if (e != drag) return;
        if (CheckOutOfScreen(default)) UpdatePos(cacheStartAnchor);
        Stop();
        m_kOnEndDrag.Tell(this);
    }
}
