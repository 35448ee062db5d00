using System.Numerics;

namespace TqSceneSpace;

public static partial class SpaceCommon {
    private const float CORNER_TOLERANCE = 0.0001f;
    private const int MAX_STRETCHES = 10000;

    /// <summary>
    /// Walks a segment cell by cell and asks the checker at the middle of each stretch between two grid lines, at the end,
    /// and beside each grid corner that the segment passes through. False when the checker refuses; t is how far the walk got.
    /// </summary>
    /// <param name="adjustType">−1 reports a refusal just inside the last good stretch, 0 exactly at its end.</param>
    public static bool WalkOnSegment(
        Vector2 start, Vector2 end, ISegmentPointChecker checker, out float t, float crossPointWidth, int adjustType = -1) {
        t = 0;
        Vector2 d = end - start;
        if (MathF.Abs(d.X) < TOLERANCE && MathF.Abs(d.Y) < TOLERANCE) {
            if (!checker.CheckSegmentPoint(start, 0, 1)) return false;
            t = 1;
            return true;
        }

        float adjust = adjustType == 0 ? 0 : MathF.Max(TOLERANCE / MathF.Max(MathF.Abs(d.X), MathF.Abs(d.Y)), 0.0001f);
        Vector2 side = crossPointWidth > 0 ? Vector2.Normalize(new Vector2(-d.Y, d.X)) * crossPointWidth : Vector2.Zero;
        FirstCrossing(start.X, d.X, out float nextX, out float deltaX);
        FirstCrossing(start.Y, d.Y, out float nextY, out float deltaY);

        float from = 0;
        float to = MathF.Min(MathF.Min(nextX, nextY), 1);
        for (int stretch = 0; stretch < MAX_STRETCHES; stretch++) {
            if (!checker.CheckSegmentPoint(start + d * ((from + to) / 2), from, to)) {
                if (from > 0) t = Clamp(from - adjust, 0, 1);
                return false;
            }
            if (to >= 1 - adjust) {
                bool arrived = checker.CheckSegmentPoint(end, 1, 1);
                t = arrived ? 1 : Clamp(to - adjust, 0, 1);
                return arrived;
            }
            if (crossPointWidth > 0 && MathF.Abs(nextX - nextY) <= CORNER_TOLERANCE) {
                Vector2 corner = start + d * to;
                if (!checker.CheckSegmentPoint(corner + side, to - CORNER_TOLERANCE, to + CORNER_TOLERANCE)
                    || !checker.CheckSegmentPoint(corner - side, to - CORNER_TOLERANCE, to + CORNER_TOLERANCE)) {
                    t = Clamp(to - adjust, 0, 1);
                    return false;
                }
            }
            // Both axes are compared with the same crossing before either moves on.
            if (MathF.Abs(nextX - to) <= CORNER_TOLERANCE) nextX = NextCrossing(nextX, deltaX);
            if (MathF.Abs(nextY - to) <= CORNER_TOLERANCE) nextY = NextCrossing(nextY, deltaY);
            from = to;
            to = MathF.Min(MathF.Min(nextX, nextY), 1);
        }
        t = from;
        return false;
    }

    /// <summary>The callback must not start another walk of this form: they share one checker.</summary>
    public static bool WalkOnSegment(
        Vector2 start, Vector2 end, Func<Vector2, float, float, bool> checkWalkable, out float t, float crossPointWidth) =>
        WalkOnSegment(start, end, SegmentPointCheckerCallback.Get(checkWalkable), out t, crossPointWidth);

    public static bool WalkOnSegment(Vector2 start, Vector2 end, Func<Vector2, bool> checkWalkable, out float t, float crossPointWidth) =>
        WalkOnSegment(start, end, (point, _, _) => checkWalkable(point), out t, crossPointWidth);

    /// <summary>Finds the first stretch of a segment that the check accepts; t is where it begins.</summary>
    public static bool FindOnSegment(Vector2 start, Vector2 end, Func<Vector2, float, float, bool> checkValid, out float t) {
        float found = -1;
        WalkOnSegment(start, end, (pos, t1, t2) => OnCheckSegmentValid(pos, t1, t2, checkValid, ref found), out _, 0);
        t = MathF.Max(found, 0);
        return found >= 0;
    }

    /// <summary>Lets a walk go on until the check accepts a stretch, and keeps where that stretch begins.</summary>
    public static bool OnCheckSegmentValid(
        Vector2 pos, float t1, float t2, Func<Vector2, float, float, bool> checkValid, ref float tPassValid) {
        if (!checkValid(pos, t1, t2)) return true;
        tPassValid = t1;
        return false;
    }

    /// <summary>
    /// Tries the points of growing diamonds around a centre until one is accepted. Points outside the box are passed over;
    /// a diamond that lies wholly outside ends the search.
    /// </summary>
    public static bool SearchAround(
        Vector2 center, float minDistanceAabb, float maxDistanceAabb, float stepDistance, Func<Vector2, bool> checkValid,
        out Vector2 outPos, Vector2 rangeMin, Vector2 rangeMax, int maxCheckCount) {
        outPos = center;
        Span<Vector2> offsets = stackalloc Vector2[4];
        int checks = 0;
        float distance = minDistanceAabb;
        // The last condition ends a search whose step no longer moves the distance on.
        while (distance >= 0 && distance <= maxDistanceAabb && distance + stepDistance > distance) {
            bool anyInside = false;
            for (float x = 0; x <= distance; x += stepDistance) {
                float y = distance - x;
                int count = 0;
                offsets[count++] = new Vector2(x, y);
                if (y > 0) offsets[count++] = new Vector2(x, -y);
                if (x > 0) offsets[count++] = new Vector2(-x, y);
                if (x > 0 && y > 0) offsets[count++] = new Vector2(-x, -y);

                foreach (Vector2 offset in offsets[..count]) {
                    Vector2 point = center + offset;
                    if (!IsInRange(point, rangeMin, rangeMax)) continue;
                    if (checkValid(point)) {
                        outPos = point;
                        return true;
                    }
                    checks++;
                    anyInside = true;
                }
                if (checks >= maxCheckCount) return false;
            }
            if (!anyInside) return false;
            distance += stepDistance;
        }
        return false;
    }

    /// <summary>Where along the segment the first grid line is crossed, and how far the lines lie apart.</summary>
    private static void FirstCrossing(float start, float d, out float first, out float delta) {
        if (!(MathF.Abs(d) >= TOLERANCE)) {
            first = delta = float.MaxValue;
            return;
        }
        delta = MathF.Abs(1 / d);
        float line = d > 0 ? MathF.Ceiling(start) : MathF.Floor(start);
        if (MathF.Abs(line - start) < TOLERANCE) line += d > 0 ? 1 : -1;
        first = (line - start) / d;
    }

    private static float NextCrossing(float crossing, float delta) =>
        crossing < float.MaxValue - delta ? crossing + delta : float.MaxValue;
}
