namespace Vexmoor.MeshTerrain;

public static class TerrainDefines {
    /// <summary>Layers of ground that one terrain can have.</summary>
    public const int MaxTextureCount = 16;
}
