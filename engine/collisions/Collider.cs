using Engine.Graphics;

namespace Engine.Collisions;

/// <summary>A shape that queries find. It takes part while it is enabled in the tree.</summary>
public abstract partial class Collider : Component {
    /// <summary>Queries find it, bodies pass through it.</summary>
    [Stored] public bool IsTrigger { get; set; }

    /// <summary>The box around it in the world.</summary>
    public Bounds Bounds => WorldBounds();

    /// <summary>Its place among the colliders that take part, or -1.</summary>
    internal int Slot = -1;

    /// <inheritdoc/>
    protected override void OnEnabled() => ColliderSet.Add(this);
    /// <inheritdoc/>
    protected override void OnDisabled() => ColliderSet.Remove(this);

    /// <summary>Its shape has changed.</summary>
    private protected void Reshaped() => ColliderSet.Refresh(this);

    private protected abstract Bounds WorldBounds();

    /// <summary>Where a ray of unit length meets it first; the distance grows no further than the one given.</summary>
    internal abstract bool Meets(in Ray ray, ref float distance, ref Vector3 normal);

    /// <summary>How much the object widens a radius.</summary>
    private protected static float Largest(Vector3 scale) => Math.Max(MathF.Abs(scale.X), Math.Max(MathF.Abs(scale.Y), MathF.Abs(scale.Z)));
}

/// <summary>A solid box.</summary>
public sealed partial class BoxCollider : Collider {
    /// <summary>Its middle, in the object's space.</summary>
    [Stored] public Vector3 Centre { get; set { field = value; Reshaped(); } }
    /// <summary>Its edges, in the object's space.</summary>
    [Stored] public Vector3 Size { get; set { field = value; Reshaped(); } } = Vector3.One;

    private protected override Bounds WorldBounds() => new Bounds(Centre, Size / 2).Transformed(Transform.LocalToWorld);

    internal override bool Meets(in Ray ray, ref float distance, ref Vector3 normal) {
        var toLocal = Transform.WorldToLocal;
        Vector3 from = toLocal.Point(ray.Origin) - Centre, way = toLocal.Direction(ray.Direction), half = Size / 2;
        float near = float.NegativeInfinity, far = float.PositiveInfinity;
        int axis = 0;
        for (int i = 0; i < 3; i++) {
            if (MathF.Abs(way[i]) < 1e-12f) { if (MathF.Abs(from[i]) > half[i]) return false; continue; }
            float a = (-half[i] - from[i]) / way[i], b = (half[i] - from[i]) / way[i];
            if (a > b) (a, b) = (b, a);
            if (a > near) (near, axis) = (a, i);
            far = Math.Min(far, b);
        }
        if (near > far || near < 0 || near >= distance) return false;
        distance = near;
        var side = Vector3.Zero;
        side[axis] = way[axis] > 0 ? -1 : 1;
        normal = toLocal.Transposed.Direction(side).Normalized();
        return true;
    }
}

/// <summary>A solid ball; the largest axis of its object counts.</summary>
public sealed partial class SphereCollider : Collider {
    /// <summary>Its middle, in the object's space.</summary>
    [Stored] public Vector3 Centre { get; set { field = value; Reshaped(); } }
    /// <summary>Its radius, in the object's space.</summary>
    [Stored] public float Radius { get; set { field = value; Reshaped(); } } = 0.5f;

    private protected override Bounds WorldBounds() => new(Transform.ToWorld(Centre), new Vector3(Radius * Largest(Transform.WorldScale)));

    internal override bool Meets(in Ray ray, ref float distance, ref Vector3 normal) =>
        Round.Ball(ray, Transform.ToWorld(Centre), Radius * Largest(Transform.WorldScale), ref distance, ref normal);
}

/// <summary>A solid capsule, upright in its object. The height includes both caps.</summary>
public sealed partial class CapsuleCollider : Collider {
    /// <summary>Its middle, in the object's space.</summary>
    [Stored] public Vector3 Centre { get; set { field = value; Reshaped(); } }
    /// <summary>Its radius; the larger of the object's X and Z axes counts.</summary>
    [Stored] public float Radius { get; set { field = value; Reshaped(); } } = 0.5f;
    /// <summary>Its height with both caps.</summary>
    [Stored] public float Height { get; set { field = value; Reshaped(); } } = 2;

    private protected override Bounds WorldBounds() {
        var (a, b, radius) = Line();
        return new((a + b) / 2, Vector3.Abs(a - b) / 2 + new Vector3(radius));
    }

    internal override bool Meets(in Ray ray, ref float distance, ref Vector3 normal) {
        var (a, b, radius) = Line();
        if (Vector3.DistanceSquared(Round.Nearest(a, b, ray.Origin), ray.Origin) < radius * radius) return false;       // a solid that it starts in
        bool met = Round.Ball(ray, a, radius, ref distance, ref normal) | Round.Ball(ray, b, radius, ref distance, ref normal);
        return met | Round.Pipe(ray, a, b, radius, ref distance, ref normal);
    }

    (Vector3 A, Vector3 B, float Radius) Line() {
        var scale = Transform.WorldScale;
        float radius = Radius * Math.Max(MathF.Abs(scale.X), MathF.Abs(scale.Z)), half = Math.Max(0, Height * MathF.Abs(scale.Y) / 2 - radius);
        Vector3 middle = Transform.ToWorld(Centre), up = Transform.Up * half;
        return (middle - up, middle + up, radius);
    }
}

/// <summary>Rays against round things.</summary>
static class Round {
    public static bool Ball(in Ray ray, Vector3 centre, float radius, ref float distance, ref Vector3 normal) {
        var to = ray.Origin - centre;
        float b = Vector3.Dot(to, ray.Direction), c = to.LengthSquared() - radius * radius, root = b * b - c;
        if (c < 0 || root < 0) return false;
        float at = -b - MathF.Sqrt(root);
        if (at < 0 || at >= distance) return false;
        (distance, normal) = (at, (to + ray.Direction * at).Normalized());
        return true;
    }

    public static bool Pipe(in Ray ray, Vector3 a, Vector3 b, float radius, ref float distance, ref Vector3 normal) {
        Vector3 axis = b - a, to = ray.Origin - a;
        float length = axis.LengthSquared();
        if (length < 1e-12f) return false;
        Vector3 across = ray.Direction - axis * (Vector3.Dot(ray.Direction, axis) / length), side = to - axis * (Vector3.Dot(to, axis) / length);
        float k = across.LengthSquared(), half = Vector3.Dot(across, side), root = half * half - k * (side.LengthSquared() - radius * radius);
        if (k < 1e-12f || root < 0) return false;
        float at = (-half - MathF.Sqrt(root)) / k;
        if (at < 0 || at >= distance) return false;
        float along = Vector3.Dot(to + ray.Direction * at, axis) / length;
        if (along is < 0 or > 1) return false;
        (distance, normal) = (at, (side + across * at).Normalized());
        return true;
    }

    public static Vector3 Nearest(Vector3 a, Vector3 b, Vector3 point) {
        var way = b - a;
        float length = way.LengthSquared();
        return length < 1e-12f ? a : a + way * Math.Clamp(Vector3.Dot(point - a, way) / length, 0, 1);
    }
}
