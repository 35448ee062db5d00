using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>
/// The transform of everything in the UI: a rectangle that follows that of its parent. Fractions and positions count from the lower left.
/// What is no number, as 0 / 0 gives it, changes nothing.
/// </summary>
public partial class UIRect : Transform {
    static readonly List<UIRect> resized = [];          // waiting for their notice; calls inside of notices use the end of it

    Vector2 anchorMin = new(0.5f), anchorMax = new(0.5f), pivot = new(0.5f), sizeDelta = new(100), size = new(100);
    Vector2 anchorPoint;                                // of the pivot, in the parent's space: LocalPosition = AnchoredPosition + this

    /// <summary>Where the lower left corner is held, as a fraction of the parent.</summary>
    [Stored] public Vector2 AnchorMin { get => anchorMin; set => Change(ref anchorMin, value); }

    /// <summary>Where the upper right corner is held, as a fraction of the parent.</summary>
    [Stored] public Vector2 AnchorMax { get => anchorMax; set => Change(ref anchorMax, value); }

    /// <summary>The point that it turns about and is placed by, as a fraction of itself.</summary>
    [Stored]
    public Vector2 Pivot {
        get => pivot;
        set {
            var before = pivot;
            Change(ref pivot, value);
            if (pivot != before) Redraw();              // what is drawn counts from there
        }
    }

    /// <summary>The place of the pivot, seen from the anchors.</summary>
    [Stored] public Vector2 AnchoredPosition {
        get { var p = LocalPosition; return new Vector2(p.X, p.Y) - anchorPoint; }
        set => LocalPosition = new(Known(value, AnchoredPosition) + anchorPoint, LocalPosition.Z);
    }

    /// <summary>The size beyond the span of the anchors.</summary>
    [Stored] public Vector2 SizeDelta { get => sizeDelta; set => Change(ref sizeDelta, value); }

    /// <summary>From the lower anchor to the lower left corner.</summary>
    public Vector2 CornerMin {
        get => AnchoredPosition - sizeDelta * pivot;
        set {
            var moved = value - CornerMin;
            SizeDelta -= moved;
            AnchoredPosition += moved * (Vector2.One - pivot);
        }
    }

    /// <summary>From the upper anchor to the upper right corner.</summary>
    public Vector2 CornerMax {
        get => AnchoredPosition + sizeDelta * (Vector2.One - pivot);
        set {
            var moved = value - CornerMax;
            SizeDelta += moved;
            AnchoredPosition += moved * pivot;
        }
    }

    /// <summary>The real size; setting it keeps the anchors.</summary>
    public Vector2 Size {
        get => size;
        set => SizeDelta = value - ParentArea.Size * (anchorMax - anchorMin);
    }

    /// <summary>The rectangle in its own space, where the pivot is (0, 0).</summary>
    public Rect Area => new(-pivot * size, size);

    /// <summary>Both anchors in one step.</summary>
    public void SetAnchors(Vector2 min, Vector2 max) {
        if (min == anchorMin && max == anchorMax) return;
        anchorMin = Known(min, anchorMin);
        Change(ref anchorMax, max, always: true);
    }

    /// <summary>Covers the parent, but for a margin.</summary>
    public void Fill(float margin = 0) {
        SetAnchors(Vector2.Zero, Vector2.One);
        SizeDelta = new(-2 * margin);
        AnchoredPosition = (pivot * 2 - Vector2.One) * margin;
    }

    /// <summary>Lower left, upper left, upper right, lower right.</summary>
    public void GetCorners(Vector3[] into, bool world = true) {
        var area = Area;
        (into[0], into[1], into[2], into[3]) = (new(area.X, area.Y, 0), new(area.X, area.YMax, 0), new(area.XMax, area.YMax, 0), new(area.XMax, area.Y, 0));
        if (!world) return;
        var place = LocalToWorld;
        for (int i = 0; i < 4; i++) into[i] = place.Point(into[i]);
    }

    /// <summary>The box around all rectangles from a transform down, in its own space.</summary>
    public Bounds BoundsOf(Transform below) {
        var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        Surround(below, WorldToLocal, ref min, ref max);
        return min.X > max.X ? default : Bounds.Between(min, max);
    }

