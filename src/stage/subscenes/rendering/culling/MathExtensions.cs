/*
 * Finds mirroring by the determinant's sign: scale (-1, 1, 1) gives -1, (-1, -1, 1) gives 1.
 */
using System.Numerics;

namespace Vexmoor.CustomScene.Runtime;

public static class MathExtensions {
    /// <summary>Whether the transform mirrors.</summary>
    public static bool HasOddNegativeScales(this in Matrix3x4 m) => Vector3.Dot(m.c0, Vector3.Cross(m.c1, m.c2)) < 0;
}
