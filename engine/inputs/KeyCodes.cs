/*
 * Translates between SDL's scancodes, which name a place on the keyboard whatever the layout, and
 * the engine's own keys. A single table, built once by Make when the class is first used, serves
 * both directions: Of indexes it by scancode, and CodeOf searches it for the key. WindowDevices
 * and WindowKeys go through Of for each key event, while KeyLabels uses CodeOf to ask what is
 * printed at a place.
 */
using SDL;

namespace Engine.Inputs;

/// <summary>The keys behind the numbers that SDL gives the places of a keyboard.</summary>
internal static class KeyCodes {
    /// <summary>
    /// Indexed by scancode. Places that Make doesn't fill stay Key.None, the enum's zero value.
    /// </summary>
    static readonly Key[] keys = Make();

    /// <summary>
    /// The casts to uint let one comparison refuse negative codes as well as those past the end, so
    /// an unknown code gives Key.None.
    /// </summary>
    public static Key Of(SDL_Scancode code) => (uint)code < (uint)keys.Length ? keys[(int)code] : Key.None;
    /// <summary>
    /// A linear search that gives the lowest scancode of a key: Backslash is entered twice and
    /// comes back as SDL_SCANCODE_BACKSLASH. Keys without a place, such as MouseLeft or the
    /// combined Shift, give -1, which Max turns into 0, SDL's unknown scancode.
    /// </summary>
    public static SDL_Scancode CodeOf(Key key) => (SDL_Scancode)Math.Max(0, Array.IndexOf(keys, key));

    static Key[] Make() {
        // Right Meta has the highest scancode entered here. A key with a higher one needs a longer
        // array, or the writes below throw.
        var all = new Key[(int)SDL_Scancode.SDL_SCANCODE_RGUI + 1];
        Row(SDL_Scancode.SDL_SCANCODE_A, Key.A, 26);
        // Only 1 to 9 run in step. SDL puts 0 after 9 and Key puts Digit0 before Digit1, so both
        // zeros are entered singly below.
        Row(SDL_Scancode.SDL_SCANCODE_1, Key.Digit1, 9);
        Row(SDL_Scancode.SDL_SCANCODE_F1, Key.F1, 12);
        Row(SDL_Scancode.SDL_SCANCODE_KP_1, Key.Num1, 9);
        foreach (var (code, key) in (ReadOnlySpan<(SDL_Scancode, Key)>)[
            (SDL_Scancode.SDL_SCANCODE_0, Key.Digit0), (SDL_Scancode.SDL_SCANCODE_KP_0, Key.Num0),
            (SDL_Scancode.SDL_SCANCODE_LSHIFT, Key.LeftShift), (SDL_Scancode.SDL_SCANCODE_RSHIFT, Key.RightShift), (SDL_Scancode.SDL_SCANCODE_LALT, Key.LeftAlt), (SDL_Scancode.SDL_SCANCODE_RALT, Key.RightAlt),
            (SDL_Scancode.SDL_SCANCODE_LCTRL, Key.LeftCtrl), (SDL_Scancode.SDL_SCANCODE_RCTRL, Key.RightCtrl), (SDL_Scancode.SDL_SCANCODE_LGUI, Key.LeftMeta), (SDL_Scancode.SDL_SCANCODE_RGUI, Key.RightMeta),
            (SDL_Scancode.SDL_SCANCODE_ESCAPE, Key.Escape), (SDL_Scancode.SDL_SCANCODE_TAB, Key.Tab), (SDL_Scancode.SDL_SCANCODE_CAPSLOCK, Key.CapsLock), (SDL_Scancode.SDL_SCANCODE_SPACE, Key.Space),
            (SDL_Scancode.SDL_SCANCODE_RETURN, Key.Enter), (SDL_Scancode.SDL_SCANCODE_BACKSPACE, Key.Backspace), (SDL_Scancode.SDL_SCANCODE_INSERT, Key.Insert), (SDL_Scancode.SDL_SCANCODE_DELETE, Key.Delete),
            (SDL_Scancode.SDL_SCANCODE_HOME, Key.Home), (SDL_Scancode.SDL_SCANCODE_END, Key.End), (SDL_Scancode.SDL_SCANCODE_PAGEUP, Key.PageUp), (SDL_Scancode.SDL_SCANCODE_PAGEDOWN, Key.PageDown),
            (SDL_Scancode.SDL_SCANCODE_LEFT, Key.Left), (SDL_Scancode.SDL_SCANCODE_RIGHT, Key.Right), (SDL_Scancode.SDL_SCANCODE_UP, Key.Up), (SDL_Scancode.SDL_SCANCODE_DOWN, Key.Down),
            (SDL_Scancode.SDL_SCANCODE_GRAVE, Key.Backquote), (SDL_Scancode.SDL_SCANCODE_MINUS, Key.Minus), (SDL_Scancode.SDL_SCANCODE_EQUALS, Key.Equal), (SDL_Scancode.SDL_SCANCODE_LEFTBRACKET, Key.LeftBracket),
            (SDL_Scancode.SDL_SCANCODE_RIGHTBRACKET, Key.RightBracket), (SDL_Scancode.SDL_SCANCODE_BACKSLASH, Key.Backslash), (SDL_Scancode.SDL_SCANCODE_NONUSHASH, Key.Backslash), (SDL_Scancode.SDL_SCANCODE_SEMICOLON, Key.Semicolon),
            (SDL_Scancode.SDL_SCANCODE_APOSTROPHE, Key.Quote), (SDL_Scancode.SDL_SCANCODE_COMMA, Key.Comma), (SDL_Scancode.SDL_SCANCODE_PERIOD, Key.Period), (SDL_Scancode.SDL_SCANCODE_SLASH, Key.Slash),
            (SDL_Scancode.SDL_SCANCODE_NONUSBACKSLASH, Key.Angle), (SDL_Scancode.SDL_SCANCODE_KP_PLUS, Key.NumPlus), (SDL_Scancode.SDL_SCANCODE_KP_MINUS, Key.NumMinus), (SDL_Scancode.SDL_SCANCODE_KP_MULTIPLY, Key.NumTimes),
            (SDL_Scancode.SDL_SCANCODE_KP_DIVIDE, Key.NumDivide), (SDL_Scancode.SDL_SCANCODE_KP_PERIOD, Key.NumPeriod), (SDL_Scancode.SDL_SCANCODE_KP_ENTER, Key.NumEnter), (SDL_Scancode.SDL_SCANCODE_NUMLOCKCLEAR, Key.NumLock),
            (SDL_Scancode.SDL_SCANCODE_SCROLLLOCK, Key.ScrollLock), (SDL_Scancode.SDL_SCANCODE_PRINTSCREEN, Key.PrintScreen), (SDL_Scancode.SDL_SCANCODE_PAUSE, Key.Pause), (SDL_Scancode.SDL_SCANCODE_APPLICATION, Key.Menu)])
            all[(int)code] = key;
        return all;

        // Relies on both enums counting up together: first + 2 with Key.A + 2 enters C. Reordering
        // such a run in Key would shift its keys silently.
        void Row(SDL_Scancode first, Key key, int count) { for (int i = 0; i < count; i++) all[(int)first + i] = key + i; }
    }
}
