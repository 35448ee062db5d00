namespace Client.Stage;

/// <summary>The sides that figures can turn to the camera, as sprites do.</summary>
public enum Visible_Toward_Enum {
    Bottom = 1, BottomLeft, Left, TopLeft, Top, TopRight, Right, BottomRight,
    /// <summary>Not held in any.</summary>
    None
}
