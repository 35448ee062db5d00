using System.Numerics;
using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>
/// Gives out ranges of addresses, for instance bytes of a GPU buffer, and never touches what lies there. Takes the smallest
/// free block that fits, and joins neighbours as soon as both are free. Main thread only.
/// </summary>
public struct HeapAllocator : IDisposable {
    const int MaxAlignmentLog2 = 63, AlignmentBits = 6;

    readonly NativeList<SizeBin> m_SizeBins = new();                // ascending; only those with free blocks
    readonly NativeList<BlocksOfSize> m_Blocks = new();             // by blocksId
    readonly NativeList<int> m_BlocksFreelist = new();              // lists that no bin uses
    readonly NativeMap<ulong, ulong> m_FreeEndpoints = new();       // of each free block: begin by end, and end by begin
    readonly int m_MinimumAlignmentLog2;
    ulong m_Size, m_Free;
    bool m_IsCreated;

    /// <summary>The whole space is free. The alignment is a power of two.</summary>
    public HeapAllocator(ulong size, uint minimumAlignment) {
        m_MinimumAlignmentLog2 = BitOperations.TrailingZeroCount(minimumAlignment);
        m_IsCreated = true;
        Resize(size);
    }

    public readonly bool IsCreated => m_IsCreated;
    public readonly uint MinimumAlignment => 1u << m_MinimumAlignmentLog2;

    /// <summary>How much is free, in however many pieces.</summary>
    public readonly ulong Free => m_Free;

    /// <summary>The end of the highest block that is in use; 0 when none is.</summary>
    public readonly ulong OnePastHighestUsedAddress => m_FreeEndpoints.TryGetValue(m_Size, out ulong begin) ? begin : m_Size;

    /// <summary>A block at least this long that begins at the alignment; the empty one when nothing fits.</summary>
    public HeapBlock Allocate(ulong size, uint alignment = 1) {
        var request = new SizeBin(NextAligned(size, m_MinimumAlignmentLog2), Math.Max(alignment, MinimumAlignment));
        for (int i = FindSmallestSufficientBin(request); i < m_SizeBins.Count; i++)
            if (CanFitAllocation(request, m_SizeBins[i])) return CutAllocationFromBlock(request, PopBlockFromBin(m_SizeBins[i], i));
        return default;
    }

    /// <summary>Takes back a block that is in use; the caller makes sure that it is.</summary>
    public void Release(HeapBlock block) {
        block = Coalesce(Coalesce(block, block.begin), block.end);
        var bin = new SizeBin(block);
        int index = FindSmallestSufficientBin(bin);
        if (index >= m_SizeBins.Count || !m_SizeBins[index].Equals(bin)) AddNewBin(bin, index);
        m_Blocks[m_SizeBins[index].blocksId].Push(block);
        m_Free += block.Length;
        m_FreeEndpoints[block.begin] = block.end;
        m_FreeEndpoints[block.end] = block.begin;
    }

    /// <summary>Adds space at the end. False for less than there is: that never goes.</summary>
    public bool Resize(ulong newSize) {
        if (newSize <= m_Size) return newSize == m_Size;
        Release(new(m_Size, newSize));
        m_Size = newSize;
        return true;
    }

    public void Dispose() {
        if (!m_IsCreated) return;
        m_IsCreated = false;
        foreach (var blocks in m_Blocks) blocks.Dispose();
        m_FreeEndpoints.Dispose();
        m_Blocks.Dispose();
        m_BlocksFreelist.Dispose();
        m_SizeBins.Dispose();
    }

    // The bin of exactly this class, or else the first of a greater one.
    readonly int FindSmallestSufficientBin(SizeBin needle) {
        if (m_SizeBins.Count == 0) return 0;
        int low = 0, high = m_SizeBins.Count;
        while (high - low > 1) {
            int middle = low + (high - low) / 2, order = needle.CompareTo(m_SizeBins[middle]);
            if (order == 0) return middle;
            if (order < 0) high = middle; else low = middle;
        }
        return needle.CompareTo(m_SizeBins[low]) > 0 ? low + 1 : low;
    }

    // A block that begins anywhere must have room to begin later.
    readonly bool CanFitAllocation(SizeBin request, SizeBin bin) =>
        !m_Blocks[bin.blocksId].Empty && (bin.HasCompatibleAlignment(request) || bin.Size >= request.Size + request.Alignment);

