using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Where the light of a terrain lies, for one set.</summary>
[Stored]
public sealed partial class TerrainLightmapInfo;

[Stored]
public partial struct LevelStreamingTerrainLightmapSets {
    public TerrainLightmapInfo[]? terrainLightmapInfo;
}

/// <summary>Hears of new light: lightmap, shadow mask, scale and offset, and the area that is loaded.</summary>
public delegate void TerrainLightmapAction(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset, Vector4 loadedArea);

/// <summary>Keeps the light of the terrain there round the player. It is not built yet: the terrain has only live light.</summary>
public sealed class TerrainLightmapManager(LevelStreamingTerrainLightmapSets terrainLightmapSets) : IDisposable {
    public LevelStreamingTerrainLightmapSets TerrainLightmapSets { get; } = terrainLightmapSets;
    public void ApplyLightMap(int lightmapSet) => StandIn.Answer("The stored light of a terrain", 0);
    public void RegisterPartLightmapUpdated(TerrainLightmapAction action) { }
    public void RegisterFullLightmapUpdated(TerrainLightmapAction action) { }
    public void Update() { }
    public void Dispose() { }
}
