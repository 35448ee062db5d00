using System.Numerics;
using System.Runtime.InteropServices;

namespace TqSceneSpace;

/// <summary>
/// The walk space that everybody asks: a static walk grid with groups of changes laid over it. A group can add heights to walk on
/// (a bridge), block cells (a wall) or block a range of heights for some (a gate); it can be switched and removed as a whole.
/// One thread at a time.
/// </summary>
public sealed partial class SceneSpaceDynamic : ISceneCheckSegmentPointWalkable {
    public const int CHUNK_SIZE = 32;
    public const int DEFAULT_BLOCK_RANGE_LOW_VALUE = 0;
    public const int DEFAULT_BLOCK_RANGE_HIGH_VALUE = 32767;

    private readonly SceneSpaceStatic m_kBaseSpace;
    private readonly int m_iChunkNumX;
    private readonly int m_iChunkNumY;
    private readonly float m_fWidth;
    private readonly float m_fHeight;
    private readonly Dictionary<uint, SceneSpaceDynamicGroup> m_dictDynamicGroups = [];

    /// <summary>Absent until the first change, as is each chunk until a change touches its square.</summary>
    private SceneSpaceDynamicChunk?[]? m_kChunks;

    public SceneSpaceDynamic(SceneSpaceStatic baseSpace) {
        m_kBaseSpace = baseSpace;
        m_fWidth = baseSpace.Width;
        m_fHeight = baseSpace.Height;
        m_iChunkNumX = (baseSpace.Width + CHUNK_SIZE - 1) / CHUNK_SIZE;
        m_iChunkNumY = (baseSpace.Height + CHUNK_SIZE - 1) / CHUNK_SIZE;
    }

    /// <summary>The grid as it was loaded, without what has come since.</summary>
    public SceneSpaceStatic BaseSpace => m_kBaseSpace;

    public int Width => m_kBaseSpace.Width;
    public int Height => m_kBaseSpace.Height;

    /// <summary>Obstacles that the host knows of; may be absent.</summary>
    public ISpaceCollisionChecker? DynamicCollision { get; set; }

    /// <summary>
    /// Adds to a group, and creates it, switched off, when the id is new. Blocked cells are blocked at every height, at the given
    /// block level; each blocked range brings its own.
    /// </summary>
    public void AddDynamic(
        uint groupId, List<SpacePosition>? walkableList, List<SpacePosition>? blockPosList, List<GridBlockInfo>? blockRangeList,
        int blockLevel, ISpaceGroupEnableChecker? groupEnableChecker) {
        if (!m_dictDynamicGroups.TryGetValue(groupId, out SceneSpaceDynamicGroup? group)) {
            group = new SceneSpaceDynamicGroup(this, groupId, groupEnableChecker);
            m_dictDynamicGroups.Add(groupId, group);
        }

        foreach (SpacePosition pos in CollectionsMarshal.AsSpan(walkableList)) {
            if (IsInside(pos.X, pos.Y)) group.AddLayerHeightValue((int)pos.X, (int)pos.Y, SpaceCommon.HeightToNormalizeValue(pos.Z));
            else LogOutOfBounds(pos);
        }

        if (blockPosList != null) {
            int level = Math.Clamp(blockLevel, SceneSpaceStatic.MIN_BLOCK_LEVEL, SceneSpaceStatic.MAX_BLOCK_LEVEL);
            if (level != blockLevel) {
                SpaceLog.Error($"SceneSpaceDynamicSimple.AddDynamic: blockLevel: {blockLevel} invalid, use {level} instead");
            }
            foreach (SpacePosition pos in blockPosList) {
                if (IsInside(pos.X, pos.Y)) {
                    group.AddBlockRangeValue(
                        (int)pos.X, (int)pos.Y, DEFAULT_BLOCK_RANGE_LOW_VALUE, DEFAULT_BLOCK_RANGE_HIGH_VALUE, level);
                } else {
                    LogOutOfBounds(pos);
                }
            }
        }

        foreach (GridBlockInfo info in CollectionsMarshal.AsSpan(blockRangeList)) {
            if (info.GridPos.IsInRange(default, new IntVector2(Width, Height))) {
                group.AddBlockRangeValue(
                    info.GridPos.X, info.GridPos.Y,
                    SpaceCommon.HeightToNormalizeValue(info.Low), SpaceCommon.HeightToNormalizeValue(info.High), info.BlockLevel);
            } else {
                LogOutOfBounds(info);
            }
        }
    }

