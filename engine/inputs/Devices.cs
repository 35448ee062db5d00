using System.Runtime.InteropServices;

namespace Engine.Inputs;

[Flags]
enum KeyState : byte { Down = 1, WentDown = 2, WentUp = 4, Cancelled = 8 }

/// <summary>A press or release of this frame. Cancelled: the program has lost the key, the player may still hold it.</summary>
readonly record struct KeyChange(Key Key, bool IsDown, bool IsCancelled, double At);

/// <summary>The state of all devices in this frame.</summary>
static class Devices {
    static readonly KeyState[] states = new KeyState[(int)Key.PadRightStick + 1];
    static readonly List<KeyChange> changes = [];
    static readonly List<Touch> touches = [];
    static int keysDown;                                // of the keyboard
    static int mouseFinger = -1;                        // the finger that is also the mouse
    static readonly double[] fingerTimes = new double[DeviceQueue.MostFingers];
    static double mouseTime;                            // of the last press or release, as for each finger
    static uint fingersDone;                            // have shown a press or release in this frame
    static bool mouseDone;                              // likewise
    static bool imitates;                               // the mouse makes fingers

    /// <summary>When that happened which is being handled; else the moment up to which all is known that the player did.</summary>
    public static double Now { get; set; }
    /// <summary>What came later waits for the next frame.</summary>
    public static double KnownUntil { get; private set; }

    /// <summary>When a finger went down or up, or without any the left button of the mouse.</summary>
    public static double TimeOf(int finger) => touches.Count > 0 ? fingerTimes[finger] : mouseTime;

    public static Vector2 Mouse { get; private set; } = new(-1);
    /// <summary>It was a finger that is off the screen, and no mouse has done anything since: it points at nothing.</summary>
    public static bool IsMouseLifted { get; private set; }
    public static Vector2 MouseMovement { get; private set; }
    public static Vector2 Wheel { get; private set; }
    public static Vector2 LeftStick { get; private set; }
    public static Vector2 RightStick { get; private set; }
    public static List<Touch> Touches => touches;
    public static bool UsesPad { get; private set; }

    /// <summary>Presses and releases of single keys, in their order.</summary>
    public static ReadOnlySpan<KeyChange> Changes => CollectionsMarshal.AsSpan(changes);

    public static bool AnyWentDown {
        get {
            foreach (var change in changes) if (change.IsDown) return true;
            foreach (var touch in touches) if (touch.Phase == TouchPhase.Began) return true;
            return false;
        }
    }

    public static KeyState StateOf(Key key) => (uint)key < (uint)states.Length ? states[(int)key] : 0;

    /// <summary>Takes from the queue what counts in this frame; the rest waits for the next one.</summary>
    public static void BeginFrame() {
        ForgetChanges();
        DeviceQueue.SentAt = null;
        var events = DeviceQueue.Events;
        int waiting = 0;
        bool isClickAhead = false;                      // a click still waits: no key overtakes it, or it would hit what that key has opened or closed
        for (int i = 0; i < events.Count; i++) {
            var e = events[i];
            if (!(isClickAhead && e.Kind == DeviceEventKind.Key) && Take(e)) continue;
            isClickAhead |= e.Kind == DeviceEventKind.Key && e.Key is >= Key.MouseLeft and <= Key.MouseForward;
            events[waiting++] = e;
        }
        events.RemoveRange(waiting, events.Count - waiting);
        Now = KnownUntil = waiting > 0 ? events[0].At : Math.Max(Time.RealAtFrameStart, KnownUntil);
        if (Input.MouseIsFinger || touches.Count > 0) ImitateFingers();
    }

    public static void Forget() {
        Array.Clear(states);
        changes.Clear();
        touches.Clear();
        (Now, KnownUntil, mouseTime) = (0, 0, 0);
        (keysDown, mouseFinger, fingersDone, mouseDone, imitates, UsesPad, IsMouseLifted) = (0, -1, 0, false, false, false, false);
        (Mouse, MouseMovement, Wheel, LeftStick, RightStick) = (new(-1), default, default, default, default);
    }

    static void ForgetChanges() {
        foreach (var change in changes) states[(int)change.Key] &= KeyState.Down;
        if (changes.Count > 0) for (var key = Key.Shift; key <= Key.AnyKey; key++) states[(int)key] &= KeyState.Down;
        changes.Clear();
        (MouseMovement, Wheel, mouseDone, fingersDone) = (default, default, false, 0);
        for (int i = touches.Count - 1; i >= 0; i--)
            if (touches[i].IsDown) touches[i] = touches[i] with { Movement = default, Phase = TouchPhase.Still };
            else touches.RemoveAt(i);
    }

