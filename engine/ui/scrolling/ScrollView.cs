using Engine.Scenes;

namespace Engine.UI;

/// <summary>An end of a scroll view.</summary>
public enum ScrollSide {
    /// <summary>The horizontal start.</summary>
    Left,
    /// <summary>The vertical start.</summary>
    Up,
    /// <summary>The horizontal end.</summary>
    Right,
    /// <summary>The vertical end.</summary>
    Down,
    /// <summary>Neither end.</summary>
    None
}

/// <summary>
/// Shows a part of something larger, which can be dragged, flung, turned with the wheel and moved with scroll bars.
/// With viewport and content anchored and pivoted at the upper left, the content's LocalPosition is the scroll offset.
/// </summary>
public partial class ScrollView : Component, IPointerDrag, IPointerWheel {
    const float WheelStep = 90;                         // units a step
    const float WheelSeconds = 0.05f;                   // until most of it is done
    const float SpeedSeconds = 0.04f;                   // of the drag that decide how fast the content is flung
    const float Slowing = 2;                            // 1 / s
    const float SpringSeconds = 0.1f;
    const float SlowestFling = 4, Fast = 400;           // units a second
    const float WheelRest = 0.3f;                       // seconds from one turn of the wheel to the next

    static readonly List<ScrollView> enabled = [];

    UIRect? viewport, content;
    ScrollBar? horizontalBar, verticalBar;
    readonly Action<float> horizontalBarMoved, verticalBarMoved;
    Vector2 pointerAt, dragged, wheelWay, lastPosition = new(0, 1);
    Box seenView, seenContent;
    Vector2? wanted;                                    // the position that was asked for while nobody saw it
    PointerEvent? drag;
    ScrollSide pulledPast = ScrollSide.None, pushed = ScrollSide.None, broughtByBar = ScrollSide.None;
    float pushLeft;
    bool followsBars = true;

    /// <summary>Made by adding it to an object.</summary>
    public ScrollView() {
        horizontalBarMoved = value => { if (followsBars) MoveByBar(0, value); };
        verticalBarMoved = value => { if (followsBars) MoveByBar(1, value); };
    }

    /// <summary>What is seen; none: the object's own rectangle.</summary>
    [Stored] public UIRect? Viewport { get => viewport.Alive() ? viewport : Transform as UIRect; set => viewport = value; }
    /// <summary>What moves.</summary>
    [Stored] public UIRect? Content { get => content.Alive() ? content : null; set { content = value; StopMovement(); } }
    /// <summary>It scrolls to the sides.</summary>
    [Stored] public bool Horizontal { get; set; } = true;
    /// <summary>It scrolls up and down.</summary>
    [Stored] public bool Vertical { get; set; } = true;
    /// <summary>It goes on by itself after a drag.</summary>
    [Stored] public bool Inertia { get; set; } = true;
    /// <summary>Shows and moves the horizontal position.</summary>
    [Stored] public ScrollBar? HorizontalBar { get => horizontalBar; set => Listen(ref horizontalBar, value, horizontalBarMoved); }
    /// <summary>Shows and moves the vertical position.</summary>
    [Stored] public ScrollBar? VerticalBar { get => verticalBar; set => Listen(ref verticalBar, value, verticalBarMoved); }

    /// <summary>x: 0 left to 1 right, y: 1 top to 0 bottom. What is no number counts as the start.</summary>
    public Vector2 Position {
        get => Measure(out var view, out var inside) ? new(Part(0, view, inside), Part(1, view, inside)) : new(0, 1);
        set {
            // A content with other rows is only as long as these after the layout.
            if (Content is { } fitted && fitted.SceneObject.Get<SizeFitter>() is { Enabled: true }) {
                wanted = EnabledInTree ? null : value;
                LayoutPass.Finish(fitted);
            }
            if (!Measure(out var view, out var inside)) return;
            StopMovement();
            Move(new(Way(0, value.X, view, inside), Way(1, value.Y, view, inside)));
        }
    }

    /// <summary>Units a second. What is no number counts as 0.</summary>
    public Vector2 Velocity { get; set => field = float.IsFinite(value.X + value.Y) ? value : default; }

    /// <summary>The content stays where it is.</summary>
    public void StopMovement() => (Velocity, wheelWay) = (default, default);

