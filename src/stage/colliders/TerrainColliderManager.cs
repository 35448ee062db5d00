using Engine.Graphics;

namespace Vexmoor.TerrainColliderBake;

/// <summary>
/// The ground that can be touched: round the player, pieces of the height map become colliders, and further away they go again.
/// Main thread only.
/// </summary>
public sealed class TerrainColliderManager : IDisposable {
    ColliderBaker? _colliderBaker;
    CommandExecutor? _commandExecutor;
    ColliderAllocator? _colliderAllocator;
    ColliderBakeContext? _context;
    Scroller? _scroller;
    readonly List<Region> regionsToLoad = [], regionsToUnload = [];

    public TerrainColliderManager(ColliderBakeContext context) {
        _context = context;
        _colliderAllocator = new(10, 64);
        _colliderBaker = new(context);
        _colliderBaker.SetColliderAllocator(_colliderAllocator);
        _commandExecutor = new(_colliderBaker, context);
        _scroller = new(context.PatchSize, context);
    }

    public void SetBakeMode(BakeMode mode) => _colliderBaker?.SetBakeMode(mode);

    /// <summary>Regions that have their collider keep it until they come again. A map whose pixels nobody else reads may leave them here.</summary>
    public void SetHeightMap(Texture2D heightMap, bool mayTake = false) {
        _colliderBaker?.SetHeightMap(heightMap, mayTake);
        SetTextureInfo(heightMap.Width, heightMap.Height);
    }

    public void SetTextureInfo(int width, int height) => _commandExecutor?.SetTextureInfo(width, height);

    /// <summary>Once in each late update.</summary>
    public void Update() {
        if (_context is not { } context || _scroller is not { } scroller || _commandExecutor is not { } executor || _colliderBaker is not { } baker) return;
        context.SyncCenterPosition();
        var centre = context.CenterPosition - context.PositionOffset;
        scroller.CalculateRegions(centre, regionsToLoad, regionsToUnload);
        foreach (var region in regionsToUnload) executor.PendingUnload(region);
        foreach (var region in regionsToLoad) executor.PendingLoad(region);
        executor.ProcessCommands();
        baker.Update(scroller.WorldPositionToGridIndex(centre));
    }

    public void Dispose() {
        _colliderBaker?.Clear();
        _colliderAllocator?.Clear();
        _scroller?.Clear();
        regionsToLoad.Clear();
        regionsToUnload.Clear();
        (_colliderBaker, _commandExecutor, _colliderAllocator, _scroller, _context) = (null, null, null, null, null);
    }
}
