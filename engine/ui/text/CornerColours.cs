namespace Engine.UI;

/// <summary>A colour for each corner.</summary>
[Stored]
public partial record struct CornerColours {
    /// <summary>One of the four.</summary>
    public Colour TopLeft, TopRight, BottomLeft, BottomRight;

    /// <summary>White everywhere: changes nothing.</summary>
    internal static CornerColours White => new() { TopLeft = Colour.White, TopRight = Colour.White, BottomLeft = Colour.White, BottomRight = Colour.White };
}
