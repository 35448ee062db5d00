using Client.Content;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>The walk grid of a scene, as the rest of the game sees it.</summary>
public sealed unsafe partial class MapInfo {
    /// <summary>Says whether a skill of a level passes a layer of a cell: x, z, layer, level; -1 for somebody who walks.</summary>
    public static Func<int, int, int, int, bool>? isGridShootable;

    public string SceneName = "";
    /// <summary>Cells along x and along z.</summary>
    public ushort ColumnCount, RowCount;
    public DynamicMapData? DynamicMapData;
    readonly GridData[][]? _grids;
    AStar? _astar;

    /// <summary>Without blocks each cell has a record of its own.</summary>
    public MapInfo(int width, int height, DynamicMapData? blockMap) {
        (ColumnCount, RowCount, DynamicMapData) = ((ushort)width, (ushort)height, blockMap);
        if (blockMap == null)
            _grids = [.. Enumerable.Range(0, ColumnCount).Select(x => Enumerable.Range(0, RowCount).Select(z => new GridData(x, z, 0, true)).ToArray())];
    }

    public static bool DecodeFromDynamicMapDataFilePtr(string filePath, FilePtrInfo? filePtr, bool isLoadAll, out MapInfo? mapInfo) {
        mapInfo = DynamicMapData.ParseFromFilePtr(filePath, filePtr, isLoadAll) is { } map ? new(map.MapHeadInfo.Width, map.MapHeadInfo.Height, map) : null;
        if (mapInfo == null) GS_Debug.LogError("clientMapData is null!");
        return mapInfo != null;
    }

    public void SetSceneName(string name) {
        SceneName = name;
        if (_astar != null) _astar.SceneName = name;
        if (DynamicMapData == null) return;
        DynamicMapData.SceneName = name;
        DynamicMapData.SetFileName(name);
    }

    // ---- cells ----

    /// <summary>A layer of a cell; none outside the map.</summary>
    public GridData? GetGrid(int x, int z, int height) =>
        (uint)x >= ColumnCount || (uint)z >= RowCount ? null : _grids != null ? _grids[x][z] : DynamicMapData?.GetGridData(x, z, height, true);

    public void RecycleGridData(GridData? gridData) => DynamicMapData?.RecycleGridData(gridData);

    public GridNormalData* GetGridNormalDataPtr(int x, int z, int height) => DynamicMapData == null ? null : DynamicMapData.GetGridNormalData(x, z, height);

    public bool TryFindNearestMeshYData(int x, int z, int curMeshY, out int height, out int findMeshY) {
        if (DynamicMapData != null) return DynamicMapData.TryFindNearestMeshYData(x, z, curMeshY, out height, out findMeshY);
        GS_Debug.Log("TODO Old GridMap Need have no function TryFindNearestMeshYData");
        height = findMeshY = 0;
        return false;
    }

    public static bool CanSkillPath(int x, int z, int height, int skillLevel) => isGridShootable!(x, z, height, skillLevel);

    /// <summary>The nearest whole number; the lower one of two. What is no number lies on no map.</summary>
    public static int Pos2Index(float value) {
        if (float.IsNaN(value)) return -1;
        float floor = MathF.Floor(value);
        return (int)floor + (value - floor > 0.5f ? 1 : 0);
    }

    public static float Index2Pos(int index) => index;
    public static bool FloatEqual(float a, float b, float epsilon) => Math.Abs(a - b) < epsilon;

    // ---- ways ----

    public void InitAStar() {
        _astar = _grids != null ? new(ColumnCount, RowCount, 1, 1, _grids) : new(ColumnCount, RowCount, 1, 1, DynamicMapData);
        _astar.SceneName = SceneName;
    }

    public void UnInitAStar() => _astar = null;

    public void SetLimitSearchInfo(bool isUseLimit, int limitDist) {
        if (_astar != null) (_astar.IsUseSearchLimit, _astar.SearchLimit) = (isUseLimit, limitDist);
    }

    public void SetLimitSearchInfoSeparate(bool isUseLimit, int limitDistX, int limitDistZ) {
        if (_astar != null) (_astar.IsUseSearchLimit, _astar.SearchLimitX, _astar.SearchLimitZ) = (isUseLimit, limitDistX, limitDistZ);
    }

    public void ResetSearchLimitToDefault() { if (_astar != null) _astar.SearchLimitX = _astar.SearchLimitZ = AStar.DEFAULT_SEARCH_LIMIT; }

    /// <summary>Adds the points of a way to the list, which then has them from the pool. Without a way it adds none and is true all the same.</summary>
    public bool PathFind(Point begin, Point end, List<Point>? path, bool allowSlash, bool combineLine) {
        if (path == null) {
            GS_Debug.LogError("path is null");
            return false;
        }
        if (_astar?.findpath(begin, end, allowSlash, combineLine) is not { } found) return false;
        found.Reverse();
        foreach (var point in found) {
            var copy = HObjectPool<Point>.Pop();
            copy.Copy(point);
            path.Add(copy);
        }
        return true;
    }
}
