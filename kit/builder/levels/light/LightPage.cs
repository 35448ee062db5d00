using System.Numerics;
using Engine.Graphics;

namespace Builder;

/// <summary>Puts the charts of many things into one square picture.</summary>
static class LightPage {
    const int MostSide = 4096;

    /// <summary>The side of the picture, and the lower left corner of each.</summary>
    public static (int Side, (int X, int Y)[] Corners) Pack(IReadOnlyList<(int Width, int Height)> sizes) {
        long area = sizes.Sum(static s => (long)s.Width * s.Height);
        int side = (int)BitOperations.RoundUpToPowerOf2((uint)Math.Max(4, Math.Max(sizes.Max(static s => Math.Max(s.Width, s.Height)), MathF.Sqrt(area))));
        for (; side <= MostSide; side *= 2) if (Rows(sizes, side) is { } corners) return (side, corners);
        throw new InvalidDataException($"the stored light of all that stands there needs more than {MostSide} x {MostSide} pixels");
    }

    static (int, int)[]? Rows(IReadOnlyList<(int Width, int Height)> sizes, int side) {
        var corners = new (int, int)[sizes.Count];
        int x = 0, y = 0, row = 0;
        foreach (int i in Enumerable.Range(0, sizes.Count).OrderByDescending(i => sizes[i].Height)) {
            if (x + sizes[i].Width > side) (x, y, row) = (0, y + row, 0);
            if (y + sizes[i].Height > side) return null;
            corners[i] = (x, y);
            x += sizes[i].Width;
            row = Math.Max(row, sizes[i].Height);
        }
        return corners;
    }

    /// <summary>Scale and offset that lead from a thing's own charts into the picture.</summary>
    public static Vector4 PlaceOf(LightCharts charts, (int X, int Y) corner, int side) => new Vector4(charts.Width, charts.Height, corner.X, corner.Y) / side;
}
