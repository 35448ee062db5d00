namespace Vexmoor.TerrainColliderBake;

/// <summary>What a command is for.</summary>
public enum LoadCommandType { Load, Unload }
