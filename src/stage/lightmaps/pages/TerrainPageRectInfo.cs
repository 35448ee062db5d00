using Engine.Maths;

namespace Client.Stage;

/// <summary>A part of a level in pages, and the same in pixels, in blocks and from 0 to 1. Only the pages count when parts are compared or joined.</summary>
public struct TerrainPageRectInfo : IEquatable<TerrainPageRectInfo> {
    public RectInt pageRect, resolutionRect, blockRect;
    public Rect loadedUVRectInRawLightmap;

    public readonly bool IsValid => pageRect is { Width: >= 1, Height: > 0 };

    /// <summary>Grows to the smallest rectangle round both.</summary>
    public void Union(in TerrainPageRectInfo other) => Set(pageRect, other.pageRect, Math.Min, Math.Max);

    /// <summary>Shrinks to what both have; not valid when that is nothing.</summary>
    public void Interaction(in TerrainPageRectInfo other) => Set(pageRect, other.pageRect, Math.Max, Math.Min);

    void Set(RectInt a, RectInt b, Func<int, int, int> low, Func<int, int, int> high) {
        int x = low(a.XMin, b.XMin), y = low(a.YMin, b.YMin);
        pageRect = new(x, y, high(a.XMax, b.XMax) - x, high(a.YMax, b.YMax) - y);
    }

    public readonly bool isInside(in TerrainPageRectInfo other) =>
        pageRect.XMin >= other.pageRect.XMin && pageRect.YMin >= other.pageRect.YMin
        && pageRect.XMax <= other.pageRect.XMax && pageRect.YMax <= other.pageRect.YMax;

    public static bool operator ==(in TerrainPageRectInfo a, in TerrainPageRectInfo b) => a.pageRect == b.pageRect;
    public static bool operator !=(in TerrainPageRectInfo a, in TerrainPageRectInfo b) => a.pageRect != b.pageRect;
    public readonly bool Equals(TerrainPageRectInfo other) => this == other;
    public override readonly bool Equals(object? obj) => obj is TerrainPageRectInfo other && this == other;
    public override readonly int GetHashCode() => pageRect.GetHashCode();
}
