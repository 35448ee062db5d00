namespace Engine.Inputs;

/// <summary>Takes what devices send until the next frame reads it, and knows what they have said last.</summary>
static class DeviceQueue {
    /// <summary>Fingers have numbers below this.</summary>
    public const int MostFingers = 32;

    static readonly bool[] keys = new bool[(int)Key.PadRightStick + 1];
    static readonly Vector2[] fingers = new Vector2[MostFingers];
    static Vector2? mouse;
    static uint fingersDown;

    public static readonly List<DeviceEvent> Events = [];

    /// <summary>When the device sent what is put here next; none: just now.</summary>
    public static double? SentAt { get; set; }

    static void Add(in DeviceEvent e) => Events.Add(e with { At = SentAt ?? Time.Real });

    public static bool IsDown(Key key) => keys[(int)key];
    public static bool IsFingerDown(int finger) => (fingersDown >> finger & 1) != 0;

    /// <summary>A press or release. Text fields also want to know of repeats.</summary>
    public static void PutKey(Key key, bool isDown, bool isCancelled = false) {
        if (isDown && key < Key.MouseLeft)
            TextInput.TakeKey(key, keys[(int)Key.LeftShift] || keys[(int)Key.RightShift], keys[(int)Key.LeftCtrl] || keys[(int)Key.RightCtrl]);
        if (keys[(int)key] == isDown) return;
        keys[(int)key] = isDown;
        Add(new(DeviceEventKind.Key) { Key = key, IsDown = isDown, IsCancelled = isCancelled });
    }

    /// <summary>Where the mouse is now.</summary>
    public static void PutMouse(Vector2 position) => PutMouse(position, position - (mouse ?? position));

    /// <summary>A mouse that is locked only has a movement.</summary>
    public static void TurnMouse(Vector2 movement) => PutMouse(mouse ?? Devices.Mouse, movement);

    static void PutMouse(Vector2 position, Vector2 step) {
        mouse = position;
        if (Events.Count > 0 && Events[^1] is { Kind: DeviceEventKind.Mouse } last) {
            Events[^1] = last with { Position = position, Movement = last.Movement + step };
            return;
        }
        Add(new(DeviceEventKind.Mouse) { Position = position, Movement = step });
    }

    /// <summary>The mouse has left the window: puts it just beside the nearest edge. Where it comes back is no movement.</summary>
    public static void LoseMouse() {
        if (mouse is not { } at) return;
        float left = at.X, right = Screen.Width - at.X, bottom = at.Y, top = Screen.Height - at.Y;
        float least = Math.Min(Math.Min(left, right), Math.Min(bottom, top));
        if (least >= 0) {
            if (least == left) at = at with { X = -1 };
            else if (least == right) at = at with { X = Screen.Width };
            else at = least == bottom ? at with { Y = -1 } : at with { Y = Screen.Height };
        }
        PutMouse(at, Vector2.Zero);
        mouse = null;
    }

    public static void PutWheel(Vector2 steps) => Add(new(DeviceEventKind.Wheel) { Movement = steps });

    public static void PutSticks(Vector2 left, Vector2 right) => Add(new(DeviceEventKind.Sticks) { Position = left, Movement = right });

    /// <summary>Puts a finger down, or moves it.</summary>
    public static void PutFinger(int finger, Vector2 position) {
        var step = IsFingerDown(finger) ? position - fingers[finger] : default;
        fingersDown |= 1u << finger;
        fingers[finger] = position;
        Add(new(DeviceEventKind.Finger) { Finger = finger, IsDown = true, Position = position, Movement = step });
    }

    public static void LiftFinger(int finger, bool isCancelled = false) {
        if (!IsFingerDown(finger)) return;
        fingersDown &= ~(1u << finger);
        Add(new(DeviceEventKind.Finger) { Finger = finger, Position = fingers[finger], IsCancelled = isCancelled });
    }

    /// <summary>All keys go up and all fingers are cancelled.</summary>
    public static void LetGo() {
        for (var key = Key.None + 1; key <= Key.PadRightStick; key++) if (keys[(int)key]) PutKey(key, false, isCancelled: true);
        for (int finger = 0; finger < MostFingers; finger++) LiftFinger(finger, isCancelled: true);
        PutSticks(default, default);
    }

    public static void Forget() {
        Events.Clear();
        Array.Clear(keys);
        (mouse, fingersDown, SentAt) = (null, 0, null);
    }
}
