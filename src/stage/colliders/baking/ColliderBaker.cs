/*
 * Takes a region from its pixel rectangle to a finished collider through states kept in one slot
 * per region: Pending, Baking, PhysicsBaking, Done. AddBakeInfo fills a slot; Update starts one
 * waiting slot, then asks the bake strategy and the physics processor what is finished. Their
 * callbacks move the slot on, and the lifecycle manager makes the collider. The state also tells
 * who holds the work, so work is cancelled before the state changes. A height map has to be set
 * before bakes can give meshes.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Vexmoor.TerrainColliderBake;

/// <summary>
/// Makes the colliders of regions, step by step while frames go on: heights become a mesh, the mesh is prepared for
/// collisions, then it is there.
/// </summary>
public sealed class ColliderBaker {
    const int MostTries = 3;

    HeightmapDataViewer? _heightmapDataViewer;
    ColliderAllocator? _allocator;
    readonly MeshPool _meshPool = new(16, 128);
    BakeMode _bakeMode = BakeMode.CPU;
    readonly ColliderBakeContext _context;
    int _gridCountX, _gridCountZ, _arraySize;
    BakeSlotManager _slotManager = null!;
    MeshFactory _meshFactory = null!;
    IBakeStrategy? _bakeStrategy;
    PhysicsBakeProcessor _physicsBakeProcessor = null!;
    ColliderLifecycleManager? _lifecycleManager;
    readonly Action<int, Mesh?> _onBakeStrategyComplete;
    readonly Action<int, Mesh> _onPhysicsBakeComplete;
    bool hasTold;                                       // that regions get no collider

    public ColliderBaker(ColliderBakeContext context) {
        _context = context;
        (_onBakeStrategyComplete, _onPhysicsBakeComplete) = (OnBakeStrategyComplete, OnPhysicsBakeComplete);
        InitializeComponents();
    }

    /// <summary>
    /// The parts made here are sized by the grid or built on those that are, so a changed grid
    /// needs Release and then this. The slot manager precedes the processor and the strategy
    /// because both take it, and the strategy also needs the mesh factory.
    /// </summary>
    public void InitializeComponents() {
        (_gridCountX, _gridCountZ) = (_context.GridCountX, _context.GridCountZ);
        _arraySize = _gridCountX * _gridCountZ;
        _slotManager = new(_context.PatchSize * _context.PatchSize, _arraySize);
        _meshFactory = new(_meshPool);
        _physicsBakeProcessor = new(_slotManager, _meshPool, _arraySize);
        if (_allocator != null) SetColliderAllocator(_allocator);
        CreateBakeStrategy();
    }

    public void SetColliderAllocator(ColliderAllocator? allocator) {
        _allocator = allocator ?? new(10, 64);
        if (_arraySize >= 1) _lifecycleManager = new(_allocator, _meshPool, _context, _arraySize);
    }

    public void SetBakeMode(BakeMode mode) {
        if (mode == _bakeMode) return;
        _bakeMode = mode;
        CreateBakeStrategy();
    }

    /// <summary>The graphics card needs its program, else the processor does the work. What was under way begins again.</summary>
    public void CreateBakeStrategy() {
        EndBakes();
        _heightmapDataViewer ??= new();
        if (_bakeMode == BakeMode.GPU && _context.ComputeShader.Alive() && Gpu.IsPresent && !Gpu.IsIdle) {
            _bakeStrategy = new GPUBakeStrategy(_context.ComputeShader, _heightmapDataViewer, _meshFactory, _slotManager, _arraySize);
            return;
        }
        _bakeStrategy = new CPUBakeStrategy(_heightmapDataViewer, _meshFactory, _slotManager, _arraySize);
        // Only this strategy reads the cached pixels, the other one takes the texture, so they may
        // still be missing after a change of mode.
        if (_heightmapDataViewer.IsEmptyData()) _heightmapDataViewer.CacheHeightMapPixels();
    }

    /// <summary>Counts for all regions that are baked from now on.</summary>
    public void SetHeightMap(Texture2D? heightMap, bool mayTake = false) {
        EndBakes();                                     // jobs read the old heights
        (_heightmapDataViewer ??= new()).SetHeightMap(heightMap, _bakeStrategy is CPUBakeStrategy, mayTake);
        hasTold = false;
    }

    void EndBakes() {
        // Has to run while the slots still count as active, because the strategy for the processor
        // finds its jobs through that list. Slots in PhysicsBaking stay as they are: their mesh is
        // made and needs no heights.
        _bakeStrategy?.Clear();
        for (int i = _slotManager.GetActiveSlotCount() - 1; i >= 0; i--) {
            var slot = _slotManager.ActiveSlot(i);
            if (_slotManager.GetSlot(slot).bakeState == MeshBakeState.Baking) _slotManager.UpdateSlotState(slot, MeshBakeState.Pending);
        }
    }

    public int GetArrayIndex(Vector2Int regionIndex) =>
        Math.Clamp(regionIndex.Y, 0, _gridCountZ - 1) + Math.Clamp(regionIndex.X, 0, _gridCountX - 1) * _gridCountZ;

    public void AddBakeInfo(MeshBakeInfo meshBakeInfo) {
        int slot = GetArrayIndex(meshBakeInfo.regionIndex);
        // Goes by the state that the slot had so far, so it has to precede SetSlot.
        Cancel(slot);
        (meshBakeInfo.bakeState, meshBakeInfo.bIsDone) = (MeshBakeState.Pending, false);
        _slotManager.SetSlot(slot, meshBakeInfo);
    }

    public void UnloadRegion(Vector2Int regionIndex) {
        int slot = GetArrayIndex(regionIndex);
        _lifecycleManager?.ReleaseCollider(slot);
        Cancel(slot);
        _slotManager.ClearSlot(slot);
    }

    void Cancel(int slot) {
        switch (_slotManager.GetSlot(slot).bakeState) {
            case MeshBakeState.Baking: _bakeStrategy!.Cancel(slot); break;
            case MeshBakeState.PhysicsBaking: _physicsBakeProcessor.Cancel(slot); break;
        }
    }

    /// <summary>Once a frame. One more region begins, that of the player first; what is ready goes on.</summary>
    public void Update(Vector2Int playersRegion) {
        // Unloads have already used the old grid, and the scroller gives the newly cut regions
        // only in its next call, so no new request is lost when the slots are cleared.
        if ((_gridCountX, _gridCountZ) != (_context.GridCountX, _context.GridCountZ)) {
            Release();
            InitializeComponents();
        }
        if (_slotManager.FindPendingSlot(GetArrayIndex(playersRegion)) is >= 0 and var slot) {
            // Set before StartBake, because CheckCompletion passes over slots in another state.
            _slotManager.UpdateSlotState(slot, MeshBakeState.Baking);
            _bakeStrategy!.StartBake(_slotManager.GetSlot(slot), slot);
        }
        _bakeStrategy!.CheckCompletion(_onBakeStrategyComplete);
        _physicsBakeProcessor.CheckCompletion(_onPhysicsBakeComplete);
    }

    public void OnBakeStrategyComplete(int slotIndex, Mesh? mesh) {
        if (mesh != null) {
            _slotManager.UpdateSlotState(slotIndex, MeshBakeState.PhysicsBaking);
            _physicsBakeProcessor.StartPhysicsBake(slotIndex, mesh);
            return;
        }
        var failed = _slotManager.GetSlot(slotIndex);
        // The first and second failure set the region waiting again, the third empties its slot.
        // The count lives in the slot, so it starts anew with a new request for the region.
        failed.failures++;
        failed.bakeState = failed.failures < MostTries ? MeshBakeState.Pending : MeshBakeState.Empty;
        _slotManager.SetSlot(slotIndex, failed);
        if (failed.bakeState == MeshBakeState.Pending || hasTold) return;
        hasTold = true;
        Log.Error($"The ground can't be touched: region {failed.regionIndex} of its height map gives no mesh, after {MostTries} tries");
    }

    public void OnPhysicsBakeComplete(int slotIndex, Mesh mesh) {
        var info = _slotManager.GetSlot(slotIndex);
        _slotManager.UpdateSlotState(slotIndex, MeshBakeState.Done, true, info._DoneCallback);
        // The callback is told before the collider is made, so it can't count on finding one.
        info._DoneCallback.Tell(mesh);
        _lifecycleManager?.CreateCollider(slotIndex, info, mesh);
    }

    public void Clear() {
        Release();
        _heightmapDataViewer?.Dispose();
        _meshPool.Clear();
    }

    void Release() {
        _lifecycleManager?.ReleaseAll();
        _bakeStrategy?.Clear();
        _physicsBakeProcessor.Clear();
        // Comes last, as the strategy for the processor finds its work through the slots.
        _slotManager.ClearAll();
    }
}
