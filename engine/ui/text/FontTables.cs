using System.Buffers.Binary;

namespace Engine.UI;

/// <summary>
/// What a font file says about its characters: their glyphs, widths and distances. The file may come from anywhere, so every table is
/// checked when it is opened, and a place outside of its table reads as 0. Any thread.
/// </summary>
internal sealed unsafe class FontTables {
    const int MostPairLists = 4096;

    readonly record struct Table(int Start, int Length);

    readonly byte* data;
    readonly Dictionary<uint, Table> tables = [];
    readonly Table characters, widths, kern, pairs, places, shapes;
    readonly int wideGlyphs;                            // the first ones; all after them are as wide as the last of these
    readonly bool hasLongPlaces;
    readonly List<int> pairLists = [];                  // where they begin within their table

    /// <summary>Throws <see cref="InvalidDataException"/> when this is no font, or a broken one.</summary>
    public FontTables(byte* data, int length) {
        this.data = data;
        ReadContents(new(data, length));
        Table head = Need("head"u8, 54), lines = Need("hhea"u8, 36);
        GlyphCount = U16(Need("maxp"u8, 6), 4);
        (UnitsPerEm, hasLongPlaces) = (U16(head, 18), U16(head, 50) != 0);
        if (UnitsPerEm is < 16 or > 16384) throw new InvalidDataException($"this font has {UnitsPerEm} units an em");
        LineHeight = S16(lines, 4) - S16(lines, 6) + S16(lines, 8);

        wideGlyphs = U16(lines, 34);
        if (wideGlyphs == 0 || wideGlyphs > GlyphCount) throw new InvalidDataException($"this font has {GlyphCount} glyphs and {wideGlyphs} widths");
        widths = Need("hmtx"u8, wideGlyphs * 4);
        if (tables.TryGetValue(Tag("CFF "u8), out var outlines) && !tables.ContainsKey(Tag("glyf"u8))) {
            PostScript = new(data + outlines.Start, outlines.Length);
            if (PostScript.Count < GlyphCount) throw new InvalidDataException($"this font has {GlyphCount} glyphs and {PostScript.Count} shapes");
        } else {
            shapes = Need("glyf"u8, 0);
            places = Need("loca"u8, (GlyphCount + 1) * (hasLongPlaces ? 4 : 2));
            for (int i = 0, last = 0; i <= GlyphCount; i++) {
                long place = PlaceOf(i);
                if (place < last || place > shapes.Length) throw new InvalidDataException($"glyph {i} of this font lies outside of it");
                last = (int)place;
            }
        }
        characters = Characters(Need("cmap"u8, 4));
        kern = tables.GetValueOrDefault(Tag("kern"u8));
        pairs = tables.GetValueOrDefault(Tag("GPOS"u8));
        FindPairLists();
    }

    /// <summary>Where the shapes lie when they are no TrueType outlines.</summary>
    public PostScriptFont? PostScript { get; }

    /// <summary>The size that all numbers of the file are given in.</summary>
    public int UnitsPerEm { get; }

    /// <summary>From base line to base line.</summary>
    public int LineHeight { get; }

    /// <summary>How many shapes it has.</summary>
    public int GlyphCount { get; }

    /// <summary>How far the pen moves on.</summary>
    public int AdvanceOf(int glyph) => U16(widths, Math.Min(glyph, wideGlyphs - 1) * 4);

    /// <summary>What the file says about the shape of a glyph; nothing for one without a shape.</summary>
    public ReadOnlySpan<byte> ShapeOf(int glyph) {
        if ((uint)glyph >= (uint)GlyphCount) return default;
        int start = (int)PlaceOf(glyph), end = (int)PlaceOf(glyph + 1);
        return new(data + shapes.Start + start, end - start);
    }

    long PlaceOf(int glyph) => hasLongPlaces ? U32(places, glyph * 4) : U16(places, glyph * 2) * 2;

    // ---- the contents ----

