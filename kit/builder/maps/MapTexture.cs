using System.Numerics;
using Engine.Graphics;

namespace Builder;

/// <summary>A texture out of squares that are packed one by one, with the smaller pictures that it has of itself.</summary>
static class MapTexture {
    const int Levels = 5, BlockSide = 4, BlockBytes = 8;        // of 64 pixels, so that the smallest has a packed block of its own

    /// <summary>All levels of a square, and the pixels of the last one.</summary>
    public static byte[] Pack(byte[] pixels, int side) {
        var all = new MemoryStream();
        for (int level = 0; level < Levels; level++) {
            if (level > 0) (side, _, pixels) = TextureImporter.Half(side, side, pixels, true);
            all.Write(BlockPacking.Pack(pixels, side, side, TextureFormat.Bc1));
        }
        all.Write(pixels);
        return all.ToArray();
    }

    /// <summary>Squares in rows, the lowest first.</summary>
    public static byte[] Join(byte[][] squares, int columns, int side) {
        int rows = squares.Length / columns, from = 0, last = side >> Levels - 1;
        var all = new MemoryStream();
        for (int level = 0; level < Levels; level++) {
            int across = (side >> level) / BlockSide, row = across * BlockBytes;
            for (int y = 0; y < rows * across; y++)
                for (int x = 0; x < columns; x++) all.Write(squares[y / across * columns + x], from + y % across * row, row);
            from += across * row;
        }
        // What is smaller than that lies in several squares.
        var (width, height, pixels) = (columns * last, rows * last, new byte[squares.Length * last * last * 4]);
        for (int y = 0; y < height; y++)
            for (int x = 0; x < columns; x++)
                squares[y / last * columns + x].AsSpan(from + y % last * last * 4, last * 4).CopyTo(pixels.AsSpan((y * width + x * last) * 4));
        int mips = BitOperations.Log2((uint)Math.Max(columns, rows) * (uint)side) + 1;
        for (int level = Levels; level < mips; level++) {
            (width, height, pixels) = TextureImporter.Half(width, height, pixels, true);
            all.Write(BlockPacking.Pack(pixels, width, height, TextureFormat.Bc1));
        }
        return new TextureFile {
            Width = columns * side, Height = rows * side, Format = TextureFormat.Bc1, Mips = mips,
            WrapU = TextureWrap.Clamp, WrapV = TextureWrap.Clamp, Pixels = all.ToArray()
        }.Write();
    }
}
