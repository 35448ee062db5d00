namespace Engine.UI;

/// <summary>How letters are changed.</summary>
[Flags]
public enum FontStyle {
    /// <summary>As the font has them.</summary>
    Normal = 0,
    /// <summary>Thicker.</summary>
    Bold = 1,
    /// <summary>Leaning to the right.</summary>
    Italic = 2,
    /// <summary>A line below.</summary>
    Underline = 4,
    /// <summary>A line through the middle.</summary>
    Strike = 8,
}
