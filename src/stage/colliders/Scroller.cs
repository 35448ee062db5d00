/*
 * Keeps a square window of regions around a place and reports, call by call, only the difference
 * from the window before. CalculateRegions turns the place into a column and row, clamps the
 * window to the grid and lets Collect compare it with _lastLoadRect in both directions;
 * _loadedIndices guards against reporting a region twice. Regions are computed once and cached
 * until the cut changes. When it does, one call gives back the old regions and the next loads the
 * new ones, so the caller has to keep calling.
 */
using System.Numerics;
using Engine.Maths;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Follows a place with a square of regions, and tells which come into it and which leave.</summary>
public sealed class Scroller {
    /// <summary>
    /// Its corner lies outside of the grid, so Collect finds no region inside it and a first window
    /// is loaded whole.
    /// </summary>
    static readonly RectInt nowhere = new(int.MinValue, int.MinValue, 0, 0);

    readonly int _patchSize;
    ColliderBakeContext _context = null!;
    RectInt _lastLoadRect = nowhere;                    // from the first column and row to the last
    bool[] _loadedIndices = [], _regionCacheValid = [];
    Region[] _regionCache = [];
    int _gridCountX, _gridCountZ, _cachedHeightMapWidth, _cachedHeightMapHeight, _cachedGridPixelSizeX, _cachedGridPixelSizeZ;
    Vector2 _cachedTerrainSize;
    float _cachedTerrainHeight;

    public Scroller(int patchSize, ColliderBakeContext context) {
        _patchSize = patchSize;
        SetContext(context);
    }

    /// <summary>Takes over how the ground is cut. Regions of another cut are forgotten.</summary>
    public void SetContext(ColliderBakeContext context) {
        _context = context;
        if (IsCutAsBefore) return;
        (_gridCountX, _gridCountZ) = (context.GridCountX, context.GridCountZ);
        int count = _gridCountX * _gridCountZ;
        (_regionCache, _regionCacheValid, _loadedIndices) = (new Region[count], new bool[count], new bool[count]);
        (_cachedHeightMapWidth, _cachedHeightMapHeight) = (context.HeightMapWidth, context.HeightMapHeight);
        (_cachedGridPixelSizeX, _cachedGridPixelSizeZ) = (context.GridPixelSizeX, context.GridPixelSizeZ);
        (_cachedTerrainSize, _cachedTerrainHeight) = (context.TerrainSize, context.TerrainHeight);
        Clear();
    }

    bool IsCutAsBefore =>
        (_cachedHeightMapWidth, _cachedHeightMapHeight) == (_context.HeightMapWidth, _context.HeightMapHeight)
        && (_cachedGridPixelSizeX, _cachedGridPixelSizeZ) == (_context.GridPixelSizeX, _context.GridPixelSizeZ)
        && _cachedTerrainHeight == _context.TerrainHeight
        && Vector2.DistanceSquared(_cachedTerrainSize, _context.TerrainSize) < 1e-10f;

    /// <summary>What has changed since the last call, with a place that counts from the corner of the terrain.</summary>
    public void CalculateRegions(Vector3 centerPosition, List<Region> regionsToLoad, List<Region> regionsToUnload) {
        regionsToLoad.Clear();
        regionsToUnload.Clear();
        if (!IsCutAsBefore) {                           // all regions go, and come back in the next call as they are cut now
            // Grid and cache still belong to the old cut here, so these regions carry the indices
            // and places they were loaded with. SetContext replaces both and therefore has to come
            // after.
            if (_lastLoadRect != nowhere) Collect(_lastLoadRect, nowhere, false, regionsToUnload);
            SetContext(_context);
            return;
        }
        var centre = WorldPositionToGridIndex(centerPosition);
        // The region of the place is the middle, so the side is odd: a patch size of 5 reaches 2
        // each way and gives 5 regions, while 4 reaches 1 and gives 3. At the edge of the grid the
        // window gets smaller instead of shifting.
        int reach = (_patchSize - 1) / 2;
        var (left, low) = (Column(centre.X - reach), Row(centre.Y - reach));
        var window = new RectInt(left, low, Column(centre.X + reach) - left, Row(centre.Y + reach) - low);
        if (window == _lastLoadRect) return;
        // With columns 3 to 7 before and 4 to 8 now, column 3 is unloaded and column 8 loaded;
        // those between stay untouched.
        if (_lastLoadRect != nowhere) Collect(_lastLoadRect, window, false, regionsToUnload);
        Collect(window, _lastLoadRect, true, regionsToLoad);
        _lastLoadRect = window;
    }

