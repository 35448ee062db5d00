using Engine.Graphics;

namespace Engine.Collisions;

/// <summary>A surface, met only from its front. It takes over the triangles when it is enabled, and whenever its mesh is set while it is.</summary>
public sealed partial class MeshCollider : Collider {
    MeshTree? tree;

    /// <summary>The mesh whose triangles it has; none: no surface.</summary>
    [Stored] public Mesh? Mesh { get; set { field = value; if (Slot >= 0) TakeMesh(); } }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        tree = MeshTree.Of(Mesh);
        base.OnEnabled();
    }

    private protected override Bounds WorldBounds() => tree == null ? new(Transform.Position, default) : tree.Bounds.Transformed(Transform.LocalToWorld);

    internal override bool Meets(in Ray ray, ref float distance, ref Vector3 normal) {
        if (tree == null) return false;
        var toLocal = Transform.WorldToLocal;
        if (!tree.Meets(toLocal.Point(ray.Origin), toLocal.Direction(ray.Direction), ref distance, out var found)) return false;
        normal = toLocal.Transposed.Direction(found).Normalized();
        return true;
    }

    void TakeMesh() {
        tree = MeshTree.Of(Mesh);
        Reshaped();
    }
}
