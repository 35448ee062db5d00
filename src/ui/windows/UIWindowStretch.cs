using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Resizes a window by one of its corners, while the opposite one stays.</summary>
public partial class UIWindowStretch : Component, IPointerDrag {
    /// <summary>What is resized; none: its own element.</summary>
    [Stored] public UIRect? m_kTargetTransform;
    /// <summary>After a resize the window has room for whole cells of this list.</summary>
    [Stored] public LoopList? m_kLooplist;
    /// <summary>How large it is at first.</summary>
    [Stored] public Vector2 m_kInitSize;
    /// <summary>The limits. A largest size of 0 is none.</summary>
    [Stored] public Vector2 m_kMinSize, m_kMaxSize;
    /// <summary>Where the handle is.</summary>
    [Stored] public StretchCorner m_eStretchCorner;

    Canvas? kRootCanvas;
    Vector2 cacheStartSize, cacheStartPos, cacheStartAnchor;
    PointerEvent? drag;                                 // other fingers don't count meanwhile

    /// <summary>The size, rounded up; during a resize that from before.</summary>
    public Vector2 kSize {
        get {
            var size = drag != null ? cacheStartSize : Target.SizeDelta;
            return new(MathF.Ceiling(size.X), MathF.Ceiling(size.Y));
        }
    }

    /// <summary>The outermost canvas.</summary>
    public Canvas? RootCanvas => kRootCanvas.Alive() ? kRootCanvas : kRootCanvas = SceneObject.GetAbove<Canvas>(true)?.Root;

    /// <summary>As large as at first.</summary>
    public void ResetSize() => Target.SizeDelta = m_kInitSize;
    /// <summary>Another size, within the limits.</summary>
    public void UpdateSize(float width, float height) => UpdateSize(new Vector2(width, height));
    /// <summary>Another size, within the limits.</summary>
    public void UpdateSize(Vector2 size) => Target.SizeDelta = Limited(size);
    /// <summary>Moves the window, in fractions of the screen.</summary>
    public void UpdatePos(Vector2 pos) => Target.SetAnchors(pos, pos);

    /// <summary>The way that the handle goes to make it larger.</summary>
    public Vector2 GetSizeDirection() => m_eStretchCorner switch {
        StretchCorner.LeftBottom => new(-1, -1),
        StretchCorner.LeftTop => new(-1, 1),
        StretchCorner.RightTop => new(1, 1),
        _ => new(1, -1)
    };
    /// <summary>The way that the handle goes to make the window larger, for its anchors.</summary>
    public Vector2 GetAnchorDirection() => GetSizeDirection();
    /// <summary>The corner that stays.</summary>
    public Vector2 GetFixedAnchor() => (Vector2.One - GetSizeDirection()) / 2;

    private protected UIRect Target => m_kTargetTransform.Alive() ? m_kTargetTransform : (UIRect)Transform;

    /// <summary>What anchors are fractions of, in units.</summary>
    private protected virtual Vector2 Room => RootCanvas?.Transform is UIRect root ? root.Size : default;

    /// <inheritdoc/>
    public virtual void OnBeginDrag(PointerEvent e) {
        if (drag != null || e.Button != PointerButton.Left) return;
        (drag, cacheStartPos, cacheStartSize, cacheStartAnchor) = (e, e.PressPosition, Target.SizeDelta, Target.AnchorMin);
    }

    /// <inheritdoc/>
    public virtual void OnDrag(PointerEvent e) {
        if (e != drag) return;
        var way = (e.Position - cacheStartPos) * GetSizeDirection() / new Vector2(Screen.Width, Screen.Height);
        Resize(cacheStartSize + way * Room, cacheStartSize, cacheStartAnchor);
    }

    /// <inheritdoc/>
    public virtual void OnEndDrag(PointerEvent e) {
        if (e != drag) return;
        drag = null;
        if (!m_kLooplist.Alive()) return;
        Vector3 own = Target.WorldScale, inner = m_kLooplist.Transform.WorldScale;
        if (own.X * own.Y * inner.X * inner.Y == 0) return;
        var (size, beyond) = (kSize, m_kLooplist.GetViewPortSize() - m_kLooplist.GetSuitableSize());
        beyond[m_kLooplist.iIsVertical] = 0;            // the way that it scrolls there are no whole cells
        Resize(size - beyond / new Vector2(own.X / inner.X, own.Y / inner.Y), size, Target.AnchorMin);
    }

    protected override void OnCreated() => m_kTargetTransform = Target;

    protected override void OnDisabled() => drag = null;

    // The anchors hold its middle, which goes half the way.
    void Resize(Vector2 size, Vector2 before, Vector2 anchor) {
        size = Limited(size);
        var room = Room;
        UpdateSize(size);
        if (room.X > 0 && room.Y > 0) UpdatePos(anchor + GetSizeDirection() / 2 * (size - before) / room);
    }

    Vector2 Limited(Vector2 size) => new(Limited(size.X, m_kMinSize.X, m_kMaxSize.X), Limited(size.Y, m_kMinSize.Y, m_kMaxSize.Y));

    static float Limited(float size, float least, float most) => size < least ? least : most > 0 && size > most ? most : size;
}
