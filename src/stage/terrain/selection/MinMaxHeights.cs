using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;
using Engine.Native;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Brings the heights that a terrain is chosen by into memory that jobs read.</summary>
static class MinMaxHeights {
    /// <summary>
    /// All textures one after another. What is no number or lies outside of the terrain becomes the whole height,
    /// so that the ground there is still drawn.
    /// </summary>
    public static NativeArray<Vector4> Read(GPUDrivenTerrainAsset asset, out int levels) {
        var textures = asset.minMaxHeightMipmap!;
        int width = textures[0]!.Width, at = 0;
        for (levels = 1; levels < textures.Length && width >> levels > 0; levels++)
            if (textures[levels] is not { } level || !level.Alive() || level.Width != width >> levels || level.Height != level.Width) break;
        var all = new NativeArray<Vector4>(GPUDrivenCPUMockUtil.GetHeightsOffset(width, levels), clear: false);
        for (int mip = 0; mip < levels; mip++) {
            var texture = textures[mip]!;
            texture.FetchPixels();
            int broken = -1;
            for (int i = 0; i < texture.Width * texture.Height; i++) {
                var pixel = Pixel(texture, i);
                bool isSound = pixel is { X: >= 0, Z: >= 0 and <= 1 } && pixel.Y >= pixel.X && pixel.Y <= 1 && float.IsFinite(pixel.W);
                if (!isSound && broken < 0) broken = i;
                all[at++] = isSound ? pixel : new(0, 1, 1, 0);
            }
            if (broken >= 0) {
                string place = $"pixel {broken % texture.Width}, {broken / texture.Width} of \"{texture.Name}\"";
                Log.Error($"Terrain \"{asset.terrainName}\": the heights at {place} are {Pixel(texture, broken)}, "
                    + "not a lowest and a highest from 0 to 1", texture);
            }
            if (Gpu.IsPresent) texture.DropPixels();     // the card has them, and the jobs what they need
        }
        return all;
    }

    static Vector4 Pixel(Texture2D texture, int i) {
        if (texture.Format == TextureFormat.Rgba16Float) {
            var halves = MemoryMarshal.Cast<byte, Half>(texture.Pixels.Span).Slice(i * 4, 4);
            return new((float)halves[0], (float)halves[1], (float)halves[2], (float)halves[3]);
        }
        var colour = texture.GetPixel(i % texture.Width, i / texture.Width);
        return new(colour.R, colour.G, colour.B, colour.A);
    }
}
