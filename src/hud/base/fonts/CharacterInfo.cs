using System.Numerics;

namespace HUD.Font;

/// <summary>A letter at one size: its rectangle around the pen on the base line, and its place in the texture.</summary>
public struct CharacterInfo {
    public int index { get; set; }
    /// <summary>The size that was asked for.</summary>
    public int size { get; set; }
    public FontStyle style { get; set; }
    /// <summary>From this pen to the next.</summary>
    public float advance { get; set; }
    public float minY { get; set; }
    public float maxY { get; set; }
    public float minX { get; set; }
    public float maxX { get; set; }
    public Vector2 uvBottomLeft { get; set; }
    public Vector2 uvTopLeft { get; set; }
    public Vector2 uvTopRight { get; set; }
    public Vector2 uvBottomRight { get; set; }
    /// <summary>Its height in the units of the font, whatever the size.</summary>
    public float glyphHeight { get; set; }
}
