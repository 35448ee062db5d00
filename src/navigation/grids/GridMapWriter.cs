/*
 * Builds a whole grid map file in memory from cells given one at a time. Set keeps each cell's own
 * record in a flat array and, for a cell with several layers, their records in a dictionary. Write
 * sorts those layers into blocks, lays out head, cells and layers, and returns the bytes. A cell
 * that was never set is written as not walkable, with no layers.
 */
using System.Runtime.InteropServices;

namespace Client.Navigation;

/// <summary>Makes grid map files: for the builder, and to try things out.</summary>
sealed class GridMapWriter(int width, int height, int blockSize = DynamicMapDataConst.DEFAULT_BLOCK_SIZE) {
    /// <summary>A height in a cell, and whether one can stand there.</summary>
    public readonly record struct Layer(float Height, bool Walkable, int Level = 0);

    readonly GridNormalData[] cells = [.. Enumerable.Repeat(new GridNormalData { HeightCountOrHeightLayer = 0x80 }, width * height)];
    readonly Dictionary<(int X, int Z), GridHeightData[]> others = [];

    /// <summary>The cell of the world where the map begins.</summary>
    public (int X, int Z) Corner;

    /// <summary>Gives a cell its layers, the lowest first.</summary>
    public void Set(int x, int z, params ReadOnlySpan<Layer> layers) {
        if (layers.Length == 0) return;
        var cell = Record(layers[0]);
        // With three layers the second byte becomes 0x83: the top bit marks the cell's own record,
        // the rest is the count.
        cell.SetIsNormalGrid(true);
        cell.SetHeightCount(layers.Length);
        cells[x + z * width] = cell;
        if (layers.Length == 1) return;
        var all = new GridHeightData[layers.Length];
        for (int i = 0; i < layers.Length; i++) {
            all[i] = new() { NormalData = Record(layers[i]), X = (ushort)x, Z = (ushort)z };
            // The top bit stays clear, which tells a layer's record from the cell's own.
            all[i].NormalData.SetHeightLayer(i);
        }
        others[(x, z)] = all;
    }

    static GridNormalData Record(Layer layer) =>
        new() {
            BaseData = GridNormalData.EncodeBaseData(layer.Walkable, layer.Level, GridCornerType.None, layer.Height),
            MeshY = DynamicMapDataUtil.ConvertMeshY(layer.Height)
        };

    public unsafe byte[] Write() {
        int blocksX = DynamicMapDataUtil.CalcBlockCount(width, blockSize), blocksZ = DynamicMapDataUtil.CalcBlockCount(height, blockSize);
        int count = blocksX * blocksZ;
        // Grouping keeps the order, so sorting by x and z first gives each block the order that
        // the binary search in MapBlock needs. With blocks of 30, 3 of them along x, cell (65, 31)
        // falls in block 2 + 1 * 3 = 5.
        var layers = others.OrderBy(static o => o.Key)
            .GroupBy(o => o.Key.X / blockSize + o.Key.Z / blockSize * blocksX, static o => o.Value)
            .ToDictionary(static b => b.Key, static b => b.SelectMany(static o => o).ToArray());
        // Readers take half the size off the centre with the same rounding: corner 10 and width 7
        // give centre 13, and 13 - 3 is 10 again.
        var head = new MapHeadInfo {
            MapHeadSize = MapHeadInfo.GetSizeBytes(count), Version = MapHeadInfo.VersionWithPlace, BlockSize = blockSize,
            CenterX = Corner.X + width / 2, CenterZ = Corner.Z + height / 2, Width = width, Height = height,
            BlockHeadInfoCount = count, BlockHeadInfoList = [], OtherHeightCount = layers.Values.Sum(static l => l.Length)
        };
        byte[] file = new byte[DynamicMapDataUtil.CalcClientMapDataLen(width, height, blockSize, head.OtherHeightCount)];
        int place = head.MapHeadSize;
        for (int i = 0; i < count; i++) {
            var more = layers.GetValueOrDefault(i, []);
            int plain = blockSize * blockSize;
            var block = new BlockHeadInfo {
                NormalDataPos = place, NormalDataCount = plain, OtherHeightDataPos = place + 4 * plain, OtherHeightDataCount = more.Length
            };
            var records = MemoryMarshal.Cast<byte, GridNormalData>(file.AsSpan(place, 4 * block.NormalDataCount));
            for (int k = 0; k < records.Length; k++) {
                // With blocks of 30, 3 along x, place 35 of block 5 is x = 5 + 60, z = 1 + 30.
                // Blocks at the far edges are full squares too, so places beyond the map get an
                // empty record.
                DynamicMapDataUtil.CalcXZByBlockIndexAndOffset(i, k, blocksX, blockSize, out int x, out int z);
                records[k] = x < width && z < height ? cells[x + z * width] : new() { HeightCountOrHeightLayer = 0x80 };
            }
            MemoryMarshal.AsBytes<GridHeightData>(more).CopyTo(file.AsSpan(block.OtherHeightDataPos));
            place += block.CalcSizeBytes();
            head.BlockHeadInfoList.Add(block);
            head.BlockMaxOtherHeightDataCount = Math.Max(head.BlockMaxOtherHeightDataCount, more.Length);
            head.BlockMaxSizeBytes = Math.Max(head.BlockMaxSizeBytes, block.CalcSizeBytes());
        }
        // The head goes last because the loop fills its block list and maxima.
        fixed (byte* start = file) head.Serialize((nint)start, out _, true);
        return file;
    }
}
