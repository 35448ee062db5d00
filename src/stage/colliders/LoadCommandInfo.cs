namespace Vexmoor.TerrainColliderBake;

/// <summary>A region is to get its collider, or to lose it.</summary>
public readonly record struct LoadCommandInfo(LoadCommandType LoadCommandType, Region region);
