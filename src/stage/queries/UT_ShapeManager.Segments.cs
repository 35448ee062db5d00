/*
 * Cuts a segment with a box, a ball or a cylinder, which is looked up by its number. Points on the
 * segment are written as p0 + d * t, and a crossing counts while t is between 0 and 1. A box is
 * tested in its own space and the points are turned back, a ball gives a quadratic equation, and a
 * cylinder is tried on its side first and then on its two ends. Hits gathers the points and hands
 * out two of them with the count, which the Lua forms split into numbers through Single.
 */
using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

// Where a line from p0 to p1 goes into a shape and out of it. All give the number of points that they found; the others are zero.
public static partial class UT_ShapeManager {
    /// <summary>
    /// It is held against fractions of a line, squared radii and heights alike, so it stands for no
    /// single unit.
    /// </summary>
    const float Same = 0.001f;                          // what is nearer to each other is one

    /// <summary>None for a line that lies wholly inside, or in the plane of a face.</summary>
    public static int GetBoxSegmentIntersection(int id, Vector3 p0, Vector3 p1, out Vector3 hitPoint1, out Vector3 hitPoint2) {
        hitPoint1 = hitPoint2 = default;
        if (m_kBoxes.Find(id) is not { } box) return 0;
        // In the box's own space its faces lie square to the axes, so the test for a box that
        // isn't turned will do.
        var (from, to) = (box.worldToLocal.Point(p0), box.worldToLocal.Point(p1));
        int count = _getAABBSegmentIntersection(-box.extends, box.extends, from, to, out var local1, out var local2);
        if (count > 0) hitPoint1 = box.localToWorld.Point(local1);
        if (count > 1) hitPoint2 = box.localToWorld.Point(local2);
        return count;
    }

    /// <summary>Where a line enters and leaves a box that isn't turned; how many of the two there are.</summary>
    public static int _getAABBSegmentIntersection(Vector3 boxMin, Vector3 boxMax, Vector3 p0, Vector3 p1, out Vector3 hitPoint1, out Vector3 hitPoint2) {
        hitPoint1 = hitPoint2 = default;
        var d = p1 - p0;
        // The part of the line that may be inside, narrowed axis by axis. From (-2, 0, 0) to (2,
        // 0, 0) through a box from -1 to 1, X leaves 0.25 to 0.75.
        float enter = 0, exit = 1;
        for (int axis = 0; axis < 3; axis++) {
            // Without movement along this axis there is nothing to divide by; the line must run
            // strictly between the two faces, and the axis then sets no limit.
            if (d[axis] == 0) {
                if (p0[axis] > boxMin[axis] && p0[axis] < boxMax[axis]) continue;
                return 0;
            }
            float a = (boxMin[axis] - p0[axis]) / d[axis], b = (boxMax[axis] - p0[axis]) / d[axis];
            (enter, exit) = (MathF.Max(enter, d[axis] < 0 ? b : a), MathF.Min(exit, d[axis] < 0 ? a : b));
            if (!(enter <= exit)) return 0;             // also when something is no number
        }
        var hits = new Hits();
        // A start inside the box leaves enter at 0 and an end inside leaves exit at 1, and neither
        // is a crossing. The next test keeps a corner that is barely cut from counting twice.
        if (enter is > 0 and < 1) hits.Add(p0 + d * enter);
        if (exit is > 0 and < 1 && exit - enter >= Same) hits.Add(p0 + d * exit);
        return hits.Give(out hitPoint1, out hitPoint2);
    }

    public static int GetSphereSegmentIntersection(int id, Vector3 p0, Vector3 p1, out Vector3 hitPoint1, out Vector3 hitPoint2) {
        hitPoint1 = hitPoint2 = default;
        if (m_kSpheres.Find(id) is not { } sphere) return 0;
        Vector3 d = p1 - p0, m = p0 - sphere.center;
        float a = 2 * Vector3.Dot(d, m), b = d.LengthSquared(), D = a * a - 4 * b * (m.LengthSquared() - sphere.radius * sphere.radius);
        var hits = new Hits();
        // Here the two roots are almost one, or lost to rounding, so the point halfway between
        // them is taken once.
        if (OnlyTouches(D, b)) {
            if (-a / (2 * b) is >= 0 and <= 1 and var t) hits.Add(p0 + d * t);
        } else if (D > 0) {
            float root = MathF.Sqrt(D), t1 = (-a - root) / (2 * b), t2 = (root - a) / (2 * b);
            if (t1 is >= 0 and <= 1) hits.Add(p0 + d * t1);
            if (t2 is >= 0 and <= 1 && t2 - t1 >= Same) hits.Add(p0 + d * t2);
        }
        return hits.Give(out hitPoint1, out hitPoint2);
    }

