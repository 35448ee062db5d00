namespace Engine.UI;

/// <summary>A character of a font: its numbers and its place in the atlas.</summary>
public sealed class Glyph {
    /// <summary>The character.</summary>
    public int CodePoint;
    /// <summary>Its number in the font file.</summary>
    public int Index;
    /// <summary>That is the file of another font.</summary>
    internal bool IsBorrowed;
    /// <summary>Enlarges it.</summary>
    public float Scale = 1;
    /// <summary>The size of what is drawn.</summary>
    public float Width, Height;
    /// <summary>From the pen on the base line to the upper left corner.</summary>
    public float BearingX, BearingY;
    /// <summary>From this pen to the next.</summary>
    public float Advance;
    /// <summary>In the atlas, from its lower left, without the margin.</summary>
    public RectInt Area;
}
