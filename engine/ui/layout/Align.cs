namespace Engine.UI;

/// <summary>Where things stand in a place that is larger than they are.</summary>
public enum Align {
    /// <summary>At the top, on the left.</summary>
    UpperLeft,
    /// <summary>At the top, in the middle.</summary>
    UpperCentre,
    /// <summary>At the top, on the right.</summary>
    UpperRight,
    /// <summary>Half way up, on the left.</summary>
    MiddleLeft,
    /// <summary>In the very middle.</summary>
    MiddleCentre,
    /// <summary>Half way up, on the right.</summary>
    MiddleRight,
    /// <summary>At the bottom, on the left.</summary>
    LowerLeft,
    /// <summary>At the bottom, in the middle.</summary>
    LowerCentre,
    /// <summary>At the bottom, on the right.</summary>
    LowerRight
}
