/*
 * Tests whether a sphere reaches a box by comparing squared lengths, so no root is needed.
 */
using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

public static class StrategyUtility {
    /// <summary>True also when they only touch.</summary>
    public static bool SphereBoxOverlap(Vector3 sphereCenter, double radius, Bounds bounds) {
        // An axis gives 0 where the centre lies within the box's span.
        var apart = Vector3.Max(Vector3.Abs(sphereCenter - bounds.Centre) - Vector3.Abs(bounds.Extents), default);
        return radius * radius >= apart.X * apart.X + apart.Y * apart.Y + apart.Z * apart.Z;
    }
}
