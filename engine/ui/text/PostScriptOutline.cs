/*
 * Runs a glyph's program on a small stack machine and collects its moves, lines and cubic curves
 * in one reused list. Read resets pen, stack and bounds, then Run puts numbers on the stack until
 * a drawing step uses them up, calling itself for shared routines. Coordinates are relative, so
 * Move, Line and Curve pass their distances to Reach, which shifts the pen and widens the bounds
 * that Box rounds outwards. Broken supplies the exception for a program that leaves its limits.
 */
using System.Buffers.Binary;
using static StbTrueTypeSharp.StbTrueType;

namespace Engine.UI;

/// <summary>Draws one glyph after another of a font with PostScript outlines: each is a small program. For one thread at a time.</summary>
internal sealed class PostScriptOutline(PostScriptFont font) : GlyphOutline {
    const int MostSteps = 200_000, MostDepth = 10;

    readonly float[] values = new float[192];
    int count, stems, steps, part, glyph, last = -1;
    float x, y, startX, startY;
    bool isOpen, hasEnded;
    float left, bottom, right, top;

    public override int Check(int glyph) => Read(glyph).Count;

    public override bool Box(int glyph, out int left, out int bottom, out int right, out int top) {
        Read(glyph);
        (left, bottom) = lines.Count == 0 ? default : ((int)MathF.Floor(this.left), (int)MathF.Floor(this.bottom));
        (right, top) = lines.Count == 0 ? default : ((int)MathF.Ceiling(this.right), (int)MathF.Ceiling(this.top));
        return left < right && bottom < top;
    }

    /// <summary>
    /// Returns the reused list itself, so its content holds only until another glyph is read.
    /// </summary>
    public override List<stbtt_vertex> Read(int glyph) {
        if (glyph == last) return lines;                // its box was asked for before
        // Forgotten before the run, so that a glyph that throws halfway isn't taken for a finished
        // one next time.
        last = -1;
        lines.Clear();
        if ((uint)glyph >= (uint)font.Count) return lines;
        (this.glyph, count, stems, steps, x, y, isOpen, hasEnded) = (glyph, 0, 0, 0, 0, 0, false, false);
        (left, bottom, right, top) = (float.MaxValue, float.MaxValue, float.MinValue, float.MinValue);
        // A number that is cut off, a stack that runs over or empty and a routine that its list
        // lacks all end as range exceptions.
        try {
            part = font.PartOf(glyph);
            Run(font.StepsOf(glyph), 0);
        } catch (Exception e) when (e is ArgumentOutOfRangeException or IndexOutOfRangeException) { throw Broken(glyph); }
        // No move follows the last contour, so it is closed here.
        Close();
        last = glyph;
        return lines;
    }

    void Run(ReadOnlySpan<byte> program, int depth) {
        if (depth > MostDepth) throw Broken(glyph);
        for (int at = 0; at < program.Length && !hasEnded;) {
            // Counted over the whole glyph, routines included, since a few nested calls can
            // multiply into very many steps.
            if (++steps > MostSteps || lines.Count > MostPoints) throw Broken(glyph);
            int b = program[at++];
            if (b >= 32 || b == 28) {
                // Bytes 247, 0 give 108 and 251, 0 give -108; after 255 come 16 bits of whole
                // number and 16 of fraction, so 0x00018000 is 1.5.
                values[count++] = b switch {
                    28 => BinaryPrimitives.ReadInt16BigEndian(program[at..]),
                    <= 246 => b - 139,
                    <= 250 => (b - 247) * 256 + program[at] + 108,
                    < 255 => -(b - 251) * 256 - program[at] - 108,
                    _ => BinaryPrimitives.ReadInt32BigEndian(program[at..]) / 65536f,
                };
                at += b switch { 28 => 2, <= 246 => 0, < 255 => 1, _ => 4 };
                continue;
            }
            switch (b) {
                // Skips the reset of count below: a routine finds its caller's numbers on the
                // stack and may leave some behind.
                case 10: Run(font.Own(part, (int)values[--count]), depth + 1); continue;
                case 29: Run(font.Shared((int)values[--count]), depth + 1); continue;
                case 11: return;
                // The flag also stops the loops of all callers, where a plain return ends one
                // routine only.
                case 14: hasEnded = true; return;
                // Stems come in pairs; halving drops a width that stands before them, so 5 numbers
                // are 2 stems.
                case 1 or 3 or 18 or 23: stems += count / 2; break;
                case 19 or 20:                          // which of the stems count from here on, a bit for each
                    // Numbers still waiting here are stems too. The count must be exact, or mask
                    // bytes would run as steps: 9 stems take 2 bytes.
                    stems += count / 2;
                    at += (stems + 7) / 8;
                    break;
                case 21: Move(values[count - 2], values[count - 1]); break;         // a width may stand before them
                case 22: Move(values[count - 1], 0); break;
                case 4: Move(0, values[count - 1]); break;
                case 5: for (int i = 0; i + 1 < count; i += 2) Line(values[i], values[i + 1]); break;
                case 6 or 7: for (int i = 0; i < count; i++) if ((b == 6) == (i % 2 == 0)) Line(values[i], 0); else Line(0, values[i]); break;
                case 8: Curves(0, count); break;
                case 24: Curves(0, count - 2); Line(values[count - 2], values[count - 1]); break;
                case 25:
                    int straight = count - 6;
                    for (int i = 0; i + 1 < straight; i += 2) Line(values[i], values[i + 1]);
                    Curves(straight, count);
                    break;
                case 26 or 27: AlongAxis(isUp: b == 26); break;
                case 30 or 31: InTurns(isUp: b == 30); break;
                case 12: Flex(program[at++]); break;
                default: throw Broken(glyph);
            }
            count = 0;
        }
    }

