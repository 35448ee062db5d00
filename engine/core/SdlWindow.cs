using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Engine;

/// <summary>What happens to the window, apart from its size and what is typed.</summary>
enum WindowNews { CloseAsked, FocusGained, FocusLost, PutAway, Back, MemoryLow, Dragged }

/// <summary>The window and its events.</summary>
static unsafe class SdlWindow {
    const int LeastWidth = 960, LeastHeight = 540;      // in a smaller window nobody reads a thing

    static Action<WindowNews>? tell;

    /// <summary>Opens a window that OpenGL 4.5 can draw into.</summary>
    public static nint Open(string title, int width, int height, bool offScreen, Action<WindowNews> tell) {
        SdlWindow.tell = tell;
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1"u8);
        SDL_SetHint(SDL_HINT_APP_NAME, title);
        SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"u8);          // the click that brings the window to the front counts
        SDL_SetHint(SDL_HINT_IME_IMPLEMENTED_UI, "composition"u8);     // text fields show it themselves
        // That driver needs EGL, which Windows doesn't have: there nobody sees the usual window.
        bool isHidden = offScreen && OperatingSystem.IsWindows();
        if (offScreen && !isHidden) SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen"u8);
        else SDL_ResetHint(SDL_HINT_VIDEO_DRIVER);
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO))
            throw new StartException(offScreen
                ? $"OpenGL can't start without a display ({SDL_GetError()}). {DriverAdvice}"
                : $"There is no display to open a window on ({SDL_GetError()}). Start the program from a desktop, or add --picture FILE to draw without one.");

        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 4);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 5);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_DOUBLEBUFFER, 1);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_DEPTH_SIZE, 0);           // depth belongs to the engine's own targets
        var flags = SDL_WindowFlags.SDL_WINDOW_OPENGL | SDL_WindowFlags.SDL_WINDOW_RESIZABLE | SDL_WindowFlags.SDL_WINDOW_HIGH_PIXEL_DENSITY;
        if (isHidden) flags |= SDL_WindowFlags.SDL_WINDOW_HIDDEN;
        var window = SDL_CreateWindow(title, width, height, flags);
        if (window != null) {
            if (!offScreen) {
                SDL_SetWindowMinimumSize(window, Math.Min(width, LeastWidth), Math.Min(height, LeastHeight));
                SDL_AddEventWatch(&KeepMoving, 0);
            }
            return (nint)window;
        }
        string text = $"No window for OpenGL 4.5 can be opened ({SDL_GetError()}). {DriverAdvice}";
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO);
        throw new StartException(text);
    }

    /// <summary>Task bars and window lists show it. Windows takes the one of the program file, which fits each size.</summary>
    public static void SetIcon(nint window, byte[] file) {
        if (OperatingSystem.IsWindows()) return;
        var picture = ReadIcon(file);
        if (picture == null || !SDL_SetWindowIcon((SDL_Window*)window, picture)) Log.Warning($"The window has no icon: {SDL_GetError()}");
        SDL_DestroySurface(picture);
    }

    /// <summary>The largest picture of an .ico file; none, with SDL's error, when that can't be read. The build has looked whether the file is whole.</summary>
    internal static SDL_Surface* ReadIcon(ReadOnlySpan<byte> file) {
        const int head = 14;                            // bytes, of a bitmap's file
        int largest = 0, from = 0, size = 0;
        for (int i = 0, at = 6; i < BitConverter.ToUInt16(file[4..]); i++, at += 16) {
            int width = file[at] == 0 ? 256 : file[at];
            if (width > largest) (largest, size, from) = (width, BitConverter.ToInt32(file[(at + 8)..]), BitConverter.ToInt32(file[(at + 12)..]));
        }
        var picture = file.Slice(from, size);
        if (picture[0] != 40) fixed (byte* png = picture) return SDL_LoadPNG_IO(SDL_IOFromConstMem((nint)png, (nuint)size), true);
        // A bitmap without that head. It says that it is twice as high, since a mask follows.
        var bitmap = new byte[head + size];
        int bits = picture[14], colours = BitConverter.ToInt32(picture[32..]);
        if (colours == 0 && bits <= 8) colours = 1 << bits;
        "BM"u8.CopyTo(bitmap);
        BitConverter.TryWriteBytes(bitmap.AsSpan(10), head + 40 + colours * 4);
        picture.CopyTo(bitmap.AsSpan(head));
        BitConverter.TryWriteBytes(bitmap.AsSpan(head + 8), BitConverter.ToInt32(picture[8..]) / 2);
        fixed (byte* bmp = bitmap) return SDL_LoadBMP_IO(SDL_IOFromConstMem((nint)bmp, (nuint)bitmap.Length), true);
    }

    /// <summary>What to do about a missing or old driver.</summary>
    public static string DriverAdvice =>
        OperatingSystem.IsWindows() ? "Update the driver of the graphics card." : "Update the graphics driver; on Debian, install libegl1 and libgl1-mesa-dri.";

    // While somebody drags the window, some systems hold the program inside the call that takes events. They ask for a new picture now and then.
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static SDLBool KeepMoving(nint _, SDL_Event* e) {
        if (e->Type == SDL_EventType.SDL_EVENT_WINDOW_EXPOSED && e->window.data1 != 0) tell.Tell(WindowNews.Dragged);
        return true;
    }

    public static void Close(nint window) {
        SDL_RemoveEventWatch(&KeepMoving, 0);
        SDL_DestroyWindow((SDL_Window*)window);
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO);
    }

    public static Vector2Int Size(nint window) {
        int w, h;
        SDL_GetWindowSizeInPixels((SDL_Window*)window, &w, &h);
        return new(w, h);
    }

    public static Vector2Int? DisplaySize(nint window) {
        if (window == 0) return null;
        var mode = SDL_GetDesktopDisplayMode(SDL_GetDisplayForWindow((SDL_Window*)window));
        return mode == null ? null : new((int)(mode->w * mode->pixel_density), (int)(mode->h * mode->pixel_density));
    }

    public static void Resize(nint window, int width, int height, bool fullScreen) {
        SDL_SetWindowFullscreen((SDL_Window*)window, fullScreen);
        if (fullScreen) return;
        float density = SDL_GetWindowPixelDensity((SDL_Window*)window);
        if (density <= 0) density = 1;
        SDL_SetWindowSize((SDL_Window*)window, (int)(width / density), (int)(height / density));
    }

    public static void Minimise(nint window) => SDL_MinimizeWindow((SDL_Window*)window);

    /// <summary>Takes everything that has happened since the last call.</summary>
    public static void TakeEvents(nint window) {
        SDL_Event e;
        while (SDL_PollEvent(&e)) {
            bool isOfWindow = e.Type is >= SDL_EventType.SDL_EVENT_WINDOW_FIRST and <= SDL_EventType.SDL_EVENT_WINDOW_LAST;
            if (isOfWindow && e.window.windowID != SDL_GetWindowID((SDL_Window*)window)) continue;      // one that nobody sees
            Screen.Pass(ref e);
            switch (e.Type) {
                case SDL_EventType.SDL_EVENT_QUIT: tell.Tell(WindowNews.CloseAsked); break;
                case SDL_EventType.SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED: Screen.TakeSize(e.window.data1, e.window.data2); break;
                case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_GAINED: tell.Tell(WindowNews.FocusGained); break;
                case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST: tell.Tell(WindowNews.FocusLost); break;
                case SDL_EventType.SDL_EVENT_WINDOW_MINIMIZED: tell.Tell(WindowNews.PutAway); break;
                case SDL_EventType.SDL_EVENT_WINDOW_RESTORED: tell.Tell(WindowNews.Back); break;
                case SDL_EventType.SDL_EVENT_LOW_MEMORY: tell.Tell(WindowNews.MemoryLow); break;
            }
        }
    }
}
