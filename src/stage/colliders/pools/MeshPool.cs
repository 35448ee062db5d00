/*
 * Lends out meshes and wipes each as it comes back, so whoever releases one must first have taken
 * it from its collider and waited for its job; null and destroyed meshes are ignored.
 */
using Client.Base;
using Engine;
using Engine.Graphics;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Empty meshes for the next regions.</summary>
public sealed class MeshPool {
    readonly Pool<Mesh> _pool;

    public MeshPool(int initialSize, int maxSize) {
        _pool = new(static () => new() { Name = "PooledMesh" }, static mesh => mesh.Clear(), static mesh => mesh.DestroyNow(), maxSize);
        while (_pool.Count < initialSize) _pool.GiveBack(new() { Name = "PooledMesh" });
    }

    public Mesh Get() => _pool.Take();

    public void Release(Mesh? mesh) { if (mesh.Alive()) _pool.GiveBack(mesh); }

    public void Clear() => _pool.Clear();
}