    static void Surround(Transform at, in Matrix4 toHere, ref Vector3 min, ref Vector3 max) {
        if (!at.SceneObject.ActiveInTree) return;
        if (at is UIRect rect) {
            var (place, area) = (toHere * rect.LocalToWorld, rect.Area);
            ReadOnlySpan<Vector3> corners = [new(area.X, area.Y, 0), new(area.X, area.YMax, 0), new(area.XMax, area.YMax, 0), new(area.XMax, area.Y, 0)];
            foreach (var corner in corners) {
                var p = place.Point(corner);
                (min, max) = (Vector3.Min(min, p), Vector3.Max(max, p));
            }
        }
        foreach (var child in at.Children) Surround(child, toHere, ref min, ref max);
    }

    /// <summary>A point of the screen in its own space, through the camera of its canvas; none when the view ray misses its plane.</summary>
    public Vector2? FromScreen(Vector2 point) => FromScreen(point, Canvas.RayCameraOf(this));

    /// <summary>Whether a point of the screen lies in it, through the camera of its canvas.</summary>
    public bool Contains(Vector2 screenPoint) => Contains(screenPoint, Canvas.RayCameraOf(this));

    /// <summary>A point of the screen in its own space; no camera means an overlay. None when the view ray misses its plane.</summary>
    public Vector2? FromScreen(Vector2 point, Camera? camera) {
        var ray = camera.Alive() ? camera.ScreenRay(point) : new Ray(new(point, 0), Vector3.UnitZ);
        // The plane and both axes by themselves: also right for what is flat along Z.
        var place = LocalToWorld;
        Vector3 x = place.C0.AsVector3(), y = place.C1.AsVector3(), normal = Vector3.Cross(x, y);
        float square = normal.LengthSquared(), steep = Vector3.Dot(ray.Direction, normal);
        if (!(square > 0) || steep * steep <= 1e-12f * square * ray.Direction.LengthSquared()) return null;
        float away = Vector3.Dot(place.C3.AsVector3() - ray.Origin, normal) / steep;
        if (away < 0 && camera.Alive()) return null;
        var from = ray.At(away) - place.C3.AsVector3();
        return new(Vector3.Dot(Vector3.Cross(from, y), normal) / square, Vector3.Dot(Vector3.Cross(x, from), normal) / square);
    }

    /// <summary>Whether a point of the screen lies in it; no camera means an overlay.</summary>
    public bool Contains(Vector2 screenPoint, Camera? camera) => FromScreen(screenPoint, camera) is { } point && Area.Contains(point);

    /// <summary>Its layout is worked out anew before this frame is drawn.</summary>
    public void MarkLayout() => LayoutPass.Mark(this);

    /// <summary>Its layout is worked out anew inside the call.</summary>
    public void LayoutNow() {
        LayoutPass.Mark(this);
        LayoutPass.Run(this);
    }

    // ---- for other parts of the UI ----

    /// <summary>The rectangle of an object, which gets one in place of a plain transform.</summary>
    internal static UIRect Of(SceneObject o) => o.Transform as UIRect ?? o.Add<UIRect>();

    /// <summary>What the layout pass remembers of it.</summary>
    internal LayoutMarks Marks;

    /// <summary>The canvas above knows already that something here has changed.</summary>
    internal bool IsTreeMarked;

    /// <summary>Its place in the list of that canvas.</summary>
    internal CanvasSpan Span;

    /// <summary>
    /// For layouts: holds the rectangle at the upper left corner of its parent and places it along one axis, counted from there.
    /// A size of -1 keeps the one it has.
    /// </summary>
    internal void PlaceAt(int axis, float start, float newSize, float scale) {
        var wanted = size;
        if (newSize >= 0) wanted[axis] = newSize;
        if (anchorMin != Vector2.UnitY || anchorMax != Vector2.UnitY || sizeDelta != wanted) {
            (anchorMin, anchorMax, sizeDelta) = (Vector2.UnitY, Vector2.UnitY, wanted);
            Follow();
        }
        var at = AnchoredPosition;
        float old = at[axis], along = axis == 0 ? start + wanted.X * pivot.X * scale : -start - wanted.Y * (1 - pivot.Y) * scale;
        if (old == along) return;
        at[axis] = along;
        AnchoredPosition = at;
    }

