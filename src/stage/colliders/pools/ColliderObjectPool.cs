/*
 * Keeps switched-off scene objects below one root in the persistent scene and lends them out
 * switched on. The give-back callback switches them off, and Get switches them on again.
 */
using Client.Base;
using Engine;
using Engine.Scenes;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Objects for colliders of the ground. They outlive scenes.</summary>
public sealed class ColliderObjectPool {
    readonly Pool<SceneObject> _pool;
    SceneObject? _root;

    public ColliderObjectPool(int initialSize, int maxSize) {
        _pool = new(CreateNewObject, static one => one.Active = false, static one => one.DestroyNow(), maxSize);
        for (int i = 0; i < initialSize; i++) Release(CreateNewObject());
    }

    public SceneObject CreateNewObject() {
        // Made when first needed, and anew if it has been destroyed since.
        if (!_root.Alive()) _root = new("ColliderObjectPoolRoot") { Scene = Scene.Persistent };
        return new("PooledColliderObject", _root.Transform);
    }

    public SceneObject Get() {
        SceneObject one;
        // An object can be destroyed while it lies in the pool; such ones are taken out and
        // dropped until a living one comes.
        do one = _pool.Take(); while (!one.Alive());
        one.Active = true;
        return one;
    }

    public void Release(SceneObject? colliderObject) { if (colliderObject.Alive()) _pool.GiveBack(colliderObject); }

    public void Clear() => _pool.Clear();
}
