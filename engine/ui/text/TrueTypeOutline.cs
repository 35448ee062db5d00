/*
 * Turns the outline of a TrueType glyph into a list of moves, lines and quadratic curves. Read has
 * Check collect the points in the units of the file, with the end of each contour, and then has
 * Close draw one contour after the other. Glyphs made of others are gathered by Add and AddParts
 * calling each other, so the parts end up in the same lists. Those lists are shared and cleared by
 * each call, so a result must be used before the next Read.
 */
using System.Buffers.Binary;
using static StbTrueTypeSharp.StbTrueType;

namespace Engine.UI;

/// <summary>The shapes of a font with TrueType outlines. For one thread at a time.</summary>
internal sealed class TrueTypeOutline(FontTables font) : GlyphOutline {
    /// <summary>
    /// Counts nested parts too, so a glyph that contains itself ends here as broken.
    /// </summary>
    const int MostParts = 256;

    readonly record struct Point(float X, float Y, bool IsOn);

    readonly List<Point> points = [];                   // in the units of the file
    readonly List<int> ends = [];                       // behind the last point of each contour
    int parts;

    /// <summary>What the file gives.</summary>
    public override bool Box(int glyph, out int left, out int bottom, out int right, out int top) {
        var shape = font.ShapeOf(glyph);
        (left, bottom, right, top) = shape.Length < 10 ? default : (S16(shape, 2), S16(shape, 4), S16(shape, 6), S16(shape, 8));
        return left < right && bottom < top;
    }

    public override List<stbtt_vertex> Read(int glyph) {
        lines.Clear();
        Check(glyph);
        // A contour without points is skipped: ends of 4, 4 and 9 draw 0 to 4 and 4 to 9.
        for (int i = 0, first = 0; i < ends.Count; first = ends[i++]) if (ends[i] > first) Close(first, ends[i]);
        return lines;
    }

    public override int Check(int glyph) {
        points.Clear();
        ends.Clear();
        parts = 0;
        if (!Box(glyph, out int left, out int bottom, out int right, out int top)) return 0;
        // Offsets come from the file unchecked; a slice or an index beyond its data throws, and
        // either counts as a broken glyph.
        try { Add(glyph); } catch (ArgumentOutOfRangeException) { throw Broken(glyph); } catch (IndexOutOfRangeException) { throw Broken(glyph); }
        // The box is what room is kept for. Curves may reach a little farther.
        int em = font.UnitsPerEm;
        // Negated so that NaN, which nested scaling can overflow into, is refused as well.
        foreach (var p in points) if (!(p.X >= left - em && p.X <= right + em && p.Y >= bottom - em && p.Y <= top + em)) throw Broken(glyph);
        return points.Count;
    }

    void Add(int glyph) {
        var shape = font.ShapeOf(glyph);
        if (shape.Length == 0) return;
        if (++parts > MostParts) throw Broken(glyph);
        int contours = S16(shape, 0);
        if (contours >= 0) AddContours(shape[10..], contours, glyph); else AddParts(shape[10..]);
    }

    // Ends, instructions for small sizes, marks, then all X and all Y as differences.
    void AddContours(ReadOnlySpan<byte> shape, int contours, int glyph) {
        if (contours == 0) return;
        int start = points.Count, count = 0;
        for (int i = 0; i < contours; i++) {
            // The file names the last point of a contour, hence the 1. An equal end is an empty
            // contour, a lower one is broken.
            int end = U16(shape, i * 2) + 1;
            if (end < count) throw Broken(glyph);
            count = end;
            ends.Add(start + end);
        }
        if (start + count > MostPoints) throw Broken(glyph);
        int at = contours * 2 + 2 + U16(shape, contours * 2);
        var marks = new byte[count];
        for (int i = 0; i < count;) {
            byte mark = shape[at++];
            // Mark 8 means a byte follows with the number of repeats: 3 makes four points.
            int times = (mark & 8) != 0 ? shape[at++] + 1 : 1;
            for (; times > 0 && i < count; times--) marks[i++] = mark;
        }
        var (xs, ys) = (new int[count], new int[count]);
        ReadPlaces(shape, ref at, marks, xs, 2, 16);
        ReadPlaces(shape, ref at, marks, ys, 4, 32);
        for (int i = 0; i < count; i++) points.Add(new(xs[i], ys[i], (marks[i] & 1) != 0));
    }

