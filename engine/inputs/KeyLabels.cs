/*
 * Gives the text to show for a key, made on first demand and kept until Forget empties the cache,
 * which WindowDevices calls when the keyboard layout changes. Make starts from the US sign and,
 * with a window, prefers what SDL names at that place in the current layout.
 */
using System.Text;
using SDL;
using static SDL.SDL3;

namespace Engine.Inputs;

/// <summary>What players read: the signs that are printed on the keys, and names for those without one.</summary>
static class KeyLabels {
    const string Signs = "`-=[]\\;',./<";             // from Backquote on

    /// <summary>
    /// In the order of Key from PadSouth to PadRightStick, since Make indexes it by the distance
    /// from PadSouth.
    /// </summary>
    static readonly string[] onPads = ["A", "B", "X", "Y", "Up", "Down", "Left", "Right", "Start", "Select", "LB", "RB", "LT", "RT", "LS", "RS"];
    static readonly string?[] labels = new string?[(int)Key.PadRightStick + 1];

    public static string Of(Key key) => (uint)key < (uint)labels.Length ? labels[(int)key] ??= Make(key) : "";

    /// <summary>Another layout has other signs.</summary>
    public static void Forget() => Array.Clear(labels);

    static string Make(Key key) {
        // The arms are tried from the top, so "<= Key.Z" sees only letters and "<= Key.Digit9"
        // only digits, where Digit7 becomes "7".
        string? sign = key switch {
            Key.None => "",
            <= Key.Z => key.ToString(),
            <= Key.Digit9 => key.ToString()[5..],
            >= Key.PadSouth => onPads[key - Key.PadSouth],
            >= Key.Backquote and <= Key.Angle => Signs[key - Key.Backquote].ToString(),
            _ => null
        };
        if (sign == null) return Spaced(key.ToString());
        if (key is Key.None or >= Key.PadSouth || AppState.Options.Mode != AppMode.Window || Screen.Window == 0) return sign;
        // From the place to the layout's key, then to its name: on a German layout Key.Z reads
        // "Y".
        string? printed = SDL_GetKeyName(SDL_GetKeyFromScancode(KeyCodes.CodeOf(key), SDL_Keymod.SDL_KMOD_NONE, true));
        return string.IsNullOrWhiteSpace(printed) ? sign : printed;
    }

    static string Spaced(string name) {
        var text = new StringBuilder();
        foreach (char c in name) {
            // LeftShift becomes "Left Shift" and Num0 "Num 0", but F10 stays whole.
            if (text.Length > 0 && (char.IsUpper(c) || char.IsDigit(c) && name.StartsWith("Num"))) text.Append(' ');
            text.Append(c);
        }
        return text.ToString();
    }
}