    void ReadContents(ReadOnlySpan<byte> file) {
        if (file.Length < 16) throw new InvalidDataException("this is no font");
        int start = file.StartsWith("ttcf"u8) ? BinaryPrimitives.ReadInt32BigEndian(file[12..]) : 0;
        if (start < 0 || start > file.Length - 12) throw new InvalidDataException("this font is cut off");
        if (BinaryPrimitives.ReadUInt32BigEndian(file[start..]) is not (0x00010000 or 0x74727565 or 0x4F54544F))
            throw new InvalidDataException("this is no font");
        int count = BinaryPrimitives.ReadUInt16BigEndian(file[(start + 4)..]);
        if (start + 12 + count * 16 > file.Length) throw new InvalidDataException("this font is cut off");
        for (int i = 0; i < count; i++) {
            var entry = file.Slice(start + 12 + i * 16, 16);
            uint from = BinaryPrimitives.ReadUInt32BigEndian(entry[8..]), length = BinaryPrimitives.ReadUInt32BigEndian(entry[12..]);
            if ((long)from + length > file.Length) throw new InvalidDataException("this font is cut off");
            tables.TryAdd(Tag(entry), new((int)from, (int)length));
        }
    }

    static uint Tag(ReadOnlySpan<byte> name) => BinaryPrimitives.ReadUInt32BigEndian(name);

    Table Need(ReadOnlySpan<byte> name, int length) =>
        tables.TryGetValue(Tag(name), out var table) && table.Length >= length ? table
        : throw new InvalidDataException($"this font has no whole table \"{System.Text.Encoding.ASCII.GetString(name)}\"");

    int U16(in Table table, int at) =>
        (uint)at <= (uint)table.Length - 2 && table.Length >= 2 ? BinaryPrimitives.ReadUInt16BigEndian(new(data + table.Start + at, 2)) : 0;
    int S16(in Table table, int at) => (short)U16(table, at);
    uint U32(in Table table, int at) => (uint)U16(table, at) << 16 | (uint)U16(table, at + 2);

    // ---- from characters to glyphs ----

    /// <summary>The glyph of a character, 0 when it has none.</summary>
    public int IndexOf(int codePoint) {
        int glyph = U16(characters, 0) switch {
            0 => codePoint < Math.Min(characters.Length - 6, 256) ? data[characters.Start + 6 + codePoint] : 0,
            4 => InSegments(codePoint),
            6 => codePoint - U16(characters, 6) is >= 0 and var i && i < U16(characters, 8) ? U16(characters, 10 + i * 2) : 0,
            12 => InGroups(codePoint, rises: true),
            _ => InGroups(codePoint, rises: false),
        };
        return glyph < GlyphCount ? glyph : 0;
    }

    // The last list that is meant for Unicode.
    Table Characters(in Table all) {
        Table found = default;
        int count = Math.Min(U16(all, 2), (all.Length - 4) / 8);
        for (int i = 0; i < count; i++) {
            int platform = U16(all, 4 + i * 8), encoding = U16(all, 6 + i * 8);
            uint at = U32(all, 8 + i * 8);
            if (at >= all.Length || !(platform == 0 || platform == 3 && encoding is 1 or 10)) continue;
            var list = new Table(all.Start + (int)at, all.Length - (int)at);
            if (U16(list, 0) is 0 or 4 or 6 or 12 or 13) found = list;
        }
        return found.Length > 16 ? found : throw new InvalidDataException("this font has no list of its characters");
    }

    int InSegments(int codePoint) {
        int count = U16(characters, 6) / 2, low = 0, high = count - 1;
        if (codePoint > 0xFFFF || count == 0) return 0;
        while (low < high) {                            // the first that ends behind it
            int middle = (low + high) / 2;
            if (U16(characters, 14 + middle * 2) < codePoint) low = middle + 1; else high = middle;
        }
        int starts = 16 + count * 2, first = U16(characters, starts + low * 2);
        if (codePoint < first || codePoint > U16(characters, 14 + low * 2)) return 0;
        int shift = U16(characters, starts + (count + low) * 2), at = starts + (count * 2 + low) * 2, list = U16(characters, at);
        if (list == 0) return codePoint + shift & 0xFFFF;
        int glyph = U16(characters, at + list + (codePoint - first) * 2);
        return glyph == 0 ? 0 : glyph + shift & 0xFFFF;
    }

    int InGroups(int codePoint, bool rises) {
        int low = 0, high = (int)Math.Min(U32(characters, 12), (characters.Length - 16) / 12) - 1;
        while (low <= high) {
            int middle = (low + high) / 2, at = 16 + middle * 12;
            uint first = U32(characters, at), last = U32(characters, at + 4);
            if (codePoint < first) high = middle - 1;
            else if (codePoint > last) low = middle + 1;
            else return (int)Math.Min(U32(characters, at + 8) + (rises ? codePoint - first : 0), int.MaxValue);
        }
        return 0;
    }