    // Stored members say where it is in its plane.
    internal override Vector3 PlaceLike(Transform other) => LocalPosition with { Z = other.LocalPosition.Z };

    internal override void AfterAdd() => Follow(areaMoved: true);

    internal override void AfterParentChange(bool keepWorldPose) {
        var position = LocalPosition;
        Follow();
        if (keepWorldPose) LocalPosition = position;
        Canvas.On(this)?.TakeOwnPlace();
        if (Span.Above.Alive()) CanvasTree.Mark(Span.Above);
        Span = default;
        LayoutPass.Moved(this);
        CanvasTree.Mark(this, moved: true);
    }

    // Two of them follow each other when a component has made one before the content file does.
    internal override void Replace(Transform old) {
        base.Replace(old);
        if (old is UIRect r) {
            anchorMin = r.anchorMin;
            anchorMax = r.anchorMax;
            pivot = r.pivot;
            sizeDelta = r.sizeDelta;
            size = r.size;
            anchorPoint = r.anchorPoint;
        }
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        LayoutPass.ChildChanged(this);
        CanvasTree.Mark(this);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        (Marks, IsTreeMarked, Span) = (LayoutMarks.None, false, default);
        LayoutPass.ChildChanged(this);
        var up = Parent;                                // a rectangle tells the canvas itself when it is switched off
        while (up is not (null or UIRect) && !up.SceneObject.ActiveInTree) up = up.Parent;
        if (up is { SceneObject.ActiveInTree: true }) CanvasTree.Mark(up);
    }

    /// <inheritdoc/>
    protected override void OnChildrenChanged() {
        if (LayoutPass.Has<ILayoutControl>(this)) LayoutPass.Mark(this);
        CanvasTree.Mark(this);
    }

    // Places are kept as differences: one that is no number would never be right again.
    static Vector2 Known(Vector2 value, Vector2 present) => new(float.IsFinite(value.X) ? value.X : present.X, float.IsFinite(value.Y) ? value.Y : present.Y);

    Rect ParentArea => Parent is UIRect up ? up.Area : default;

    void Change(ref Vector2 field, Vector2 value, bool always = false) {
        value = Known(value, field);
        if (field == value && !always) return;
        MainThread.Check();
        field = value;
        Follow(areaMoved: true);
    }

    // Takes place and size from the parent and hands them on; then tells those whose size is another one.
    void Follow(bool areaMoved = false) {
        int first = resized.Count;
        Follow(ParentArea, areaMoved);
        int end = resized.Count;
        for (int i = first; i < end; i++) if (resized[i].Alive()) resized[i].TellSize();
        resized.RemoveRange(first, end - first);
    }

    void Follow(in Rect parent, bool areaMoved) {
        var point = parent.Position + parent.Size * (anchorMin + (anchorMax - anchorMin) * pivot);
        if (point != anchorPoint) {
            LocalPosition += new Vector3(point - anchorPoint, 0);
            anchorPoint = point;
        }
        var newSize = parent.Size * (anchorMax - anchorMin) + sizeDelta;
        if (newSize != size) {
            size = newSize;
            resized.Add(this);
        } else if (!areaMoved) return;
        var area = Area;
        foreach (var child in Children) if (child is UIRect rect) rect.Follow(area, false);
    }

    void Redraw() {
        if (!SceneObject.IsLive) return;
        foreach (var c in SceneObject.Components) if (c is Graphic { IsCreated: true, IsGone: false } graphic) graphic.MarkGeometry();
    }

    void TellSize() {
        LayoutPass.SizeChanged(this);
        if (!SceneObject.IsLive) return;
        var components = SceneObject.Components;
        for (int i = 0; i < components.Count; i++) {
            var c = components[i];
            if (!c.IsCreated || c.IsGone) continue;
            if (c is Graphic graphic) graphic.MarkGeometry();
            if (c is ISizeReceiver receiver) try { receiver.OnSizeChanged(); } catch (Exception e) { Log.Exception(e, c); }
        }
    }
}
