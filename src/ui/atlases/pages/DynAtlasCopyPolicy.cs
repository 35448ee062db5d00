using Engine.Graphics;

namespace Client.UI;

/// <summary>Decides how the pixels of a picture get into an atlas, by what the device can copy.</summary>
public static class DynAtlasCopyPolicy {
    /// <summary>What a device can copy: textures of one kind, 3D textures, between kinds, to and from textures that are drawn into.</summary>
    public const int Basic = 1, Copy3D = 2, DifferentTypes = 4, TextureToRT = 8, RTToTexture = 16;

    /// <summary>Formats by their numbers in the rules.</summary>
    public const int Alpha8 = 1, RGB24 = 3, RGBA32 = 4, ARGB32 = 5, BGRA32 = 14, RGBAHalf = 17, RGBAFloat = 20;

    const int other = 1000;                             // of our own formats that the rules don't speak of

    /// <summary>Those of this device: all, or none without a graphics card.</summary>
    public static int DeviceFlags => Gpu.IsPresent ? Basic | Copy3D | DifferentTypes | TextureToRT | RTToTexture : 0;

    /// <summary>The format of the source is -1 for what is no flat texture.</summary>
    public static DynAtlasPath Decide(int flags, int srcFormat, int atlasFormat, bool srcReadable, bool isAndroid) {
        bool basic = (flags & Basic) != 0;
        if (flags != 0 && !isAndroid || srcFormat != -1 && srcFormat == atlasFormat && basic) return DynAtlasPath.DirectCopy;
        if (basic && (flags & TextureToRT) != 0 && (flags & RTToTexture) != 0) return DynAtlasPath.RtThenCopy;
        if (srcReadable && !basic && CpuReadableFormat(srcFormat) && AtlasWritableOnCpu(atlasFormat)) return DynAtlasPath.CpuGetPixels;
        return AtlasTakesReadPixels(atlasFormat) ? DynAtlasPath.RtReadback : DynAtlasPath.Skip;
    }

    /// <summary>No picture in between is needed.</summary>
    public static bool IsLegacyPath(DynAtlasPath plan, int flags) =>
        plan == DynAtlasPath.DirectCopy && flags != 0 || plan == DynAtlasPath.CpuGetPixels && flags == 0;

    public static bool RtReadbackUsesTempTexture(int flags) => (flags & Basic) != 0;

    public static bool CpuReadableFormat(int format) => format is Alpha8 or RGB24 or RGBA32 or ARGB32 or BGRA32;
    public static bool AtlasWritableOnCpu(int format) => format is RGB24 or RGBA32 or ARGB32;
    public static bool AtlasTakesReadPixels(int format) => format is RGB24 or RGBA32 or ARGB32 or RGBAHalf or RGBAFloat;

    public static int NumberOf(TextureFormat format) => format switch {
        TextureFormat.R8 => Alpha8,
        TextureFormat.Rgb8 => RGB24,
        TextureFormat.Rgba8 => RGBA32,
        TextureFormat.Rgba16Float => RGBAHalf,
        TextureFormat.Rgba32Float => RGBAFloat,
        _ => other + (int)format
    };
}
