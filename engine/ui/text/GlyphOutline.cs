using static StbTrueTypeSharp.StbTrueType;

namespace Engine.UI;

/// <summary>The shape of one glyph after another, read out of a font file with care. For one thread at a time.</summary>
internal abstract class GlyphOutline {
    protected const int MostPoints = 20_000;

    protected readonly List<stbtt_vertex> lines = [];

    /// <summary>The box round a glyph; false when it has no shape.</summary>
    public abstract bool Box(int glyph, out int left, out int bottom, out int right, out int top);

    /// <summary>How many points a glyph has. Throws <see cref="InvalidDataException"/> when the file is broken there.</summary>
    public abstract int Check(int glyph);

    /// <summary>The lines and curves of a glyph. Throws <see cref="InvalidDataException"/> when the file is broken there.</summary>
    public abstract List<stbtt_vertex> Read(int glyph);

    protected static InvalidDataException Broken(int glyph) => new($"the shape of glyph {glyph} is broken");
}
