/*
 * Queues the mouse events of the window as they come and hands them out as one PointerState a
 * frame. Take and Add fill the queue, Read empties it up to the second button change and keeps the
 * position and held buttons for the next frame.
 */
using SDL;
using static SDL.SDL3;

namespace Engine.UI;

/// <summary>The mouse, straight from the events of the window. It shows one press or release a frame; what comes after it waits for the next.</summary>
static unsafe class WindowPointers {
    /// <summary>
    /// Button is a bit as in PointerState; 0 means only movement or wheel.
    /// </summary>
    struct Change { public Vector2 Position, Wheel; public int Button; public bool IsDown; }

    static readonly Queue<Change> changes = new();
    /// <summary>
    /// Outside the screen until the first event arrives.
    /// </summary>
    static Vector2 position = new(-1);
    static int held;

    public static void Start() => Screen.EventTaken += Take;

    public static void Stop() {
        changes.Clear();
        (position, held) = (new(-1), 0);
    }

    public static void Read(List<PointerState> into) {
        var state = new PointerState();
        while (changes.TryPeek(out var change)) {
            // Down and up queued together give two frames, first Pressed = 1 with Held = 1, then
            // Released = 1 with Held = 0, so a quick click isn't lost.
            if (change.Button != 0 && (state.Pressed | state.Released) != 0) break;
            changes.Dequeue();
            position = change.Position;
            state.Wheel += change.Wheel;
            if (change.Button == 0) continue;
            if (change.IsDown) (state.Pressed, held) = (change.Button, held | change.Button);
            else (state.Released, held) = (change.Button, held & ~change.Button);
        }
        (state.Position, state.Held) = (position, held);
        // Added even when nothing has changed; otherwise PointerPart would drop the mouse.
        into.Add(state);
    }

    static void Take(ref SDL_Event e) {
        switch (e.Type) {
            case SDL_EventType.SDL_EVENT_MOUSE_MOTION: Add(e.motion.x, e.motion.y); break;
            case SDL_EventType.SDL_EVENT_MOUSE_WHEEL: Add(e.wheel.mouse_x, e.wheel.mouse_y, wheel: new(e.wheel.x, e.wheel.y)); break;
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP:
                int button = e.button.Button switch { SDLButton.SDL_BUTTON_LEFT => 1, SDLButton.SDL_BUTTON_RIGHT => 2, SDLButton.SDL_BUTTON_MIDDLE => 4, _ => 0 };
                // Other buttons are left out, since 0 would pass for a movement.
                if (button != 0) Add(e.button.x, e.button.y, button, e.Type == SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN);
                break;
        }
    }

    static void Add(float x, float y, int button = 0, bool isDown = false, Vector2 wheel = default) {
        float density = SDL_GetWindowPixelDensity((SDL_Window*)Screen.Window);
        // Turns window units from the top into pixels from the bottom: density 2, height 1000 and
        // y = 100 give 800.
        changes.Enqueue(new() { Position = new(x * density, Screen.Height - y * density), Button = button, IsDown = isDown, Wheel = wheel });
    }
}
