using Engine.Collisions;
using Engine.Jobs;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Prepares a mesh for collisions, so that nobody waits when a collider gets it.</summary>
public struct PhysicsBakeMeshJob : IJob {
    public int meshInstanceID;
    public bool convex;

    public readonly void Run() => MeshCollider.Bake(meshInstanceID);
}
