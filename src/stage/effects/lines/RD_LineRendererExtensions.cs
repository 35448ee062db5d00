/*
 * Turns corner points into the points of a LineRenderer. CreateLine measures the way to each
 * corner, Gather collects the distances that need a point, Place turns them into positions, and
 * SimplifyByCurvature drops those that add nothing. The steps pass their results on through shared
 * static lists, so they must run in this order and two calls must not overlap.
 */
using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Maths;
using Engine.Native;

namespace Client.Stage;

/// <summary>Lines from corners.</summary>
public static class RD_LineRendererExtensions {
    const int MaxGradientKeys = 8, MaxPositions = 4096;
    /// <summary>
    /// Same, Tiny and MaxStraight are lengths; Bend is in degrees.
    /// </summary>
    const float Same = 1e-4f, Tiny = 1e-5f, Bend = 5, MaxStraight = 0.2f;

    static readonly List<float> distances = [];
    static readonly List<Vector3> work = [], final = [];
    static readonly List<bool> corners = [];

    /// <summary>Draws a line through corners, with a point wherever a colour of its gradient begins. Points that nobody would see are left out.</summary>
    public static void CreateLine(this LineRenderer? lineRenderer, List<Vector3>? cornerPoints) {
        if (!lineRenderer.Alive() || cornerPoints is not { Count: > 1 } points) return;
        (lineRenderer.CornerVertices, lineRenderer.CapVertices) = (0, 0);
        using var passed = new NativeArray<float>(points.Count, Lifetime.Frame);        // at each corner
        for (int i = 1; i < points.Count; i++) passed.Span[i] = passed[i - 1] + Vector3.Distance(points[i - 1], points[i]);
        float total = passed[points.Count - 1];
        // Corners that all coincide have no length to spread colours over, so the line keeps its
        // points.
        if (!(total > float.Epsilon)) return;
        Gather(lineRenderer.Colours, passed.Span, total);
        Place(points, passed.Span, total);
        SimplifyByCurvature(Bend, MaxStraight);
        lineRenderer.SetPoints(final);
    }

    // Where there are points: at corners, and where colours begin.
    static void Gather(Gradient? gradient, ReadOnlySpan<float> passed, float total) {
        distances.Clear();
        distances.Add(0);
        distances.Add(total);
        if (gradient != null) {
            if (gradient.Keys.Count > MaxGradientKeys) throw new IndexOutOfRangeException($"{gradient.Keys.Count} colours, the most are {MaxGradientKeys}");
            foreach (var key in gradient.Keys) distances.Add(total * Math.Clamp(key.Time, 0, 1));
        }
        // The limit holds back corners only; both ends and the colours are already in.
        foreach (float corner in passed) if (distances.Count < MaxPositions) distances.Add(corner);
        distances.Sort();
        // As the list is sorted, comparing with the last kept distance is enough: 0, 0.00005, 1
        // becomes 0, 1.
        int kept = 1;
        for (int i = 1; i < distances.Count; i++) if (distances[i] - distances[kept - 1] > Same) distances[kept++] = distances[i];
        distances.RemoveRange(kept, distances.Count - kept);
    }

    /// <summary>
    /// Needs distances in rising order, because segment only moves forward.
    /// </summary>
    static void Place(List<Vector3> points, ReadOnlySpan<float> passed, float total) {
        work.Clear();
        corners.Clear();
        int segment = 0;
        foreach (float distance in distances) {
            while (segment < points.Count - 2 && passed[segment + 1] < distance) segment++;
            float length = passed[segment + 1] - passed[segment];
            // With corners at 0, 2 and 5, distance 3 lies a third along the second segment. A
            // segment of almost no length gives its start.
            work.Add(Vector3.Lerp(points[segment], points[segment + 1], length > Tiny ? Math.Clamp((distance - passed[segment]) / length, 0, 1) : 0));
            corners.Add(Math.Abs(distance - passed[segment]) <= Same || Math.Abs(distance - passed[segment + 1]) <= Same);
        }
    }

    /// <summary>Keeps corners, bends, and points far enough from the last one.</summary>
    static void SimplifyByCurvature(float angleThresholdDeg, float maxStraightSegmentLength) {
        final.Clear();
        // The order of the tests matters: the first point is kept before final[^1] is read, and
        // the last before work[i + 1] would run past the end.
        for (int i = 0; i < work.Count; i++)
            if (i == 0 || i == work.Count - 1 || corners[i]
                || Angle(work[i] - work[i - 1], work[i + 1] - work[i]) > angleThresholdDeg
                || Vector3.Distance(work[i], final[^1]) > maxStraightSegmentLength)
                final.Add(work[i]);
    }

    static float Angle(Vector3 a, Vector3 b) {
        float lengths = a.Length() * b.Length();
        // Very short vectors count as straight, which avoids dividing by zero; the clamp keeps
        // rounding errors out of Acos, which would give NaN.
        return a.Length() <= Tiny || b.Length() <= Tiny ? 0 : MathF.Acos(Math.Clamp(Vector3.Dot(a, b) / lengths, -1, 1)) * (180 / MathF.PI);
    }
}
