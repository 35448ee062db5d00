using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;
using Engine.Native;

namespace Vexmoor.TerrainColliderBake;

/// <summary>The height map of a ground, and its heights for jobs.</summary>
public sealed class HeightmapDataViewer : IDisposable {
    /// <summary>Of all its height, what a height is counted in.</summary>
    public const float Step = 1 / 65535f;

    NativeArray<ushort> pixels;

    public Texture2D? HeightMap { get; private set; }
    public int HeightmapWidth { get; private set; }
    public int HeightmapHeight { get; private set; }

    /// <summary>In steps, row by row along z; empty until they are read.</summary>
    public NativeArray<ushort> CachedHeightMapPixels => pixels;

    /// <summary>No job may read the old heights any more. A map may leave its pixels here, in place of a copy.</summary>
    public void SetHeightMap(Texture2D? heightMap, bool bNeedReadData, bool mayTake = false) {
        Dispose();
        HeightMap = heightMap;
        if (!heightMap.Alive()) return;
        (HeightmapWidth, HeightmapHeight) = (heightMap.Width, heightMap.Height);
        if (bNeedReadData && mayTake && Gpu.IsPresent && heightMap is { Format: TextureFormat.R16, IsReadable: true })
            pixels = heightMap.TakePixels().As<ushort>();
        else if (bNeedReadData) CacheHeightMapPixels();
    }

    /// <summary>Reads the heights as finely as the map has them.</summary>
    public void CacheHeightMapPixels() {
        Dispose();
        if (HeightMap is not { } map || !map.Alive()) return;
        bool isPacked = map.Format is >= TextureFormat.Bc1 and <= TextureFormat.Astc8x8, wasReadable = map.IsReadable;
        var source = isPacked ? Texture2D.CopyOf(map) : map;
        if (!isPacked) map.FetchPixels();
        pixels = new(source.Width * source.Height, clear: false);
        if (source.Format == TextureFormat.R16) MemoryMarshal.Cast<byte, ushort>(source.Pixels.Span).CopyTo(pixels.Span);
        else {
            int i = 0;
            for (int y = 0; y < source.Height; y++)
                for (int x = 0; x < source.Width; x++)
                    pixels[i++] = (ushort)MathF.Round(Math.Clamp(source.GetPixel(x, y).R, 0, 1) / Step);
        }
        if (isPacked) source.DestroyNow(); else if (!wasReadable) map.DropPixels();
    }

    public bool IsEmptyData() => pixels.Length == 0;

    public void Dispose() {
        pixels.Dispose();
        pixels = default;
    }
}
