using System.Numerics;
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

// Process-wide settings that others install. Without one, a terrain keeps its own value.
public partial class GPUDrivenTerrainBase {
    /// <summary>Baked levels are made anew each time.</summary>
    public static Func<bool>? EnableDebugBake;
    /// <summary>The processor chooses nodes by distance alone, from the middle of the baked ground.</summary>
    public static Func<bool>? EnableDebugOldLOD;
    /// <summary>For a view to the horizon: several baked levels, and one texture of the whole terrain.</summary>
    public static Func<bool>? EnableHorizonViewRVT;
    /// <summary>For machines without a graphics card: all ground is baked in full, and what is said here of levels doesn't count.</summary>
    public static Func<bool>? EnableWholeBake;
    public static Func<bool>? EnableSRGB;
    /// <summary>Asks for packed ground, which takes less memory. It stays as it was baked where the card doesn't read that form.</summary>
    public static Func<bool>? EnableASTC;
    /// <summary>For callers that set them; no terrain reads these four.</summary>
    public static Func<bool>? EnableClipmapTextureArray, EnableClipmapMipmaps, EnableHorizonMipmaps, EnableClipmapAsMipmaps;
    /// <summary>Each layer of ground is baked no sharper than its texels can show.</summary>
    public static Func<bool>? EnableAccurateLod;
    /// <summary>The middle of the baked ground.</summary>
    public static Func<Vector3>? CenterPositionDel;
    /// <summary>Texels a metre of the finest baked level.</summary>
    public static Func<int>? ClipmapBasePixelsPerMeter;
    /// <summary>Metres that a patch of the finest baked level spans.</summary>
    public static Func<int>? ClipmapPatchSize;
    /// <summary>Baked levels in a view to the horizon, up to 4.</summary>
    public static Func<int>? ClipmapMaxLevel;
    public static Func<bool>? EnableDividePatch, EnableDividePatchOnlyIfLargeArea;
    /// <summary>Patches along a side of each baked level.</summary>
    public static Func<int>? ClipmapScrollingPatchCount;
    /// <summary>Patches of each level baked in one frame; 0: all at once, which takes a long one.</summary>
    public static Func<int>? ClipmapScrollingPatchLimit;
    public static Func<bool>? EnableHorizonRVT;
    public static Func<int>? HorizonRVTPixelsPerMeter, HorizonRVTMaxSize;
    /// <summary>How many of the coarsest levels of detail a new terrain leaves out.</summary>
    public static Func<int>? MaxLodBias;
    public static Func<TextureFormat>? RVTTextureFormat;
    /// <summary>Holds over what the controllers of new terrains have chosen.</summary>
    public static Func<GPUComputeMode>? SelectedComputeMode;
}
