/*
 * Streams map blocks in round the player and converts between cells, block coordinates and block
 * numbers. DoUpdate is the step that drives it: it drops the blocks noted in
 * m_kMapBlockUnLoadList, lets UpdateMapBlockAOI ask for the surroundings of a newly entered block,
 * then reads a few entries of m_kBlockLoadingDict. DoLoadMapBlock does the reading and puts the
 * result into MapBlockDict; it can also be called directly, without waiting for a step.
 * SetLocalPlayerPos has to come before DoUpdate for the blocks to follow the player.
 */
using System.Numerics;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

// Blocks: which ones there are, and how they come and go with the player.
public sealed unsafe partial class DynamicMapData {
    public Vector3 LocalPlayerPos;
    /// <summary>How many blocks one step loads, and from how many on those far away go.</summary>
    public int MaxLoadBlockPerFrame = DynamicMapDataConst.MAX_LOAD_MAP_BLOCK_PER_CALL, MaxCacheBlockCount = DynamicMapDataConst.MAX_LOAD_MAP_BLOCK_COUNT;

    /// <summary>
    /// m_kBlockLoadingDict maps a block still to be read to its priority: a count of requests, or a
    /// negative number once a load has failed.
    /// </summary>
    readonly Dictionary<int, int> m_kMapBlockRefDict = [], m_kBlockLoadingDict = [];
    readonly List<int> m_kMapBlockUnLoadList = new(30);
    int m_iLastLocalMapBlockIndex = DynamicMapDataConst.INVALID_MAP_BLOCK_INDEX, failedLoads;

    // ---- coordinates ----

    /// <summary>The block of a cell, and its place there.</summary>
    public void CalcBlockCoordinateNormal(int x, int z, out int blockIndex, out int offsetIndexNormal) {
        // With a BlockSize of 32 and 10 blocks along x, cell 70, 40 lies in block 2 + 1 * 10 = 12
        // at offset 6 + 32 * 8 = 262. Nothing is checked here, so callers test the range first.
        int size = MapHeadInfo.BlockSize;
        (blockIndex, offsetIndexNormal) = (x / size + z / size * MapHeadInfo.XBlockCount, x % size + size * (z % size));
    }

    /// <summary>
    /// A head without columns gives 0, 0 instead of a division by zero.
    /// </summary>
    public void CalcBlockXZIndex(int mapBlockIndex, out int xBlockIndex, out int zBlockIndex) =>
        (xBlockIndex, zBlockIndex) = MapHeadInfo.XBlockCount == 0 ? (0, 0) : (mapBlockIndex % MapHeadInfo.XBlockCount, mapBlockIndex / MapHeadInfo.XBlockCount);

    public void CalcBlockXZIndex(int x, int z, out int xBlockIndex, out int zBlockIndex) {
        if (x >= MapHeadInfo.Width || z >= MapHeadInfo.Height)
            throw new ArgumentOutOfRangeException(null, $"x or z is too big! x:{x}, z:{z}, width:{MapHeadInfo.Width}, height:{MapHeadInfo.Height}");
        (xBlockIndex, zBlockIndex) = (x / MapHeadInfo.BlockSize, z / MapHeadInfo.BlockSize);
    }

    public int CalcBlockIndex(int xBlockIndex, int zBlockIndex) => xBlockIndex + zBlockIndex * MapHeadInfo.XBlockCount;

    /// <summary>There is no block of these coordinates.</summary>
    public bool IsInValidMapBlockIndex(int xBlockIndex, int zBlockIndex) =>
        (uint)xBlockIndex >= MapHeadInfo.XBlockCount || (uint)zBlockIndex >= MapHeadInfo.ZBlockCount;

    /// <summary>There is no block of this number.</summary>
    public bool IsInValidBlockIndex(int blockIndex) => (uint)blockIndex >= (MapHeadInfo.BlockHeadInfoList?.Count ?? 0);

    /// <summary>
    /// The cast cuts the fraction off toward zero: 12.9 gives cell 12.
    /// </summary>
    public static int GetIndexByPoint(float value) => (int)value;

