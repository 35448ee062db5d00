using System.Buffers.Binary;

namespace Engine.UI;

/// <summary>Where the shapes of a font with PostScript outlines (.otf) lie. Every list is checked when the font is opened. Any thread.</summary>
internal sealed unsafe class PostScriptFont {
    readonly record struct Index(int Count, int OffsetSize, int Offsets, int Data, int End);

    readonly byte* data;
    readonly int length, choice;                        // choice: where the list lies that says which part of the font a glyph belongs to
    readonly Index shapes, shared;
    readonly Index[] own;                               // routines of each part

    /// <summary>Throws when the table is broken.</summary>
    public PostScriptFont(byte* data, int length) {
        this.data = data;
        this.length = length;
        try {
            var names = IndexAt(File[2]);
            var tops = IndexAt(names.End);
            shared = IndexAt(IndexAt(tops.End).End);
            var top = Entries(tops, 0);
            shapes = IndexAt(Number(top, 17));
            if (shapes.Count == 0) throw new InvalidDataException("this font has no shapes");
            if (Number(top, 0x0C24) is > 0 and var parts) {
                var each = IndexAt(parts);
                own = new Index[each.Count];
                for (int i = 0; i < own.Length; i++) own[i] = Routines(Entries(each, i));
                choice = Number(top, 0x0C25);
            } else own = [Routines(top)];
        } catch (Exception e) when (e is ArgumentOutOfRangeException or IndexOutOfRangeException) {
            throw new InvalidDataException("the outlines of this font are cut off");
        }
    }

    /// <summary>How many shapes there are.</summary>
    public int Count => shapes.Count;

    /// <summary>The steps that draw a glyph.</summary>
    public ReadOnlySpan<byte> StepsOf(int glyph) => Item(shapes, glyph);

    /// <summary>Steps that all glyphs share, by their number in the file.</summary>
    public ReadOnlySpan<byte> Shared(int number) => Item(shared, number + Bias(shared.Count));

    /// <summary>Steps that the glyphs of one part share.</summary>
    public ReadOnlySpan<byte> Own(int part, int number) => Item(own[part], number + Bias(own[part].Count));

    /// <summary>The part of the font that a glyph belongs to; large fonts have several.</summary>
    public int PartOf(int glyph) {
        if (choice == 0) return 0;
        var file = File;
        if (file[choice] == 0) return file[choice + 1 + glyph];
        int low = 0, high = U16(choice + 1) - 1;        // ranges: the first glyph of each, and its part
        while (low < high) {
            int middle = (low + high + 1) / 2;
            if (U16(choice + 3 + middle * 3) <= glyph) low = middle; else high = middle - 1;
        }
        return file[choice + 5 + low * 3];
    }

    // Small numbers take one byte when they count from the middle of a list.
    static int Bias(int count) => count < 1240 ? 107 : count < 33900 ? 1131 : 32768;

    ReadOnlySpan<byte> File => new(data, length);

    int U16(int at) => BinaryPrimitives.ReadUInt16BigEndian(File[at..]);

    Index IndexAt(int at) {
        int count = U16(at);
        if (count == 0) return new(0, 0, 0, 0, at + 2);
        int size = File[at + 2], offsets = at + 3, first = offsets + (count + 1) * size - 1;
        if (size is < 1 or > 4) throw new InvalidDataException("a list of this font is broken");
        var index = new Index(count, size, offsets, first, 0);
        return index with { End = checked(first + Offset(index, count)) };
    }

    int Offset(in Index index, int i) {
        uint value = 0;
        foreach (byte b in File.Slice(index.Offsets + i * index.OffsetSize, index.OffsetSize)) value = value << 8 | b;
        return value <= length ? (int)value : throw new InvalidDataException("a list of this font is broken");
    }

    ReadOnlySpan<byte> Item(in Index index, int i) {
        if ((uint)i >= (uint)index.Count) throw new ArgumentOutOfRangeException(nameof(i));
        int start = Offset(index, i);
        return File.Slice(index.Data + start, Offset(index, i + 1) - start);
    }

    Index Routines(Dictionary<int, int[]> entries) {
        if (!entries.TryGetValue(18, out var place) || place.Length < 2) return default;
        int routines = Number(Entries(File.Slice(place[1], place[0])), 19);
        return routines == 0 ? default : IndexAt(place[1] + routines);
    }

    static int Number(Dictionary<int, int[]> entries, int key) => entries.TryGetValue(key, out var values) && values.Length > 0 ? values[0] : 0;

    Dictionary<int, int[]> Entries(in Index index, int i) => Entries(Item(index, i));

    // Numbers, then what they are for. Fractions say nothing that is needed here.
    static Dictionary<int, int[]> Entries(ReadOnlySpan<byte> from) {
        var entries = new Dictionary<int, int[]>();
        var values = new List<int>();
        for (int at = 0; at < from.Length;) {
            int b = from[at++];
            if (b <= 21) {
                entries[b == 12 ? 0x0C00 | from[at++] : b] = [.. values];
                values.Clear();
            } else if (b == 30) {
                while ((from[at] & 15) != 15 && from[at] >> 4 != 15) at++;
                at++;
                values.Add(0);
            } else if (b == 28) { values.Add(BinaryPrimitives.ReadInt16BigEndian(from[at..])); at += 2; }
            else if (b == 29) { values.Add(BinaryPrimitives.ReadInt32BigEndian(from[at..])); at += 4; }
            else if (b <= 246) values.Add(b - 139);
            else if (b <= 250) values.Add((b - 247) * 256 + from[at++] + 108);
            else values.Add(-(b - 251) * 256 - from[at++] - 108);
        }
        return entries;
    }
}
