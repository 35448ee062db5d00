/*
 * Opens gamepads as SDL reports them and merges their state into one virtual pad for DeviceQueue.
 * After Start, Take receives the window's events and updates the Pad they belong to; then Tell or
 * TellSticks goes through the whole list again and sends the combined result. What is sent is
 * therefore worked out from the state of the pads still in the list, not from the single event.
 */
using SDL;
using static SDL.SDL3;

namespace Engine.Inputs;

/// <summary>All gamepads together act as one: a button is down while it is held on any of them, and the stick that is pushed farther counts.</summary>
static unsafe class Pads {
    const float Play = 0.12f;                           // the dead zone: sticks at rest are seldom quite in the middle

    /// <summary>
    /// Held has one bit for each pad key, counted from PadSouth: PadEast is bit 1. Left and Right
    /// are raw, from -1 to 1 on each axis with up positive; the dead zone comes off only when they
    /// are sent.
    /// </summary>
    sealed class Pad { public nint Handle; public SDL_JoystickID Id; public uint Held; public Vector2 Left, Right; }

    static readonly List<Pad> pads = [];

    public static void Start() {
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_GAMEPAD)) { Log.Warning($"Game pads are not available: {SDL_GetError()}"); return; }
        isOn = true;
        Screen.EventTaken += Take;
    }
    /// <summary>
    /// True only after SDL's gamepad part has started, so that Stop ends it just once and not after
    /// a failed start.
    /// </summary>
    static bool isOn;

    public static void Stop() {
        // Handles are closed while the subsystem that owns them still runs.
        foreach (var pad in pads) SDL_CloseGamepad((SDL_Gamepad*)pad.Handle);
        pads.Clear();
        if (isOn) SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_GAMEPAD);
        isOn = false;
    }

    static void Take(ref SDL_Event e) {
        switch (e.Type) {
            case SDL_EventType.SDL_EVENT_GAMEPAD_ADDED:
                // SDL reports the buttons and axes of opened pads. Those already plugged in at the
                // start are announced by this event too.
                var handle = SDL_OpenGamepad(e.gdevice.which);
                // A pad that can't be opened isn't listed, so Find returns null for it and its
                // later events fall through.
                if (handle != null) pads.Add(new() { Handle = (nint)handle, Id = e.gdevice.which });
                break;
            case SDL_EventType.SDL_EVENT_GAMEPAD_REMOVED when Find(e.gdevice.which) is { } gone:
                SDL_CloseGamepad((SDL_Gamepad*)gone.Handle);
                // It must leave the list before the sticks and keys are told, or its last state
                // would still count. A key that another pad holds is still sent as down.
                pads.Remove(gone);
                TellSticks();
                for (var key = Key.PadSouth; key <= Key.PadRightStick; key++) if ((gone.Held >> key - Key.PadSouth & 1) != 0) Tell(key, isCancelled: true);
                break;
            case SDL_EventType.SDL_EVENT_GAMEPAD_BUTTON_DOWN or SDL_EventType.SDL_EVENT_GAMEPAD_BUTTON_UP when Find(e.gbutton.which) is { } pad:
                // Buttons without a Key, such as the guide button, are passed over.
                if (KeyOf((SDL_GamepadButton)e.gbutton.button) is not Key.None and var button) Hold(pad, button, e.gbutton.down);
                break;
            case SDL_EventType.SDL_EVENT_GAMEPAD_AXIS_MOTION when Find(e.gaxis.which) is { } pad:
                // The axis runs from -32768 to 32767, so the lowest value would come out just
                // below -1 without the Max.
                float value = Math.Max(-1, e.gaxis.value / 32767f);
                switch ((SDL_GamepadAxis)e.gaxis.axis) {
                    // Triggers are axes, but act as keys from half way on: 16384 counts as down,
                    // 16383 doesn't. They return at once, since no stick has moved.
                    case SDL_GamepadAxis.SDL_GAMEPAD_AXIS_LEFT_TRIGGER: Hold(pad, Key.PadLeftTrigger, value >= 0.5f); return;
                    case SDL_GamepadAxis.SDL_GAMEPAD_AXIS_RIGHT_TRIGGER: Hold(pad, Key.PadRightTrigger, value >= 0.5f); return;
                    case SDL_GamepadAxis.SDL_GAMEPAD_AXIS_LEFTX: pad.Left.X = value; break;
                    // SDL counts downwards; here up is positive.
                    case SDL_GamepadAxis.SDL_GAMEPAD_AXIS_LEFTY: pad.Left.Y = -value; break;
                    case SDL_GamepadAxis.SDL_GAMEPAD_AXIS_RIGHTX: pad.Right.X = value; break;
                    case SDL_GamepadAxis.SDL_GAMEPAD_AXIS_RIGHTY: pad.Right.Y = -value; break;
                }
                TellSticks();
                break;
        }
    }

    static Pad? Find(SDL_JoystickID id) {
        foreach (var pad in pads) if (pad.Id == id) return pad;
        return null;
    }

    static void Hold(Pad pad, Key key, bool isDown) {
        uint bit = 1u << key - Key.PadSouth;
        pad.Held = isDown ? pad.Held | bit : pad.Held & ~bit;
        Tell(key);
    }

    /// <summary>
    /// Down if any listed pad holds the key: letting go on one pad while another still holds it
    /// sends "down" again.
    /// </summary>
    static void Tell(Key key, bool isCancelled = false) {
        bool isDown = false;
        foreach (var pad in pads) isDown |= (pad.Held >> key - Key.PadSouth & 1) != 0;
        DeviceQueue.PutKey(key, isDown, isCancelled);
    }

    /// <summary>
    /// Each side is chosen by itself, so the left stick may come from one pad and the right from
    /// another. With equal lengths the pad listed first wins.
    /// </summary>
    static void TellSticks() {
        Vector2 left = default, right = default;
        foreach (var pad in pads) {
            if (pad.Left.LengthSquared() > left.LengthSquared()) left = pad.Left;
            if (pad.Right.LengthSquared() > right.LengthSquared()) right = pad.Right;
        }
        DeviceQueue.PutSticks(WithoutPlay(left), WithoutPlay(right));
    }

    static Vector2 WithoutPlay(Vector2 stick) {
        float length = stick.Length();
        // Stretches what lies beyond the dead zone, so that movement begins at 0 and not with a
        // jump, and full tilt stays 1: a length of 0.56 becomes 0.44 / 0.88 = 0.5. The direction
        // is kept, and the early default also avoids dividing by a length of 0.
        return length <= Play ? default : stick * ((length - Play) / (1 - Play) / length);
    }

    static Key KeyOf(SDL_GamepadButton button) => button switch {
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_SOUTH => Key.PadSouth,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_EAST => Key.PadEast,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_WEST => Key.PadWest,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_NORTH => Key.PadNorth,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_DPAD_UP => Key.PadUp,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_DPAD_DOWN => Key.PadDown,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_DPAD_LEFT => Key.PadLeft,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_DPAD_RIGHT => Key.PadRight,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_START => Key.PadStart,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_BACK => Key.PadSelect,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_LEFT_SHOULDER => Key.PadLeftShoulder,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER => Key.PadRightShoulder,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_LEFT_STICK => Key.PadLeftStick,
        SDL_GamepadButton.SDL_GAMEPAD_BUTTON_RIGHT_STICK => Key.PadRightStick,
        _ => Key.None
    };
}
