using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Lays the window round a place of the world. At the edges of the terrain it stops.</summary>
public sealed class TerrainLoadedUVUpdater(StreamTerrainGridInfo terrainGridInfo, TerrainLightmapResolutionInfo terrainResolutionInfo) {
    /// <summary>The window, from 0 to 1 over the whole picture.</summary>
    public Rect TerrainRectUV { get; private set; }

    public void Update(Vector3 position) {
        var (x, z) = GetLoadCenterXZ(position);
        CalculateRectInfo(x, z);
    }

    public static (float X, float Z) GetLoadCenterXZ(Vector3 position) => (position.X, position.Z);

    public void CalculateRectInfo(float centerX, float centerZ) {
        var (bounds, info) = (terrainGridInfo.terrainRectBounds, terrainResolutionInfo);
        float width = info.renderWidthToRawWidthRatio.value, height = info.renderHeightToRawHeightRatio.value;
        var start = info.header.rawLMST;
        float x = start.Z + Corner((centerX - bounds.X) / bounds.Width, info.realWidthToRawWidthRatio.value, width);
        float y = start.W + Corner((centerZ - bounds.Y) / bounds.Height, info.realHeightToRawHeightRatio.value, height);
        TerrainRectUV = new(x, y, width, height);
    }

    // Unlike .NET's own clamp this takes an upper bound below 0: a window larger than the terrain.
    static float Corner(float place, float real, float window) {
        float at = real * Math.Clamp(place, 0, 1) - window / 2, most = real - window / 2;
        return at < 0 ? 0 : at > most ? most : at;
    }
}
