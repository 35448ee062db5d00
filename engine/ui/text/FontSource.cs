using System.Runtime.ExceptionServices;
using System.Runtime.InteropServices;
using Engine.Assets;
using static StbTrueTypeSharp.StbTrueType;

namespace Engine.UI;

/// <summary>A font file in memory: the characters it has, their numbers and their shapes. Any thread.</summary>
internal sealed unsafe class FontSource {
    const int MostPoints = 50_000_000;                  // of all shapes together; a font with all of Chinese has a tenth

    readonly FontTables tables;
    readonly object? owner;                             // keeps the memory
    readonly ThreadLocal<GlyphOutline> outline;

    FontSource(byte* data, int length, object? owner) {
        tables = new(data, length);
        this.owner = owner;
        outline = new(() => tables.PostScript is { } font ? new PostScriptOutline(font) : new TrueTypeOutline(tables));
    }

    /// <summary>Takes a copy of the file. Throws <see cref="InvalidDataException"/> when it is no font, or broken anywhere.</summary>
    public static FontSource Read(ReadOnlySpan<byte> file) {
        var copy = GC.AllocateUninitializedArray<byte>(file.Length, pinned: true);
        file.CopyTo(copy);
        var source = new FontSource((byte*)Marshal.UnsafeAddrOfPinnedArrayElement(copy, 0), copy.Length, copy);
        source.CheckShapes();
        return source;
    }

    /// <summary>A file that lies in the program itself, where it stays.</summary>
    public static FontSource ReadBuiltIn(string name) {
        var file = BuiltInFiles.Memory(name);
        return new((byte*)file.Address, file.Length, null);
    }

    /// <summary>From base line to base line, for letters of size 1.</summary>
    public float LineHeight => tables.LineHeight * Em;

    /// <summary>The number of a character in this file, 0 when it has none.</summary>
    public int IndexOf(int codePoint) => tables.IndexOf(codePoint);

    /// <summary>The numbers of a glyph for an em of so many pixels; its area has a size but no place yet.</summary>
    public void Measure(Glyph glyph, float size) {
        float scale = Em * size;
        var box = BoxOf(glyph.Index, scale);
        glyph.Advance = tables.AdvanceOf(glyph.Index) * scale;
        (glyph.Width, glyph.Height, glyph.BearingX, glyph.BearingY) = (box.Width, box.Height, box.X, -box.Y);
        glyph.Area = new(0, 0, box.Width, box.Height);
    }

    /// <summary>How much closer two glyphs stand than their advances say, for letters of size 1.</summary>
    public float Kerning(int first, int second) => tables.Kerning(first, second) * Em;

    float Em => 1f / tables.UnitsPerEm;

    /// <summary>The coverage of a glyph that is drawn larger: rows from the top, its box with a margin around it.</summary>
    public void Draw(int index, float size, int larger, int margin, RectInt box, byte[] ink) {
        float scale = Em * size * larger;
        var inner = BoxOf(index, scale);
        int width = (box.Width + 2 * margin) * larger, height = (box.Height + 2 * margin) * larger;
        int x = inner.X - (box.X - margin) * larger, y = inner.Y - (box.Y - margin) * larger;
        if (x < 0 || y < 0 || x + inner.Width > width || y + inner.Height > height) throw new ArgumentException($"Glyph {index} doesn't fit into {box}");
        var lines = CollectionsMarshal.AsSpan(outline.Value!.Read(index));
        if (lines.Length == 0) return;
        fixed (byte* to = ink)
        fixed (stbtt_vertex* first = lines) {
            var bitmap = new stbtt__bitmap { w = inner.Width, h = inner.Height, stride = width, pixels = to + y * width + x };
            stbtt_Rasterize(&bitmap, 0.35f, first, lines.Length, scale, scale, 0, 0, inner.X, inner.Y, 1, null, false);
        }
    }

    // In pixels, Y down from the base line.
    RectInt BoxOf(int index, float scale) {
        if (!outline.Value!.Box(index, out int left, out int bottom, out int right, out int top)) return default;
        int x = (int)MathF.Floor(left * scale), y = (int)MathF.Floor(-top * scale);
        return new(x, y, (int)MathF.Ceiling(right * scale) - x, (int)MathF.Ceiling(-bottom * scale) - y);
    }

    // On several threads, since a scene waits for its fonts.
    void CheckShapes() {
        const int share = 500;
        long points = 0;
        try {
            Parallel.For(0, (tables.GlyphCount + share - 1) / share, i => {
                var one = outline.Value!;
                long count = 0;
                for (int end = Math.Min((i + 1) * share, tables.GlyphCount), glyph = i * share; glyph < end; glyph++) count += one.Check(glyph);
                if (Interlocked.Add(ref points, count) > MostPoints)
                    throw new InvalidDataException($"the shapes of this font have more than {MostPoints} points");
            });
        } catch (AggregateException e) { ExceptionDispatchInfo.Throw(e.InnerExceptions[0]); }
    }
}
