using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>The planes of a view side by side, so that a box is compared with all of them at once.</summary>
readonly struct FrustumPlanes {
    readonly Vector256<float> x, y, z, away, wideX, wideY, wideZ;

    public FrustumPlanes(ReadOnlySpan<Vector4> planes) {
        // What is left of the eight places has everything inside.
        Vector256<float> x = default, y = default, z = default, away = Vector256.Create(1f);
        for (int i = 0; i < planes.Length; i++)
            (x, y, z, away) = (x.WithElement(i, planes[i].X), y.WithElement(i, planes[i].Y), z.WithElement(i, planes[i].Z), away.WithElement(i, planes[i].W));
        (this.x, this.y, this.z, this.away, wideX, wideY, wideZ) = (x, y, z, away, Vector256.Abs(x), Vector256.Abs(y), Vector256.Abs(z));
    }

    /// <summary>False when the box lies wholly outside of a plane. It is inside when no plane cuts it.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Sees(Vector3 centre, Vector3 extent, out bool isInside) {
        var middle = x * centre.X + y * centre.Y + (z * centre.Z + away);
        var reach = wideX * extent.X + wideY * extent.Y + wideZ * extent.Z;
        isInside = (middle - reach).ExtractMostSignificantBits() == 0;
        return (middle + reach).ExtractMostSignificantBits() == 0;
    }
}
