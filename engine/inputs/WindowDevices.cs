/*
 * Turns SDL's keyboard, mouse, touch and text events into calls on DeviceQueue and TextInput, in
 * pixels from the lower left. Start subscribes Take to the screen's events, and Take handles them
 * one by one. Apart from the time it notes for each event, the only state kept here is the table
 * that gives SDL's finger ids small numbers.
 */
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Engine.Inputs;

/// <summary>Translates what the window system sends. It counts from the upper left, in units that can be larger than pixels.</summary>
static unsafe class WindowDevices {
    /// <summary>
    /// The index is the finger's number, and null marks a free one.
    /// </summary>
    static readonly SDL_FingerID?[] fingers = new SDL_FingerID?[DeviceQueue.MostFingers];

    public static void Start() {
        // Otherwise SDL would also report a touch as a mouse and a mouse as a touch, and one
        // action would count twice.
        SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0"u8);
        SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0"u8);
        X11Events.Start();
        // Handlers run in the order they subscribe, so this has to come before Pads.Start for
        // SentAt to fit a pad's event.
        Screen.EventTaken += Take;
    }

    public static void Stop() {
        X11Events.Stop();
        Array.Clear(fingers);
    }

    static void Take(ref SDL_Event e) {
        // The event's age in nanoseconds, taken off the engine's clock in seconds: 20 ms old at
        // 12.5 gives 12.48. The subtraction is unsigned, so a stamp must not lie ahead of SDL's
        // clock; X11Events clamps its own for that.
        DeviceQueue.SentAt = Time.Real - (SDL_GetTicksNS() - e.common.timestamp) / 1e9;         // pads hear of it after this
        switch (e.Type) {
            case SDL_EventType.SDL_EVENT_KEY_DOWN or SDL_EventType.SDL_EVENT_KEY_UP:
                if (KeyCodes.Of(e.key.scancode) is not Key.None and var key) DeviceQueue.PutKey(key, e.key.down);
                break;
            case SDL_EventType.SDL_EVENT_TEXT_INPUT: TextInput.TakeText(Marshal.PtrToStringUTF8((nint)e.text.text) ?? ""); break;
            case SDL_EventType.SDL_EVENT_TEXT_EDITING: TextInput.TakeComposition(Marshal.PtrToStringUTF8((nint)e.edit.text) ?? ""); break;
            case SDL_EventType.SDL_EVENT_KEYBOARD_REMOVED or SDL_EventType.SDL_EVENT_MOUSE_REMOVED:
                DeviceQueue.LetGo();                            // nobody tells which keys it held
                break;
            case SDL_EventType.SDL_EVENT_KEYMAP_CHANGED: KeyLabels.Forget(); break;

            case SDL_EventType.SDL_EVENT_MOUSE_MOTION:
                // A locked cursor has no useful place, so only its movement counts, with y turned
                // to point up.
                if (Cursor.Locked) DeviceQueue.TurnMouse(new Vector2(e.motion.xrel, -e.motion.yrel) * Density);
                else DeviceQueue.PutMouse(Place(e.motion.x, e.motion.y));
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_WHEEL: DeviceQueue.PutWheel(new(e.wheel.x, e.wheel.y)); break;
            case SDL_EventType.SDL_EVENT_WINDOW_MOUSE_LEAVE: DeviceQueue.LoseMouse(); break;
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP:
                if (ButtonOf(e.button.button) is not Key.None and var button) {
                    // The place goes first, so that the press is put where it happened even if no
                    // motion came before it.
                    if (!Cursor.Locked) DeviceQueue.PutMouse(Place(e.button.x, e.button.y));
                    DeviceQueue.PutKey(button, e.button.down);
                }
                break;

            case SDL_EventType.SDL_EVENT_FINGER_DOWN or SDL_EventType.SDL_EVENT_FINGER_MOTION:
                // Finger places are fractions of the window and need no Density: y = 0.25 at a
                // height of 1080 gives 810. A negative number means an unknown finger, or one too
                // many, and is dropped.
                if (NumberOf(e.tfinger.fingerID, isNew: e.Type == SDL_EventType.SDL_EVENT_FINGER_DOWN) is >= 0 and var finger)
                    DeviceQueue.PutFinger(finger, new(e.tfinger.x * Screen.Width, (1 - e.tfinger.y) * Screen.Height));
                break;
            case SDL_EventType.SDL_EVENT_FINGER_UP or SDL_EventType.SDL_EVENT_FINGER_CANCELED:
                if (NumberOf(e.tfinger.fingerID, isNew: false) is >= 0 and var lifted) {
                    // The number is free at once for the next finger that goes down.
                    fingers[lifted] = null;
                    DeviceQueue.LiftFinger(lifted, e.Type == SDL_EventType.SDL_EVENT_FINGER_CANCELED);
                }
                break;
        }
    }

    static float Density => SDL_GetWindowPixelDensity((SDL_Window*)Screen.Window);
    /// <summary>
    /// With a density of 2 and a height of 1080, (50, 100) becomes (100, 880).
    /// </summary>
    static Vector2 Place(float x, float y) => new(x * Density, Screen.Height - y * Density);

    /// <summary>
    /// SDL has the middle button before the right one, unlike Key, so the numbers can't simply be
    /// added to MouseLeft.
    /// </summary>
    static Key ButtonOf(byte button) => button switch {
        1 => Key.MouseLeft,
        2 => Key.MouseMiddle,
        3 => Key.MouseRight,
        4 => Key.MouseBack,
        5 => Key.MouseForward,
        _ => Key.None
    };

    // Small numbers, used again.
    static int NumberOf(SDL_FingerID id, bool isNew) {
        int known = Array.IndexOf(fingers, id);
        if (known >= 0 || !isNew) return known;
        // The lowest free number: with 0 and 1 down and 0 lifted, the next finger is 0 again. With
        // none free this is -1.
        int free = Array.IndexOf(fingers, null);
        if (free >= 0) fingers[free] = id;
        return free;
    }
}