    static void ReadPlaces(ReadOnlySpan<byte> shape, ref int at, byte[] marks, int[] into, int isShort, int isSame) {
        int value = 0;
        for (int i = 0; i < into.Length; i++) {
            // For a short difference the second mark is the sign, otherwise it means no change.
            // With 2 and 16 set, a byte of 5 moves X by 5; with only 2, by -5.
            if ((marks[i] & isShort) != 0) value += (marks[i] & isSame) != 0 ? shape[at++] : -shape[at++];
            else if ((marks[i] & isSame) == 0) { value += S16(shape, at); at += 2; }
            into[i] = value;
        }
    }

    // Other glyphs, each at a place of its own, perhaps larger or turned.
    void AddParts(ReadOnlySpan<byte> shape) {
        for (int at = 0, marks = 0x20; (marks & 0x20) != 0;) {
            marks = U16(shape, at);
            int part = U16(shape, at + 2);
            at += 4;
            float x = 0, y = 0, xx = 1, xy = 0, yx = 0, yy = 1;
            if ((marks & 2) != 0) (x, y) = (marks & 1) != 0 ? (S16(shape, at), S16(shape, at + 2)) : ((sbyte)shape[at], (sbyte)shape[at + 1]);
            at += (marks & 1) != 0 ? 4 : 2;
            if ((marks & 8) != 0) { xx = yy = Part(shape, at); at += 2; }
            else if ((marks & 0x40) != 0) { (xx, yy) = (Part(shape, at), Part(shape, at + 2)); at += 4; }
            else if ((marks & 0x80) != 0) { (xx, xy, yx, yy) = (Part(shape, at), Part(shape, at + 2), Part(shape, at + 4), Part(shape, at + 6)); at += 8; }
            int first = points.Count;
            Add(part);
            // Only points this part added are moved; parts within it have already had their own
            // placement.
            for (int i = first; i < points.Count; i++) {
                var p = points[i];
                points[i] = p with { X = xx * p.X + yx * p.Y + x, Y = xy * p.X + yy * p.Y + y };
            }
        }
    }

    // Between two neighbours off the line lies one on it that the file leaves out.
    void Close(int first, int end) {
        int from = first;
        while (from < end && !points[from].IsOn) from++;
        bool hasStart = from < end;
        if (!hasStart) from = first;
        var start = hasStart ? points[from] : Between(points[end - 1], points[first]);
        Draw(1, start, default);
        Point? bend = null;
        // Goes once around from the start. With points 4 to 7 and a start at 6 it visits 7, 4, 5.
        for (int i = hasStart ? 1 : 0; i < end - first; i++) {
            var p = points[first + (from - first + i) % (end - first)];
            if (!p.IsOn) {
                if (bend is { } before) Draw(3, Between(before, p), before);
                bend = p;
            } else {
                Draw(bend == null ? (byte)2 : (byte)3, p, bend ?? default);
                bend = null;
            }
        }
        // Leads back to the start, bending if the last point was off the line.
        Draw(bend == null ? (byte)2 : (byte)3, start, bend ?? default);
    }

    static Point Between(Point a, Point b) => new((a.X + b.X) / 2, (a.Y + b.Y) / 2, true);

    /// <summary>
    /// Floor rounds halves down on both sides of zero, where a bare cast would turn -0.5 into 0.
    /// </summary>
    void Draw(byte kind, Point to, Point bend) =>
        lines.Add(new() {
            type = kind,
            x = (short)MathF.Floor(to.X), y = (short)MathF.Floor(to.Y),
            cx = (short)MathF.Floor(bend.X), cy = (short)MathF.Floor(bend.Y),
        });

    static int U16(ReadOnlySpan<byte> from, int at) => BinaryPrimitives.ReadUInt16BigEndian(from[at..]);
    static int S16(ReadOnlySpan<byte> from, int at) => BinaryPrimitives.ReadInt16BigEndian(from[at..]);
    /// <summary>
    /// Fixed point with 14 bits of fraction: 8192 is 0.5.
    /// </summary>
    static float Part(ReadOnlySpan<byte> from, int at) => S16(from, at) / 16384f;
}