    // ---- pairs that stand closer ----

    /// <summary>How much farther the second of two glyphs stands than their widths say; mostly less than 0.</summary>
    public int Kerning(int first, int second) {
        if (pairs.Length == 0) return KerningOfOldFonts(first, second);
        foreach (int list in pairLists) {
            int covered = Covered(list + U16(pairs, list + 2), first);
            if (covered < 0) continue;
            if (U16(pairs, list) == 2) return OfClasses(list, first, second);
            if (OfGlyphs(list, covered, second) is { } own) return own;             // what is no exception stands in a later list
        }
        return 0;
    }

    // Lists that move the second glyph to the side and do nothing else.
    void FindPairLists() {
        if (U32(pairs, 0) != 0x00010000) return;
        int lookups = U16(pairs, 8);
        for (int i = 0; i < U16(pairs, lookups); i++) {
            int lookup = lookups + U16(pairs, lookups + 2 + i * 2);
            if (U16(pairs, lookup) != 2) continue;
            for (int k = 0; k < U16(pairs, lookup + 4); k++) {
                int list = lookup + U16(pairs, lookup + 6 + k * 2);
                if (U16(pairs, list) is not (1 or 2) || U16(pairs, list + 4) != 4 || U16(pairs, list + 6) != 0) continue;
                if (pairLists.Count == MostPairLists) throw new InvalidDataException($"this font has more than {MostPairLists} lists of pairs");
                pairLists.Add(list);
            }
        }
    }

    int? OfGlyphs(int list, int covered, int second) {
        if (covered >= U16(pairs, list + 8)) return null;
        int set = list + U16(pairs, list + 10 + covered * 2), low = 0, high = U16(pairs, set) - 1;
        while (low <= high) {
            int middle = (low + high) / 2, at = set + 2 + middle * 4, glyph = U16(pairs, at);
            if (second < glyph) high = middle - 1; else if (second > glyph) low = middle + 1; else return S16(pairs, at + 2);
        }
        return null;
    }

    int OfClasses(int list, int first, int second) {
        int row = ClassOf(list + U16(pairs, list + 8), first), column = ClassOf(list + U16(pairs, list + 10), second), columns = U16(pairs, list + 14);
        if (row >= U16(pairs, list + 12) || column >= columns) return 0;
        long at = list + 16 + ((long)row * columns + column) * 2;
        return at < pairs.Length ? S16(pairs, (int)at) : 0;
    }

    // The place of a glyph in a list of glyphs, -1 when it isn't there.
    int Covered(int at, int glyph) {
        if (U16(pairs, at) == 2) return InRanges(at, glyph) is >= 0 and var range ? U16(pairs, range + 4) + glyph - U16(pairs, range) : -1;
        int low = 0, high = U16(pairs, at + 2) - 1;
        while (low <= high) {
            int middle = (low + high) / 2, other = U16(pairs, at + 4 + middle * 2);
            if (glyph < other) high = middle - 1; else if (glyph > other) low = middle + 1; else return middle;
        }
        return -1;
    }

    int ClassOf(int at, int glyph) {
        if (U16(pairs, at) == 2) return InRanges(at, glyph) is >= 0 and var range ? U16(pairs, range + 4) : 0;
        int i = glyph - U16(pairs, at + 2);
        return i >= 0 && i < U16(pairs, at + 4) ? U16(pairs, at + 6 + i * 2) : 0;
    }

    // Where the range of first, last and value lies that holds a glyph, -1 for none.
    int InRanges(int at, int glyph) {
        int low = 0, high = U16(pairs, at + 2) - 1;
        while (low <= high) {
            int middle = (low + high) / 2, range = at + 4 + middle * 6;
            if (glyph < U16(pairs, range)) high = middle - 1; else if (glyph > U16(pairs, range + 2)) low = middle + 1; else return range;
        }
        return -1;
    }

    int KerningOfOldFonts(int first, int second) {
        if (U16(kern, 2) < 1 || U16(kern, 8) != 1) return 0;
        long wanted = (long)first << 16 | (uint)second;
        int low = 0, high = U16(kern, 10) - 1;
        while (low <= high) {
            int middle = (low + high) / 2, at = 18 + middle * 6;
            uint pair = U32(kern, at);
            if (wanted < pair) high = middle - 1; else if (wanted > pair) low = middle + 1; else return S16(kern, at + 4);
        }
        return 0;
    }
}
