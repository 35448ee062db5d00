using System.Runtime.InteropServices;

namespace Builder;

/// <summary>The ground of a level before it becomes a terrain: points in rows from the corner with the lowest x and z, as many along each side.</summary>
sealed class GroundField(int side, int layers) {
    /// <summary>A point for each metre of 4 km.</summary>
    public const int MostSide = 4097;

    /// <summary>Points along each side: a power of two, plus one.</summary>
    public int Side => side;

    /// <summary>From 0, the lowest, to 65535, the terrain's full height.</summary>
    public ushort[] Heights { get; private init; } = new ushort[side * side];

    /// <summary>How much of each layer of ground lies at each point; those of a point add up to 255.</summary>
    public byte[][] Cover { get; private init; } = [.. Enumerable.Range(0, layers).Select(_ => new byte[side * side])];

    /// <summary>Heights, and then each layer.</summary>
    public byte[] ToBytes() => [.. MemoryMarshal.AsBytes(Heights.AsSpan()), .. Cover.SelectMany(static c => c)];

    public static GroundField FromBytes(byte[] bytes, int layers) {
        int side = (int)Math.Sqrt(bytes.Length / (sizeof(ushort) + layers)), points = side * side;
        return new(side, 0) {
            Heights = MemoryMarshal.Cast<byte, ushort>(bytes.AsSpan(0, points * sizeof(ushort))).ToArray(),
            Cover = [.. Enumerable.Range(0, layers).Select(i => bytes.AsSpan(points * (sizeof(ushort) + i), points).ToArray())]
        };
    }
}
