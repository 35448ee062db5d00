namespace Engine.Collisions;

/// <summary>The shape that is swept along a way or tested at a place: a box whose edges are rounded by a radius, which adds to its size.</summary>
public readonly record struct Probe(Vector3 HalfSize, float Radius, Quaternion Rotation) {
    /// <summary>A ball.</summary>
    public static Probe Sphere(float radius) => new(default, radius, default);

    /// <summary>A box, given by half its edges; not turned when the rotation is left out.</summary>
    public static Probe Box(Vector3 halfSize, Quaternion rotation = default) => new(halfSize, 0, rotation);

    internal Shape At(Vector3 centre) => new(centre, Rotation == default ? Quaternion.Identity : Rotation, new(Vector3.Abs(HalfSize), Math.Abs(Radius)));
}
