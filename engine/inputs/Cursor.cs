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

    /// <summary>
    /// The mouse lock: it stays where it is while <see cref="Input.MouseMovement"/> goes on, for turning a camera. While another program has the
    /// focus the mouse is free, and this is false; with the focus the lock comes back.
    /// </summary>
    public static bool Locked {
        get;
        set {
            MainThread.Check();
            isWanted = value;
            value &= AppState.HasFocus;
            if (field == value) return;
            field = value;
            if (Window == null) return;
            if (!SDL_SetWindowRelativeMouseMode(Window, value)) Log.Warning($"The mouse can't be held in its place: {SDL_GetError()}");
            if (value || !AppState.HasFocus) return;                                // it is the other program's now
            float density = Math.Max(SDL_GetWindowPixelDensity(Window), 0.01f);     // SDL has moved it all the while
            SDL_WarpMouseInWindow(Window, Input.MousePosition.X / density, (Screen.Height - Input.MousePosition.Y) / density);
        }
    }
    static bool isWanted;

    /// <summary>The window got or lost the focus.</summary>
    internal static void FollowFocus() => Locked = isWanted;

    /// <summary>
    /// Gives it a picture, drawn this many pixels high; none: the system's arrow. The hot point is counted in pixels of the image, from its upper left
    /// corner.
    /// </summary>
    public static void Set(Texture? image, int height = 32, float hotX = 0, float hotY = 0) {
        MainThread.Check();
        state = (image, height, hotX, hotY);
        if (Window == null) return;
        var before = picture;
        picture = image.Alive() ? Make(image, Math.Clamp(height, 1, 256), hotX, hotY) : null;
        SDL_SetCursor(picture != null ? picture : SDL_GetDefaultCursor());
        if (before != null) SDL_DestroyCursor(before);
    }
    static SDL_Cursor* picture;
    static (Texture?, int, float, float) state = (null, 32, 0, 0);

    /// <summary>What <see cref="Set"/> was given.</summary>
    public static (Texture? Image, int Height, float HotX, float HotY) State { get => state; set => Set(value.Image, value.Height, value.HotX, value.HotY); }

    internal static void Forget() {
        Set(null);
        (Visible, Locked) = (true, false);
    }

    static SDL_Cursor* Make(Texture image, int height, float hotX, float hotY) {
        var copy = Texture2D.CopyOf(image);
        var (w, h) = (copy.Width, copy.Height);
        float scale = height / (float)h;
        var surface = SDL_CreateSurface(w, h, SDL_PixelFormat.SDL_PIXELFORMAT_ABGR8888);        // R, G, B, A in memory
        SDL_Surface* scaled = null;
        SDL_Cursor* cursor = null;
        if (surface != null) {
            var pixels = copy.Pixels.Span;
            for (int row = 0; row < h; row++)           // ours begin at the bottom
                pixels.Slice((h - 1 - row) * w * 4, w * 4).CopyTo(new Span<byte>((byte*)surface->pixels + row * surface->pitch, w * 4));
            int width = Math.Max(1, (int)MathF.Round(w * scale));
            scaled = SDL_ScaleSurface(surface, width, height, SDL_ScaleMode.SDL_SCALEMODE_LINEAR);
            if (scaled != null)
                cursor = SDL_CreateColorCursor(scaled, (int)Calc.Clamp(hotX * scale, 0, width - 1), (int)Calc.Clamp(hotY * scale, 0, height - 1));
        }
        if (cursor == null) Log.Warning($"\"{image.Name}\" can't be a cursor: {SDL_GetError()}", image);
        SDL_DestroySurface(scaled);
        SDL_DestroySurface(surface);
        copy.DestroyNow();
        return cursor;
    }

    static SDL_Window* Window => AppState.Options.Mode == AppMode.Window ? (SDL_Window*)Screen.Window : null;
}