    /// <summary>A pointer drags the content.</summary>
    public bool IsDragging => drag != null;
    /// <summary>The wheel moves the content.</summary>
    public bool IsWheelScrolling => wheelWay != default;
    /// <summary>A pointer holds one of the scroll bars.</summary>
    public bool IsBarDragging => horizontalBar is { IsHeld: true } || verticalBar is { IsHeld: true };

    /// <summary>The new <see cref="Position"/>, whoever changed it.</summary>
    [Stored] public UIEvent<Vector2> Moved { get; } = new();
    /// <summary>
    /// Once when the content is pulled past its start (Left, Up) or end (Right, Down); None when it is back. The wheel does that when it is turned
    /// on at an end, and a scroll bar when it is let go there.
    /// </summary>
    [Stored] public UIEvent<ScrollSide> PulledPast { get; } = new();

    /// <summary>Where the content was when the drag began.</summary>
    protected Vector2 DragStart { get; private set; }

    /// <summary>Places the content. All movement goes through it.</summary>
    protected virtual void MoveContent(Vector2 anchoredPosition) { if (Content is { } inside) inside.AnchoredPosition = anchoredPosition; }

    // ---- the pointer ----

    /// <inheritdoc/>
    public virtual bool Handles(PointerEventKind kind, PointerEvent e) {
        if (kind == PointerEventKind.Wheel && Measure(out var view, out var inside))    // what fits leaves the wheel to a view around it
            return Horizontal && inside.Size.X > view.Size.X + 0.5f || Vertical && inside.Size.Y > view.Size.Y + 0.5f
                || PointerSending.FindUp(Transform.Parent?.SceneObject, kind, e) == null;
        return kind != PointerEventKind.BeginDrag || !IsAcross(e.Position - e.PressPosition)
            || PointerSending.FindUp(Transform.Parent?.SceneObject, kind, e) is not { } around
            || around.Get<ScrollView>() == null && around.Get<Carousel>() == null;
    }

    // Such a drag is meant for a view around this one that scrolls that way.
    bool IsAcross(Vector2 way) => Horizontal != Vertical && (Horizontal ? MathF.Abs(way.Y) > MathF.Abs(way.X) : MathF.Abs(way.X) > MathF.Abs(way.Y));

    /// <inheritdoc/>
    public virtual void OnPotentialDrag(PointerEvent e) {
        if (e.Button != PointerButton.Left) return;
        if (Velocity.LengthSquared() > Fast * Fast) e.CanClick = false;                 // the press is meant to hold it
        StopMovement();
    }

    /// <inheritdoc/>
    public virtual void OnBeginDrag(PointerEvent e) {
        if (e.Button != PointerButton.Left || drag != null || !EnabledInTree) return;
        if (Content is not { } inside || Viewport!.FromScreen(e.Position, e.PressCamera) is not { } at) return;
        (drag, DragStart, pointerAt, dragged) = (e, inside.AnchoredPosition, at, default);
        StopMovement();
    }

    /// <inheritdoc/>
    public virtual void OnDrag(PointerEvent e) {
        if (drag != e || !Measure(out var view, out var inside) || Viewport!.FromScreen(e.Position, e.PressCamera) is not { } at) return;
        // On from where the content is now: others may have moved it, or put something before it. Past an end it follows at half the speed.
        var way = at - pointerAt;
        pointerAt = at;
        way = new Vector2(Horizontal ? way.X : 0, Vertical ? way.Y : 0) - Beyond(view, inside);
        way += Beyond(view, inside.Moved(way)) / 2;
        dragged += way;
        Move(way);
    }

    /// <inheritdoc/>
    public virtual void OnEndDrag(PointerEvent e) {
        if (drag != e) return;
        drag = null;
        if (!Inertia) Velocity = default;
    }

    /// <inheritdoc/>
    public virtual void OnPointerWheel(PointerEvent e) {
        if (!EnabledInTree || drag != null || !Measure(out var view, out var inside)) return;
        var forward = new Vector2(e.Wheel.X, -e.Wheel.Y);
        if (!Vertical || inside.Size.Y <= view.Size.Y) forward.X += forward.Y;          // one wheel is enough for a row
        var step = new Vector2(Horizontal ? -forward.X : 0, Vertical ? forward.Y : 0) * WheelStep;
        var way = wheelWay + step;
        Velocity = default;
        wheelWay = way + Beyond(view, inside.Moved(way));          // it ends at the end
        var side = SideOf(-step);
        if (IsAt(side, view, inside)) Push(side);
    }

