/*
 * Whole-numbered pairs that address grid cells and the steps between them. Floor leads from the
 * plane to the grid, and the arithmetic then works on each axis by itself and hands back a new
 * value. The operand's type picks the result: an int or another pair gives a pair again, a float
 * or a Vector2 gives a plane vector. Equality is exact and agrees with the hash, so a cell can
 * serve as a key.
 */
using System.Numerics;

namespace TqSceneSpace;

/// <summary>A grid cell (column, row), or an offset between two cells.</summary>
public struct IntVector2 : IEquatable<IntVector2> {
    public int X;
    public int Y;

    public IntVector2(int x, int y) {
        X = x;
        Y = y;
    }

    public static IntVector2 New(int x, int y) => new(x, y);

    /// <summary>The cell under a plane position.</summary>
    public static IntVector2 Floor(float x, float y) => new((int)MathF.Floor(x), (int)MathF.Floor(y));

    /// <summary>
    /// Taken axis by axis, so the result may be neither argument: (1, 5) and (3, 2) give (1, 2).
    /// Folding the corners of a shape through Min and Max yields its bounding box.
    /// </summary>
    public static IntVector2 Min(IntVector2 a, IntVector2 b) => new(Math.Min(a.X, b.X), Math.Min(a.Y, b.Y));
    public static IntVector2 Max(IntVector2 a, IntVector2 b) => new(Math.Max(a.X, b.X), Math.Max(a.Y, b.Y));

    public readonly bool IsInRange(IntVector2 start, int size) => IsInRange(start, new IntVector2(size, size));

    /// <summary>Whether the cell lies in the rectangle from start on; its far edges are outside.</summary>
    public readonly bool IsInRange(IntVector2 start, IntVector2 size) =>
        X >= start.X && X < start.X + size.X && Y >= start.Y && Y < start.Y + size.Y;

    public readonly IntVector2 AddX(int v) => new(X + v, Y);
    public readonly IntVector2 AddY(int v) => new(X, Y + v);

    /// <summary>The Manhattan length.</summary>
    public readonly int AaBb() => Math.Abs(X) + Math.Abs(Y);

    /// <summary>
    /// The squared length, in int arithmetic: a single axis of 46341 already exceeds the range.
    /// </summary>
    public readonly int Square() => X * X + Y * Y;

    /// <summary>The quotient on both axes, one more where the division leaves a remainder.</summary>
    public readonly IntVector2 CeilDivide(int v) => new(CeilDivide(X, v), CeilDivide(Y, v));

    /// <summary>
    /// For 7 and 2 the quotient is 3 with 1 left over, so the answer is 4; for 6 and 2 it stays 3.
    /// A divisor of 0 throws.
    /// </summary>
    private static int CeilDivide(int value, int divisor) {
        int quotient = value / divisor;
        return value - quotient * divisor != 0 ? quotient + 1 : quotient;
    }

    public static implicit operator IntVector2((int x, int y) pair) => new(pair.x, pair.y);

    public static IntVector2 operator +(IntVector2 a, IntVector2 b) => new(a.X + b.X, a.Y + b.Y);
    public static IntVector2 operator -(IntVector2 a, IntVector2 b) => new(a.X - b.X, a.Y - b.Y);
    public static IntVector2 operator *(IntVector2 a, IntVector2 b) => new(a.X * b.X, a.Y * b.Y);

    public static IntVector2 operator +(IntVector2 a, int b) => new(a.X + b, a.Y + b);
    public static IntVector2 operator -(IntVector2 a, int b) => new(a.X - b, a.Y - b);
    public static IntVector2 operator *(IntVector2 a, int b) => new(a.X * b, a.Y * b);
    /// <summary>
    /// Integer division cuts towards zero and the remainder keeps the sign of the dividend: −1 / 16
    /// is 0 and −1 % 16 is −1. Cells on both sides of the origin therefore share the quotient 0.
    /// </summary>
    public static IntVector2 operator /(IntVector2 a, int b) => new(a.X / b, a.Y / b);
    public static IntVector2 operator %(IntVector2 a, int b) => new(a.X % b, a.Y % b);

    /// <summary>
    /// The literal decides: (3, 5) / 2 is the cell (1, 2), while (3, 5) / 2f is the vector (1.5,
    /// 2.5).
    /// </summary>
    public static Vector2 operator +(IntVector2 a, float b) => new(a.X + b, a.Y + b);
    public static Vector2 operator -(IntVector2 a, float b) => new(a.X - b, a.Y - b);
    public static Vector2 operator *(IntVector2 a, float b) => new(a.X * b, a.Y * b);
    public static Vector2 operator /(IntVector2 a, float b) => new(a.X / b, a.Y / b);

    public static Vector2 operator +(IntVector2 a, Vector2 b) => new(a.X + b.X, a.Y + b.Y);
    public static Vector2 operator -(IntVector2 a, Vector2 b) => new(a.X - b.X, a.Y - b.Y);
    public static Vector2 operator *(IntVector2 a, Vector2 b) => new(a.X * b.X, a.Y * b.Y);
    public static Vector2 operator /(IntVector2 a, Vector2 b) => new(a.X / b.X, a.Y / b.Y);

    public static bool operator ==(IntVector2 a, IntVector2 b) => a.X == b.X && a.Y == b.Y;
    public static bool operator !=(IntVector2 a, IntVector2 b) => !(a == b);

    public readonly bool Equals(IntVector2 other) => this == other;
    public override readonly bool Equals(object? obj) => obj is IntVector2 other && this == other;
    public override readonly int GetHashCode() => HashCode.Combine(X, Y);
    public override readonly string ToString() => $"({X}, {Y})";
}
