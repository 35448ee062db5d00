using System.Runtime.InteropServices;
using Engine.Scenes;

namespace Engine.Cameras;

/// <summary>A point of a path.</summary>
[Stored]
public partial struct PathPoint {
    /// <summary>In the space of the path's object.</summary>
    public Vector3 Position;
    /// <summary>Degrees about the direction of the path.</summary>
    public float Roll;
}

/// <summary>A smooth curve through all its points. What it gives is in the world; beyond its ends it holds them.</summary>
public sealed partial class CameraPath : Component {
    const int Parts = 16;                               // of each piece between two points, for its length

    Vector3[] measured = [];                            // the points that the lengths belong to
    Vector3 measuredScale;
    float[] lengths = [];                               // from the start up to the end of each part

    /// <summary>In the object's space.</summary>
    [Stored] public List<PathPoint> Points { get; set; } = [];

    /// <summary>0: the first point, 1.5: between the second and the third.</summary>
    public Vector3 PositionAt(float point) => Transform.ToWorld(At(point, out _).AsVector3());

    /// <summary>Along the path, turned by the roll.</summary>
    public Quaternion RotationAt(float point) {
        float roll = At(point, out var way).W;
        var forward = Transform.LocalToWorld.Direction(way.AsVector3());
        if (forward.LengthSquared() < 1e-12f) return Transform.Rotation;
        return Quaternion.Look(forward, Transform.Up) * Quaternion.Euler(0, 0, roll);
    }

    /// <summary>0 to 1 of the length.</summary>
    public Vector3 PositionAlong(float share) {
        Measure();
        if (lengths.Length == 0) return PositionAt(0);
        float wanted = Calc.Clamp(share, 0, 1) * lengths[^1];
        int part = Array.BinarySearch(lengths, wanted);
        if (part < 0) part = Math.Min(~part, lengths.Length - 1);
        float from = part > 0 ? lengths[part - 1] : 0, length = lengths[part] - from;
        return PositionAt((part + (length > 0 ? (wanted - from) / length : 1)) / Parts);
    }

    // A cubic through the two points beside it. Its slopes take the distances into account, so that it neither loops nor swings out.
    Vector4 At(float point, out Vector4 way) {
        var points = CollectionsMarshal.AsSpan(Points);
        way = default;
        if (points.Length == 0) return default;
        if (points.Length == 1) return Value(points[0]);
        point = float.IsNaN(point) ? 0 : Calc.Clamp(point, 0, points.Length - 1);
        int i = Math.Min((int)point, points.Length - 2);
        float t = point - i, u = 1 - t;
        Vector4 b = Value(points[i]), c = Value(points[i + 1]);
        Vector4 a = i > 0 ? Value(points[i - 1]) : 2 * b - c, d = i + 2 < points.Length ? Value(points[i + 2]) : 2 * c - b;
        float ab = Gap(a, b), bc = Gap(b, c), cd = Gap(c, d);
        var atB = ((b - a) / ab - (c - a) / (ab + bc) + (c - b) / bc) * bc;
        var atC = ((c - b) / bc - (d - b) / (bc + cd) + (d - c) / cd) * bc;
        way = 6 * t * u * (c - b) + u * (1 - 3 * t) * atB + t * (3 * t - 2) * atC;
        return u * u * (1 + 2 * t) * b + t * t * (3 - 2 * t) * c + t * u * (u * atB - t * atC);
    }

    static Vector4 Value(in PathPoint p) => new(p.Position, p.Roll);
    static float Gap(Vector4 a, Vector4 b) => Math.Max(1e-3f, MathF.Sqrt(Vector3.Distance(a.AsVector3(), b.AsVector3())));

    void Measure() {
        var scale = Transform.WorldScale;
        bool isSame = measured.Length == Points.Count && measuredScale == scale;
        for (int i = 0; isSame && i < measured.Length; i++) isSame = measured[i] == Points[i].Position;
        if (isSame) return;
        (measured, measuredScale) = ([.. Points.Select(static p => p.Position)], scale);
        lengths = new float[Math.Max(0, Points.Count - 1) * Parts];
        var last = PositionAt(0);
        float length = 0;
        for (int i = 0; i < lengths.Length; i++) {
            var next = PositionAt((i + 1) / (float)Parts);
            lengths[i] = length += Vector3.Distance(last, next);
            last = next;
        }
    }
}
