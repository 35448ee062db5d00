using Engine.Inputs;

namespace Engine.UI;

/// <summary>Taps, long presses, drags and pinches. Fingers that went down on the UI and those that did not make their own ones.</summary>
public static class Gestures {
    static readonly List<Touch> fingers = [];
    static readonly FingerGroup scene = new(false), ui = new(true);

    /// <summary>Every finger that goes down.</summary>
    public static event Action<Gesture>? Touched;
    /// <summary>A short touch in one place; the second one of a double tap has <see cref="Gesture.Taps"/> 2.</summary>
    public static event Action<Gesture>? Tapped;
    /// <summary>A finger has stayed in its place; once.</summary>
    public static event Action<Gesture>? LongPressed;
    /// <summary>A finger has left its place, which is that of this event.</summary>
    public static event Action<Gesture>? DragStarted;
    /// <summary>In every frame with movement.</summary>
    public static event Action<Gesture>? Dragged;
    /// <summary>With the last movement.</summary>
    public static event Action<Gesture>? DragEnded;
    /// <summary>In every frame in which one of two fingers moves; also for turning, and for the wheel.</summary>
    public static event Action<Gesture>? Pinched;

    /// <summary>Switching them off ends a running drag.</summary>
    public static bool Enabled {
        get;
        set {
            MainThread.Check();
            field = value;
            if (value) return;
            scene.LetGo();
            ui.LetGo();
        }
    } = true;

    /// <summary>Real seconds until a press is a long one.</summary>
    public static float LongPressSeconds { get; set; } = 0.5f;
    /// <summary>The longest pause between the two taps, in real seconds.</summary>
    public static float DoubleTapSeconds { get; set; } = 0.3f;
    /// <summary>Pixels of pinch for one wheel step; 0: the wheel makes no gestures.</summary>
    public static float WheelPinch { get; set; }

    internal static void Run() {
        if (!Enabled) return;
        fingers.Clear();
        fingers.AddRange(Devices.Touches);
        if (fingers.Count == 0) AddMouse();
        for (int i = 0; i < fingers.Count; i++) {
            var finger = fingers[i];
            if (finger.Phase != TouchPhase.Began) continue;
            bool overUI = Pointer.IsOverUI(Devices.Touches.Count > 0 ? finger.Finger + 1 : 0);
            Touched.Tell(One(finger.Finger, finger.Position, default, overUI));
            (overUI ? ui : scene).Take(finger);
        }
        scene.Follow(fingers);
        ui.Follow(fingers);
        if (WheelPinch != 0 && Input.Wheel.Y != 0)
            Raise(Pinched, One(-1, Input.MousePosition, default, Pointer.IsOverUI(0)) with { Pinch = Input.Wheel.Y * WheelPinch });
    }

    internal static void Forget() {
        (Touched, Tapped, LongPressed, DragStarted, Dragged, DragEnded, Pinched) = (null, null, null, null, null, null, null);
        scene.LetGo();
        ui.LetGo();
        (Enabled, LongPressSeconds, DoubleTapSeconds, WheelPinch) = (true, 0.5f, 0.3f, 0);
    }

    internal static Gesture One(int finger, Vector2 at, Vector2 movement, bool overUI) =>
        new() { Finger = finger, Position = at, First = at, Second = at, Movement = movement, OverUI = overUI };

    internal static void RaiseTapped(Gesture g) => Raise(Tapped, g);
    internal static void RaiseLongPressed(Gesture g) => Raise(LongPressed, g);
    internal static void RaiseDragStarted(Gesture g) => Raise(DragStarted, g);
    internal static void RaiseDragged(Gesture g) => Raise(Dragged, g);
    internal static void RaiseDragEnded(Gesture g) => DragEnded.Tell(g);
    internal static void RaisePinched(Gesture g) => Raise(Pinched, g);

    // A listener may have switched them off.
    static void Raise(Action<Gesture>? handlers, Gesture g) { if (Enabled) handlers.Tell(g); }

    static void AddMouse() {
        var state = Devices.StateOf(Key.MouseLeft);
        if (state == 0) return;
        var phase = (state & KeyState.WentDown) != 0 ? TouchPhase.Began
            : (state & KeyState.Down) != 0 ? TouchPhase.Moved
            : (state & KeyState.Cancelled) != 0 ? TouchPhase.Cancelled
            : TouchPhase.Ended;
        fingers.Add(new(0, Input.MousePosition, Input.MouseMovement, phase));
    }
}
