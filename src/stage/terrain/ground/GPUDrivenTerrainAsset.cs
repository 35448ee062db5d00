using System.Numerics;
using Engine;
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>What a terrain is made of. Level 0 is the finest; a node is drawn as a square of patches, a patch as a grid of quads.</summary>
[Stored]
public partial class GPUDrivenTerrainAsset {
    public string terrainName = "";
    public int maxLOD = 4;
    public Vector3 terrainSize = new(4096, 1024, 4096);
    public int patchQuadNum = 8;
    public int nodePatchNum = 2;
    /// <summary>How many pixels the picture may be off.</summary>
    public float heightmapPixelError = 5;
    public uint quadAccuracy = 1;
    public Material? terrainMaterial;
    public Material? bakedTerrainMaterial;
    /// <summary>Lowest, highest and error of each patch, node and so on, each texture half as large as the one before.</summary>
    public Texture2D?[]? minMaxHeightMipmap;
    public Texture? terrainLightmap;
    public Vector4 terrainLightmapST;
    public Texture? terrainShadowSDF;
    public Texture2D? highResLightMap;
    public Texture2D? highResShadowTex;
    public Vector4 highResLightmapRect;
    public Vector4 highResLightmapST;

    /// <summary>Metres that the finest quads span.</summary>
    public uint QuadAccuracy => (uint)MathF.Pow(2, Math.Max(quadAccuracy, 1) - 1);

    public bool CheckValidMinMaxHeightMap() {
        string? fault = minMaxHeightMipmap is not { Length: > 0 } ? "MinMaxHeightMipmap array is null or empty."
            : minMaxHeightMipmap[0] is not { } first || !first.Alive() ? "First texture in MinMaxHeightMipmap array is null."
            : first.Width != first.Height ? "First texture in MinMaxHeightMipmap array must be a non-empty square texture."
            : !BitOperations.IsPow2(first.Width) ? "First texture in MinMaxHeightMipmap array must have dimensions that are powers of two." : null;
        if (fault != null) {
            string size = minMaxHeightMipmap is [{ } given, ..] ? $", {given.Width} x {given.Height} pixels" : "";
            Log.Error($"{fault} Terrain \"{terrainName}\"{size}");
        }
        return fault == null;
    }

    /// <summary>All of them as the levels of one texture, for the GPU alone.</summary>
    public Texture2D? CreateMinMaxHeightMap() {
        if (minMaxHeightMipmap is not [{ } first, ..] || !first.Alive()) return null;
        int mips = Math.Min(BitOperations.Log2((uint)first.Width) + 1, minMaxHeightMipmap.Length);
        var all = Texture2D.OnGpu(first.Width, first.Height, first.Format, mips, linear: true);
        (all.Name, all.Filter) = ("TerrainMinMaxHeight", TextureFilter.Point);
        for (int mip = 0; mip < all.MipCount; mip++)
            if (minMaxHeightMipmap[mip] is { } level && level.Alive())
                CommandList.Now.Copy(level, new(0, 0, level.Width, level.Height), all, 0, 0, targetMip: mip);
        return all;
    }
}
