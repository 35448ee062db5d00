using System.Numerics;

namespace Engine.Maths;

/// <summary>A line that begins at a point and has no end.</summary>
public record struct Ray(Vector3 Origin, Vector3 Direction) {
    /// <summary>The point this many lengths of the direction away from the origin.</summary>
    public readonly Vector3 At(float distance) => Origin + Direction * distance;
    /// <summary>Origin and direction.</summary>
    public override readonly string ToString() => $"(origin:{Origin}, direction:{Direction})";
}
