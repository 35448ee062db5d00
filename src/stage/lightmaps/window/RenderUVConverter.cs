/*
 * Turns a window given in fractions of the whole picture into a pixel rectangle of one level. The
 * sizes, rounded up, are worked out first, because the starts, rounded down, are then held back
 * far enough for the rectangle to end within the raw picture.
 */
using Engine.Maths;

namespace Client.Stage;

public interface IRenderUVConverter { RectInt ConvertUVRectInfoToRenderTextureRectInt(Rect terrainUVRect); }

/// <summary>Finds the pixels of a level that a part of the picture covers.</summary>
public sealed class RenderUVConverter(TerrainLightmapResolutionInfo resolutionInfo) : IRenderUVConverter {
    public RectInt ConvertUVRectInfoToRenderTextureRectInt(Rect terrainUVRect) {
        var (across, up) = (resolutionInfo.renderWidthToRawWidthRatio, resolutionInfo.renderHeightToRawHeightRatio);
        int width = UVCeilToInt(terrainUVRect.Width, across, resolutionInfo.renderTextureWidth);
        int height = UVCeilToInt(terrainUVRect.Height, up, resolutionInfo.renderTextureHeight);
        return new(Within(UVFloorToInt(terrainUVRect.X, across, resolutionInfo.renderTextureWidth), (int)resolutionInfo.rawWidth.value - width),
            Within(UVFloorToInt(terrainUVRect.Y, up, resolutionInfo.renderTextureHeight), (int)resolutionInfo.rawHeight.value - height), width, height);
    }

    /// <summary>
    /// With a ratio of 0.25 and a resolution of 1024, a uv of 0.5 gives 0.5 / 0.25 * 1024 = 2048.
    /// </summary>
    static int UVFloorToInt(float uv, TerrainLightmapResolutionInfo.floatData resolutionRatio, int resolution) =>
        ToInt(MathF.Floor(uv / resolutionRatio.value * resolution));
    static int UVCeilToInt(float uv, TerrainLightmapResolutionInfo.floatData resolutionRatio, int resolution) =>
        ToInt(MathF.Ceiling(uv / resolutionRatio.value * resolution));
    /// <summary>
    /// A ratio of 0 makes a positive uv infinite; this gives it a fixed result, which Within turns
    /// into 0 for a start.
    /// </summary>
    static int ToInt(float value) => float.IsInfinity(value) ? int.MinValue : (int)value;
    static int Within(int value, int most) => value < 0 ? 0 : value > most ? most : value;
}
