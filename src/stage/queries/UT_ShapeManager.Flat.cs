/*
 * Answers questions in the plane about pieces of rings, and about the circles and segments that
 * bound them. The ring queries look a ring up by its number, then test a point by radius and angle
 * in IsIn, or cut the two arcs and two straight edges with the helpers further down. They read the
 * ring's unit direction and edge points, which are worked out beforehand when it is created or
 * moved, and change nothing in it. The Lua forms hand plain numbers to the vector forms.
 */
using System.Numerics;
using Client.Base;
using Engine.Maths;

namespace Client.Stage;

// On the ground: pieces of rings, circles, lines.
public static partial class UT_ShapeManager {
    /// <summary>Up to 2 points, the nearer one to p0 first.</summary>
    public static int GetFanRingSegmentIntersection(int id, Vector2 p0, Vector2 p1, out Vector2 hitPoint1, out Vector2 hitPoint2) {
        hitPoint1 = hitPoint2 = default;
        if (m_kFanRings.Find(id) is not { } ring) return 0;
        int count = 0;
        Vector2 first = default, second = default;
        // A hit on a circle counts where it lies within the ring's angle. The order is outer arc,
        // inner arc, left edge, right edge, and Add keeps the first two points.
        Arc(ring.outerRadius);
        Arc(ring.innerRadius);
        Edge(ring.leftStart, ring.leftEnd);
        Edge(ring.rightStart, ring.rightEnd);
        // The pieces are tried in a fixed order, not along the line, so two points must be sorted
        // by their distance from p0.
        if (count == 2 && Vector2.DistanceSquared(first, p0) > Vector2.DistanceSquared(second, p0)) (first, second) = (second, first);
        (hitPoint1, hitPoint2) = (first, second);
        return count;

        void Arc(float radius) {
            int found = GetCircleSegmentIntersection(p0, p1, ring.center, radius, out var a, out var b);
            if (found > 0 && IsIn(ring, a, out _, out _)) Add(a);
            if (found > 1 && IsIn(ring, b, out _, out _)) Add(b);
        }

        void Edge(Vector2 start, Vector2 end) { if (GetSegmentIntersection(p0, p1, start, end, out var point)) Add(point); }

        void Add(Vector2 point) {
            if (count == 2) return;
            if (++count == 1) first = point; else second = point;
        }
    }

    public static int GetFanRingSegmentIntersectionLua(
        int id, float x0, float y0, float x1, float y1,
        out float hx1, out float hy1, out float hx2, out float hy2) {
        int count = GetFanRingSegmentIntersection(id, new(x0, y0), new(x1, y1), out var a, out var b);
        (hx1, hy1, hx2, hy2) = (a.X, a.Y, b.X, b.Y);
        return count;
    }

    /// <summary>The middle of the ring is not in its angle.</summary>
    public static bool IsPointInFanRing(int id, Vector2 p, out bool isInRadius, out bool isInAngle) {
        isInRadius = isInAngle = false;
        return m_kFanRings.Find(id) is { } ring && IsIn(ring, p, out isInRadius, out isInAngle);
    }

    static bool IsIn(FanRing ring, Vector2 p, out bool isInRadius, out bool isInAngle) {
        var v = p - ring.center;
        float q = v.LengthSquared();
        // Squares are compared, so the tolerance widens the squared radii: with radii 2 and 5, q
        // may run from 3.999 to 25.001.
        isInRadius = q >= ring.innerRadius * ring.innerRadius - Same && q <= ring.outerRadius * ring.outerRadius + Same;
        isInAngle = IsInAngle(ring, v);
        return isInRadius && isInAngle;
    }

    // Rounding must leave no gap, such as behind a full circle.
    static bool IsInAngle(FanRing ring, Vector2 v) => MathF.Cos(HalfAngle(ring)) - 1e-6f <= Vector2.Dot(v, ring.forward) / v.Length();

    /// <summary>
    /// How far a point is from a piece of a ring, and where that is nearest; -1 for an unknown number. "Smooth" keeps a point that
    /// passes before the opening from jumping between the two edges: it meets the inner arc straight ahead.
    /// </summary>
    public static float GetPointToFanRingShortestDistance(int id, Vector2 p, bool smooth, out Vector2 shortestPoint) {
        shortestPoint = p;
        if (m_kFanRings.Find(id) is not { } ring) return -1;
        var (v, f) = (p - ring.center, ring.forward);
        // At the centre v has no direction, and the angle test fails, so the point straight ahead
        // on the inner arc is given.
        if (MathF.Abs(v.X) < Same && MathF.Abs(v.Y) < Same) {
            shortestPoint = ring.center + f * ring.innerRadius;
            return ring.innerRadius;
        }
        if (IsIn(ring, p, out _, out bool isInAngle)) return 0;
        // Within the angle but off the ring, the nearest point lies on the same ray: with radii 2
        // and 5, a point 7 away is 2 from the outer arc, and one 1 away is 1 from the inner.
        if (isInAngle) {
            float away = v.Length(), nearest = away < ring.innerRadius ? ring.innerRadius : ring.outerRadius;
            shortestPoint = ring.center + v.Normalized() * nearest;
            return MathF.Abs(away - nearest);
        }
        // Signed distance from the middle line, positive towards (-f.Y, f.X), the side of the
        // right edge.
        float aside = v.Y * f.X - v.X * f.Y;
        if (smooth && MathF.Abs(aside) < Vector2.Distance(ring.leftStart, ring.rightStart) * 0.5f) {
            // The test above keeps aside below the inner radius, so the root exists. With inner
            // radius 5, an angle of 90 and a point 1 ahead and 3 aside, the arc is met 4 ahead,
            // which gives 3.
            float ahead = MathF.Sqrt(ring.innerRadius * ring.innerRadius - aside * aside);
            shortestPoint = ring.center + new Vector2(-f.Y, f.X) * aside + f * ahead;
            return ahead - Vector2.Dot(v, f);
        }
        float left = GetPointToSegmentShortestDistance(p, ring.leftStart, ring.leftEnd, out var onLeft);
        float right = GetPointToSegmentShortestDistance(p, ring.rightStart, ring.rightEnd, out var onRight);
        shortestPoint = left < right ? onLeft : onRight;
        return MathF.Min(left, right);
    }

