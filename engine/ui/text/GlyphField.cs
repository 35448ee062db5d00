using System.Buffers;

namespace Engine.UI;

/// <summary>Draws glyphs as distance fields: 128 on the outline, more inside. Any thread.</summary>
internal static class GlyphField {
    const int Larger = 2;                               // even: drawn so many times larger, measured, then reduced

    /// <summary>The field of a glyph with its margin, the lowest row first.</summary>
    public static void Draw(FontSource font, Glyph glyph, float size, int margin, Span<byte> field) {
        int width = glyph.Area.Width + 2 * margin, height = glyph.Area.Height + 2 * margin, W = width * Larger, H = height * Larger;
        var ink = ArrayPool<byte>.Shared.Rent(W * H);
        Array.Clear(ink, 0, W * H);
        font.Draw(glyph.Index, size, Larger, margin, new((int)glyph.BearingX, (int)-glyph.BearingY, glyph.Area.Width, glyph.Area.Height), ink);
        float[] toInk = ArrayPool<float>.Shared.Rent(W * H), toGap = ArrayPool<float>.Shared.Rent(W * H);
        Distance(ink, toInk, W, H, 0);
        Distance(ink, toGap, W, H, 255);
        float step = 128f / margin / Larger / 4;
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                int at = ((height - 1 - y) * Larger + Larger / 2 - 1) * W + x * Larger + Larger / 2 - 1;      // the middle lies between four samples
                float sum = toGap[at] - toInk[at] + toGap[at + 1] - toInk[at + 1] + toGap[at + W] - toInk[at + W] + toGap[at + W + 1] - toInk[at + W + 1];
                field[y * width + x] = (byte)Math.Clamp(128.5f + sum * step, 0, 255);
            }
        ArrayPool<byte>.Shared.Return(ink);
        ArrayPool<float>.Shared.Return(toInk);
        ArrayPool<float>.Shared.Return(toGap);
    }

    // Exact distances to the nearest ink, or to the nearest gap: columns by two sweeps, rows by parabolas.
    // A pixel on the outline counts by how much of it is covered.
    static void Distance(byte[] ink, float[] d, int width, int height, byte inverse) {
        const float far = 1e4f;
        for (int i = 0; i < width * height; i++) {
            float part = (ink[i] ^ inverse) / 255f;
            d[i] = part > 0 ? Math.Max(0, 0.5f - part) : far;
        }
        for (int i = width; i < width * height; i++) d[i] = Math.Min(d[i], d[i - width] + 1);
        for (int i = width * (height - 1) - 1; i >= 0; i--) d[i] = Math.Min(d[i], d[i + width] + 1);

        float[] f = ArrayPool<float>.Shared.Rent(width), edges = ArrayPool<float>.Shared.Rent(width + 1);
        var lowest = ArrayPool<int>.Shared.Rent(width);
        for (int y = 0; y < height; y++) {
            var row = d.AsSpan(y * width, width);
            for (int x = 0; x < width; x++) f[x] = row[x] * row[x];
            int k = 0;
            (lowest[0], edges[0]) = (0, float.MinValue);
            for (int x = 1; x < width; x++) {
                float s;
                while ((s = (f[x] + x * x - f[lowest[k]] - lowest[k] * lowest[k]) / (2f * (x - lowest[k]))) <= edges[k]) k--;
                (lowest[++k], edges[k]) = (x, s);
            }
            edges[k + 1] = float.MaxValue;
            k = 0;
            for (int x = 0; x < width; x++) {
                while (edges[k + 1] < x) k++;
                int from = lowest[k];
                row[x] = MathF.Sqrt((x - from) * (x - from) + f[from]);
            }
        }
        ArrayPool<float>.Shared.Return(f);
        ArrayPool<float>.Shared.Return(edges);
        ArrayPool<int>.Shared.Return(lowest);
    }
}
