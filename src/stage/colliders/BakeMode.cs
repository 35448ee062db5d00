namespace Vexmoor.TerrainColliderBake;

/// <summary>Where the heights of colliders are worked out.</summary>
public enum BakeMode { CPU, GPU }
