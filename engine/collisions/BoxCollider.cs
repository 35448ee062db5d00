namespace Engine.Collisions;

/// <summary>A solid box.</summary>
public sealed partial class BoxCollider : Collider {
    /// <summary>Its middle, in the object's space.</summary>
    [Stored] public Vector3 Centre { get; set { field = value; Reshaped(); } }
    /// <summary>Its edges, in the object's space.</summary>
    [Stored] public Vector3 Size { get; set { field = value; Reshaped(); } } = Vector3.One;

    internal override Shape ShapeNow() => new(Transform.ToWorld(Centre), Transform.Rotation, new(Vector3.Abs(Size * Transform.WorldScale) / 2, 0));
}
