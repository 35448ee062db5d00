namespace Engine;

/// <summary>How the screen is held.</summary>
public enum ScreenOrientation {
    /// <summary>Nobody knows.</summary>
    Unknown,
    /// <summary>Upright.</summary>
    Portrait,
    /// <summary>Upright, head down.</summary>
    UpsideDown,
    /// <summary>On its left side; a desktop.</summary>
    LandscapeLeft,
    /// <summary>On its right side.</summary>
    LandscapeRight,
    /// <summary>As the device is held.</summary>
    Auto
}

/// <summary>The window, in pixels. Headless: as last set.</summary>
public static unsafe class Screen {
    static Rect? safeArea;

    /// <summary>Pixels of the picture.</summary>
    public static int Width { get; private set; }

    /// <summary>Pixels of the picture.</summary>
    public static int Height { get; private set; }

    /// <summary>Pixels of the display that the window is on.</summary>
    public static int DisplayWidth => SdlWindow.DisplaySize(Window)?.X ?? Width;

    /// <summary>Pixels of the display that the window is on.</summary>
    public static int DisplayHeight => SdlWindow.DisplaySize(Window)?.Y ?? Height;

    /// <summary>The part that no notch hides, from the lower left; set it to try one.</summary>
    public static Rect SafeArea {
        get => safeArea ?? new(0, 0, Width, Height);
        set { safeArea = value; Changed.Tell(); }
    }

    /// <summary>LandscapeLeft on a desktop.</summary>
    public static ScreenOrientation Orientation {
        get;
        set {
            if (field == value) return;
            field = value;
            Changed.Tell();
        }
    } = ScreenOrientation.LandscapeLeft;

    /// <summary>Changes the window size, and whether it fills the display.</summary>
    public static void SetSize(int width, int height, bool fullScreen = false) {
        MainThread.Check();
        if (width < 1 || height < 1 || Math.Max(width, height) > Most)
            throw new ArgumentOutOfRangeException(nameof(width), $"A screen of {width} x {height} pixels");
        if (Window != 0) SdlWindow.Resize(Window, width, height, fullScreen);
        if (Window == 0 || !fullScreen) TakeSize(width, height);
    }

    /// <summary>Puts the window away.</summary>
    public static void Minimise() { if (Window != 0) SdlWindow.Minimise(Window); }

    /// <summary>Size, safe area or orientation have changed.</summary>
    public static event Action? Changed;

    /// <summary>The window; 0 when headless.</summary>
    internal static nint Window;

    /// <summary>Pixels a side that can be drawn.</summary>
    internal static int Most = 16384;

    /// <summary>Gets each event of the window system, before anything else sees it.</summary>
    internal static event SdlEventHandler? EventTaken;

    internal static void Pass(ref SDL.SDL_Event e) {
        try { EventTaken?.Invoke(ref e); } catch (Exception x) { Log.Exception(x); }
    }

    internal static void TakeSize(int width, int height) {
        if (width == Width && height == Height) return;
        (Width, Height) = (width, height);
        Changed.Tell();
    }

    internal static void Reset() {
        (Changed, EventTaken, safeArea, Window, Orientation) = (null, null, null, 0, ScreenOrientation.LandscapeLeft);
    }
}

/// <summary>Takes one event of the window system.</summary>
internal delegate void SdlEventHandler(ref SDL.SDL_Event e);
