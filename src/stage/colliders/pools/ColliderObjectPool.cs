using Engine;
using Engine.Scenes;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Objects for colliders of the ground. They outlive scenes.</summary>
public sealed class ColliderObjectPool {
    readonly Queue<SceneObject> _pool = [];
    readonly int _initialSize, _maxSize;
    SceneObject? _root;

    public ColliderObjectPool(int initialSize, int maxSize) {
        (_initialSize, _maxSize) = (initialSize, maxSize);
        for (int i = 0; i < _initialSize; i++) Release(CreateNewObject());
    }

    public SceneObject CreateNewObject() {
        if (!_root.Alive()) _root = new("ColliderObjectPoolRoot") { Scene = Scene.Persistent };
        return new("PooledColliderObject", _root.Transform);
    }

    public SceneObject Get() {
        SceneObject? idle;
        while (_pool.TryDequeue(out idle) && !idle.Alive()) { }
        if (!idle.Alive()) idle = CreateNewObject();
        idle.Active = true;
        return idle;
    }

    public void Release(SceneObject? colliderObject) {
        if (!colliderObject.Alive()) return;
        colliderObject.Active = false;
        if (_pool.Count < _maxSize) _pool.Enqueue(colliderObject); else colliderObject.DestroyNow();
    }

    public void Clear() { while (_pool.TryDequeue(out var idle)) if (idle.Alive()) idle.DestroyNow(); }
}
