/*
 * Packs the charts of many things into one picture and turns its pixels into a texture file. The
 * constructor settles the size and a corner for each chart; Write then puts the pixels of one
 * thing at its corner, and PlaceOf gives the same place as parts of the picture. Things go by
 * their index in the list given to the constructor.
 */
using System.Numerics;
using Engine.Graphics;

namespace Builder;

/// <summary>A picture with the charts of many things.</summary>
sealed class LightPage {
    const int MostSide = 4096;

    readonly (int X, int Y)[] corners;
    readonly IReadOnlyList<LightCharts> charts;

    public int Width { get; }
    public int Height { get; }

    public LightPage(IReadOnlyList<LightCharts> charts) {
        this.charts = charts;
        corners = new (int, int)[charts.Count];
        // Wide enough for the widest chart and for about a square: 60 x 50, 60 x 40 and 30 x 20
        // have 6000 pixels, so 77 a side, and the width becomes 128.
        float side = Math.Max(charts.Max(static c => c.Width), MathF.Sqrt(charts.Sum(static c => (long)c.Width * c.Height)));
        Width = (int)BitOperations.RoundUpToPowerOf2((uint)Math.Max(4, side));
        // In rows, the highest first.
        int x = 0, y = 0, row = 0;
        // The sort is stable, so the same charts get the same corners again, which pixels stored
        // earlier depend on.
        foreach (int i in Enumerable.Range(0, charts.Count).OrderByDescending(i => charts[i].Height)) {
            // In that example 60 + 60 fit and 30 more don't, so the third chart starts at (0, 50).
            if (x + charts[i].Width > Width) (x, y, row) = (0, y + row, 0);
            corners[i] = (x, y);
            x += charts[i].Width;
            row = Math.Max(row, charts[i].Height);
        }
        // Up to a multiple of four: 70 becomes 72.
        Height = (y + row + 3) / 4 * 4;
        if (Math.Max(Width, Height) > MostSide)
            throw new InvalidDataException($"the stored light of all that stands there needs {Width} x {Height} pixels, {MostSide} are allowed");
    }

    /// <summary>Scale and offset that lead from the charts of a thing into the picture.</summary>
    public Vector4 PlaceOf(int thing) => new(
        charts[thing].Width / (float)Width, charts[thing].Height / (float)Height,
        corners[thing].X / (float)Width, corners[thing].Y / (float)Height);

    /// <summary>Four bytes for each pixel of a thing, in its place among all.</summary>
    public void Write(int thing, Span<byte> picture, Func<int, (float, float, float, float)> pixelAt) {
        var own = charts[thing];
        for (int y = 0; y < own.Height; y++)
            for (int x = 0; x < own.Width; x++) {
                var (r, g, b, a) = pixelAt(y * own.Width + x);
                int at = ((corners[thing].Y + y) * Width + corners[thing].X + x) * 4;
                (picture[at], picture[at + 1], picture[at + 2], picture[at + 3]) = (Byte(r), Byte(g), Byte(b), Byte(a));
            }
    }

    static byte Byte(float part) => (byte)MathF.Round(Math.Clamp(part, 0, 1) * 255);

    public byte[] ToTexture(byte[] pixels) => ToTexture(Width, Height, pixels);

    public static byte[] ToTexture(int width, int height, byte[] pixels) => new TextureFile {
        Width = width, Height = height, Format = TextureFormat.Rgba8, IsLinear = true,
        Filter = TextureFilter.Bilinear, WrapU = TextureWrap.Clamp, WrapV = TextureWrap.Clamp, Pixels = pixels
    }.Write();
}
