/*
 * Hands out pooled GridData records for the layers of cells and takes them back. Each layer has a
 * slot in its block with the number of its record, or INVALID_GRID_INDEX, and m_kGridUseDict leads
 * from that number back to the slot's address. GetGridData finds the slot, takes a record from the
 * pool if the slot is empty, and fills it from the cell. Recycling empties the slot, drops the
 * entry and returns the number to the pool.
 */
using Vexmoor;

namespace Client.Navigation;

// The records that searches get of cells. A cell has one as long as somebody needs it.
public sealed unsafe partial class DynamicMapData {
    /// <summary>
    /// The values are raw addresses that get written through on removal, so a slot must stay where
    /// it is while its entry exists.
    /// </summary>
    readonly Dictionary<uint, nint> m_kGridUseDict = new(10000);

    /// <summary>The record of a layer of a cell; none when there is no such layer.</summary>
    public GridData? GetGridData(int x, int z, int height, bool isLoadMapSync) {
        if (x < 0 || z < 0 || height < 0) return null;
        // Brings the block in first, as GetGridIndexPtr looks only among loaded blocks.
        if (isLoadMapSync && !m_bIsLoadAll) BlockOf(x, z, out _);
        var gridData = GetGridDataByIndexPtr(GetGridIndexPtr(x, z, height), out bool isNeedInit);
        if (isNeedInit) gridData!.SetData(x, z, height, *GetGridNormalData(x, z, height));
        return gridData;
    }

    /// <summary>Where the number of that record stands.</summary>
    public uint* GetGridIndexPtr(int x, int z, int height) {
        if (x < 0 || z < 0) {
            GS_Debug.LogError("x and z must > 0! x:{0}, z:{1}, sceneName:{2}", x, z, SceneName);
            return null;
        }
        var block = LoadedBlockOf(x, z, out int offset);
        return block == null ? null : height == MapHeadInfo.BaseHeight ? block.GetNormalGridIndex(offset) : block.GetOtherHeightGridIndex(x, z, height);
    }

    public GridData? GetGridDataByIndexPtr(uint* gridIndexPtr, out bool isNeedInit) {
        isNeedInit = false;
        if (gridIndexPtr == null) return null;
        var pool = GridDataPool.Instance;
        // A filled slot gives the same record to everyone who asks for this layer, so callers
        // share its contents.
        if (*gridIndexPtr != DynamicMapDataConst.INVALID_GRID_INDEX) return pool.GetGridData(*gridIndexPtr);
        uint index = pool.AllocGridDataIndex();
        // With no number to be had from the pool, the slot stays empty and a later call can try
        // again.
        if (index == DynamicMapDataConst.INVALID_GRID_INDEX) return null;
        *gridIndexPtr = index;
        m_kGridUseDict[index] = (nint)gridIndexPtr;
        isNeedInit = true;
        return pool.GetGridData(index);
    }

    /// <summary>Gives back one record after a single question. That of the cell 0, 0 stays.</summary>
    public void RecycleGridData(GridData? gridData) {
        if (gridData is not { IsFromPool: true } || gridData is { column: 0, row: 0 }) return;
        var gridIndexPtr = GetGridIndexPtr(gridData.column, gridData.row, gridData.heightLayer);
        if (gridIndexPtr == null)
            GS_Debug.Log("RecycleGridData gridIndexPtr is null! sceneName:{0}, x:{1}, z:{2}, heightLayer:{3}",
                SceneName, gridData.column, gridData.row, gridData.heightLayer);
        else if (*gridIndexPtr != DynamicMapDataConst.INVALID_GRID_INDEX) RecycleGridData(*gridIndexPtr);
    }

    public void RecycleGridData(uint gridIndex) {
        if (gridIndex == DynamicMapDataConst.INVALID_GRID_INDEX) return;
        if (GridDataPool.Instance.GetGridData(gridIndex) is not { } gridData) {
            GS_Debug.Log("RecycleGridData gridData is null! gridIndex:{0}, sceneName:{1}", gridIndex, SceneName);
            return;
        }
        // The slot is emptied before the number returns to the pool; otherwise this cell could
        // still point to a record handed to another one.
        RemoveFromUseDict(gridIndex);
        gridData.Reset();
        GridDataPool.Instance.RecycleGridDataIndex(gridIndex);
    }

    public void RemoveFromUseDict(uint gridIndex) {
        if (m_kGridUseDict.Remove(gridIndex, out nint gridIndexPtr)) *(uint*)gridIndexPtr = DynamicMapDataConst.INVALID_GRID_INDEX;
        else GS_Debug.LogError("m_kGridUseDict 无法找到 gridIndex:{0}", gridIndex);
    }

    /// <summary>Gives back all records: those who have some must have forgotten them.</summary>
    public void TryRemoveAllUseGridData() {
        foreach (var (index, address) in m_kGridUseDict) {
            uint* gridIndexPtr = (uint*)address;
            // A slot that now holds another number isn't this entry's to empty.
            if (*gridIndexPtr != index) continue;
            GridDataPool.Instance.GetGridData(index)?.Reset();
            GridDataPool.Instance.RecycleGridDataIndex(index);
            *gridIndexPtr = DynamicMapDataConst.INVALID_GRID_INDEX;
        }
        m_kGridUseDict.Clear();
    }
}
