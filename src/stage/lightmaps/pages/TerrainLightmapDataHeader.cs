using System.Numerics;
using System.Text.Json.Serialization;
using Engine;

namespace Client.Stage;

/// <summary>
/// What is known of a page file: a picture in smaller and smaller levels, each cut into pages of blocks as the GPU reads them.
/// A file may have one or two whole levels instead.
/// </summary>
[Stored]
public sealed partial class TerrainLightmapDataHeader {
    /// <summary>One whole level of a file without the others.</summary>
    [Stored]
    public sealed partial class RodavadEzovRTInfo { public int mipLevel, offset, size, pixelWidth, pixelHeight; }

    public int textureFormat;
    public int MipMapCount;
    public List<int> MipMapOffsets = [];
    public string blockBytesPath = "";
    /// <summary>Scale and offset of the terrain in the picture.</summary>
    public Vector4 rawLMST;
    public int realResolutionX, realResolutionY, paddingResolutionX, paddingResolutionY;
    public int fullPageCountX, fullPageCountY, fullBlockCountX, fullBlockCountY;
    public int blockSizeBytes, blockWidth, blockHeight, blockCountX, blockCountY, pageBlockCountX, pageBlockCountY;
    public TerrainLightmapPlatform platform = TerrainLightmapPlatform.Unknown;
    public RodavadEzovRTInfo? highRTInfo, lowRTInfo;

    public TerrainPageInfo GetPageInfo(int mipmapLevel) {
        int x = Math.Min(pageBlockCountX, Math.Max(1, blockCountX >> mipmapLevel)), y = Math.Min(pageBlockCountY, Math.Max(1, blockCountY >> mipmapLevel));
        return new() {
            pageBlockCountX = x, pageBlockCountY = y, pageBlockCount = x * y,
            fullPageCountX = Math.Max(1, fullPageCountX >> mipmapLevel), fullPageCountY = Math.Max(1, fullPageCountY >> mipmapLevel), mipmapLevel = mipmapLevel
        };
    }

    /// <summary>Where a page begins in the file.</summary>
    public int GetPageOffset(int mipLevel, int pageIndex, int pageBytes) =>
        HasRodavadEzovLevels ? GetRodavadEzovPageOffset(mipLevel, pageIndex, pageBytes) : checked(MipMapOffsets[mipLevel] + pageIndex * pageBytes);

    /// <summary>Says what of it can't be true, or doesn't fit the file that it goes with; null when all is well.</summary>
    public string? FaultBeside(TerrainLightmapDataHeader other) {
        bool hasPages = Math.Min(Math.Min(blockWidth, blockHeight), Math.Min(pageBlockCountX, pageBlockCountY)) >= 1
            && Math.Min(blockSizeBytes, Math.Min(blockCountX, blockCountY)) >= 1;
        if (!hasPages) return "has no pages";
        if (Math.Min(realResolutionX, realResolutionY) < 1 || paddingResolutionX < realResolutionX || paddingResolutionY < realResolutionY)
            return "has no size";
        if (!HasRodavadEzovLevels && (MipMapCount < 1 || MipMapOffsets.Count < MipMapCount))
            return $"has {MipMapOffsets.Count} levels of {MipMapCount}";
        bool hasSamePages = (blockWidth, blockHeight, blockCountX, blockCountY) == (other.blockWidth, other.blockHeight, other.blockCountX, other.blockCountY)
            && (pageBlockCountX, pageBlockCountY) == (other.pageBlockCountX, other.pageBlockCountY)
            && (fullPageCountX, fullPageCountY) == (other.fullPageCountX, other.fullPageCountY);
        return hasSamePages ? null : $"has other pages than \"{other.blockBytesPath}\"";
    }

    // ---- whole levels ----

    [JsonIgnore] public bool HasRodavadEzovLevels => MipMapCount == 0 && highRTInfo is { size: > 0 };

    /// <summary>The coarse one as soon as that is fine enough.</summary>
    public int SelectRodavadEzovLevel(int desired) {
        ValidateRodavadEzovLevel(highRTInfo);
        if (lowRTInfo is not { size: > 0 } low || desired < low.mipLevel) return highRTInfo!.mipLevel;
        ValidateRodavadEzovLevel(low);
        return low.mipLevel;
    }

    public void ValidateRodavadEzovLevel(RodavadEzovRTInfo? info) {
        if (info is { mipLevel: >= 0 and <= 30, offset: >= 0 } && blockWidth > 0 && blockHeight > 0 && blockSizeBytes > 0
            && info.pixelWidth == paddingResolutionX >> info.mipLevel && info.pixelHeight == paddingResolutionY >> info.mipLevel
            && info.size == (long)Math.Max(1, info.pixelWidth / blockWidth) * Math.Max(1, info.pixelHeight / blockHeight) * blockSizeBytes) return;
        throw new InvalidOperationException("Invalid RodavadEzov terrain level: " + blockBytesPath);
    }

    public int GetRodavadEzovPageOffset(int mipLevel, int pageIndex, int pageBytes) {
        var level = highRTInfo?.mipLevel == mipLevel ? highRTInfo : lowRTInfo?.mipLevel == mipLevel ? lowRTInfo : null;
        ValidateRodavadEzovLevel(level);
        if (pageIndex < 0 || pageBytes < 1 || level!.size < pageBytes * (pageIndex + 1L))
            throw new ArgumentOutOfRangeException(nameof(pageIndex), "Page exceeds the shipped terrain level.");
        return checked(level.offset + pageIndex * pageBytes);
    }
}
