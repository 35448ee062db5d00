using System.Collections.Immutable;

namespace TqSceneSpace;

/// <summary>
/// A cell with the quantised height of one of its layers, packed into one word that serves as a key:
/// the height value in bits 0 to 15, Y in 16 to 31, X in 32 to 47.
/// </summary>
public struct SimpleWalkPos : IEquatable<SimpleWalkPos> {
    public const int FIELD_MASK = 65535;

    /// <summary>
    /// The straight directions first, from left through up and right to down;
    /// the diagonal 4 + k lies between the straight directions k and (k + 1) mod 4.
    /// </summary>
    public static readonly ImmutableArray<IntVector2> EightDirections = [
        (-1, 0), (0, 1), (1, 0), (0, -1),
        (-1, 1), (1, 1), (1, -1), (-1, -1),
    ];

    private ulong m_data;

    /// <summary>A coordinate of −1 reads back as 65535, so one unsigned comparison finds every step off the grid.</summary>
    public SimpleWalkPos(int x, int y, int heightValue) =>
        m_data = (ulong)(ushort)x << 32 | (ulong)(ushort)y << 16 | (ushort)heightValue;

    public SimpleWalkPos(ulong data) => m_data = data;

    public static SimpleWalkPos Decode(ulong code) => new(code);

    public readonly ulong Data => m_data;
    public readonly int X => (int)(m_data >> 32) & FIELD_MASK;
    public readonly int Y => (int)(m_data >> 16) & FIELD_MASK;

    public int HeightValue {
        readonly get => (int)m_data & FIELD_MASK;
        set => m_data = m_data & ~(ulong)FIELD_MASK | (ushort)value;
    }

    public readonly SimpleGrid Grid => new((uint)(m_data >> 16));

    public readonly SpacePosition Center => new(X + 0.5f, Y + 0.5f, SpaceCommon.NormalizeValueToHeight(HeightValue));

    /// <summary>The corner of the cell.</summary>
    public readonly SpacePosition ToSpacePosition() => new(X, Y, SpaceCommon.NormalizeValueToHeight(HeightValue));

    public static SimpleWalkPos ConvertFromSpacePosition(SpacePosition p) =>
        new((int)p.X, (int)p.Y, SpaceCommon.HeightToNormalizeValue(p.Z));

    public readonly bool GridEqual(SimpleWalkPos other) => m_data >> 16 == other.m_data >> 16;

    /// <summary>The path search's estimate of the way to another walk position.</summary>
    public readonly float TentativeDistance(SimpleWalkPos other) {
        int dx = Math.Abs(X - other.X);
        int dy = Math.Abs(Y - other.Y);
        int dh = Math.Abs(HeightValue - other.HeightValue);
        return Math.Min(dx, dy) * 0.414f + Math.Max(dx, dy) + dh * 0.005f;
    }

    public static SimpleWalkPos operator +(SimpleWalkPos a, IntVector2 d) => new(a.X + d.X, a.Y + d.Y, a.HeightValue);

    public static bool operator ==(SimpleWalkPos a, SimpleWalkPos b) => a.m_data == b.m_data;
    public static bool operator !=(SimpleWalkPos a, SimpleWalkPos b) => a.m_data != b.m_data;

    public readonly bool Equals(SimpleWalkPos other) => m_data == other.m_data;
    public override readonly bool Equals(object? obj) => obj is SimpleWalkPos other && m_data == other.m_data;
    public override readonly int GetHashCode() => m_data.GetHashCode();
    public override readonly string ToString() => $"({X},{Y},{HeightValue})";
}
