#pragma warning disable CS1591                          // the names say it
namespace Engine.Inputs;

/// <summary>Everything that can be pressed, named as on a US keyboard. Their order is fixed.</summary>
public enum Key {
    None,
    A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    Digit0, Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9,
    F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    LeftShift, RightShift, LeftAlt, RightAlt, LeftCtrl, RightCtrl, LeftMeta, RightMeta,
    Escape, Tab, CapsLock, Space, Enter, Backspace, Insert, Delete, Home, End, PageUp, PageDown, Left, Right, Up, Down,
    /// <summary>Angle: "&lt;", beside the left Shift key of some keyboards.</summary>
    Backquote, Minus, Equal, LeftBracket, RightBracket, Backslash, Semicolon, Quote, Comma, Period, Slash, Angle,
    Num0, Num1, Num2, Num3, Num4, Num5, Num6, Num7, Num8, Num9, NumPlus, NumMinus, NumTimes, NumDivide, NumPeriod, NumEnter,
    NumLock, ScrollLock, PrintScreen, Pause, Menu,
    /// <summary>Either side; AnyKey: any key of the keyboard.</summary>
    Shift, Alt, Ctrl, AnyKey,
    MouseLeft, MouseRight, MouseMiddle, MouseBack, MouseForward,
    PadSouth, PadEast, PadWest, PadNorth, PadUp, PadDown, PadLeft, PadRight, PadStart, PadSelect,
    PadLeftShoulder, PadRightShoulder, PadLeftTrigger, PadRightTrigger, PadLeftStick, PadRightStick
}
