using System.Runtime.InteropServices;

namespace TqSceneSpace;

// Where one can stand, and at which height.
public sealed partial class SceneSpaceDynamic {
    private const float NO_HEIGHT = -10000;

    /// <summary>Whether one can stand within 2 m above or below a position; bStatic leaves the groups out.</summary>
    public bool IsWalkable(object? walkObj, SpacePosition pos, out float walkHeight, bool bStatic = false) {
        walkHeight = pos.Z;
        if (!IsInside(pos.X, pos.Y)) return false;
        if (!TestWalk(walkObj, (int)pos.X, (int)pos.Y, SpaceCommon.HeightToNormalizeValue(pos.Z), bStatic, out int walkHeightValue)) return false;
        walkHeight = SpaceCommon.NormalizeValueToHeight(walkHeightValue);
        return true;
    }

    /// <summary>The walkable height nearest to a position's own; with bStatic always the lowest of the grid's own heights.</summary>
    public bool GetNearlyWalkHeight(object? walkObj, SpacePosition pos, out float walkHeight, bool bStatic = false) {
        walkHeight = pos.Z;
        if (!IsInside(pos.X, pos.Y)) return false;
        int x = (int)pos.X;
        int y = (int)pos.Y;
        if (bStatic) return GetBaseLayerHeight((x, y), out walkHeight, 0);

        GridWalkLayerSelectorNearest selector = GridWalkLayerSelectorNearest.Get(SpaceCommon.HeightToNormalizeValue(pos.Z));
        _foreachWalkableHeightValueHighToLow(walkObj, x, y, selector);
        if (selector.OutHeightValue == -1) return false;
        walkHeight = SpaceCommon.NormalizeValueToHeight(selector.OutHeightValue);
        return true;
    }

    public bool GetHighestWalkHeight(object? walkObj, IntVector2 gridPos, out float walkHeight) {
        GridWalkLayerSelectorAny selector = GridWalkLayerSelectorAny.Get();
        bool found = IsInside(gridPos.X, gridPos.Y) && _foreachWalkableHeightValueHighToLow(walkObj, gridPos.X, gridPos.Y, selector);
        walkHeight = found ? SpaceCommon.NormalizeValueToHeight(selector.OutHeightValue) : NO_HEIGHT;
        return found;
    }

    public bool GetLowestWalkHeight(object? walkObj, IntVector2 gridPos, out float walkHeight) {
        GridWalkLayerSelectorAny selector = GridWalkLayerSelectorAny.Get();
        bool found = IsInside(gridPos.X, gridPos.Y) && _foreachWalkableHeightValueLowToHigh(walkObj, gridPos.X, gridPos.Y, selector);
        walkHeight = found ? SpaceCommon.NormalizeValueToHeight(selector.OutHeightValue) : NO_HEIGHT;
        return found;
    }

    /// <summary>Fills the list with every walkable height of a cell, the lowest first.</summary>
    public bool FetchGridAllWalkableHeights(float x, float y, List<float> heights) {
        heights.Clear();
        if (!IsInside(x, y)) return false;
        _foreachWalkableHeightValueLowToHigh(null, (int)x, (int)y, GridWalkLayerSelectorGetAllHeights.Get(heights));
        return heights.Count > 0;
    }

    /// <summary>The lowest height of the grid itself, also of a cell that nobody can walk on; −500 for a cell that was never filled.</summary>
    public float GetBaseHeight(float x, float y) => IsInside(x, y)
        ? SpaceCommon.NormalizeValueToHeight(SceneSpaceStatic.GetHeightNormalizeValueOfGridData(m_kBaseSpace.GetGridData((int)x, (int)y), 0))
        : NO_HEIGHT;

    /// <summary>The height of one of the grid's own layers, the lowest being 0.</summary>
    public bool GetBaseLayerHeight(IntVector2 grid, out float walkHeight, int layerIdx) {
        int heightValue = m_kBaseSpace.GetHeightNormalizeValue(grid.X, grid.Y, layerIdx);
        walkHeight = heightValue == 0 ? NO_HEIGHT : SpaceCommon.NormalizeValueToHeight(heightValue);
        return heightValue != 0;
    }

