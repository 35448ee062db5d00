using System.Diagnostics.CodeAnalysis;

namespace TqSceneSpace;

// Drops the points of a path that a walker can leave out by walking straight.
public sealed partial class SceneSpaceDynamic {
    private const float SAME_POINT_DISTANCE = 0.001f;
    private const int NO_POINT = -1;

    /// <summary>Goes on from each point to the farthest one that can be walked to straight.</summary>
    public List<SpacePosition> SmoothPath(object? walkObj, List<SpacePosition>? path) {
        if (!NeedsSmoothing(ref path)) return path;
        List<SpacePosition> result = [path[0]];
        int last = path.Count - 1;
        for (int i = 0; i < last;) {
            int next = last;
            while (next > i + 1 && !CanWalkStraight(walkObj, path[i], path[next], false)) next--;
            if (!IsSamePoint(result[^1], path[next])) result.Add(path[next]);
            i = next;
        }
        return result;
    }

    /// <summary>The fewest points.</summary>
    public List<SpacePosition> SmoothPathOptimal(object? walkObj, List<SpacePosition>? path) =>
        SmoothPathCheapest(walkObj, path, (_, _) => 1);

    /// <summary>The shortest way.</summary>
    public List<SpacePosition> SmoothPathShortest(object? walkObj, List<SpacePosition>? path) =>
        SmoothPathCheapest(walkObj, path, (a, b) => a.Distance(b));

    /// <summary>
    /// The shortest way whose shortcuts span a limited distance and number of points, for long paths.
    /// A distance of 0 or less is chosen by how far the points lie apart; a number of 0 or less is no limit.
    /// </summary>
    public List<SpacePosition> SmoothPathShortestOptimized(
        object? walkObj, List<SpacePosition>? path, float maxLookbackDistance, int maxLookbackNodes, bool bStatic = false) {
        if (!NeedsSmoothing(ref path)) return path;
        if (maxLookbackDistance <= 0) maxLookbackDistance = MathF.Max(MathF.Min(4.5f * AverageSegmentLength(path), 50), 10);

        float[] lengths = new float[path.Count];
        int[] previous = new int[path.Count];
        previous[0] = NO_POINT;
        for (int j = 1; j < path.Count; j++) {
            lengths[j] = float.MaxValue;
            previous[j] = NO_POINT;
            int lookbackNodes = 0;
            for (int i = j - 1; i >= 0; i--) {
                if (lengths[i] == float.MaxValue) continue;
                SpacePosition way = path[j] - path[i];
                if (i < j - 1 && way.Square2D > maxLookbackDistance * maxLookbackDistance) break;        // a step of the path itself is no shortcut
                if (maxLookbackNodes > 0 && lookbackNodes >= maxLookbackNodes) break;
                lookbackNodes++;
                // The plane distance alone rules most shortcuts out, before the walk that costs most.
                if (lengths[j] <= way.Length2D + lengths[i] || !CanWalkStraight(walkObj, path[i], path[j], bStatic)) continue;
                float length = lengths[i] + way.Length;
                if (!(length < lengths[j])) continue;
                lengths[j] = length;
                previous[j] = i;
            }
        }
        return FollowShortcuts(path, previous);
    }

    private List<SpacePosition> SmoothPathCheapest(
        object? walkObj, List<SpacePosition>? path, Func<SpacePosition, SpacePosition, float> costOf) {
        if (!NeedsSmoothing(ref path)) return path;
        float[] costs = new float[path.Count];
        int[] previous = new int[path.Count];
        previous[0] = NO_POINT;
        for (int j = 1; j < path.Count; j++) {
            costs[j] = float.MaxValue;
            previous[j] = NO_POINT;
            // From the nearest point back, so that of equally good ones the nearest stays.
            for (int i = j - 1; i >= 0; i--) {
                if (costs[i] == float.MaxValue) continue;
                float cost = costs[i] + costOf(path[i], path[j]);
                if (!(cost < costs[j]) || !CanWalkStraight(walkObj, path[i], path[j], false)) continue;
                costs[j] = cost;
                previous[j] = i;
            }
        }
        return FollowShortcuts(path, previous);
    }

    /// <summary>The path along the shortcuts, or the path itself when none leads to its last point.</summary>
    private static List<SpacePosition> FollowShortcuts(List<SpacePosition> path, int[] previous) {
        if (previous[^1] == NO_POINT) return path;
        List<SpacePosition> result = [];
        for (int i = path.Count - 1; i != NO_POINT; i = previous[i]) {
            if (result.Count == 0 || !IsSamePoint(result[^1], path[i])) result.Add(path[i]);
        }
        result.Reverse();
        return result;
    }

    /// <summary>Takes repeated points out of a path, and tells whether enough are left to smooth. The given list stays as it is.</summary>
    private static bool NeedsSmoothing([NotNull] ref List<SpacePosition>? path) {
        path ??= [];
        if (path.Count > 2) path = RemoveDuplicatePositions(path);
        return path.Count > 2;
    }

    private static List<SpacePosition> RemoveDuplicatePositions(List<SpacePosition> path) {
        List<SpacePosition> result = new(path.Count) { path[0] };
        for (int i = 1; i < path.Count; i++) {
            if (!IsSamePoint(path[i - 1], path[i])) result.Add(path[i]);
        }
        return result;
    }

    private static bool IsSamePoint(SpacePosition a, SpacePosition b) =>
        MathF.Abs(a.X - b.X) <= SAME_POINT_DISTANCE && MathF.Abs(a.Y - b.Y) <= SAME_POINT_DISTANCE && MathF.Abs(a.Z - b.Z) <= SAME_POINT_DISTANCE;

    private static float AverageSegmentLength(List<SpacePosition> path) {
        float sum = 0;
        for (int i = 1; i < path.Count; i++) {
            SpacePosition way = path[i] - path[i - 1];
            sum += MathF.Max(MathF.Abs(way.X), MathF.Abs(way.Y));
        }
        return sum / (path.Count - 1);
    }

    private bool CanWalkStraight(object? walkObj, SpacePosition from, SpacePosition to, bool bStatic) =>
        DirectWalkFromTo(walkObj, from, to, out SpacePosition arrive, 1, bStatic) && MathF.Abs(arrive.Z - to.Z) <= MAX_LEVEL_DIFFERENCE;
}
