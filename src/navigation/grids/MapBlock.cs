/*
 * Holds one block of a map in native memory and looks up its cells and layers. BlockHeadInfo must
 * be set first, as its counts size the memory that Serialize allocates when it reads. Plain cells
 * are reached directly by offset, while layers are found by binary search and so must be sorted by
 * x, z and layer. Two further arrays run beside these and hold record numbers at the same indices.
 * Dispose gives the numbers back through DynamicMapData and then frees the memory.
 */
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>A square of a grid map in native memory: its cells, and beside each the number of the record that somebody has of it.</summary>
public sealed unsafe class MapBlock : IPool, IDisposable {
    /// <summary>
    /// Takes back the record numbers on Dispose, so it has to stay set until then.
    /// </summary>
    public DynamicMapData? DynamicMapData;
    public BlockHeadInfo BlockHeadInfo;
    public GridNormalData* NormalGridDataPtr;
    public GridHeightData* OtherHeightDataPtr;
    /// <summary>
    /// Entry i belongs to cell or layer i of the array beside it; 0 means that nobody has a record
    /// of it.
    /// </summary>
    public uint* NormalGridIndexArrPtr, OtherHeightGridIndexArrPtr;

    public void Revive() { }

    /// <summary>Copies the cells from there into the block, or out of it.</summary>
    public void Serialize(nint bytePtr, out int sizeBytes, bool isWrite) {
        // A block of 30 x 30 cells with 5 layer records takes 900 * 4 + 5 * 8 = 3640 bytes.
        int normalBytes = sizeof(GridNormalData) * BlockHeadInfo.NormalDataCount, otherBytes = sizeof(GridHeightData) * BlockHeadInfo.OtherHeightDataCount;
        sizeBytes = normalBytes + otherBytes;
        // Reading expects a block without memory, since the four pointers are overwritten. The
        // size is told even when this fails.
        if (!isWrite && !Allocate(normalBytes, otherBytes)) return;
        // These spans can only be made now, because Allocate has just set the pointers that they
        // start from.
        Span<byte> bytes = new((void*)bytePtr, sizeBytes), cells = new(NormalGridDataPtr, normalBytes), layers = new(OtherHeightDataPtr, otherBytes);
        if (isWrite) {
            cells.CopyTo(bytes);
            layers.CopyTo(bytes[normalBytes..]);
        } else {
            bytes[..normalBytes].CopyTo(cells);
            bytes[normalBytes..].CopyTo(layers);
        }
    }

    bool Allocate(int normalBytes, int otherBytes) {
        NormalGridDataPtr = (GridNormalData*)Block(normalBytes, nameof(NormalGridDataPtr));
        OtherHeightDataPtr = (GridHeightData*)Block(otherBytes, nameof(OtherHeightDataPtr));
        NormalGridIndexArrPtr = (uint*)Block(sizeof(uint) * BlockHeadInfo.NormalDataCount, nameof(NormalGridIndexArrPtr));
        OtherHeightGridIndexArrPtr = (uint*)Block(sizeof(uint) * BlockHeadInfo.OtherHeightDataCount, nameof(OtherHeightGridIndexArrPtr));
        // A block without layers has no array for their numbers, so a null there is a failure only
        // when there are layer bytes.
        if (NormalGridIndexArrPtr != null && (otherBytes == 0 || OtherHeightGridIndexArrPtr != null)) return true;
        // Gives back whatever was allocated, so that a failed block holds no memory.
        Free();
        return false;
    }

    static nint Block(int size, string what) {
        // Nothing to store is no error: the pointer stays null and nothing is logged.
        if (size == 0) return 0;
        nint block = MemoryBufferFactory.Instance.AllocateBlock(size, MemoryTag.MapBlock);
        if (block == 0) GS_Debug.LogError("AllocateBlock {0} Error! size:{1}", what, size);
        return block;
    }

    // ---- cells ----

    public GridNormalData* GetGridNormalData(int offsetIndex) {
        // The cast turns a negative offset into a huge one, so one comparison checks both ends.
        if ((uint)offsetIndex < BlockHeadInfo.NormalDataCount && NormalGridDataPtr != null) return NormalGridDataPtr + offsetIndex;
        GS_Debug.LogError("Invalid offsetIndex Error! offsetIndex:{0}", offsetIndex);
        return null;
    }

    /// <summary>A layer of a cell, or any of them; none when the cell has no such layer.</summary>
    public GridHeightData* GetGridHeightData(int x, int z, int height, bool ignoreHeight) {
        int found = Find(x, z, height, ignoreHeight);
        return found < 0 ? null : OtherHeightDataPtr + found;
    }

    /// <summary>
    /// Searches the half-open range from low to high and answers an index, or -1. When the layer is
    /// ignored, the hit can be any layer of the cell: with only layers 0, 1 and 2 of one cell in
    /// the block, the first middle is (3 - 1) / 2 = 1, so layer 1 is found.
    /// </summary>
    int Find(int x, int z, int height, bool ignoreHeight = false) {
        if (OtherHeightDataPtr == null) return -1;
        for (int low = 0, high = BlockHeadInfo.OtherHeightDataCount; low < high;) {
            int middle = low + (high - low - 1) / 2, order = CompareHeightData(OtherHeightDataPtr + middle, x, z, height, ignoreHeight);
            if (order == 0) return middle;
            if (order < 0) low = middle + 1; else high = middle;
        }
        return -1;
    }