    // Those of an area that lie outside of the other one, and aren't marked so yet.
    void Collect(RectInt area, RectInt other, bool isLoaded, List<Region> regions) {
        for (int x = Column(area.X); x <= Column(area.X + area.Width); x++)
            for (int z = Row(area.Y); z <= Row(area.Y + area.Height); z++) {
                var index = new Vector2Int(x, z);
                if (x >= other.X && x <= other.X + other.Width && z >= other.Y && z <= other.Y + other.Height || IsLoadedIndex(index) == isLoaded) continue;
                regions.Add(CreateRegionFromIndex(index));
                SetLoadedIndex(index, isLoaded);
            }
    }

    /// <summary>The column and row of a place; outside of the terrain, those at its edge.</summary>
    public Vector2Int WorldPositionToGridIndex(Vector3 position) => new(
        Column((int)MathF.Floor(position.X / _context.TerrainSize.X * _context.HeightMapWidth) / _context.GridPixelSizeX),
        Row((int)MathF.Floor(position.Z / _context.TerrainSize.Y * _context.HeightMapHeight) / _context.GridPixelSizeZ));

    public Region CreateRegionFromIndex(Vector2Int index) {
        var (column, row) = (Column(index.X), Row(index.Y));
        int at = GetArrayIndex(index);
        if (at < _regionCache.Length && _regionCacheValid[at]) return _regionCache[at];
        int width = _context.HeightMapWidth, height = _context.HeightMapHeight, across = _context.GridPixelSizeX, along = _context.GridPixelSizeZ;
        int left = Math.Clamp(column * across, 0, width - 1), low = Math.Clamp(row * along, 0, height - 1);
        int right = left + Math.Min(across, width - left), high = low + Math.Min(along, height - low);
        // Shares divide by one pixel less than the map has, so that the last pixel lies at 1, on
        // the far edge of the terrain. With 513 pixels and 64 to a region, column 8 holds only
        // pixel 512 and goes from 1 to 513/512, a little beyond that edge.
        var from = new Vector2((float)left / (width - 1), (float)low / (height - 1));
        var to = new Vector2((float)right / (width - 1), (float)high / (height - 1));
        var region = new Region {
            worldMin = new(from.X * _context.TerrainSize.X, 0, from.Y * _context.TerrainSize.Y),
            worldMax = new(to.X * _context.TerrainSize.X, _context.TerrainHeight, to.Y * _context.TerrainSize.Y),
            uvMin = from, uvMax = to, indexLeft = column, indexTop = row, indexRight = column + 1, indexBottom = row + 1
        };
        if (at < _regionCache.Length) (_regionCache[at], _regionCacheValid[at]) = (region, true);
        return region;
    }

    /// <summary>
    /// The rows of one column lie side by side: with 9 rows, column 2 and row 3 give 21. Indices
    /// outside of the grid share the entry of the region at its edge. ColliderBaker numbers its
    /// slots in the same way.
    /// </summary>
    public int GetArrayIndex(Vector2Int index) => Column(index.X) * _gridCountZ + Row(index.Y);
    public void SetLoadedIndex(Vector2Int index, bool isLoaded) {
        if (GetArrayIndex(index) is var at && at < _loadedIndices.Length) _loadedIndices[at] = isLoaded;
    }
    public bool IsLoadedIndex(Vector2Int index) => GetArrayIndex(index) is var at && at < _loadedIndices.Length && _loadedIndices[at];

    /// <summary>Nothing counts as loaded any more.</summary>
    public void Clear() {
        // The caller isn't told of these regions: with the cut unchanged, the next
        // CalculateRegions loads its whole window and unloads nothing.
        Array.Clear(_loadedIndices);
        _lastLoadRect = nowhere;
    }

    int Column(int x) => Math.Clamp(x, 0, _gridCountX - 1);
    int Row(int z) => Math.Clamp(z, 0, _gridCountZ - 1);
}