    public static float GetPointToFanRingShortestDistanceLua(int id, float x, float y, bool smooth, out float shortestPointX, out float shortestPointY) {
        float distance = GetPointToFanRingShortestDistance(id, new(x, y), smooth, out var point);
        (shortestPointX, shortestPointY) = (point.X, point.Y);
        return distance;
    }

    /// <summary>The nearest direction that lies within the angle of a piece of a ring.</summary>
    public static void GetFanRingShortestDirection(int id, Vector2 dir, out Vector2 shortestDir) {
        shortestDir = dir.Normalized();
        if (m_kFanRings.Find(id) is not { } ring || IsInAngle(ring, dir)) return;
        // The sign must fit the sides as Set builds them: for forward (0, 1), direction (1, 0)
        // gives 1, the left edge. Zero, as for straight behind, takes the right one.
        bool isLeft = dir.X * ring.forward.Y - dir.Y * ring.forward.X > 0;
        // The outer end is used, as the inner one falls on the centre when the inner radius is 0.
        shortestDir = ((isLeft ? ring.leftEnd : ring.rightEnd) - ring.center).Normalized();
    }

    public static void GetFanRingShortestDirectionLua(int id, float dirX, float dirY, out float shortestDirX, out float shortestDirY) {
        GetFanRingShortestDirection(id, new(dirX, dirY), out var direction);
        (shortestDirX, shortestDirY) = (direction.X, direction.Y);
    }

    /// <summary>A line that only touches the circle gives the same point twice.</summary>
    public static int GetCircleSegmentIntersection(Vector2 p0, Vector2 p1, Vector2 center, float radius, out Vector2 hitPoint1, out Vector2 hitPoint2) {
        hitPoint1 = hitPoint2 = default;
        Vector2 d = p1 - p0, m = p0 - center;
        // Solves b*t*t + a*t + c = 0 for t, the fraction of the way to p1. For radius 1 round the
        // origin, from (-2, 0) to (2, 0), a is -16, b 16 and D 64, so t is 0.25 and 0.75.
        float a = 2 * Vector2.Dot(d, m), b = d.LengthSquared(), D = a * a - 4 * b * (m.LengthSquared() - radius * radius);
        if (!(D >= 0)) return 0;
        int count = 0;
        float root = MathF.Sqrt(D);
        // The smaller t comes first, so hitPoint1 is the nearer to p0. When p0 and p1 coincide
        // this is 0 / 0, which lies in no range.
        if ((-a - root) / (2 * b) is >= 0 and <= 1 and var t1) (hitPoint1, count) = (p0 + d * t1, 1);
        if ((root - a) / (2 * b) is not (>= 0 and <= 1 and var t2)) return count;
        if (++count == 1) hitPoint1 = p0 + d * t2; else hitPoint2 = p0 + d * t2;
        return count;
    }

    /// <summary>Where two lines cross; false for parallel ones.</summary>
    public static bool GetSegmentIntersection(Vector2 p0, Vector2 p1, Vector2 q0, Vector2 q1, out Vector2 hitPoint) {
        hitPoint = default;
        Vector2 d = p1 - p0, e = q1 - q0;
        float across = Cross(d, e);
        // The product shrinks with the lengths too, so an edge without length, as in a ring with
        // equal radii, counts as parallel.
        if (MathF.Abs(across) < 0.000001f) return false;
        float u = Cross(q0 - p0, d) / across, t = Cross(q0 - p0, e) / across;
        if (u is not (>= 0 and <= 1) || t is not (>= 0 and <= 1)) return false;
        hitPoint = p0 + d * t;
        return true;
    }

    public static float GetPointToSegmentShortestDistance(Vector2 p, Vector2 p0, Vector2 p1, out Vector2 shortestPoint) {
        shortestPoint = UT_Math.NearestOnLine(p, p0, p1);
        return Vector2.Distance(shortestPoint, p);
    }

    static float Cross(Vector2 a, Vector2 b) => a.X * b.Y - a.Y * b.X;
}
