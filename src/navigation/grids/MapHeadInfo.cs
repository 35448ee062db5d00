using Vexmoor;

namespace Client.Navigation;

/// <summary>The head of a grid map file: how large the map is, and where its blocks lie.</summary>
public sealed unsafe class MapHeadInfo {
    const int Fields = 12, FieldBytes = 4 * Fields;

    public int MapHeadSize, Version;
    /// <summary>The middle of the map in the world, in whole metres.</summary>
    public float CenterX, CenterZ;
    /// <summary>The number of the layer that a cell's own record stands for.</summary>
    public int BaseHeight;
    /// <summary>Cells along x and along z.</summary>
    public int Width, Height;
    public int BlockSize = DynamicMapDataConst.DEFAULT_BLOCK_SIZE;
    public int BlockMaxOtherHeightDataCount, BlockMaxSizeBytes, OtherHeightCount, BlockHeadInfoCount;
    public int XBlockCount, ZBlockCount;
    /// <summary>None for a map without blocks.</summary>
    public List<BlockHeadInfo>? BlockHeadInfoList;

    /// <summary>The version of a map that lies round its centre. All others, whatever they count by, begin at x = 0, z = 0.</summary>
    internal const int VersionWithPlace = 0x50414D43;

    /// <summary>The cell of the world where the map begins.</summary>
    internal (int X, int Z) Corner => Version == VersionWithPlace ? ((int)CenterX - Width / 2, (int)CenterZ - Height / 2) : default;

    public static int GetSizeBytes(int blockCount) => FieldBytes + BlockHeadInfo.Bytes * blockCount;

    /// <summary>Reads or writes all of it. Whoever reads a file asks <see cref="Read"/>, which looks first whether it can be.</summary>
    public void Serialize(nint pointer, out int sizeBytes, bool isWrite) {
        sizeBytes = 0;
        if (pointer == 0) {
            GS_Debug.LogError("intPtr is null!");
            return;
        }
        int* field = (int*)pointer;
        if (isWrite) {
            int[] values = [
                MapHeadSize, Version, (int)CenterX, (int)CenterZ, BaseHeight, Width, Height,
                BlockSize, BlockMaxOtherHeightDataCount, BlockMaxSizeBytes, OtherHeightCount, BlockHeadInfoCount
            ];
            values.CopyTo(new Span<int>(field, Fields));
        } else {
            (MapHeadSize, Version, CenterX, CenterZ, BaseHeight, Width, Height) = (field[0], field[1], field[2], field[3], field[4], field[5], field[6]);
            BlockSize = field[7];
            (BlockMaxOtherHeightDataCount, BlockMaxSizeBytes) = (field[8], field[9]);
            (OtherHeightCount, BlockHeadInfoCount) = (field[10], field[11]);
            XBlockCount = DynamicMapDataUtil.CalcBlockCount(Width, BlockSize);
            ZBlockCount = DynamicMapDataUtil.CalcBlockCount(Height, BlockSize);
            BlockHeadInfoList = BlockHeadInfoCount > 0 ? [.. new BlockHeadInfo[BlockHeadInfoCount]] : null;
        }
        for (int i = 0; i < BlockHeadInfoCount; i++) {
            var block = BlockHeadInfoList![i];
            block.Serialize(pointer + GetSizeBytes(i), out _, isWrite);
            BlockHeadInfoList[i] = block;
        }
        sizeBytes = GetSizeBytes(BlockHeadInfoCount);
    }

    /// <summary>The head out of the first bytes of a file; none, and what is wrong, when its numbers can't be.</summary>
    internal static MapHeadInfo? Read(nint start, int length, long fileSize, out string fault) {
        fault = "the head is cut off";
        if (length < FieldBytes) return null;
        int told = *(int*)start, count = ((int*)start)[Fields - 1];
        long actual = GetSizeBytes(0) + (long)BlockHeadInfo.Bytes * count;
        if (told != actual) fault = $"MapHeadInfo size mismatch! expected:{told}, actual:{actual}";
        if (told != actual || actual > length) return null;
        var head = new MapHeadInfo();
        head.Serialize(start, out _, false);
        fault = head.Fault(fileSize) ?? "";
        return fault == "" ? head : null;
    }

    string? Fault(long fileSize) {
        if (Width is < 0 or > ushort.MaxValue || Height is < 0 or > ushort.MaxValue || BlockSize is < 1 or > ushort.MaxValue)
            return $"no map has {Width} x {Height} cells in blocks of {BlockSize}";
        if (BlockHeadInfoCount != 0 && (long)XBlockCount * ZBlockCount != BlockHeadInfoCount)
            return $"{XBlockCount} x {ZBlockCount} blocks are not {BlockHeadInfoCount}";
        for (int i = 0; i < BlockHeadInfoCount; i++)
            if (BlockHeadInfoList![i].FaultIn(fileSize, MapHeadSize, BlockSize) is { } fault) return $"block {i} has {fault}: {BlockHeadInfoList[i]}";
        return null;
    }

    public override string ToString() =>
        $"MapHeadSize:{MapHeadSize}, width:{Width}, height:{Height}, BaseHeight:{BaseHeight}, BlockCount:{BlockHeadInfoCount}, "
        + $"maxOtherHeightCount:{BlockMaxOtherHeightDataCount}, blockMaxSize:{BlockMaxSizeBytes}";
}
