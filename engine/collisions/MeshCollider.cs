using Engine.Graphics;

namespace Engine.Collisions;

/// <summary>A surface, met only from its front. It takes over the triangles when it is enabled, and whenever its mesh is set while it is.</summary>
public sealed partial class MeshCollider : Collider {
    Surface? surface;

    /// <summary>The mesh whose triangles it has; none: no surface.</summary>
    [Stored] public Mesh? Mesh { get; set { field = value; if (Proxy.IsIn) { surface = Surface.Of(value); Reshaped(); } } }

    /// <summary>Prepares the triangles of a mesh, so that setting it costs next to nothing. Any thread; leave the mesh alone meanwhile.</summary>
    public static void Bake(int meshId) => Surface.Of(Mesh.Find(meshId));

    /// <inheritdoc/>
    protected override void OnEnabled() {
        surface = Surface.Of(Mesh);
        base.OnEnabled();
    }

    internal override Shape ShapeNow() => new(surface, Transform.LocalToWorld, Transform.Rotation);
}
