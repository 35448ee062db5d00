/*
 * Keeps up to one collider object per slot and puts baked meshes into the world with it.
 * CreateCollider borrows the object from the allocator and takes over the mesh; ReleaseCollider
 * later returns both, each to its own pool.
 */
using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;

namespace Vexmoor.TerrainColliderBake;

/// <summary>The colliders that are in the world.</summary>
public sealed class ColliderLifecycleManager(ColliderAllocator allocator, MeshPool meshPool, ColliderBakeContext context, int arraySize) {
    readonly ColliderAllocator _allocator = allocator;
    readonly MeshPool _meshPool = meshPool;
    readonly ColliderBakeContext _context = context;
    readonly int _arraySize = arraySize, layer = LayerOf(context.ColliderLayerMask);
    readonly SceneObject?[] _loadedColliders = new SceneObject?[arraySize];

    public void CreateCollider(int slotIndex, MeshBakeInfo meshBakeInfo, Mesh mesh) {
        if ((uint)slotIndex >= (uint)_arraySize) return;
        // A slot that is filled again gives up its old object and mesh first, or the new entry
        // would overwrite the only reference to them.
        ReleaseCollider(slotIndex);
        var made = _loadedColliders[slotIndex] = _allocator.Get();
        made.Layer = layer;
        made.Transform.Position = meshBakeInfo.positionOffset + _context.PositionOffset;
        (made.Get<MeshCollider>() ?? made.Add<MeshCollider>()).Mesh = mesh;
    }

    public void ReleaseCollider(int slotIndex) {
        if ((uint)slotIndex >= (uint)_arraySize || _loadedColliders[slotIndex] is not { } loaded) return;
        _loadedColliders[slotIndex] = null;
        if (!loaded.Alive()) return;
        if (loaded.Get<MeshCollider>() is { Mesh: { } mesh } collider) {
            // The collider lets go before the pool clears the mesh, and the object goes back
            // without one.
            collider.Mesh = null;
            _meshPool.Release(mesh);
        }
        _allocator.Release(loaded);
    }

    public void ReleaseAll() { for (int i = 0; i < _arraySize; i++) ReleaseCollider(i); }

    // Scenes give its number; a mask is also understood.
    static int LayerOf(int value) {
        // Numbers from 0 to 31 count as layers even if they could be masks: 8 is layer 8, not the
        // mask of layer 3. 256 has one bit and gives 8; 768 has two and ends on layer 0 with an
        // error.
        if (value is >= 0 and < 32) return value;
        if (BitOperations.PopCount((uint)value) == 1) return BitOperations.TrailingZeroCount(value);
        Log.Error($"The ground to touch needs one layer, not the mask {value}: it goes on the first one");
        return 0;
    }
}
