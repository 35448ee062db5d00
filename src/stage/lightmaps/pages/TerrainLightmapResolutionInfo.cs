/*
 * Works out, once and for one mip level, the sizes of a terrain lightmap and the ratios between
 * them. The constructor shifts the header's full sizes down to the level and stores each result
 * together with its inverse, so that users can multiply in either direction.
 */
namespace Client.Stage;

/// <summary>
/// How the sizes of one level relate: that of the texture which shows some of it ("render"), of the part with the terrain ("real"), and of
/// all of it ("raw").
/// </summary>
public sealed class TerrainLightmapResolutionInfo {
    /// <summary>A number, and 1 through it.</summary>
    public readonly struct floatData(float value) {
        /// <summary>
        /// The inverse of 0 is infinity, as this is a float division.
        /// </summary>
        public readonly float value = value, inverse = 1 / value;
        public static implicit operator floatData(float value) => new(value);
    }

    public readonly TerrainLightmapDataHeader header;
    public readonly int mipmapLevel, renderTextureWidth, renderTextureHeight;
    /// <summary>
    /// With a padded width of 2048, a real width of 1536 and level 2, raw is 512 and real 384; a
    /// render width of 256 then gives 0.5 to raw, and real to raw is 0.75.
    /// </summary>
    public readonly floatData renderWidthToRawWidthRatio, renderHeightToRawHeightRatio,
        renderWidthToRealWidthRatio, renderHeightToRealHeightRatio,
        realWidthToRawWidthRatio, realHeightToRawHeightRatio,
        realWidth, realHeight, rawWidth, rawHeight;

    /// <summary>
    /// The order matters: header and level come first because the size properties read them, and
    /// the ratios come last because they divide by the sizes.
    /// </summary>
    public TerrainLightmapResolutionInfo(int renderTextureWidth, int renderTextureHeight, TerrainLightmapDataHeader header, int mipmapLevel) {
        (this.header, this.mipmapLevel, this.renderTextureWidth, this.renderTextureHeight) = (header, mipmapLevel, renderTextureWidth, renderTextureHeight);
        (rawWidth, rawHeight, realWidth, realHeight) = (paddingResolutionWidth, paddingResolutionHeight, realResolutionWidth, realResolutionHeight);
        (renderWidthToRawWidthRatio, renderHeightToRawHeightRatio) = (renderTextureWidth / rawWidth.value, renderTextureHeight / rawHeight.value);
        (renderWidthToRealWidthRatio, renderHeightToRealHeightRatio) = (renderTextureWidth / realWidth.value, renderTextureHeight / realHeight.value);
        (realWidthToRawWidthRatio, realHeightToRawHeightRatio) = (realWidth.value / rawWidth.value, realHeight.value / rawHeight.value);
    }

    /// <summary>
    /// Each level halves the size and rounds down, without a lower limit of 1.
    /// </summary>
    public int paddingResolutionWidth => header.paddingResolutionX >> mipmapLevel;
    public int paddingResolutionHeight => header.paddingResolutionY >> mipmapLevel;
    public int realResolutionWidth => header.realResolutionX >> mipmapLevel;
    public int realResolutionHeight => header.realResolutionY >> mipmapLevel;
    public int blockWidth => header.blockWidth;
    public int blockHeight => header.blockHeight;
}
