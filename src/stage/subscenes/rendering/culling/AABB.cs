using System.Numerics;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>A box along the axes; the extents are half its size.</summary>
public struct AABB(Vector3 center, Vector3 extents) {
    public Vector3 Center = center, Extents = extents;
}
