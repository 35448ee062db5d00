namespace Vexmoor.TerrainColliderBake;

/// <summary>How far a region is on its way to a collider.</summary>
public enum MeshBakeState { Empty, Pending, Baking, PhysicsBaking, Done }
