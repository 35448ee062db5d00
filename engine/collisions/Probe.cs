namespace Engine.Collisions;

/// <summary>The shape that is swept along a way or tested at a place.</summary>
public readonly struct Probe {
    readonly Solid solid;
    readonly Quaternion turn;

    Probe(Solid solid, Quaternion turn) => (this.solid, this.turn) = (solid, turn == default ? Quaternion.Identity : turn);

    /// <summary>A ball.</summary>
    public static Probe Sphere(float radius) => new(new(default, Math.Abs(radius)), default);

    /// <summary>A box, given by half its edges; not turned when the rotation is left out.</summary>
    public static Probe Box(Vector3 halfSize, Quaternion rotation = default) => new(new(Vector3.Abs(halfSize), 0), rotation);

    /// <summary>An upright capsule; the height includes both caps.</summary>
    internal static Probe Capsule(float radius, float height) => new(Solid.Capsule(radius, height), default);

    internal Shape At(Vector3 centre) => new(centre, turn, solid);
}