    HeapBlock PopBlockFromBin(SizeBin bin, int index) {
        var block = m_Blocks[bin.blocksId].Pop();
        Forget(block);
        RemoveBinIfEmpty(bin, index);
        return block;
    }

    HeapBlock CutAllocationFromBlock(SizeBin request, HeapBlock block) {
        if (block.Length == request.Size) return block;
        var cut = HeapBlock.OfSize(NextAligned(block.begin, request.AlignmentLog2), request.Size);
        if (cut.begin > block.begin) Release(new(block.begin, cut.begin));
        if (cut.end < block.end) Release(new(cut.end, block.end));
        return cut;
    }

    static ulong NextAligned(ulong offset, int log2) => offset + (1ul << log2) - 1 >> log2 << log2;

    HeapBlock Coalesce(HeapBlock block, ulong endpoint) {
        if (!m_FreeEndpoints.TryGetValue(endpoint, out ulong far)) return block;
        bool isBefore = endpoint == block.begin;
        RemoveFreeBlock(isBefore ? new(far, endpoint) : new(endpoint, far));
        return isBefore ? new(far, block.end) : new(block.begin, far);
    }

    void RemoveFreeBlock(HeapBlock block) {
        Forget(block);
        int index = FindSmallestSufficientBin(new(block));
        var bin = m_SizeBins[index];
        m_Blocks[bin.blocksId].Remove(block);
        RemoveBinIfEmpty(bin, index);
    }

    void Forget(HeapBlock block) {
        m_FreeEndpoints.Remove(block.begin);
        m_FreeEndpoints.Remove(block.end);
        m_Free -= block.Length;
    }

    readonly void AddNewBin(SizeBin bin, int index) {
        if (m_BlocksFreelist.Count > 0) {
            bin.blocksId = m_BlocksFreelist[^1];
            m_BlocksFreelist.RemoveAt(m_BlocksFreelist.Count - 1);
        } else {
            bin.blocksId = m_Blocks.Count;
            m_Blocks.Add(new());
        }
        m_SizeBins.Insert(index, bin);
    }

    readonly void RemoveBinIfEmpty(SizeBin bin, int index) {
        if (!m_Blocks[bin.blocksId].Empty) return;
        m_SizeBins.RemoveAt(index);
        m_BlocksFreelist.Add(bin.blocksId);
    }

    /// <summary>Free blocks of one size and alignment. Sorts by size, then by alignment.</summary>
    struct SizeBin : IComparable<SizeBin>, IEquatable<SizeBin> {
        readonly ulong sizeClass;                       // the size, and in the lowest bits the logarithm of the alignment
        public int blocksId = -1;

        public SizeBin(ulong size, uint alignment) => sizeClass = size << AlignmentBits | (uint)BitOperations.TrailingZeroCount(alignment);

        public SizeBin(HeapBlock block) =>
            sizeClass = block.Length << AlignmentBits | (uint)Math.Min(MaxAlignmentLog2, BitOperations.TrailingZeroCount(block.begin));

        public readonly ulong Size => sizeClass >> AlignmentBits;
        public readonly int AlignmentLog2 => (int)(sizeClass & MaxAlignmentLog2);
        public readonly uint Alignment => 1u << AlignmentLog2;
        public readonly bool HasCompatibleAlignment(SizeBin other) => AlignmentLog2 >= other.AlignmentLog2;
        public readonly int CompareTo(SizeBin other) => sizeClass.CompareTo(other.sizeClass);
        public readonly bool Equals(SizeBin other) => sizeClass == other.sizeClass;
    }

    /// <summary>A stack of free blocks.</summary>
    readonly struct BlocksOfSize() : IDisposable {
        readonly NativeList<HeapBlock> m_Blocks = new();

        public bool Empty => m_Blocks.Count == 0;
        public void Push(HeapBlock block) => m_Blocks.Add(block);

        public HeapBlock Pop() {
            if (Empty) return default;
            var last = m_Blocks[m_Blocks.Count - 1];
            m_Blocks.RemoveAt(m_Blocks.Count - 1);
            return last;
        }

        public bool Remove(HeapBlock block) {
            for (int i = 0; i < m_Blocks.Count; i++) {
                if (!m_Blocks[i].Equals(block)) continue;
                m_Blocks[i] = m_Blocks[m_Blocks.Count - 1];
                m_Blocks.RemoveAt(m_Blocks.Count - 1);
                return true;
            }
            return false;
        }

        public void Dispose() => m_Blocks.Dispose();
    }
}
