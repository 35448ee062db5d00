using Engine;
using Engine.Graphics;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Empty meshes for the next regions.</summary>
public sealed class MeshPool {
    readonly Queue<Mesh> _pool = [];
    readonly int _initialSize, _maxSize;

    public MeshPool(int initialSize, int maxSize) {
        (_initialSize, _maxSize) = (initialSize, maxSize);
        while (_pool.Count < _initialSize) _pool.Enqueue(new() { Name = "PooledMesh" });
    }

    public Mesh Get() {
        if (!_pool.TryDequeue(out var mesh)) mesh = new() { Name = "PooledMesh" };
        mesh.Clear();
        return mesh;
    }

    public void Release(Mesh? mesh) {
        if (!mesh.Alive()) return;
        mesh.Clear();
        if (_pool.Count < _maxSize) _pool.Enqueue(mesh); else mesh.DestroyNow();
    }

    public void Clear() { while (_pool.TryDequeue(out var mesh)) mesh.DestroyNow(); }
}