    public bool IsSameMapBlock(int curX, int curZ, int otherX, int otherZ) {
        int size = MapHeadInfo.BlockSize;
        return curX / size == otherX / size && curZ / size == otherZ / size;
    }

    public bool IsNeighborMapBlock(int mapBlockIndexA, int mapBlockIndexB) => BlocksBetween(mapBlockIndexA, mapBlockIndexB) <= 1;

    /// <summary>
    /// Takes the larger of the two axis distances, so a diagonal neighbour is 1 away, just like a
    /// straight one.
    /// </summary>
    int BlocksBetween(int a, int b) {
        CalcBlockXZIndex(a, out int ax, out int az);
        CalcBlockXZIndex(b, out int bx, out int bz);
        return Math.Max(Math.Abs(ax - bx), Math.Abs(az - bz));
    }

    /// <summary>
    /// Tests a square, not a circle: with a stopDist of 1, being 0.9 off on both axes counts as
    /// arrived.
    /// </summary>
    public static bool IsArrive(float curX, float curZ, float otherX, float otherZ, float stopDist) =>
        Math.Abs(curX - otherX) <= stopDist && Math.Abs(curZ - otherZ) <= stopDist;

    // ---- single blocks ----

    public bool TryGetBlockHeadInfo(int index, out BlockHeadInfo info) {
        info = default;
        if (MapHeadInfo == null) GS_Debug.LogError("MapHeadInfo is null");
        else if (MapHeadInfo.BlockHeadInfoList == null) GS_Debug.LogError("MapHeadInfo.BlockHeadInfoList is null");
        else if (IsInValidBlockIndex(index)) GS_Debug.LogError("Invalid index:{0}, maxCount:{1}", index, MapHeadInfo.BlockHeadInfoList.Count);
        else {
            info = MapHeadInfo.BlockHeadInfoList[index];
            return true;
        }
        return false;
    }

    // A block that the map doesn't have is all there.
    bool IsAbsent(int blockIndex) => !IsInValidBlockIndex(blockIndex) && MapHeadInfo.BlockHeadInfoList![blockIndex].IsNull;

    /// <summary>
    /// An absent block counts as loaded, because waiting for it in IsAOIMapBlockLoaded would never
    /// end.
    /// </summary>
    public bool IsMapBlockLoaded(int blockIndex) => MapBlockDict.ContainsKey(blockIndex) || IsAbsent(blockIndex);

    /// <summary>
    /// Looks only among the blocks in memory. Null without a log entry means that the map has no
    /// such block; null with one means that it isn't loaded.
    /// </summary>
    public MapBlock? GetMapBlock(int blockIndex) {
        if (MapBlockDict.TryGetValue(blockIndex, out var block)) return block;
        if (!IsAbsent(blockIndex)) GS_Debug.LogError("mapBlock is null! blockIndex:{0}, sceneName:{1}", blockIndex, SceneName);
        return null;
    }

    public MapBlock? LoadMapBlockSync(int blockIndex) => DoLoadMapBlock(blockIndex);

    /// <summary>Reads a block now, unless it is there; none when it can't be read.</summary>
    public MapBlock? DoLoadMapBlock(int blockIndex) {
        if (MapBlockDict.TryGetValue(blockIndex, out var block)) return block;
        if (!TryGetBlockHeadInfo(blockIndex, out var headInfo)) {
            GS_Debug.LogError("headInfo is null! blockIndex:{0}", blockIndex);
            return null;
        }
        if (headInfo.IsNull) {
            // Nothing will ever be read for this block, so it must leave the queue, or DoUpdate
            // would take it for a failed load.
            m_kBlockLoadingDict.Remove(blockIndex);
            return null;
        }
        int size = headInfo.CalcSizeBytes();
        // Holds the raw bytes only while they are decoded: the finally block frees it after
        // success and failure alike, so nothing may keep a pointer into it.
        nint blockPtr = MemoryBufferFactory.Instance.AllocateBlock(size, MemoryTag.DynamicMap);
        if (size > 0 && blockPtr == 0) {
            GS_Debug.LogError("DoLoadMapBlock blockPtr is null! blockIndex:{0}, blockSize:{1}", blockIndex, size);
            return null;
        }
        try {
            OpenFilePtr();
            int readSize = m_kFilePtr == null ? 0 : ReadAt(headInfo.NormalDataPos, blockPtr, size);
            if (readSize < size) {
                GS_Debug.LogError("DoLoadMapBlock read Error! readSize:{0}, blockSize:{1}", readSize, size);
                // Closes only a file that has a name, since OpenFilePtr can open it again by that
                // name alone.
                if (!m_bIsLoadAll && m_kFileName != "") CloseFilePtr();             // the next load opens it again
                return null;
            }
            block = Decode(HObjectPool<MapBlock>.Pop(), blockIndex, blockPtr);
        } finally { if (blockPtr != 0) MemoryBufferFactory.Instance.FreeBlock(blockPtr); }
        MapBlockDict.Add(blockIndex, block);
        m_kBlockLoadingDict.Remove(blockIndex);
        return block;
    }

