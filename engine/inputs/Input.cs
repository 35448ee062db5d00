using SDL;

namespace Engine.Inputs;

/// <summary>Keys, mouse, fingers and pads. All is read at the start of a frame and stays the same until the next one.</summary>
public static class Input {
    static readonly Key[] keyboard = [.. Enumerable.Range((int)Key.A, Key.Menu - Key.A + 1).Select(static k => (Key)k)];

    /// <summary>Whether it is held.</summary>
    public static bool IsDown(Key key) => (Devices.StateOf(key) & KeyState.Down) != 0;

    /// <summary>Whether it was pressed in this frame; then it is also down.</summary>
    public static bool WentDown(Key key) => (Devices.StateOf(key) & KeyState.WentDown) != 0;

    /// <summary>Whether anything was pressed in this frame: a key, a button of the mouse or of a pad, or the screen.</summary>
    public static bool AnyWentDown => Devices.AnyWentDown;

    /// <summary>Whether it was released in this frame.</summary>
    public static bool WentUp(Key key) => (Devices.StateOf(key) & KeyState.WentUp) != 0;

    /// <summary>
    /// Real seconds: when that happened which is being handled, such as a press; else the moment up to which all is known that the player did. Slow frames
    /// change neither.
    /// </summary>
    public static double Time => Devices.Now;

    /// <summary>Pixels from the lower left; outside the window also outside the screen. The first finger is the mouse too.</summary>
    public static Vector2 MousePosition => Devices.Mouse;

    /// <summary>Pixels in this frame.</summary>
    public static Vector2 MouseMovement => Devices.MouseMovement;

    /// <summary>Steps in this frame; Y is positive away from the player.</summary>
    public static Vector2 Wheel => Devices.Wheel;

    /// <summary>The fingers of this frame, in the order in which they began.</summary>
    public static IReadOnlyList<Touch> Touches => Devices.Touches;

    /// <summary>To try touch on a desktop: the left button also makes touches, with Alt held two that mirror each other at the middle of the screen.</summary>
    public static bool MouseIsFinger { get; set; }

    /// <summary>The left stick of all pads together, up to 1 long.</summary>
    public static Vector2 LeftStick => Devices.LeftStick;

    /// <summary>The right stick of all pads together, up to 1 long.</summary>
    public static Vector2 RightStick => Devices.RightStick;

    /// <summary>The player has a pad in the hands: it was used later than keys, mouse and fingers.</summary>
    public static bool UsesPad => Devices.UsesPad;

    /// <summary>Without a window there is always one.</summary>
    public static bool HasKeyboard => AppState.Options.Mode != AppMode.Window || SDL3.SDL_HasKeyboard();

    /// <summary>The keys of the keyboard in their order, without the combined ones.</summary>
    public static IReadOnlyList<Key> KeyboardKeys => keyboard;

    /// <summary>The text that stands for a key in bindings: "/Keyboard/w".</summary>
    public static string PathOf(Key key) => KeyPaths.Of(key);

    /// <summary>The key of such a text; "&lt;Keyboard&gt;/W" means the same. None when unknown.</summary>
    public static Key KeyAt(string path) => KeyPaths.KeyAt(path);

    /// <summary>What is printed on it in the present layout.</summary>
    public static string DisplayName(Key key) => KeyLabels.Of(key);
}