    /// <summary>The position at a height blended from the four cells round it, for movement without steps.</summary>
    public SpacePosition GetSmoothWalkPos(SpacePosition pos) {
        if (!IsInside(pos.X, pos.Y)) return pos;
        int heightValue = SpaceCommon.HeightToNormalizeValue(pos.Z);
        int x = (int)pos.X;
        int y = (int)pos.Y;
        if (pos.X - x < 0.5f) x--;
        if (pos.Y - y < 0.5f) y--;
        float fx = pos.X - x - 0.5f;
        float fy = pos.Y - y - 0.5f;

        float near = SpaceCommon.Lerp(RelativeHeightValue(x, y, heightValue), RelativeHeightValue(x + 1, y, heightValue), fx);
        float far = SpaceCommon.Lerp(RelativeHeightValue(x, y + 1, heightValue), RelativeHeightValue(x + 1, y + 1, heightValue), fx);
        return new SpacePosition(pos.X, pos.Y, SpaceCommon.NormalizeValueToHeight((int)SpaceCommon.Lerp(near, far, fy)));
    }

    /// <summary>The strongest block at a height, switched on or not; a height below −500 takes every block of the cell.</summary>
    public int GetBlockLevel(float x, float y, float height) {
        if (!IsInside(x, y)) return 0;
        int heightValue = SpaceCommon.HeightToNormalizeValue(height);
        int level = m_kBaseSpace.GetGridLevel((int)x, (int)y);
        foreach (SceneSpaceDynamicGridBlockRange range in CollectionsMarshal.AsSpan(_getOrCreateGrid((int)x, (int)y, false)?.BlockRanges)) {
            if (height < SceneSpaceStatic.HEIGHT_BASE || range.HeightValueLow <= heightValue && heightValue <= range.HeightValueHigh) {
                level = Math.Max(level, range.BlockLevel);
            }
        }
        return level;
    }

    /// <summary>A random cell among the samples of the region graph; (−1, −1) when there is none.</summary>
    public (int X, int Y) RandomStaticValidSampleGrid() => m_kBaseSpace.RandomValidSampleGrid();

    /// <summary>The lowest walkable height of a cell, or else its strongest block.</summary>
    public void DebugGetGridInfo(int x, int y, out float walkHeight, out int blockLevel) {
        blockLevel = GetLowestWalkHeight(null, (x, y), out walkHeight) ? 0 : GetBlockLevel(x, y, NO_HEIGHT);
    }

    /// <summary>Whether a walker that arrives at a cell at a height value can stand there, and at which.</summary>
    internal bool TestWalk(object? walkObj, int x, int y, int heightValue, bool bStatic, out int walkHeightValue) {
        ulong gridData = m_kBaseSpace.GetGridData(x, y);
        if (bStatic) return SceneSpaceStatic.FindHighestLayer(gridData, heightValue, SceneSpaceStatic.WALK_TOLERANCE, out walkHeightValue);
        // Most cells know no changes; their answer needs no selector.
        if (_getOrCreateGrid(x, y, false) == null) {
            return SceneSpaceStatic.FindHighestLayer(
                gridData, heightValue, GridWalkLayerSelectorAnyRelativeWalkable.MAX_STEP, out walkHeightValue);
        }
        GridWalkLayerSelectorAnyRelativeWalkable selector = GridWalkLayerSelectorAnyRelativeWalkable.Get(heightValue);
        bool found = _foreachWalkableHeightValueHighToLow(walkObj, x, y, selector);
        walkHeightValue = found ? selector.OutHeightValue : 0;
        return found;
    }

    private int RelativeHeightValue(int x, int y, int heightValue) =>
        IsInside(x, y) && TestWalk(null, x, y, heightValue, false, out int walkHeightValue) && walkHeightValue >= 0
            ? walkHeightValue
            : heightValue;
}
