/*
 * Points and vectors of the walk space, held as three floats with the height last. Engine
 * coordinates enter through FromEnginePosition and leave through ToEnginePosition; between the
 * two, all arithmetic stays in this axis order. GridPos ties a position to its cell, and equality
 * builds on it together with a small tolerance. Two marker positions far below the usual range
 * stand for a missing and a not yet placed position, so callers test IsValid before they calculate
 * with a value.
 */
using System.Numerics;

namespace TqSceneSpace;

/// <summary>
/// A position in the walk space: X and Y span the plane, Z is the height in metres.
/// The engine's second axis points up, so its (x, y, z) is (x, z, y) here.
/// </summary>
public struct SpacePosition : IEquatable<SpacePosition> {
    public const float INVALID_VALUE = -10000;
    public const float BORN_VALUE = -100000;

    /// <summary>
    /// The difference must stay below this on each axis, and the cells must match too: X values of
    /// 0.9999 and 1.0001 are close enough but lie in cells 0 and 1, so the positions are unequal.
    /// </summary>
    private const float EQUAL_DISTANCE = 0.001f;

    public static readonly SpacePosition Zero = new(0, 0, 0);

    /// <summary>A missing position.</summary>
    public static readonly SpacePosition Invalid = new(INVALID_VALUE, INVALID_VALUE, INVALID_VALUE);

    /// <summary>A position that has not been placed yet.</summary>
    public static readonly SpacePosition BornPos = new(BORN_VALUE, BORN_VALUE, BORN_VALUE);

    public float X;
    public float Y;
    public float Z;

    public SpacePosition(float x, float y, float z) {
        X = x;
        Y = y;
        Z = z;
    }

    public SpacePosition(float x, float y) : this(x, y, 0) { }

    /// <summary>The corner of a cell.</summary>
    public SpacePosition(IntVector2 gridPos, float height) : this(gridPos.X, gridPos.Y, height) { }

    public SpacePosition(IntVector2 gridPos, float height, Vector2 offset) : this(gridPos.X + offset.X, gridPos.Y + offset.Y, height) { }

    public SpacePosition(Vector2 pos2D, float height) : this(pos2D.X, pos2D.Y, height) { }

    /// <summary>
    /// Swaps the last two components, so (1, 2, 3) becomes X 1, Y 3, Z 2. ToEnginePosition makes
    /// the same swap, which undoes this one.
    /// </summary>
    public static SpacePosition FromEnginePosition(Vector3 v) => new(v.X, v.Z, v.Y);
    public static SpacePosition FromRightHandVector(Vector3 v) => new(v.X, v.Y, v.Z);
    public readonly Vector3 ToEnginePosition() => new(X, Z, Y);

    public readonly Vector3 SpaceVector => new(X, Y, Z);

    /// <summary>The components in their own order; only ToEnginePosition changes the axes.</summary>
    public readonly Vector3 EngineVector => new(X, Y, Z);

    /// <summary>
    /// Setting it moves the position in the plane and keeps the height.
    /// </summary>
    public Vector2 Pos2D {
        readonly get => new(X, Y);
        set {
            X = value.X;
            Y = value.Y;
        }
    }

    public float Height {
        readonly get => Z;
        set => Z = value;
    }

    public readonly float AbsHeight => MathF.Abs(Z);
    public readonly float Length => MathF.Sqrt(Square);
    public readonly float Length2D => MathF.Sqrt(Square2D);
    public readonly float Square => X * X + Y * Y + Z * Z;
    public readonly float Square2D => X * X + Y * Y;

    /// <summary>
    /// Rounds down rather than towards zero, so X = −0.25 belongs to column −1 and not to column 0.
    /// </summary>
    public readonly IntVector2 GridPos => IntVector2.Floor(X, Y);

    /// <summary>The place inside the cell, from 0 up to but not including 1 on both axes.</summary>
    public readonly Vector2 GridOffset => new(X - MathF.Floor(X), Y - MathF.Floor(Y));

    /// <summary>
    /// Exact, unlike a comparison with Zero: (0.0005, 0, 0) equals Zero but is not strictly zero.
    /// </summary>
    public readonly bool IsStrictZero => X == 0 && Y == 0 && Z == 0;
    /// <summary>
    /// A single axis at or below the marker is enough to fail. BornPos fails as well, since −100000
    /// lies below −10000, and so does NaN, for which every comparison is false.
    /// </summary>
    public readonly bool IsValid => X > INVALID_VALUE && Y > INVALID_VALUE && Z > INVALID_VALUE;
    public readonly bool IsBornPos => this == BornPos;

    /// <summary>
    /// This and the following Add methods return a moved copy; the position itself stays as it was.
    /// </summary>
    public readonly SpacePosition AddHeight(float d) => new(X, Y, Z + d);
    public readonly SpacePosition AddX(float d) => new(X + d, Y, Z);
    public readonly SpacePosition AddY(float d) => new(X, Y + d, Z);
    public readonly SpacePosition AddXY(float dx, float dy) => new(X + dx, Y + dy, Z);
    public readonly SpacePosition AddOffset(Vector2 offset) => new(X + offset.X, Y + offset.Y, Z);