    public void SetDynamicGroupEnable(uint groupId, bool enabled) {
        if (m_dictDynamicGroups.TryGetValue(groupId, out SceneSpaceDynamicGroup? group)) group.IsEnabled = enabled;
    }

    public void RemoveGroup(uint groupId) {
        if (m_dictDynamicGroups.Remove(groupId, out SceneSpaceDynamicGroup? group)) group.Clear();
    }

    /// <summary>Drops all groups at once; regions and waypoints stay.</summary>
    public void ClearDynamic() {
        m_dictDynamicGroups.Clear();
        m_kChunks = null;
    }

    public bool HasGroup(uint groupID) => m_dictDynamicGroups.ContainsKey(groupID);
    public SceneSpaceDynamicGroup? GetGroup(uint groupId) => m_dictDynamicGroups.GetValueOrDefault(groupId);

    /// <summary>Whether a position lies on a walkable height or in a blocked range of an enabled group.</summary>
    public bool IsPositionInGroup(SpacePosition pos, uint groupId) {
        if (!IsInside(pos.X, pos.Y) || _getOrCreateGrid((int)pos.X, (int)pos.Y, false) is not { } grid) return false;
        int heightValue = SpaceCommon.HeightToNormalizeValue(pos.Z);
        foreach (SceneSpaceDynamicGridLayer layer in CollectionsMarshal.AsSpan(grid.Layers)) {
            if (layer.Group.GroupID == groupId && layer.IsHeightValueWalkable(null, heightValue)) return true;
        }
        foreach (SceneSpaceDynamicGridBlockRange range in CollectionsMarshal.AsSpan(grid.BlockRanges)) {
            if (range.Group.GroupID == groupId && range.IsHeightValueBlocked(null, heightValue, SceneSpaceStatic.INVALID_PASS_LEVEL)) return true;
        }
        return false;
    }

    /// <summary>Whether a cell stops something of this pass level at a height value; the cell must lie inside the grid.</summary>
    public bool IsBlocked(object? obj, int x, int y, int height, int passLevel) => _isBlocked(obj, x, y, height, passLevel);

    /// <summary>The strongest block of each cell in a square, whether its group is switched on or not.</summary>
    public IReadOnlyList<GridBlockInfo> DebugGetDynamicBlocks(IntVector2 center, int range) {
        List<GridBlockInfo>? blocks = null;
        int startX = (int)Math.Clamp((long)center.X - range, 0, Width);
        int startY = (int)Math.Clamp((long)center.Y - range, 0, Height);
        int endX = (int)Math.Clamp((long)center.X + range, -1, Width - 1);
        int endY = (int)Math.Clamp((long)center.Y + range, -1, Height - 1);
        for (int x = startX; x <= endX; x++) {
            for (int y = startY; y <= endY; y++) {
                if (_getOrCreateGrid(x, y, false)?.BlockRanges?.MaxBy(blockRange => blockRange.BlockLevel) is not { } strongest) continue;
                (blocks ??= []).Add(new GridBlockInfo {
                    GridPos = (x, y),
                    Low = strongest.BlockHeightLow,
                    High = strongest.BlockHeightHigh,
                    BlockLevel = strongest.BlockLevel,
                });
            }
        }
        return blocks?.AsReadOnly() ?? EmptyList<GridBlockInfo>.Get();
    }

    internal SceneSpaceDynamicGrid CreateGrid(int x, int y) => _getOrCreateGrid(x, y, true)!;

    internal void RemoveGroupFromGrid(int x, int y, SceneSpaceDynamicGroup group) {
        if (_getOrCreateGrid(x, y, false) is not { } grid) return;
        grid.RemoveByGroup(group);
        m_kChunks![ChunkIndex(x, y)]!.CheckAndRemoveEmptyGrid(x, y);
    }

    /// <summary>
    /// Offers the walkable heights of a cell to a selector until it has found what it wants: the groups' heights from the last down,
    /// then the grid's own from the highest down. Heights that a block range covers are left out.
    /// </summary>
    private bool _foreachWalkableHeightValueHighToLow(object? walkObj, int x, int y, IGridWalkLayerChecker selector) {
        SceneSpaceDynamicGrid? grid = _getOrCreateGrid(x, y, false);
        if (grid?.Layers is { } layers) {
            for (int i = layers.Count - 1; i >= 0; i--) {
                if (OfferLayer(grid, walkObj, layers[i], selector)) return true;
            }
        }
        ulong gridData = m_kBaseSpace.GetGridData(x, y);
        for (int layer = SceneSpaceStatic.GetLayerCountOfGridData(gridData) - 1; layer >= 0; layer--) {
            if (OfferHeightValue(grid, walkObj, SceneSpaceStatic.GetHeightNormalizeValueOfGridData(gridData, layer), selector)) return true;
        }
        return false;
    }