    /// <summary>
    /// Below 0 when the record comes before the one sought. To ignore the layer, the record's own
    /// is compared with itself, which leaves only x and z to decide.
    /// </summary>
    static int CompareHeightData(GridHeightData* data, int x, int z, int height, bool ignoreHeight) =>
        data->CompareTo(x, z, ignoreHeight ? data->NormalData.HeightLayer : height & 0xFF);

    /// <summary>The layer of a cell whose height is nearest; the lowest of two that are as near.</summary>
    internal GridHeightData* FindNearest(int x, int z, int curMeshY) {
        // Starts from layer 0, not from any layer, because the walk below only goes forward;
        // sorting keeps the cell's layers side by side.
        int first = Find(x, z, 0);
        if (first < 0) return null;
        GridHeightData* nearest = null;
        int least = int.MaxValue, end = Math.Min(BlockHeadInfo.OtherHeightDataCount, first + DynamicMapDataConst.MAX_HEIGHT_LAYER);
        for (var data = OtherHeightDataPtr + first; data < OtherHeightDataPtr + end && data->X == x && data->Z == z; data++) {
            int away = Math.Abs(data->NormalData.MeshY - curMeshY);
            // A tie keeps the earlier layer: with heights 0 and 300 and 150 asked for, both are
            // 150 away and the one at 0 stays.
            if (away >= least) continue;
            least = away;
            nearest = data;
        }
        return nearest;
    }

    public bool TryFindNearestMeshYDataInHeightList(int x, int z, int curMeshY, out int height, out int findMeshY) {
        var nearest = FindNearest(x, z, curMeshY);
        // A layer 32767 or more away counts as not found, and both results are then 0.
        bool isFound = nearest != null && Math.Abs(nearest->NormalData.MeshY - curMeshY) < short.MaxValue;
        (height, findMeshY) = isFound ? (nearest->NormalData.HeightLayer, nearest->NormalData.MeshY) : (0, 0);
        return isFound;
    }

    // ---- the places of record numbers ----

    public uint* GetNormalGridIndex(int offsetIndex) {
        if ((uint)offsetIndex < BlockHeadInfo.NormalDataCount && NormalGridIndexArrPtr != null) return NormalGridIndexArrPtr + offsetIndex;
        GS_Debug.LogError("Invalid offsetIndex! offsetIndex:{0}, normalDataCount:{1}", offsetIndex, BlockHeadInfo.NormalDataCount);
        return null;
    }

    public uint* GetOtherHeightGridIndex(int x, int z, int height) {
        // The index found among the layers serves for their numbers too, as both arrays run in
        // step.
        int found = Find(x, z, height);
        return found < 0 ? null : GetOtherHeightIndexPtr(found);
    }

    public uint* GetOtherHeightIndexPtr(int offset) {
        if ((uint)offset < BlockHeadInfo.OtherHeightDataCount) return OtherHeightGridIndexArrPtr + offset;
        GS_Debug.LogError("Invalid offset! offset:{0}, maxCount:{1}", offset, BlockHeadInfo.OtherHeightDataCount);
        return null;
    }

    /// <summary>Gives back the records of its cells, and all memory.</summary>
    public void Dispose() {
        // Numbers go back before the memory that holds them is freed, and before the counts and
        // the map, which Recycle needs, are cleared.
        Recycle(NormalGridIndexArrPtr, BlockHeadInfo.NormalDataCount);
        Recycle(OtherHeightGridIndexArrPtr, BlockHeadInfo.OtherHeightDataCount);
        Free();
        (BlockHeadInfo, DynamicMapData) = (default, null);
    }

    void Recycle(uint* indices, int count) {
        if (indices == null) return;
        for (int i = 0; i < count; i++) {
            uint index = indices[i];
            if (index == DynamicMapDataConst.INVALID_GRID_INDEX) continue;
            DynamicMapData?.RecycleGridData(index);
            // Cleared so that the same number can't be given back from here a second time.
            indices[i] = DynamicMapDataConst.INVALID_GRID_INDEX;
        }
    }

    void Free() {
        ReadOnlySpan<nint> blocks = [(nint)NormalGridDataPtr, (nint)OtherHeightDataPtr, (nint)NormalGridIndexArrPtr, (nint)OtherHeightGridIndexArrPtr];
        foreach (nint block in blocks)
            if (block != 0) MemoryBufferFactory.Instance.FreeBlock(block);
        // With the pointers null, a second Free has nothing to release and lookups find no cells.
        NormalGridDataPtr = null;
        OtherHeightDataPtr = null;
        NormalGridIndexArrPtr = OtherHeightGridIndexArrPtr = null;
    }

    public void LogData() { }
}