    public void DoUnLoadMapBlock(int blockIndex) { if (MapBlockDict.Remove(blockIndex, out var block)) HObjectPool<MapBlock>.Push(block); }

    // ---- blocks that come with the player ----

    public void SetLocalPlayerPos(float x, float z) => LocalPlayerPos = new(x, 0, z);

    /// <summary>Asks for a block; those asked for most often come first.</summary>
    public void StartLoadMapBlock(int blockIndex) {
        if (IsInValidBlockIndex(blockIndex)) return;
        AddBlockRef(blockIndex, 1);
        // A first request gives 1. A new request for a block whose load failed raises its negative
        // number by one, for example from -3 to -2.
        if (!IsMapBlockLoaded(blockIndex)) m_kBlockLoadingDict[blockIndex] = m_kBlockLoadingDict.GetValueOrDefault(blockIndex) + 1;
    }

    public void AddBlockRef(int blockIndex, int count) => m_kMapBlockRefDict[blockIndex] = m_kMapBlockRefDict.GetValueOrDefault(blockIndex) + count;

    /// <summary>It goes at the next step.</summary>
    public void UnloadMapBlock(int blockIndex) => m_kMapBlockUnLoadList.Add(blockIndex);

    public void UnLoadAllMapBlock() {
        m_kMapBlockUnLoadList.AddRange(MapBlockDict.Keys);
        // Forgetting the last block makes the next step ask for the surroundings again, even when
        // the player hasn't moved.
        m_iLastLocalMapBlockIndex = DynamicMapDataConst.INVALID_MAP_BLOCK_INDEX;
    }

    /// <summary>One step: some blocks go, some come.</summary>
    public void DoUpdate() {
        if (!IsUpdateAOI) return;
        if (!m_bIsLoadAll) foreach (int blockIndex in m_kMapBlockUnLoadList) DoUnLoadMapBlock(blockIndex);        // else nothing would bring them back
        m_kMapBlockUnLoadList.Clear();
        UpdateMapBlockAOI();
        for (int i = 0; i < MaxLoadBlockPerFrame && m_kBlockLoadingDict.Count > 0; i++) {
            int next = FindMaxRefCount(m_kBlockLoadingDict);
            // DoLoadMapBlock also returns null for an absent block, but has taken it off the
            // queue, so ContainsKey leaves just the real failures. The first failure gets -1, the
            // next -2, so the one that failed longest ago is tried again first.
            if (DoLoadMapBlock(next) == null && m_kBlockLoadingDict.ContainsKey(next)) m_kBlockLoadingDict[next] = -++failedLoads;      // after all others
        }
    }

