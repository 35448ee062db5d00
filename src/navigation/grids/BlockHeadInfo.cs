using System.Runtime.InteropServices;

namespace Client.Navigation;

/// <summary>Where a block of a grid map lies in its file.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 1)]
public struct BlockHeadInfo {
    internal const int Bytes = 16;

    public int NormalDataPos, NormalDataCount, OtherHeightDataPos, OtherHeightDataCount;

    /// <summary>The map has no such block: no cells, and nothing to load.</summary>
    public readonly bool IsNull => NormalDataPos == 0;

    public readonly int CalcSizeBytes() => 4 * NormalDataCount + 8 * OtherHeightDataCount;

    public unsafe void Serialize(nint pointer, out int sizeBytes, bool isWrite) {
        if (isWrite) *(BlockHeadInfo*)pointer = this;
        else this = *(BlockHeadInfo*)pointer;
        sizeBytes = Bytes;
    }

    /// <summary>What is wrong with it in a file of that size; none when it can be read.</summary>
    internal readonly string? FaultIn(long fileSize, int headSize, int blockSize) {
        if (IsNull) return null;
        if (NormalDataCount != (long)blockSize * blockSize || OtherHeightDataCount < 0) return "counts that can't be";
        long size = 4L * NormalDataCount + 8L * OtherHeightDataCount;
        if (size > DynamicMapDataConst.MAX_BLOCK_SIZE_BYTES) return "too many cells";
        return NormalDataPos < headSize || NormalDataPos + size > fileSize ? "data outside the file" : null;
    }

    public override readonly string ToString() =>
        $"normalDataPos:{NormalDataPos}, normalDataCount:{NormalDataCount}, "
        + $"OtherHeightDataPos:{OtherHeightDataPos}, OtherHeightDataCount:{OtherHeightDataCount}";
}
