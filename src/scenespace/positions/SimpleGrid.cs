namespace TqSceneSpace;

/// <summary>A cell packed into 32 bits: X in the upper half, Y in the lower.</summary>
public readonly struct SimpleGrid {
    public readonly uint Data;

    public SimpleGrid(int x, int y) => Data = (uint)(ushort)x << 16 | (ushort)y;
    public SimpleGrid(uint data) => Data = data;

    public static SimpleGrid Decode(uint data) => new(data);

    public int X => (int)(Data >> 16);
    public int Y => (int)(Data & SimpleWalkPos.FIELD_MASK);
}