    void UpdateMapBlockAOI() {
        // A position of exactly X 0 and Z 0, the default, is read as no position yet.
        if (m_bIsLoadAll || LocalPlayerPos is { X: 0, Z: 0 }) return;
        if (!TryCalcLocalMapBlockInfo(out int here, out int blockX, out int blockZ) || here == m_iLastLocalMapBlockIndex) return;
        m_iLastLocalMapBlockIndex = here;
        // The loop below asks for this block once more, so if new to the queue it has 2 requests
        // against 1 for a new neighbour and is read first.
        StartLoadMapBlock(here);
        for (int i = -1; i <= 1; i++)
            for (int j = -1; j <= 1; j++)
                if (!IsInValidMapBlockIndex(blockX + i, blockZ + j)) StartLoadMapBlock(CalcBlockIndex(blockX + i, blockZ + j));
        // Below this count, blocks far away stay in memory, which spares a read if the player
        // returns.
        if (MapBlockDict.Count < MaxCacheBlockCount) return;
        // Only notes the blocks; the next DoUpdate drops them. With the player in block 5, 5,
        // block 7, 5 goes and 6, 6 stays.
        foreach (int blockIndex in MapBlockDict.Keys) if (BlocksBetween(blockIndex, here) >= 2) m_kMapBlockUnLoadList.Add(blockIndex);
    }

    /// <summary>
    /// Among equal counts the first one enumerated wins. An empty dictionary gives
    /// INVALID_MAP_BLOCK_INDEX.
    /// </summary>
    public static int FindMaxRefCount(Dictionary<int, int> dict) {
        var (most, count) = (DynamicMapDataConst.INVALID_MAP_BLOCK_INDEX, int.MinValue);
        foreach (var (blockIndex, refCount) in dict) if (refCount > count) (most, count) = (blockIndex, refCount);
        return most;
    }

    /// <summary>The player's block; false when he is outside the map.</summary>
    public bool TryCalcLocalMapBlockInfo(out int mapBlockIndex, out int xBlockIndex, out int zBlockIndex) {
        var (x, z) = (GetIndexByPoint(LocalPlayerPos.X), GetIndexByPoint(LocalPlayerPos.Z));
        (xBlockIndex, zBlockIndex) = (x / MapHeadInfo.BlockSize, z / MapHeadInfo.BlockSize);
        mapBlockIndex = CalcBlockIndex(xBlockIndex, zBlockIndex);
        // The signs of the cell are tested as well, because division rounds toward zero: with a
        // BlockSize of 32, x = -5 would pass for block column 0. The out values are set even when
        // the result is false.
        return x >= 0 && z >= 0 && !IsInValidMapBlockIndex(xBlockIndex, zBlockIndex);
    }

    /// <summary>All that is round the player has come.</summary>
    public bool IsAOIMapBlockLoaded() {
        if (!TryCalcLocalMapBlockInfo(out _, out int blockX, out int blockZ)) return false;
        for (int i = -1; i <= 1; i++)
            for (int j = -1; j <= 1; j++)
                if (!IsInValidMapBlockIndex(blockX + i, blockZ + j) && !IsMapBlockLoaded(CalcBlockIndex(blockX + i, blockZ + j))) return false;
        return true;
    }

    /// <summary>The blocks that a step from one cell to the next one may touch.</summary>
    public bool CalcNextLoadMapBlocks(int curX, int curZ, int nextX, int nextZ, List<int>? resultList) {
        if (resultList == null) {
            GS_Debug.LogError("CalcNextLoadMapBlocks resultList is null! params:{0}, {1}, {2}, {3}", curX, curZ, nextX, nextZ);
            return false;
        }
        resultList.Clear();
        CalcBlockXZIndex(curX, curZ, out int x, out int z);
        CalcBlockXZIndex(nextX, nextZ, out int toX, out int toZ);
        var (diffX, diffZ) = (Math.Abs(toX - x), Math.Abs(toZ - z));
        if (diffX > 1 || diffZ > 1) {
            GS_Debug.LogError("CalcNextLoadMapBlocks diff > 1 Error! diffX:{0}, diffZ:{1}, params:{2}, {3}, {4}, {5}", diffX, diffZ, curX, curZ, nextX, nextZ);
            return false;
        }
        resultList.Add(CalcBlockIndex(x, z));
        resultList.Add(CalcBlockIndex(toX, toZ));
        // A straight step needs just these two, which are the same number twice if both cells
        // share a block. A diagonal step passes a corner, so going from block 1, 1 to 2, 2 also
        // adds 1, 2 and 2, 1.
        if (diffX == 0 || diffZ == 0) return true;
        resultList.Add(CalcBlockIndex(x, toZ));
        resultList.Add(CalcBlockIndex(toX, z));
        return true;
    }
}
