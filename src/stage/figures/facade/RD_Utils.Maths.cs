using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

// Arithmetic for scripts and effects.
public static partial class RD_Utils {
    const float OnLine = 1e-5f;

    /// <summary>Degrees between two directions; 0 for one without a length.</summary>
    public static float Angle(Vector3 from, Vector3 to) {
        float length = MathF.Sqrt(from.LengthSquared() * to.LengthSquared());
        return length < 1e-15f ? 0 : MathF.Acos(Math.Clamp(Vector3.Dot(from, to) / length, -1, 1)) * 57.29578f;
    }

    public static bool IsAlmostEqual(Vector3 a, Vector3 b, float epsilon) =>
        MathF.Abs(a.X - b.X) < epsilon && MathF.Abs(a.Y - b.Y) < epsilon && MathF.Abs(a.Z - b.Z) < epsilon;

    /// <summary>Its sign tells the side of the line through a and b; 0 is on it.</summary>
    public static float IsAPointLeftOfVectorOrOnTheLine(Vector2 a, Vector2 b, Vector2 p) => (a.X - p.X) * (b.Y - p.Y) - (a.Y - p.Y) * (b.X - p.X);

    /// <summary>The triangles of a strip, all in the order of its points.</summary>
    public static List<int> ConvertIndiceListToTriangleList(List<int> aIndiceList) {
        var triangles = new List<int>();
        for (int k = 0; k < aIndiceList.Count - 2; k++) triangles.AddRange([aIndiceList[k], aIndiceList[k + 1], aIndiceList[k + 2]]);
        return triangles;
    }

    /// <summary>
    /// The points round all others, seen from above, from the one with the smallest x on. Points on a side belong to it.
    /// Three points are their own hull; fewer have none. Uses up the list.
    /// </summary>
    public static List<Vector3>? GetConvexHull(List<Vector3> points) {
        if (points.Count == 3) return points;
        if (points.Count < 3) return null;
        var left = points.Distinct().OrderBy(static p => p.X).ThenBy(static p => p.Z).ToList();
        points.Clear();
        var start = left[0];
        if (left.TrueForAll(p => MathF.Abs(Side(start, left[^1], p)) < OnLine)) return left.Count == 1 ? [start] : [start, left[^1]];

        List<Vector3> hull = [start], onSide = [];
        left.RemoveAt(0);
        for (var (current, sides) = (start, 0); ; sides++) {
            if (sides == 2) left.Add(start);                // from now on the way may close
            var candidate = left[0];
            foreach (var p in left.Skip(1)) {
                float side = Side(current, candidate, p);
                if (MathF.Abs(side) < OnLine) onSide.Add(p);
                else if (side < 0) {
                    candidate = p;
                    onSide.Clear();
                }
            }
            onSide.Add(candidate);
            hull.AddRange(onSide.OrderBy(p => Vector3.DistanceSquared(p, current)));
            current = hull[^1];
            left.RemoveAll(onSide.Contains);
            onSide.Clear();
            if (current == start || left.Count == 0) break;
        }
        if (hull[^1] == start) hull.RemoveAt(hull.Count - 1);
        return hull;

        static float Side(Vector3 current, Vector3 candidate, Vector3 p) => (current.X - p.X) * (candidate.Z - p.Z) - (candidate.X - p.X) * (current.Z - p.Z);
    }
}
