using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Keeps a window of one level round the view, or a whole level.</summary>
public enum ELoadStrategy { LoadWithPage, FullTexture }

[Stored]
public partial struct TerrainLightmapLoadStrategyInfo {
    public ELoadStrategy loadStrategy;
    /// <summary>Its place among the strategies of the scene; set when the game begins.</summary>
    public int strategyIndex;
    /// <summary>Of a window: how far it reaches, in metres.</summary>
    public int renderUsefulMeter;
    /// <summary>Of a whole level: how many pixels a side it may have.</summary>
    public int fullTextureSize;
    /// <summary>Of a window: the level that is cut from. Of a whole level it is found.</summary>
    public int useMipmapLevel;
    /// <summary>Of a window: how far it moves before that counts, in metres.</summary>
    public float minUpdateMeter;
    public TextureWrap textureWrapMode;
}

/// <summary>Where a terrain lies, from above.</summary>
[Stored]
public sealed partial class StreamTerrainGridInfo {
    public Rect terrainRectBounds;
    /// <summary>By which the distances of strategies are divided.</summary>
    public Vector2 terrainGridSize;
}

/// <summary>The stored light of a terrain: a place in the list for each set, and how it is kept in memory.</summary>
[Stored]
public partial struct LevelStreamingTerrainLightmapSets {
    public TerrainLightmapInfo[]? terrainLightmapInfo;
    public StreamTerrainGridInfo? terrainGridInfo;
    public TerrainLightmapLoadStrategyInfo[]? terrainLightmapLoadStrategy;
}
