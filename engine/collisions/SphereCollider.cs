namespace Engine.Collisions;

/// <summary>A solid ball; the largest axis of its object counts.</summary>
public sealed partial class SphereCollider : Collider {
    /// <summary>Its middle, in the object's space.</summary>
    [Stored] public Vector3 Centre { get; set { field = value; Reshaped(); } }
    /// <summary>Its radius, in the object's space.</summary>
    [Stored] public float Radius { get; set { field = value; Reshaped(); } } = 0.5f;

    internal override Shape ShapeNow() {
        var scale = Vector3.Abs(Transform.WorldScale);
        return new(Transform.ToWorld(Centre), Transform.Rotation, new(default, Math.Abs(Radius) * Math.Max(scale.X, Math.Max(scale.Y, scale.Z))));
    }
}
