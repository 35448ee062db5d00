using Engine.Scenes;

namespace Engine.UI;

/// <summary>A stick on the screen. Its rectangle is the area that takes the finger, and needs a graphic, which may be invisible.</summary>
public partial class Joystick : Component, IPointerPress, IPointerDrag {
    bool isMoving;
    PointerButton button;                               // that took it
    Vector2 glide;                                      // what is left of the value that was let go

    /// <summary>The visible part, below this object.</summary>
    [Stored] public UIRect? Pad { get; set; }
    /// <summary>Below the pad; follows the finger from the first pixel up to the radius.</summary>
    [Stored] public UIRect? Thumb { get; set; }
    /// <summary>In units of the canvas.</summary>
    [Stored] public float Radius { get; set; } = 100;
    /// <summary>For each axis, as a share of the radius; 1 switches the axis off.</summary>
    [Stored] public Vector2 DeadZone { get; set; }
    /// <summary>The pad appears under the finger and goes away with it.</summary>
    [Stored] public bool Floating { get; set; }
    /// <summary>Let go, the thumb stays where it is, though the value ends.</summary>
    [Stored] public bool ThumbStays { get; set; }
    /// <summary>Seconds in which a full value runs out when it is let go; 0: it ends at once.</summary>
    [Stored] public float Inertia { get; set; }
    /// <summary>The pointer that holds it; -1: none.</summary>
    public int PointerId { get; protected set; } = -1;
    /// <summary>Up to 1 long.</summary>
    public Vector2 Value { get; protected set; }

    /// <summary>A pointer has taken it.</summary>
    [Stored] public UIEvent Pressed { get; private set; } = new();
    /// <summary>It has let go.</summary>
    [Stored] public UIEvent Released { get; private set; } = new();
    /// <summary>The value is no longer zero.</summary>
    [Stored] public UIEvent MoveStarted { get; private set; } = new();
    /// <summary>The value is zero again; once in every case.</summary>
    [Stored] public UIEvent MoveEnded { get; private set; } = new();
    /// <summary>In every frame in which the value is not zero.</summary>
    [Stored] public UIEvent<Vector2> Moved { get; private set; } = new();

    /// <summary>A move has begun that is not told yet.</summary>
    protected virtual bool IsLate => false;

    /// <inheritdoc/>
    public virtual bool Handles(PointerEventKind kind, PointerEvent e) => true;

    /// <inheritdoc/>
    public virtual void OnPointerDown(PointerEvent e) {
        if (PointerId >= 0 || !EnabledInTree) return;
        (PointerId, button) = (e.PointerId, e.Button);
        if (Floating && Pad.Alive()) {
            if (Place(e.Position) is { } at) Pad.Position = Transform.ToWorld(new(at, Transform.ToLocal(Pad.Position).Z));
            Pad.SceneObject.Active = true;
        }
        Follow(e.Position);
        Pressed.Raise();
    }

    /// <inheritdoc/>
    public virtual void OnPointerUp(PointerEvent e) { if (Holds(e)) Release(); }

    /// <inheritdoc/>
    public virtual void OnPotentialDrag(PointerEvent e) { if (e.PointerId == PointerId) e.IgnoresThreshold = true; }

    /// <inheritdoc/>
    public virtual void OnBeginDrag(PointerEvent e) { }

    /// <inheritdoc/>
    public virtual void OnDrag(PointerEvent e) { if (Holds(e)) Follow(e.Position); }

    /// <inheritdoc/>
    public virtual void OnEndDrag(PointerEvent e) => OnPointerUp(e);

    /// <inheritdoc/>
    protected override void OnEnabled() { if (Floating && Pad.Alive()) Pad.SceneObject.Active = false; }

    /// <summary>Tells what has become of the value since the frame before.</summary>
    protected override void OnUpdate() {
        RunOut();
        if (Value == default) { EndMove(); return; }
        if (!isMoving) {
            isMoving = true;
            MoveStarted.Raise();
        }
        if (Value != default && !IsLate) Moved.Raise(Value);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        Release();
        EndMove();
    }

    bool Holds(PointerEvent e) => PointerId >= 0 && e.PointerId == PointerId && e.Button == button;

    void Release() {
        Value = glide = PointerId >= 0 && Inertia > 0 && EnabledInTree ? Value : default;
        if (Thumb.Alive() && !ThumbStays) Thumb.LocalPosition = new(0, 0, Thumb.LocalPosition.Z);
        if (PointerId < 0) return;
        PointerId = -1;
        if (Floating && Pad.Alive()) Pad.SceneObject.Active = false;
        Released.Raise();
    }

    // Until somebody else leads.
    void RunOut() {
        if (glide == default) return;
        float left = Value == glide && PointerId < 0 ? glide.Length() - Time.Delta / Inertia : 0;
        var next = left > 0 ? Vector2.Normalize(glide) * left : default;
        if (Value == glide && PointerId < 0) Value = next;
        glide = next;
    }

    void EndMove() {
        if (!isMoving) return;
        isMoving = false;
        MoveEnded.Raise();
    }

    /// <summary>The finger that holds it is there now.</summary>
    protected virtual void Follow(Vector2 finger) { if (OffsetOf(finger) is { } offset) Lead(offset); }

    /// <summary>How far a point of the screen is from the middle of the pad, and at most the radius.</summary>
    protected Vector2? OffsetOf(Vector2 finger) {
        if (Place(finger) is not { } at) return null;
        var offset = at - Centre;
        float length = offset.Length();
        return length > Radius ? offset * (Math.Max(Radius, 0) / length) : offset;
    }

    /// <summary>Puts the thumb there, unless it waits, and takes the value from it. Without a radius there is no direction.</summary>
    protected void Lead(Vector2 offset, bool movesThumb = true) {
        if (movesThumb && Thumb.Alive()) Thumb.LocalPosition = new(offset, Thumb.LocalPosition.Z);
        var value = Radius > 0 ? offset / Radius : default;
        Value = new(IsDead(value.X, DeadZone.X) ? 0 : value.X, IsDead(value.Y, DeadZone.Y) ? 0 : value.Y);
    }

    // Rounding can make a full push a little more than 1.
    static bool IsDead(float value, float zone) => zone >= 1 || MathF.Abs(value) <= zone;

    // Both in this object's space.
    Vector2 Centre => Pad.Alive() ? Transform.ToLocal(Pad.Position).AsVector2() : default;
    Vector2? Place(Vector2 finger) => (Transform as UIRect)?.FromScreen(finger);
}
