using System.Numerics;

namespace Engine.Maths;

/// <summary>Two whole numbers.</summary>
public record struct Vector2Int(int X, int Y) {
    /// <summary>Both numbers 0.</summary>
    public static Vector2Int Zero => default;
    /// <summary>Each number added.</summary>
    public static Vector2Int operator +(Vector2Int a, Vector2Int b) => new(a.X + b.X, a.Y + b.Y);
    /// <summary>Each number subtracted.</summary>
    public static Vector2Int operator -(Vector2Int a, Vector2Int b) => new(a.X - b.X, a.Y - b.Y);
    /// <summary>Both numbers multiplied.</summary>
    public static Vector2Int operator *(Vector2Int a, int factor) => new(a.X * factor, a.Y * factor);
    /// <summary>The same numbers as floats.</summary>
    public static implicit operator Vector2(Vector2Int v) => new(v.X, v.Y);
    /// <summary>Both numbers.</summary>
    public override readonly string ToString() => $"({X}, {Y})";
}
