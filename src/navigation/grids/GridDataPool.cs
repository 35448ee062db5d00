/*
 * Hands out cell records by number and finds them again. Records lie in arrays of equal length
 * that are added as needed, and numbers count through the arrays in turn. AllocGridDataIndex takes
 * returned numbers first, then the next unused one, and has Alloc add an array when they run out;
 * GetGridData turns a number into its record. ResetAll makes the numbers void at once, so
 * listeners of Resetting must drop theirs then.
 */
using Engine;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>The cell records of all maps, by number. 0 is none.</summary>
public sealed class GridDataPool : Singleton<GridDataPool> {
    const int MostArrays = 1000;

    public static int AVAILABLE_INDEX_LIST_COUNT = 100, POOL_MAX_COUNT = 10000;

    public string SceneName = "";
    int m_iBuffSize, m_iTotalCount, m_iUseCount;
    /// <summary>
    /// The highest number taken in turn since the last reset. It is raised before use, so 0 is
    /// never given out.
    /// </summary>
    uint m_iCurAllocIndex;
    bool m_bIsInitedGridData, m_bIsLogMaxCount;
    readonly List<GridData[]> m_kGridDataArrList = new(100);
    readonly List<uint> m_kAvailableIndexList = new(AVAILABLE_INDEX_LIST_COUNT);

    public GridDataPool() => InitGridData(m_iBuffSize = AVAILABLE_INDEX_LIST_COUNT);

    /// <summary>All numbers lose their meaning; maps forget theirs.</summary>
    internal event Action? Resetting;

    /// <summary>Records that there are, and that are in use.</summary>
    internal (int Total, int Used) Count => (m_iTotalCount, m_iUseCount);

    public void InitGridData(int allocCount) {
        if (m_bIsInitedGridData) return;
        m_bIsInitedGridData = true;
        Alloc(allocCount);
    }

    public void Alloc(int allocCount) {
        // Rounds up to whole arrays: with 100 to an array, 250 records take (250 + 99) / 100 = 3.
        int arrCount = (int)(((long)allocCount + m_iBuffSize - 1) / m_iBuffSize);
        if (arrCount is < 1 or > MostArrays) {
            GS_Debug.LogError("arrCount invalid! arrCount:{0}", arrCount);
            return;
        }
        for (int i = 0; i < arrCount; i++) {
            var records = new GridData[m_iBuffSize];
            for (int j = 0; j < records.Length; j++) records[j] = new() { IsFromPool = true };
            m_kGridDataArrList.Add(records);
        }
        m_iTotalCount += arrCount * m_iBuffSize;
        m_bIsLogMaxCount |= m_iTotalCount > POOL_MAX_COUNT;
    }

    /// <summary>The number of a record that nobody has; 0 when there is none.</summary>
    public uint AllocGridDataIndex() {
        m_iUseCount++;
        if (m_kAvailableIndexList.Count > 0) {
            uint index = m_kAvailableIndexList[^1];
            m_kAvailableIndexList.RemoveAt(m_kAvailableIndexList.Count - 1);
            return index;
        }
        // The last valid number is the total less 1, so with 100 records the pool grows once 99 is
        // out.
        if (m_iCurAllocIndex >= m_iTotalCount - 1) Alloc(m_iBuffSize);
        if (m_iCurAllocIndex < m_iTotalCount - 1) return ++m_iCurAllocIndex;
        m_iUseCount--;
        GS_Debug.LogError("分配内存失败");
        return DynamicMapDataConst.INVALID_GRID_INDEX;
    }

    public GridData? GetGridData(uint gridIndex) {
        // With 100 to an array, number 250 is place 50 of array 2.
        if (gridIndex != DynamicMapDataConst.INVALID_GRID_INDEX && gridIndex < m_iTotalCount)
            return m_kGridDataArrList[(int)gridIndex / m_iBuffSize][gridIndex % m_iBuffSize];
        if (gridIndex == DynamicMapDataConst.INVALID_GRID_INDEX) GS_Debug.LogError("Invalid gridIndex:{0}", gridIndex);
        else GS_Debug.LogError("Invalid gridIndex:{0}, totalCount:{1}", gridIndex, m_iTotalCount);
        return null;
    }

    public bool RecycleGridDataIndex(uint gridIndex) {
        if (gridIndex == DynamicMapDataConst.INVALID_GRID_INDEX) return false;
        // The record isn't cleared here; whoever gets the number next finds the old contents until
        // it is filled.
        m_kAvailableIndexList.Add(gridIndex);
        m_iUseCount--;
        return true;
    }

    public void ResetAll() {
        // Comes first, so that listeners give up their numbers before the records are cleared.
        Resetting.Tell();
        foreach (var records in m_kGridDataArrList) foreach (var record in records) record.Reset();
        m_kAvailableIndexList.Clear();
        (m_iCurAllocIndex, m_iUseCount) = (0, 0);
    }

    public void Dispose() {
        ResetAll();
        m_kGridDataArrList.Clear();
        m_iTotalCount = 0;
        // Without this InitGridData would return at once and ReInit would leave no arrays.
        m_bIsInitedGridData = false;
    }

    public void ReInit() {
        Dispose();
        InitGridData(AVAILABLE_INDEX_LIST_COUNT);
    }

    public void LogInfo(string preFix) =>
        GS_Debug.Log("preFix:{0}, totalAllocCount:{1}, curAllocIndex:{2}, poolCount:{3}", preFix, m_iTotalCount, m_iCurAllocIndex, m_kAvailableIndexList.Count);
}