    // ---- the movement ----

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (!Measure(out var view, out var inside)) return;
        float delta = Time.RealDelta;
        if (drag != null) FollowDrag(delta);
        else if (wheelWay != default) Wheel(delta);
        else if (!IsBarDragging) {
            Glide(view, inside, delta);
            if (broughtByBar != ScrollSide.None) Push(broughtByBar);
        }
        if (pushed != ScrollSide.None && (pushLeft -= delta) < 0) Push(ScrollSide.None);
    }

    /// <summary>After the layout: sizes may have changed, or somebody has placed the content.</summary>
    internal static void FollowSizes() {
        for (int i = 0; i < enabled.Count; i++) {
            var scroll = enabled[i];
            if (scroll.wanted is { } position) {
                scroll.wanted = null;
                scroll.Position = position;
            }
            if (!scroll.Measure(out var view, out var inside)) continue;
            bool isOther = view != scroll.seenView || inside.Size != scroll.seenContent.Size
                || Vector2.DistanceSquared(inside.Min, scroll.seenContent.Min) > 1e-4f;
            if (isOther) scroll.OnSizes();
        }
    }

    /// <summary>View or content have another size or place.</summary>
    private protected virtual void OnSizes() => Tell();

    /// <summary>The content stands elsewhere, and what is seen stays where it is: no movement.</summary>
    public void Shift(Vector2 by) {
        if (by == default || Content is not { } inside) return;
        inside.AnchoredPosition += by;
        DragStart += by;
    }

    void FollowDrag(float delta) {
        if (delta <= 0) return;
        Velocity += (dragged / delta - Velocity) * (1 - MathF.Exp(-delta / SpeedSeconds));
        dragged = default;
    }

    void Wheel(float delta) {
        var step = wheelWay * (1 - MathF.Exp(-delta / WheelSeconds));
        if (wheelWay.LengthSquared() < 1) step = wheelWay;
        wheelWay -= step;
        Move(step);
    }

    void Glide(in Box view, in Box inside, float delta) {
        var back = Beyond(view, inside);
        if (back == default && Velocity == default) return;
        Vector2 way = default, speed = Velocity;
        for (int axis = 0; axis < 2; axis++) {
            float v = speed[axis];
            if (back[axis] != 0) {
                way[axis] = Calc.Smooth(0, back[axis], ref v, SpringSeconds, delta);
                if (MathF.Abs(back[axis] - way[axis]) < 0.1f && MathF.Abs(v) < SlowestFling) (way[axis], v) = (back[axis], 0);
            } else if (Inertia) {
                v *= MathF.Exp(-Slowing * delta);
                if (MathF.Abs(v) < SlowestFling) v = 0;
                way[axis] = v * delta;
            } else v = 0;
            speed[axis] = v;
        }
        Velocity = speed;
        Move(way);
    }

    void MoveByBar(int axis, float value) {
        if (!Measure(out var view, out var inside)) return;
        StopMovement();
        Vector2 way = default;
        way[axis] = Way(axis, value, view, inside);
        Move(way);
        broughtByBar = !IsBarDragging || value is > 0 and < 1 ? ScrollSide.None
            : axis == 0 ? value <= 0 ? ScrollSide.Left : ScrollSide.Right : value >= 1 ? ScrollSide.Up : ScrollSide.Down;
    }

    // There is no way past an end, and still she asks for what may be there.
    void Push(ScrollSide side) {
        (pushed, pushLeft, broughtByBar) = (side, WheelRest, ScrollSide.None);
        TellSide();
    }

    void Move(Vector2 way) {
        if (way == default || Content is not { } inside) return;
        MoveContent(inside.AnchoredPosition + way);
        Tell();
    }

    // Brings the scroll bars up to date, and tells what is new.
    void Tell() {
        if (!Measure(out var view, out var inside)) return;
        (seenView, seenContent) = (view, inside);
        var back = Beyond(view, inside);
        var now = new Vector2(Part(0, view, inside), Part(1, view, inside));
        followsBars = false;
        if (horizontalBar.Alive()) (horizontalBar.HandleSize, horizontalBar.Value) = (Share(view.Size.X - MathF.Abs(back.X), inside.Size.X), now.X);
        if (verticalBar.Alive()) (verticalBar.HandleSize, verticalBar.Value) = (Share(view.Size.Y - MathF.Abs(back.Y), inside.Size.Y), now.Y);
        followsBars = true;
        if (now != lastPosition) {
            lastPosition = now;
            if (SceneObject.Scene != null) Moved.Raise(now);
        }
        TellSide();
    }

    void TellSide() {
        if (!Measure(out var view, out var inside)) return;
        var side = SideOf(Beyond(view, inside));
        if (!IsAt(pushed, view, inside)) pushed = ScrollSide.None;
        if (side == ScrollSide.None) side = pushed;
        if (side == pulledPast) return;
        pulledPast = side;
        PulledPast.Raise(side);
    }

    /// <summary>The end that it is to come back from.</summary>
    static ScrollSide SideOf(Vector2 back) =>
        back.Y < -1 ? ScrollSide.Down : back.Y > 1 ? ScrollSide.Up : back.X < -1 ? ScrollSide.Left : back.X > 1 ? ScrollSide.Right : ScrollSide.None;

    bool IsAt(ScrollSide end, in Box view, in Box inside) => end != ScrollSide.None && end == SideOf(Beyond(view, inside.Moved(end switch {
        ScrollSide.Left => new(2, 0), ScrollSide.Right => new(-2, 0), ScrollSide.Up => new(0, -2), _ => new(0, 2)
    })));

    static float Share(float part, float whole) => whole <= 0 ? 1 : Calc.Clamp(part / whole, 0.02f, 1);

    // ---- places, in the space of the viewport ----

    /// <summary>Both rectangles as they are now; false when one is missing.</summary>
    private protected bool Measure(out Box view, out Box inside) {
        (view, inside) = (default, default);
        if (IsGone || Content is not { } moving || Viewport is not { } seen) return false;
        view = new(seen.Area.Position, seen.Area.Position + seen.Area.Size);
        var (area, scale) = (moving.Area, new Vector2(moving.LocalScale.X, moving.LocalScale.Y));
        Vector3 place = moving.Parent == seen ? moving.LocalPosition : seen.ToLocal(moving.Position);
        var at = new Vector2(place.X, place.Y);
        inside = new(at + area.Position * scale, at + (area.Position + area.Size) * scale);
        return true;
    }

    /// <summary>Kept by its corners, so that an edge at the pivot is exact.</summary>
    private protected readonly record struct Box(Vector2 Min, Vector2 Max) {
        public Vector2 Size => Max - Min;
        public Box Moved(Vector2 way) => new(Min + way, Max + way);
    }

    /// <summary>The way back to the nearest end, when the content is pulled past it. What is smaller than the view stays at its start.</summary>
    Vector2 Beyond(in Box view, in Box inside) {
        Vector2 way = default;
        if (Horizontal) way.X = inside.Min.X > view.Min.X || inside.Size.X <= view.Size.X ? view.Min.X - inside.Min.X : Math.Max(0, view.Max.X - inside.Max.X);
        if (Vertical) way.Y = inside.Max.Y < view.Max.Y || inside.Size.Y <= view.Size.Y ? view.Max.Y - inside.Max.Y : Math.Min(0, view.Min.Y - inside.Min.Y);
        if (MathF.Abs(way.X) < 1e-3f) way.X = 0;        // rounding
        if (MathF.Abs(way.Y) < 1e-3f) way.Y = 0;
        return way;
    }

    static float Part(int axis, in Box view, in Box inside) {
        float hidden = inside.Size[axis] - view.Size[axis];
        return hidden <= 0.01f ? axis : Calc.Clamp((view.Min[axis] - inside.Min[axis]) / hidden, 0, 1);
    }

    // Counted from the start, which is then exact.
    static float Way(int axis, float part, in Box view, in Box inside) {
        float hidden = Math.Max(0, inside.Size[axis] - view.Size[axis]);
        part = float.IsNaN(part) ? axis : Calc.Clamp(part, 0, 1);
        return axis == 0 ? view.Min.X - inside.Min.X - hidden * part : view.Max.Y - inside.Max.Y + hidden * (1 - part);
    }

    // ---- life ----

    internal static void Forget() => enabled.Clear();

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() {
        enabled.Add(this);
        seenView = default;                             // looks again after the layout
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        enabled.Remove(this);
        (drag, broughtByBar) = (null, ScrollSide.None);
        StopMovement();
    }

    static void Listen(ref ScrollBar? bar, ScrollBar? next, Action<float> listener) {
        if (bar == next) return;
        if (bar.Alive()) bar.Changed.Remove(listener);
        bar = next;
        if (next.Alive()) next.Changed.Add(listener);
    }
}
