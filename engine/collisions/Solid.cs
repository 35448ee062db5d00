using System.Runtime.CompilerServices;
using Jitter2.Collision;
using Jitter2.LinearMath;

namespace Engine.Collisions;

/// <summary>A box with rounded edges about its own middle. Without a size it is a ball, with a height alone a capsule.</summary>
readonly struct Solid(Vector3 half, float radius) : ISupportMappable {
    const float Largest = 1e6f;                         // as far as the world goes; beyond it nothing can be reckoned

    /// <summary>Half the size of what is rounded.</summary>
    public readonly Vector3 Half = Vector3.MinNumber(half, new(Largest));
    public readonly float Radius = float.MinNumber(radius, Largest);

    public static Solid Capsule(float radius, float height) => new(new(0, Math.Max(0, height / 2 - radius), 0), radius);

    public Vector3 Reach => Half + new Vector3(Radius);

    public Solid Grown(float by) => new(Half, Radius + by);

    /// <summary>It is a ball or a capsule.</summary>
    public bool IsRound => Radius > 0 && Half.X == 0 && Half.Z == 0;

    /// <summary>The corners of what is rounded: eight of a box, two of a capsule, one of a ball.</summary>
    public int Corners(Quaternion turn, Span<Vector3> into) {
        int count = 0;
        for (int i = 0; i < 8; i++) {
            if ((i & 1) != 0 && Half.X == 0 || (i & 2) != 0 && Half.Y == 0 || (i & 4) != 0 && Half.Z == 0) continue;
            into[count++] = turn.Turn(new((i & 1) == 0 ? Half.X : -Half.X, (i & 2) == 0 ? Half.Y : -Half.Y, (i & 4) == 0 ? Half.Z : -Half.Z));
        }
        return count;
    }

    /// <summary>Its outermost point in a direction.</summary>
    public Vector3 FarthestIn(Vector3 way) {
        var corner = Vector3.CopySign(Half, way);
        return Radius > 0 ? corner + way * (Radius / MathF.Max(way.Length(), 1e-20f)) : corner;
    }

    public void SupportMap(in JVector direction, out JVector result) => result = FarthestIn(direction.ToVector()).ToSolver();

    public void GetCenter(out JVector point) => point = default;
}

/// <summary>A triangle, given from the middle of the solid that it is tested against.</summary>
readonly struct Triangle(Vector3 a, Vector3 b, Vector3 c) : ISupportMappable {
    public readonly Vector3 A = a, B = b, C = c;

    /// <summary>Out of its front, with a length of twice its area.</summary>
    public Vector3 Front => Vector3.Cross(B - A, C - A);

    /// <summary>Whether a point lies over or under it, seen along its front.</summary>
    public bool IsBelow(Vector3 point) {
        var front = Front;
        float slack = -1e-4f * front.LengthSquared();
        return Vector3.Dot(Vector3.Cross(B - A, point - A), front) >= slack
            && Vector3.Dot(Vector3.Cross(C - B, point - B), front) >= slack
            && Vector3.Dot(Vector3.Cross(A - C, point - C), front) >= slack;
    }

    /// <summary>Its place nearest to a point.</summary>
    public Vector3 Nearest(Vector3 point) {
        var front = Front;
        float size = front.LengthSquared();
        if (size > 0 && IsBelow(point)) return point - front * (Vector3.Dot(point - A, front) / size);
        Vector3 ab = On(A, B, point), bc = On(B, C, point), ca = On(C, A, point);
        float toAB = Vector3.DistanceSquared(ab, point), toBC = Vector3.DistanceSquared(bc, point), toCA = Vector3.DistanceSquared(ca, point);
        return toAB <= toBC && toAB <= toCA ? ab : toBC <= toCA ? bc : ca;
    }

    static Vector3 On(Vector3 from, Vector3 to, Vector3 point) {
        var way = to - from;
        return from + way * Math.Clamp(Vector3.Dot(point - from, way) / MathF.Max(way.LengthSquared(), 1e-20f), 0, 1);
    }

    public void SupportMap(in JVector direction, out JVector result) {
        var way = direction.ToVector();
        float a = Vector3.Dot(A, way), b = Vector3.Dot(B, way), c = Vector3.Dot(C, way);
        result = (a >= b && a >= c ? A : b >= c ? B : C).ToSolver();
    }

    public void GetCenter(out JVector point) => point = ((A + B + C) / 3).ToSolver();
}

/// <summary>The solver has vectors of its own, with the same memory.</summary>
static class SolverMaths {
    public static JVector ToSolver(this Vector3 v) => Unsafe.BitCast<Vector3, JVector>(v);
    public static JQuaternion ToSolver(this Quaternion q) => Unsafe.BitCast<Quaternion, JQuaternion>(q);
    public static Vector3 ToVector(this JVector v) => Unsafe.BitCast<JVector, Vector3>(v);
    public static Quaternion ToQuaternion(this JQuaternion q) => Unsafe.BitCast<JQuaternion, Quaternion>(q);
}
