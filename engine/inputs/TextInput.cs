using SDL;
using static SDL.SDL3;

namespace Engine.Inputs;

/// <summary>What text fields stand on: keys as they come, typed text, and what an input method (IME) is working on.</summary>
public static unsafe class TextInput {
    static List<Stroke> strokes = [], coming = [];
    static string composition = "", comingComposition = "", clipboard = "";
    static bool isOn;

    /// <summary>Somebody writes: keys are letters.</summary>
    public static bool IsOn => isOn;

    /// <summary>Keys that go down are told by <see cref="Strokes"/> alone: what lies over a game has them, and the game doesn't.</summary>
    public static bool HasAllKeys { get; set; }

    /// <summary>Text is typed from now on. The input method shows its choices beside the field, which may move.</summary>
    public static void Start(Rect field) {
        MainThread.Check();
        isOn = true;
        if (Window == null) return;
        float density = Math.Max(SDL_GetWindowPixelDensity(Window), 0.01f);
        var area = new SDL_Rect {
            x = (int)(field.X / density), y = (int)((Screen.Height - field.YMax) / density),
            w = (int)(field.Width / density), h = (int)(field.Height / density)
        };
        SDL_SetTextInputArea(Window, &area, 0);
        if (!SDL_TextInputActive(Window)) SDL_StartTextInput(Window);
    }

    /// <summary>Keys are keys again. What the input method has not yet accepted is lost.</summary>
    public static void Stop() {
        MainThread.Check();
        isOn = false;
        composition = comingComposition = "";
        if (Window != null) SDL_StopTextInput(Window);
    }

    /// <summary>Of this frame, as they came. Text comes only between <see cref="Start"/> and <see cref="Stop"/>.</summary>
    public static IReadOnlyList<Stroke> Strokes => strokes;

    /// <summary>Text that the input method has not yet accepted.</summary>
    public static string Composition => composition;

    /// <summary>The text that other programs see too. Without a window it only remembers what was set.</summary>
    public static string Clipboard {
        get => Window == null ? clipboard : SDL_GetClipboardText() ?? "";
        set {
            clipboard = value ?? "";
            if (Window != null && !SDL_SetClipboardText(clipboard)) Log.Warning($"The clipboard took no text: {SDL_GetError()}");
        }
    }

    // ---- for the devices: what comes counts from the next frame on ----

    internal static void TakeKey(Key key, bool shift = false, bool ctrl = false) => coming.Add(new(key, "") { Shift = shift, Ctrl = ctrl });
    internal static void TakeText(string text) {
        if (!isOn || text.Length == 0) return;
        coming.Add(new(Key.None, text));
        comingComposition = "";                         // accepted
    }
    internal static void TakeComposition(string text) { if (isOn) comingComposition = text; }

    internal static void BeginFrame() {
        (strokes, coming) = (coming, strokes);
        coming.Clear();
        composition = comingComposition;
    }

    internal static void Forget() {
        strokes.Clear();
        coming.Clear();
        (composition, comingComposition, clipboard, isOn, HasAllKeys) = ("", "", "", false, false);
    }

    static SDL_Window* Window => AppState.Options.Mode == AppMode.Window ? (SDL_Window*)Screen.Window : null;
}