    void Curves(int from, int end) {
        for (int i = from; i + 5 < end; i += 6) Curve(values[i], values[i + 1], values[i + 2], values[i + 3], values[i + 4], values[i + 5]);
    }

    // Curves that begin and end along one axis; the first may lean.
    void AlongAxis(bool isUp) {
        // One number more than a multiple of four is the lean: of 9, the first leans and two
        // curves follow.
        int i = count % 4 == 0 ? 0 : 1;
        float lean = i == 0 ? 0 : values[0];
        for (; i + 3 < count; i += 4, lean = 0)
            if (isUp) Curve(lean, values[i], values[i + 1], values[i + 2], 0, values[i + 3]);
            else Curve(values[i], lean, values[i + 1], values[i + 2], values[i + 3], 0);
    }

    // Curves that begin along one axis and end along the other, by turns; the last may lean.
    void InTurns(bool isUp) {
        // Five numbers left mean that this curve is the last and the fifth is its lean.
        for (int i = 0; i + 3 < count; i += 4, isUp = !isUp) {
            float lean = count - i == 5 ? values[i + 4] : 0;
            if (isUp) Curve(0, values[i], values[i + 1], values[i + 2], values[i + 3], lean);
            else Curve(values[i], 0, values[i + 1], values[i + 2], lean, values[i + 3]);
        }
    }

    // Two curves that are nearly a line.
    void Flex(int kind) {
        var v = values;
        switch (kind) {
            // The second curve takes back v[2], so the pen ends at the height where it began.
            case 34: Curve(v[0], 0, v[1], v[2], v[3], 0); Curve(v[4], 0, v[5], -v[2], v[6], 0); break;
            case 35: Curves(0, 12); break;
            case 36: Curve(v[0], v[1], v[2], v[3], v[4], 0); Curve(v[5], 0, v[6], v[7], v[8], -(v[1] + v[3] + v[7])); break;
            case 37:
                float across = v[0] + v[2] + v[4] + v[6] + v[8], up = v[1] + v[3] + v[5] + v[7] + v[9];
                Curve(v[0], v[1], v[2], v[3], v[4], v[5]);
                // The last number goes along the longer direction; in the other the pen returns to
                // where it began.
                if (MathF.Abs(across) > MathF.Abs(up)) Curve(v[6], v[7], v[8], v[9], v[10], -up); else Curve(v[6], v[7], v[8], v[9], -across, v[10]);
                break;
            default: throw Broken(glyph);
        }
    }

    void Move(float dx, float dy) {
        Close();
        Reach(dx, dy);
        (startX, startY, isOpen) = (x, y, true);
        lines.Add(new() { type = 1, x = (short)x, y = (short)y });
    }

    void Close() {
        // Adds the missing edge but leaves the pen where it is, since the next move counts from
        // there.
        if (isOpen && (x != startX || y != startY)) lines.Add(new() { type = 2, x = (short)startX, y = (short)startY });
        isOpen = false;
    }

    void Line(float dx, float dy) {
        Reach(dx, dy);
        // Only the stored point is cut to whole units; the pen keeps its fractions, so errors
        // don't add up.
        lines.Add(new() { type = 2, x = (short)x, y = (short)y });
    }

    void Curve(float ax, float ay, float bx, float by, float dx, float dy) {
        Reach(ax, ay);
        var (cx, cy) = ((short)x, (short)y);
        Reach(bx, by);
        var (cx1, cy1) = ((short)x, (short)y);
        Reach(dx, dy);
        lines.Add(new() { type = 4, x = (short)x, y = (short)y, cx = cx, cy = cy, cx1 = cx1, cy1 = cy1 });
    }

    void Reach(float dx, float dy) {
        (x, y) = (x + dx, y + dy);
        // Written as a negation so that NaN fails too; it also keeps the casts to short in range.
        if (!(MathF.Abs(x) < short.MaxValue && MathF.Abs(y) < short.MaxValue)) throw Broken(glyph);
        (left, bottom, right, top) = (MathF.Min(left, x), MathF.Min(bottom, y), MathF.Max(right, x), MathF.Max(top, y));
    }
}
