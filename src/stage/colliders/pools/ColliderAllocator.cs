using Engine.Scenes;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Gives out objects for colliders, from one pool for all grounds.</summary>
public sealed class ColliderAllocator {
    static ColliderObjectPool? _pool;

    public ColliderAllocator(int initialSize, int maxSize) => _pool ??= new(initialSize, maxSize);

    public SceneObject Get() => _pool!.Get();
    public void Release(SceneObject? colliderObject) => _pool!.Release(colliderObject);
    public void Clear() => _pool?.Clear();
}