    /// <summary>The same heights the other way round: the grid's own from the lowest up, then the groups'.</summary>
    private bool _foreachWalkableHeightValueLowToHigh(object? walkObj, int x, int y, IGridWalkLayerChecker selector) {
        SceneSpaceDynamicGrid? grid = _getOrCreateGrid(x, y, false);
        ulong gridData = m_kBaseSpace.GetGridData(x, y);
        int count = SceneSpaceStatic.GetLayerCountOfGridData(gridData);
        for (int layer = 0; layer < count; layer++) {
            if (OfferHeightValue(grid, walkObj, SceneSpaceStatic.GetHeightNormalizeValueOfGridData(gridData, layer), selector)) return true;
        }
        foreach (SceneSpaceDynamicGridLayer layer in CollectionsMarshal.AsSpan(grid?.Layers)) {
            if (OfferLayer(grid, walkObj, layer, selector)) return true;
        }
        return false;
    }

    /// <summary>Only a walker can be refused a group's heights; a query without one sees them all.</summary>
    private static bool OfferLayer(
        SceneSpaceDynamicGrid? grid, object? walkObj, SceneSpaceDynamicGridLayer layer, IGridWalkLayerChecker selector) =>
        (walkObj == null || layer.Group.CheckEnabledForObject(walkObj)) && OfferHeightValue(grid, walkObj, layer.HeightValue, selector);

    private static bool OfferHeightValue(SceneSpaceDynamicGrid? grid, object? walkObj, int heightValue, IGridWalkLayerChecker selector) =>
        !(grid != null && grid.IsHeightValueBlocked(walkObj, heightValue, SceneSpaceStatic.INVALID_PASS_LEVEL))
        && selector.CheckHeight(heightValue) == EGridWalkLayerCheckResult.Found;

    private bool _isBlocked(object? obj, int x, int y, int heightValue, int passLevel) {
        if (DynamicCollision != null
            && DynamicCollision.CheckDynamicCollision(obj, new SpacePosition(x, y, SpaceCommon.NormalizeValueToHeight(heightValue)), passLevel)) {
            return true;
        }
        return IsGridBlocked(obj, x, y, heightValue, heightValue, passLevel);
    }

    private bool _isBlocked(object? obj, int x, int y, int heightValueLow, int heightValueHigh, int passLevel) {
        if (DynamicCollision != null
            && DynamicCollision.CheckDynamicCollision(
                obj, new Vector2(x, y), SpaceCommon.NormalizeValueToHeight(heightValueLow),
                SpaceCommon.NormalizeValueToHeight(heightValueHigh), passLevel)) {
            return true;
        }
        return IsGridBlocked(obj, x, y, heightValueLow, heightValueHigh, passLevel);
    }

    private bool IsGridBlocked(object? obj, int x, int y, int heightValueLow, int heightValueHigh, int passLevel) =>
        m_kBaseSpace.IsBlocked(x, y, passLevel)
        || _getOrCreateGrid(x, y, false) is { } grid && grid.IsHeightValueRangeBlocked(obj, heightValueLow, heightValueHigh, passLevel);

    /// <summary>The changes of a cell, which must lie inside the grid.</summary>
    private SceneSpaceDynamicGrid? _getOrCreateGrid(int x, int y, bool bCreate) {
        if (m_kChunks == null) {
            if (!bCreate) return null;
            m_kChunks = new SceneSpaceDynamicChunk?[m_iChunkNumX * m_iChunkNumY];
        }
        ref SceneSpaceDynamicChunk? chunk = ref m_kChunks[ChunkIndex(x, y)];
        if (bCreate) chunk ??= new SceneSpaceDynamicChunk(x / CHUNK_SIZE * CHUNK_SIZE, y / CHUNK_SIZE * CHUNK_SIZE);
        return chunk?.GetOrCreateGrid(x, y, bCreate);
    }

    private int ChunkIndex(int x, int y) => m_iChunkNumX * (int)((uint)y / CHUNK_SIZE) + (int)((uint)x / CHUNK_SIZE);

    private bool IsInside(float x, float y) => x >= 0 && x < m_fWidth && y >= 0 && y < m_fHeight;

    private static void LogOutOfBounds<T>(T what) => SpaceLog.Error($"SceneSpaceDynamicSimple.AddDynamic: pos out of bounds: {what}");
}
