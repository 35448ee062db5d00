namespace Engine.Collisions;

/// <summary>A solid capsule, upright in its object. The height includes both caps.</summary>
public sealed partial class CapsuleCollider : Collider {
    /// <summary>Its middle, in the object's space.</summary>
    [Stored] public Vector3 Centre { get; set { field = value; Reshaped(); } }
    /// <summary>Its radius; the larger of the object's X and Z axes counts.</summary>
    [Stored] public float Radius { get; set { field = value; Reshaped(); } } = 0.5f;
    /// <summary>Its height with both caps.</summary>
    [Stored] public float Height { get; set { field = value; Reshaped(); } } = 2;

    internal override Shape ShapeNow() {
        var scale = Vector3.Abs(Transform.WorldScale);
        return new(Transform.ToWorld(Centre), Transform.Rotation, Solid.Capsule(Math.Abs(Radius) * Math.Max(scale.X, scale.Z), Math.Abs(Height) * scale.Y));
    }
}
