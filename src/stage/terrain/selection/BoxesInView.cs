using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;
using Engine.Maths;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Compares boxes of a terrain with all planes of a view at once. What doesn't depend on the box is worked out before.</summary>
readonly struct BoxesInView {
    readonly Vector256<float> corner, right, forward, up, wideSide, wideUp;

    public BoxesInView(ReadOnlySpan<Vector4> planes, in Matrix4 toWorld) {
        // What is left of the eight places has everything inside.
        Vector256<float> x = default, y = default, z = default, away = Vector256.Create(1f);
        for (int i = 0; i < planes.Length; i++)
            (x, y, z, away) = (x.WithElement(i, planes[i].X), y.WithElement(i, planes[i].Y), z.WithElement(i, planes[i].Z), away.WithElement(i, planes[i].W));
        Vector3 toRight = toWorld.Direction(Vector3.UnitX), toUp = toWorld.Direction(Vector3.UnitY), toForward = toWorld.Direction(Vector3.UnitZ);
        corner = Along(toWorld.Point(default)) + away;
        (right, up, forward) = (Along(toRight), Along(toUp), Along(toForward));
        (wideSide, wideUp) = (Widest(toRight + toForward), Widest(toUp));

        Vector256<float> Along(Vector3 way) => x * way.X + y * way.Y + z * way.Z;
        Vector256<float> Widest(Vector3 way) => Vector256.Abs(x * way.X) + Vector256.Abs(y * way.Y) + Vector256.Abs(z * way.Z);
    }

    /// <summary>False when the box round a place of the terrain lies wholly outside of a plane. It is inside when no plane cuts it.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Sees(float x, float z, float halfSide, float lowest, float highest, out bool isInside) {
        var middle = corner + right * x + forward * z + up * ((lowest + highest) * 0.5f);
        var reach = wideSide * halfSide + wideUp * ((highest - lowest) * 0.5f);
        isInside = (middle - reach).ExtractMostSignificantBits() == 0;
        return (middle + reach).ExtractMostSignificantBits() == 0;
    }
}