    public readonly float Distance(SpacePosition other) => (this - other).Length;
    /// <summary>
    /// Leaves the height out: from (0, 0, 0) to (3, 4, 12) this gives 5, where Distance gives 13.
    /// </summary>
    public readonly float Distance2D(SpacePosition other) => (this - other).Length2D;
    public readonly float DistanceSquare(SpacePosition other) => (this - other).Square;
    public readonly float DistanceSquare2D(SpacePosition other) => (this - other).Square2D;

    /// <summary>The point at the fraction t of the way from a to b; t may lie outside 0 to 1.</summary>
    public static SpacePosition Lerp(SpacePosition a, SpacePosition b, float t) => a + (b - a) * t;

    /// <summary>
    /// X cross Y gives Z, and swapping the operands flips the sign. Going over to engine axes
    /// mirrors the space, so convert the finished product: one computed from converted vectors
    /// points the opposite way.
    /// </summary>
    public readonly SpacePosition Cross(SpacePosition o) => new(Y * o.Z - Z * o.Y, Z * o.X - X * o.Z, X * o.Y - Y * o.X);
    public readonly float Dot(SpacePosition o) => X * o.X + Y * o.Y + Z * o.Z;

    /// <summary>
    /// Tests each axis by itself and ignores the height, so the area is a square: 0.009 off on both
    /// axes still passes, though the distance is about 0.013.
    /// </summary>
    public readonly bool IsNearStrict2D(SpacePosition other) => MathF.Abs(X - other.X) < 0.01f && MathF.Abs(Y - other.Y) < 0.01f;
    public readonly bool IsNearUnStrict2D(SpacePosition other) => MathF.Abs(X - other.X) < 0.2f && MathF.Abs(Y - other.Y) < 0.2f;

    public static implicit operator SpacePosition((float x, float y, float z) triple) => new(triple.x, triple.y, triple.z);

    public static SpacePosition operator +(SpacePosition a, SpacePosition b) => new(a.X + b.X, a.Y + b.Y, a.Z + b.Z);
    public static SpacePosition operator -(SpacePosition a, SpacePosition b) => new(a.X - b.X, a.Y - b.Y, a.Z - b.Z);
    /// <summary>
    /// Adds the components in the order X, Y, Z without swapping axes; a vector in engine order has
    /// to go through FromEnginePosition first.
    /// </summary>
    public static SpacePosition operator +(SpacePosition a, Vector3 b) => new(a.X + b.X, a.Y + b.Y, a.Z + b.Z);
    public static SpacePosition operator -(SpacePosition a, Vector3 b) => new(a.X - b.X, a.Y - b.Y, a.Z - b.Z);
    /// <summary>
    /// A plane vector or a cell offset shifts X and Y only, and the height is carried over.
    /// </summary>
    public static SpacePosition operator +(SpacePosition a, Vector2 b) => new(a.X + b.X, a.Y + b.Y, a.Z);
    public static SpacePosition operator -(SpacePosition a, Vector2 b) => new(a.X - b.X, a.Y - b.Y, a.Z);
    public static SpacePosition operator +(SpacePosition a, IntVector2 b) => new(a.X + b.X, a.Y + b.Y, a.Z);
    public static SpacePosition operator -(SpacePosition a, IntVector2 b) => new(a.X - b.X, a.Y - b.Y, a.Z);
    public static SpacePosition operator *(SpacePosition a, float b) => new(a.X * b, a.Y * b, a.Z * b);
    /// <summary>
    /// A divisor of 0 does not throw: components become infinite, or NaN where they were 0.
    /// </summary>
    public static SpacePosition operator /(SpacePosition a, float b) => new(a.X / b, a.Y / b, a.Z / b);
    public static SpacePosition operator -(SpacePosition a) => new(-a.X, -a.Y, -a.Z);

    /// <summary>Equal positions lie in one cell and differ by less than a millimetre on every axis.</summary>
    public static bool operator ==(SpacePosition a, SpacePosition b) =>
        a.GridPos == b.GridPos
        && MathF.Abs(a.X - b.X) < EQUAL_DISTANCE
        && MathF.Abs(a.Y - b.Y) < EQUAL_DISTANCE
        && MathF.Abs(a.Z - b.Z) < EQUAL_DISTANCE;

    public static bool operator !=(SpacePosition a, SpacePosition b) => !(a == b);

    public readonly bool Equals(SpacePosition other) => this == other;
    public override readonly bool Equals(object? obj) => obj is SpacePosition other && this == other;
    public override readonly int GetHashCode() => HashCode.Combine((int)(X * 1000), (int)(Y * 1000), (int)(Z * 1000));
    public override readonly string ToString() => $"({X}, {Y}, {Z})";
}
