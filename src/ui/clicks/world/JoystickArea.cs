namespace Client.UI;

/// <summary>Which part of the screen takes the finger for a stick.</summary>
public enum JoystickArea {
    /// <summary>Wherever it was put.</summary>
    UserDefined,
    FullScreen, Left, Right, Top, Bottom, TopLeft, TopRight, BottomLeft, BottomRight
}