    /// <summary>Up to 3: a point on the rim lies on the side and on the end.</summary>
    public static int GetCylinderSegmentIntersection(int id, Vector3 p0, Vector3 p1, out Vector3 hitPoint1, out Vector3 hitPoint2) {
        hitPoint1 = hitPoint2 = default;
        if (m_kCylinders.Find(id) is not { } cylinder) return 0;
        Vector3 d = p1 - p0, axis = cylinder.axis;
        // As axis has length 1, the length of B + A * t is the distance from the axis at t. For
        // radius 1 round the Y axis, from (-2, 1, 0) to (2, 1, 0), a is 16, ab -8 and D 16, so t
        // is 0.25 and 0.75.
        Vector3 A = Vector3.Cross(d, axis), B = Vector3.Cross(p0 - cylinder.lowerEndPoint, axis);
        float a = A.LengthSquared(), ab = Vector3.Dot(A, B), D = ab * ab - a * (B.LengthSquared() - cylinder.radius * cylinder.radius);
        var hits = new Hits();
        if (OnlyTouches(D, a)) Side(-ab / a, ref hits);
        else if (D > 0) {
            float root = MathF.Sqrt(D), t1 = (-ab - root) / a, t2 = (root - ab) / a;
            Side(t1, ref hits);
            if (t2 - t1 >= Same) Side(t2, ref hits);
        }
        if (hits.Count < 2) {
            End(cylinder.lowerEndPoint, ref hits);
            End(cylinder.lowerEndPoint + axis * cylinder.height, ref hits);
            // The ends come after the side, and the lower one first whichever way the line runs,
            // so the two may be out of order. Two points from the side are in order already.
            if (hits.Count == 2) hits.NearestFirst(p0);
        }
        return hits.Give(out hitPoint1, out hitPoint2);

        // Hits is a struct and goes by ref, since points added to a copy would be lost.
        void Side(float t, ref Hits hits) {
            if (t is not (>= 0 and <= 1)) return;       // no number either: the line runs along the axis
            var point = p0 + d * t;
            float height = Vector3.Dot(point - cylinder.lowerEndPoint, axis);
            if (height >= 0 && height <= cylinder.height) hits.Add(point);
        }

        void End(Vector3 centre, ref Hits hits) {
            if (_getPlanarSphereSegmentIntersection(centre, axis, cylinder.radius, p0, d, out var point)) hits.Add(point);
        }
    }

    // D is small for a short line, too, wherever that goes.
    static bool OnlyTouches(float D, float lengthSquared) => MathF.Abs(D) < Same * MathF.Min(lengthSquared, 1);

    static bool _getPlanarSphereSegmentIntersection(Vector3 centre, Vector3 normal, float radius, Vector3 p0, Vector3 d, out Vector3 hitPoint) {
        hitPoint = default;
        // The normal has length 1, so this is how far the line climbs along it; too little counts
        // as lying in the plane.
        float across = Vector3.Dot(normal, d);
        if (MathF.Abs(across) < Same) return false;
        float t = Vector3.Dot(normal, centre - p0) / across;
        var point = p0 + d * t;
        if (t is not (>= 0 and <= 1) || !(Vector3.DistanceSquared(point, centre) <= radius * radius)) return false;
        hitPoint = point;
        return true;
    }

    public static int GetBoxSegmentIntersectionLua(int id, float x0, float y0, float z0, float x1, float y1, float z1,
        out float hx1, out float hy1, out float hz1, out float hx2, out float hy2, out float hz2) =>
        Single(GetBoxSegmentIntersection(id, new(x0, y0, z0), new(x1, y1, z1), out var a, out var b), a, b,
            out hx1, out hy1, out hz1, out hx2, out hy2, out hz2);

    public static int GetCylinderSegmentIntersectionLua(int id, float x0, float y0, float z0, float x1, float y1, float z1,
        out float hx1, out float hy1, out float hz1, out float hx2, out float hy2, out float hz2) =>
        Single(GetCylinderSegmentIntersection(id, new(x0, y0, z0), new(x1, y1, z1), out var a, out var b), a, b,
            out hx1, out hy1, out hz1, out hx2, out hy2, out hz2);

    public static int GetSphereSegmentIntersectionLua(int id, float x0, float y0, float z0, float x1, float y1, float z1,
        out float hx1, out float hy1, out float hz1, out float hx2, out float hy2, out float hz2) =>
        Single(GetSphereSegmentIntersection(id, new(x0, y0, z0), new(x1, y1, z1), out var a, out var b), a, b,
            out hx1, out hy1, out hz1, out hx2, out hy2, out hz2);

    /// <summary>
    /// Hands the count on so that the Lua forms can be single expressions; a point that wasn't
    /// found arrives as zeros.
    /// </summary>
    static int Single(int count, Vector3 a, Vector3 b, out float x1, out float y1, out float z1, out float x2, out float y2, out float z2) {
        (x1, y1, z1, x2, y2, z2) = (a.X, a.Y, a.Z, b.X, b.Y, b.Z);
        return count;
    }

    /// <summary>Points in the order in which they are found; one too many takes the place of the second.</summary>
    struct Hits {
        Vector3 first, second;

        public int Count { get; private set; }

        /// <summary>
        /// Count goes on past 2, so it can exceed the number of points that are kept.
        /// </summary>
        public void Add(Vector3 point) { if (++Count == 1) first = point; else second = point; }

        /// <summary>
        /// Needs exactly two points: with one, the empty second would be compared as if it were the
        /// origin.
        /// </summary>
        public void NearestFirst(Vector3 from) {
            if (Vector3.DistanceSquared(second, from) < Vector3.DistanceSquared(first, from)) (first, second) = (second, first);
        }

        public readonly int Give(out Vector3 hitPoint1, out Vector3 hitPoint2) {
            (hitPoint1, hitPoint2) = (first, second);
            return Count;
        }
    }
}
