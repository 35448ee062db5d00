using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>The buttons of a mouse. A finger presses the left one.</summary>
public enum PointerButton {
    /// <summary>The main one.</summary>
    Left,
    /// <summary>The second one.</summary>
    Right,
    /// <summary>The wheel, pressed.</summary>
    Middle
}

/// <summary>What a pointer can do to an object.</summary>
public enum PointerEventKind {
    /// <summary>It comes over the object or one below it.</summary>
    Enter,
    /// <summary>It is no longer there.</summary>
    Exit,
    /// <summary>A button goes down.</summary>
    Down,
    /// <summary>It goes up, or its press became a drag of something else.</summary>
    Up,
    /// <summary>It went down and up on the object.</summary>
    Click,
    /// <summary>It moves with the object as target.</summary>
    Drag,
    /// <summary>The wheel turns.</summary>
    Wheel,
    /// <summary>A press that may become a drag.</summary>
    PotentialDrag,
    /// <summary>The drag begins.</summary>
    BeginDrag,
    /// <summary>The drag is over.</summary>
    EndDrag
}

/// <summary>One button of one pointer. The record is used again and again: copy what you keep. Everything may be written.</summary>
public sealed class PointerEvent {
    /// <summary>0 is the mouse, finger n is n + 1.</summary>
    public int PointerId;
    /// <summary>Enter, exit and wheel come with that of the left button.</summary>
    public PointerButton Button;
    /// <summary>Pixels from the lower left; movement since the last event; wheel in steps.</summary>
    public Vector2 Position, PressPosition, Movement, Wheel;
    /// <summary>What it is over now.</summary>
    public PointerHit Hit;
    /// <summary>The camera of the canvas that was pressed; none for an overlay.</summary>
    public Camera? PressCamera;
    /// <summary>
    /// The innermost object that it has entered, the one that took the press, the hit itself whoever took the press, and the one that is dragged.
    /// </summary>
    public SceneObject? Entered, Pressed, RawPressed, DragTarget;
    /// <summary>A drag is going on; a release would click; the drag begins without a way before it.</summary>
    public bool IsDragging, CanClick, IgnoresThreshold;

    /// <summary>Stands for the pointer among others.</summary>
    internal int Bit => 1 << (PointerId & 31);
}

/// <summary>An object under a pointer, with the canvas that shows it; no canvas means a collider.</summary>
public readonly record struct PointerHit(SceneObject? Target, Canvas? Canvas);

/// <summary>The state of one button of one pointer. The last two are true in the frame in which it happened.</summary>
public readonly record struct PointerProgress(PointerEvent Event, bool Held, bool Pressed, bool Released);
