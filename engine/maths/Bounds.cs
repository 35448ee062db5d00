using System.Numerics;

namespace Engine.Maths;

/// <summary>A box along the axes: its centre and half its size.</summary>
public record struct Bounds(Vector3 Centre, Vector3 Extents) {
    /// <summary>The box between two corners.</summary>
    public static Bounds Between(Vector3 min, Vector3 max) => new((min + max) / 2, (max - min) / 2);

    /// <summary>The corner with the smallest numbers.</summary>
    public readonly Vector3 Min => Centre - Extents;
    /// <summary>The corner with the largest numbers.</summary>
    public readonly Vector3 Max => Centre + Extents;
    /// <summary>The full size.</summary>
    public Vector3 Size { readonly get => Extents * 2; set => Extents = value / 2; }

    /// <summary>Grows until the point lies inside.</summary>
    public void Include(Vector3 point) => this = Between(Vector3.Min(Min, point), Vector3.Max(Max, point));
    /// <summary>Grows until the other box lies inside.</summary>
    public void Include(Bounds other) => this = Between(Vector3.Min(Min, other.Min), Vector3.Max(Max, other.Max));
    /// <summary>Adds the amount to the full size of every axis.</summary>
    public void Grow(float amount) => Extents += new Vector3(amount / 2);

    /// <summary>Whether the point lies inside or on a side.</summary>
    public readonly bool Contains(Vector3 point) {
        var away = Vector3.Abs(point - Centre);
        return away.X <= Extents.X && away.Y <= Extents.Y && away.Z <= Extents.Z;
    }
    /// <summary>Whether both meet or touch.</summary>
    public readonly bool Overlaps(Bounds other) {
        var (away, reach) = (Vector3.Abs(other.Centre - Centre), Extents + other.Extents);
        return away.X <= reach.X && away.Y <= reach.Y && away.Z <= reach.Z;
    }
    /// <summary>The box around this one after the transformation.</summary>
    public readonly Bounds Transformed(in Matrix4 by) => new(by.Point(Centre),
        Vector3.Abs(by.C0.AsVector3()) * Extents.X + Vector3.Abs(by.C1.AsVector3()) * Extents.Y + Vector3.Abs(by.C2.AsVector3()) * Extents.Z);

    /// <summary>Centre and extents.</summary>
    public override readonly string ToString() => $"(centre:{Centre}, extents:{Extents})";
}
