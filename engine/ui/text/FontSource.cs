using System.Buffers.Binary;
using Engine.Assets;
using StbTrueTypeSharp;
using static StbTrueTypeSharp.StbTrueType;

namespace Engine.UI;

/// <summary>A font file in memory: the characters it has, their numbers and their shapes. Any thread.</summary>
internal sealed unsafe class FontSource {
    readonly byte* data;
    readonly object? owner;                             // keeps the memory
    readonly stbtt_fontinfo info;
    readonly ThreadLocal<stbtt_fontinfo> painter;       // reading an outline moves marks in it

    /// <summary>Reads the file in place. Throws <see cref="InvalidDataException"/> when it is none.</summary>
    FontSource(byte* data, int length, object? owner) {
        this.data = data;
        this.owner = owner;
        CheckTables(new(data, length));
        info = Open();
        painter = new(Open);
        int ascent, descent, gap;
        stbtt_GetFontVMetrics(info, &ascent, &descent, &gap);
        LineHeight = (ascent - descent + gap) * EmScale;
    }

    /// <summary>Takes a copy of the file.</summary>
    public static FontSource Read(ReadOnlySpan<byte> file) {
        var copy = GC.AllocateUninitializedArray<byte>(file.Length, pinned: true);
        file.CopyTo(copy);
        return new((byte*)System.Runtime.InteropServices.Marshal.UnsafeAddrOfPinnedArrayElement(copy, 0), copy.Length, copy);
    }

    /// <summary>A file that lies in the program itself, where it stays.</summary>
    public static FontSource ReadBuiltIn(string name) {
        var file = BuiltInFiles.Memory(name);
        return new((byte*)file.Address, file.Length, null);
    }

    /// <summary>From base line to base line, for letters of size 1.</summary>
    public float LineHeight { get; }

    /// <summary>The number of a character in this file, 0 when it has none.</summary>
    public int IndexOf(int codePoint) => stbtt_FindGlyphIndex(info, codePoint);

    /// <summary>The numbers of a glyph for an em of so many pixels; its area has a size but no place yet.</summary>
    public void Measure(Glyph glyph, float size) {
        int advance, bearing, left, top, right, bottom;
        float scale = EmScale * size;
        stbtt_GetGlyphHMetrics(info, glyph.Index, &advance, &bearing);
        stbtt_GetGlyphBitmapBox(info, glyph.Index, scale, scale, &left, &top, &right, &bottom);
        glyph.Advance = advance * scale;
        (glyph.Width, glyph.Height, glyph.BearingX, glyph.BearingY) = (right - left, bottom - top, left, -top);
        glyph.Area = new(0, 0, right - left, bottom - top);
    }

    /// <summary>How much closer two glyphs stand than their advances say, for letters of size 1.</summary>
    public float Kerning(int first, int second) => stbtt_GetGlyphKernAdvance(info, first, second) * EmScale;

    /// <summary>The coverage of a glyph that is drawn larger: rows from the top, its box with a margin around it.</summary>
    public void Draw(int index, float size, int larger, int margin, RectInt box, byte[] ink) {
        var font = painter.Value!;
        float scale = EmScale * size * larger;
        int left, top, right, bottom, width = (box.Width + 2 * margin) * larger;
        stbtt_GetGlyphBitmapBox(font, index, scale, scale, &left, &top, &right, &bottom);
        int x = left - (box.X - margin) * larger, y = top - (box.Y - margin) * larger;
        fixed (byte* to = ink) stbtt_MakeGlyphBitmap(font, to + y * width + x, right - left, bottom - top, width, scale, scale, index);
    }

    float EmScale => stbtt_ScaleForMappingEmToPixels(info, 1);

    stbtt_fontinfo Open() {
        var font = new stbtt_fontinfo();
        int start = stbtt_GetFontOffsetForIndex(data, 0);
        if (start < 0 || stbtt_InitFont(font, data, start) == 0) throw new InvalidDataException("this is no TrueType font, or it has no characters");
        return font;
    }

    // What reads the file later trusts its table of contents.
    static void CheckTables(ReadOnlySpan<byte> file) {
        if (file.Length < 16) throw new InvalidDataException("this is no font");
        int start = file.StartsWith("ttcf"u8) ? BinaryPrimitives.ReadInt32BigEndian(file[12..]) : 0;
        if (start < 0 || start > file.Length - 12) throw new InvalidDataException("this font is cut off");
        int count = BinaryPrimitives.ReadUInt16BigEndian(file[(start + 4)..]);
        if (start + 12 + count * 16 > file.Length) throw new InvalidDataException("this font is cut off");
        for (int i = 0; i < count; i++) {
            var entry = file.Slice(start + 12 + i * 16, 16);
            long end = (long)BinaryPrimitives.ReadUInt32BigEndian(entry[8..]) + BinaryPrimitives.ReadUInt32BigEndian(entry[12..]);
            if (end > file.Length) throw new InvalidDataException("this font is cut off");
        }
    }
}
