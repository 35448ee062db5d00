using Engine;
using Engine.Scenes;

namespace Client.Stage;

public enum SliceMode { Grid }

/// <summary>In what the pieces of a collider are measured.</summary>
public enum EColliderStreamingExportMode { TextureSpace, WorldSpace }

/// <summary>Into how many pieces a terrain is cut.</summary>
[Stored]
public sealed partial class StreamingTerrainSliceInfo {
    public SliceMode sliceMode;
    public int gridX = 1, gridZ = 1;
}

/// <summary>How colliders are made of a terrain.</summary>
[Stored]
public sealed partial class TerrainColliderExportSettings {
    public bool bExportCollider = true;
    public int patchSize = 5;
    public EColliderStreamingExportMode exportMode = EColliderStreamingExportMode.WorldSpace;
    public float worldSizeX = 20, worldSizeZ = 20;
    public int gridPixelSizeX = 16, gridPixelSizeZ = 16;
    /// <summary>Degrees between faces that still become one.</summary>
    public float maxMergeNormalDegree = 1;
    public int maxMergeQuadSize = 128;
    public bool bTopologyOptimization = true;
}

/// <summary>What the tools for levels ask of a terrain.</summary>
public sealed partial class StreamingTerrainExportSettings : Component {
    [Stored] public StreamingTerrainSliceInfo sliceInfo = new();
    [Stored] public TerrainColliderExportSettings terrainColliderExportSettings = new();
}
