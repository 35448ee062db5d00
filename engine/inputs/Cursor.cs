using Engine.Graphics;
using SDL;
using static SDL.SDL3;

namespace Engine.Inputs;

/// <summary>The arrow of the mouse. Without a window it only remembers what was set.</summary>
public static unsafe class Cursor {
    /// <summary>Whether it is shown over the window.</summary>
    public static bool Visible {
        get;
        set {
            MainThread.Check();
            field = value;
            if (Window != null) _ = value ? SDL_ShowCursor() : SDL_HideCursor();
        }
    } = true;

    /// <summary>It stays where it is while <see cref="Input.MouseMovement"/> goes on, for turning a camera.</summary>
    public static bool Locked {
        get;
        set {
            MainThread.Check();
            if (field == value) return;
            field = value;
            if (Window != null && !SDL_SetWindowRelativeMouseMode(Window, value)) Log.Warning($"The mouse can't be held in its place: {SDL_GetError()}");
        }
    }

    internal static void Forget() => (Visible, Locked) = (true, false);

    static SDL_Window* Window => App.Options.Mode == AppMode.Window ? (SDL_Window*)Screen.Window : null;
}
