namespace Engine.UI;

/// <summary>Glyph tables kept outside the font.</summary>
public interface IGlyphSource {
    /// <summary>There is something to ask.</summary>
    bool IsValid { get; }
    /// <summary>True when a table has the character.</summary>
    bool Has(int layer, int codePoint);
    /// <summary>Fills all but the code point; false when the table doesn't have it.</summary>
    bool Read(int layer, int codePoint, Glyph glyph);
}
