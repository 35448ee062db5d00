namespace Engine.Inputs;

/// <summary>As if a device had sent it; all counts from the next frame on.</summary>
public static class SimulatedInput {
    /// <summary>Presses a key of any device. A combined key stands for that on the left side.</summary>
    public static void Press(Key key) => DeviceQueue.PutKey(Single(key), true);

    /// <summary>Lets it go again.</summary>
    public static void Release(Key key) => DeviceQueue.PutKey(Single(key), false);

    /// <summary>Moves the mouse there, presses and releases. Takes two frames.</summary>
    public static void Click(float x, float y, Key button = Key.MouseLeft) {
        MoveMouse(x, y);
        Press(button);
        Release(button);
    }

    /// <summary>Pixels from the lower left.</summary>
    public static void MoveMouse(float x, float y) { MainThread.Check(); DeviceQueue.PutMouse(new(x, y)); }

    /// <summary>Positive: away from the player.</summary>
    public static void TurnWheel(float steps) { MainThread.Check(); DeviceQueue.PutWheel(new(0, steps)); }

    /// <summary>Puts a finger down, or moves it.</summary>
    public static void Touch(int finger, float x, float y) => DeviceQueue.PutFinger(Checked(finger), new(x, y));

    /// <summary>Takes it off again.</summary>
    public static void Lift(int finger) => DeviceQueue.LiftFinger(Checked(finger));

    /// <summary>Both sticks of a pad.</summary>
    public static void MoveSticks(Vector2 left, Vector2 right) { MainThread.Check(); DeviceQueue.PutSticks(left, right); }

    /// <summary>Text as the keyboard or an input method gives it.</summary>
    public static void Type(string text) { MainThread.Check(); TextInput.TakeText(text); }

    /// <summary>Text that the input method is still working on.</summary>
    public static void Compose(string text) { MainThread.Check(); TextInput.TakeComposition(text); }

    static Key Single(Key key) {
        MainThread.Check();
        if (key is <= Key.None or > Key.PadRightStick) throw new ArgumentOutOfRangeException(nameof(key), key, "Not a key");
        return key switch { Key.Shift => Key.LeftShift, Key.Alt => Key.LeftAlt, Key.Ctrl => Key.LeftCtrl, Key.AnyKey => Key.Space, _ => key };
    }

    static int Checked(int finger) {
        MainThread.Check();
        if ((uint)finger >= DeviceQueue.MostFingers)
            throw new ArgumentOutOfRangeException(nameof(finger), finger, $"Fingers are numbered from 0 to {DeviceQueue.MostFingers - 1}");
        return finger;
    }
}
