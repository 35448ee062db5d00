namespace Vexmoor.TerrainColliderBake;

public enum LoadCommandType { Load, Unload }
