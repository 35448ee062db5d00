namespace Engine.UI;

/// <summary>Where a text stands in its box: one value for each direction.</summary>
[Flags]
public enum TextAlign {
    /// <summary>Lines begin at the left edge.</summary>
    Left = 1,
    /// <summary>Lines stand in the middle.</summary>
    Centre = 2,
    /// <summary>Lines end at the right edge.</summary>
    Right = 4,
    /// <summary>Lines that go on below fill the whole width.</summary>
    Justified = 8,
    /// <summary>The first line is at the upper edge.</summary>
    Top = 256,
    /// <summary>The lines stand half way up.</summary>
    Middle = 512,
    /// <summary>The last line is at the lower edge.</summary>
    Bottom = 1024,
}