    // False: this device has already shown a press or release in this frame.
    static bool Take(in DeviceEvent e) {
        switch (e.Kind) {
            case DeviceEventKind.Key:
                if (e.IsDown && e.Key < Key.MouseLeft && TextInput.HasAllKeys) return true;
                bool isMouse = e.Key is >= Key.MouseLeft and <= Key.MouseForward;
                if (isMouse ? mouseDone : (states[(int)e.Key] & (KeyState.WentDown | KeyState.WentUp)) != 0) return false;
                mouseDone |= isMouse;
                if (isMouse) (mouseTime, IsMouseLifted) = (e.At, false);
                Change(e.Key, e.IsDown, e.IsCancelled, e.At);
                return true;
            case DeviceEventKind.Mouse:
                if (mouseDone) return false;
                if (!Cursor.Locked) Mouse = e.Position;
                MouseMovement += e.Movement;
                IsMouseLifted = false;
                UsesPad &= e.Movement == default;
                return true;
            case DeviceEventKind.Wheel:
                if (mouseDone) return false;
                Wheel += e.Movement;
                IsMouseLifted = false;
                return true;
            case DeviceEventKind.Finger:
                return Take(e, 1u << e.Finger);
            default:
                (LeftStick, RightStick) = (Shortened(e.Position), Shortened(e.Movement));
                UsesPad |= LeftStick != default || RightStick != default;
                return true;
        }
    }

    static bool Take(in DeviceEvent e, uint bit) {
        if ((fingersDone & bit) != 0) return false;
        int at = Find(e.Finger);
        bool begins = at < 0, isMouse = begins ? !AnyFingerDown : mouseFinger == e.Finger;
        if (begins || !e.IsDown) {
            fingersDone |= bit;
            if (isMouse && mouseDone) return false;
            fingerTimes[e.Finger] = e.At;
        }
        PutTouch(at, e.Finger, e.Position, e.IsDown, e.IsCancelled);
        if (!isMouse) return true;

        if (!begins) MouseMovement += e.Position - Mouse;
        (Mouse, IsMouseLifted) = (e.Position, !e.IsDown);
        if (!begins && e.IsDown) return true;
        mouseFinger = begins ? e.Finger : -1;
        mouseDone = true;
        Change(Key.MouseLeft, begins, e.IsCancelled, e.At);
        return true;
    }

    static void PutTouch(int at, int finger, Vector2 position, bool isDown, bool isCancelled) {
        if (at < 0) { touches.Add(new(finger, position, default, TouchPhase.Began)); return; }
        var before = touches[at];
        var phase = !isDown ? isCancelled ? TouchPhase.Cancelled : TouchPhase.Ended : position != before.Position ? TouchPhase.Moved : before.Phase;
        touches[at] = new(finger, position, before.Movement + position - before.Position, phase);
    }

    // Finger 0 is where the mouse is, finger 1 opposite.
    static void ImitateFingers() {
        if (mouseFinger >= 0 || !imitates && AnyFingerDown) return;
        bool first = Input.MouseIsFinger && IsHeld(Key.MouseLeft), second = first && IsHeld(Key.Alt);
        if (!first && !imitates) return;
        fingerTimes[0] = fingerTimes[1] = mouseTime;
        Imitate(0, first, Mouse);
        Imitate(1, second, new Vector2(Screen.Width, Screen.Height) - Mouse);
        imitates = first;
    }

    static void Imitate(int finger, bool isDown, Vector2 position) {
        int at = Find(finger);
        if (isDown || at >= 0 && touches[at].IsDown) PutTouch(at, finger, position, isDown, (states[(int)Key.MouseLeft] & KeyState.Cancelled) != 0);
    }

    static int Find(int finger) {
        for (int i = 0; i < touches.Count; i++) if (touches[i].Finger == finger) return i;
        return -1;
    }

    static bool AnyFingerDown {
        get {
            foreach (var touch in touches) if (touch.IsDown) return true;
            return false;
        }
    }

    static void Change(Key key, bool isDown, bool isCancelled, double at) {
        ref var state = ref states[(int)key];
        if ((state & KeyState.Down) != 0 == isDown) return;
        if (isDown) UsesPad = key >= Key.PadSouth;
        state = isDown ? KeyState.Down | KeyState.WentDown : isCancelled ? KeyState.WentUp | KeyState.Cancelled : KeyState.WentUp;
        changes.Add(new(key, isDown, isCancelled, at));
        if (key >= Key.Shift) return;
        keysDown += isDown ? 1 : -1;
        Combine(Key.AnyKey, isDown, keysDown > 0);
        switch (key) {
            case Key.LeftShift or Key.RightShift: Combine(Key.Shift, isDown, IsHeld(Key.LeftShift) || IsHeld(Key.RightShift)); break;
            case Key.LeftAlt or Key.RightAlt: Combine(Key.Alt, isDown, IsHeld(Key.LeftAlt) || IsHeld(Key.RightAlt)); break;
            case Key.LeftCtrl or Key.RightCtrl: Combine(Key.Ctrl, isDown, IsHeld(Key.LeftCtrl) || IsHeld(Key.RightCtrl)); break;
        }
    }

    // Down with every press of one of its keys, up with the last release.
    static void Combine(Key key, bool isPress, bool isDown) {
        ref var state = ref states[(int)key];
        state = isDown ? (state | KeyState.Down | (isPress ? KeyState.WentDown : 0)) & ~KeyState.WentUp : KeyState.WentUp;
    }

    static bool IsHeld(Key key) => (states[(int)key] & KeyState.Down) != 0;

    static Vector2 Shortened(Vector2 stick) => stick.LengthSquared() > 1 ? Vector2.Normalize(stick) : stick;
}
