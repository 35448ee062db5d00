using System.Numerics;
using Client.Scripts;
using TqSceneSpace;
using Vexmoor;

namespace Client.Navigation;

// Ways: short ones from cell to cell, long ones along the waypoints.
public static partial class TqSpace {
    const float ShortWay = 50, Straight = -0.5f, Stride = 0.6f, Storey = 2;
    const int MostDepth = 1000, MostCells = 20000, DetailedWayPoints = 5, TargetDepth = 100, TargetCells = 1000;

    static readonly List<SpacePosition> _sharedPositionList = [];

    /// <summary>
    /// Writes a way. Of one that is long only the first part is worked out: whoever walks asks again when she gets to its end. If the end can't be
    /// reached, it leads as far as one gets, tried in steps of that part of the distance.
    /// </summary>
    public static void GenericFindPathWithShareArr(Vector3 startPos, Vector3 endPos, float step) {
        var start = startPos.ToSpacePos();
        var end = start;
        if (_sceneSpace == null || step > 0 && !_sceneSpace.FindMaxReachEnd(null, start, endPos.ToSpacePos(), out end, step)) {
            _setSharedPath(null, 0);
            return;
        }
        var path = ShortPath(start, end, isSmooth: true);
        int detailed = path?.Count ?? 0;
        path ??= LongPath(start, end, false, out detailed);
        _setSharedPath(path, detailed);
    }

    /// <summary>How far it is on foot; -1 when there is no way.</summary>
    public static float EstimateWalkablePathLength(Vector3 startPos, Vector3 endPos) {
        if (_sceneSpace == null) return -1;
        var (start, end) = (startPos.ToSpacePos(), endPos.ToSpacePos());
        var path = ShortPath(start, end, isSmooth: false) ?? LongPath(start, end, true, out _);
        return path == null ? -1 : _calculatePathLength(path);
    }

    /// <summary>All of a way, step by step over the ground, for those who don't feel it under their feet; none when there is none.</summary>
    internal static List<Vector3>? FindWay(Vector3 from, Vector3 to) {
        if (_sceneSpace == null) return null;
        var (start, end) = (from.ToSpacePos(), to.ToSpacePos());
        var path = ShortPath(start, end, isSmooth: true);
        if (path == null) {
            var route = _sceneSpace.CreatePathByWayPoints(start, end);
            route.StartFindPath(0, null, true);
            path = route.PartDetailPath;
        }
        return path.Count == 0 ? null : OnGround(path);
    }

    static List<Vector3> OnGround(List<SpacePosition> path) {
        var way = new List<Vector3> { path[0].ToClientPos() };
        for (int i = 1; i < path.Count; i++) {
            int steps = Math.Max(1, (int)(path[i].Distance2D(path[i - 1]) / Stride));
            for (int s = 1; s <= steps; s++) {
                var place = SpacePosition.Lerp(path[i - 1], path[i], (float)s / steps).ToClientPos() with { Y = way[^1].Y };
                float height = GetNearlyWalkHeight(place, true);
                way.Add(height > InValidHeight ? place with { Y = height } : place);
            }
        }
        return way;
    }

    static List<SpacePosition>? ShortPath(SpacePosition start, SpacePosition end, bool isSmooth) {
        if (start.DistanceSquare2D(end) >= ShortWay * ShortWay) return null;
        if (!_sceneSpace!.AStarFindPath(null, start, end, out var path, false, MostDepth, MostCells, false)) return null;
        if (isSmooth) path = _sceneSpace.SmoothPathShortest(null, path);
        _optimizePath(path!);
        return path;
    }

    // The detailed part, and the waypoints after it.
    static List<SpacePosition>? LongPath(SpacePosition start, SpacePosition end, bool isStatic, out int detailed) {
        var route = _sceneSpace!.CreatePathByWayPoints(start, end);
        route.StartFindPath(DetailedWayPoints, null, true, isStatic);
        detailed = 0;
        if (route.WayPoints.Count == 0 || route.PartDetailPath.Count == 0) return null;
        var path = isStatic ? [.. route.PartDetailPath] : _sceneSpace.SmoothPathShortest(null, route.PartDetailPath);
        _optimizePath(path);
        bool goesOn = route.PartDetailEndPointIdx < route.WayPoints.Count - 1;
        if (goesOn) _cutPathAtMidPoint(path);
        detailed = path.Count;
        if (goesOn) path.AddRange(route.WayPoints[route.PartDetailEndPointIdx..]);
        return path;
    }

    static void _setSharedPath(List<SpacePosition>? path, int detailPointCount) {
        if (m_kSharedPathDataAccess is not { } array) {
            SpaceLog.Error("_setSharedPath failed, PathDataAccess is null");
            return;
        }
        int slot = 2;
        for (int i = 0; i < path?.Count; i++) {
            var point = path[i].ToClientPos() * 100;
            array.SetInt(slot++, (int)point.X);
            array.SetInt(slot++, (int)point.Y);
            array.SetInt(slot++, (int)point.Z);
            array.SetInt(slot++, Math.Max(0, i - detailPointCount + 1));
        }
        array.SetInt(1, path?.Count ?? 0);
    }

    /// <summary>Cuts corners where one can walk straight across.</summary>
    internal static void _optimizePath(List<SpacePosition> path) {
        for (int a = 0; a < path.Count - 2; a++) {
            var (p0, p1, p2) = (path[a], path[a + 1], path[a + 2]);
            float before = p1.Distance2D(p0), after = p1.Distance2D(p2);
            if (Vector2.Dot(Way(p0, p1, before), Way(p2, p1, after)) <= Straight
                || !FindCut(p0, p1, p2, before, after, out int r, out int t, out var from, out var to)) continue;
            if (r == 0 && t == 0) {
                path.RemoveAt(a + 1);
                a--;                                    // the next corner is here now
            } else {
                path[a + 1] = r > 0 ? from : to;
                if (r > 0 && t > 0) path.Insert(++a + 1, to);
            }
        }
    }

    static Vector2 Way(SpacePosition from, SpacePosition to, float length) => length <= Nothing ? default : (to.Pos2D - from.Pos2D) / length;

    // How many metres along both legs the shortest cut begins and ends, and where. One must get to p2 that way, and not to what lies above or below it.
    static bool FindCut(
        SpacePosition p0, SpacePosition p1, SpacePosition p2, float before, float after, out int r, out int t, out SpacePosition from, out SpacePosition to) {
        (t, from, to) = (0, p0, p2);
        for (r = 0; r < before; r++) {
            if (r > 0 && !Walk(p0, SpacePosition.Lerp(p0, p1, r / before), out from)) return false;
            for (t = 0; t < after; t++)
                if (Walk(from, SpacePosition.Lerp(p2, p1, t / after), out to) && Walk(to, p2, out var end) && Math.Abs(end.Z - p2.Z) < Storey) return true;
        }
        return false;
    }

    static bool Walk(SpacePosition from, SpacePosition to, out SpacePosition arrive) => _sceneSpace!.DirectWalkFromTo(null, from, to, out arrive);

    /// <summary>Leaves the first half of a way.</summary>
    internal static void _cutPathAtMidPoint(List<SpacePosition> path) {
        float left = _calculatePathLength(path) / 2;
        if (path.Count < 2 || !(left > 0)) return;
        for (int k = 0; k + 1 < path.Count; k++) {
            float length = path[k].Distance2D(path[k + 1]);
            if (length < left && k + 2 < path.Count) {
                left -= length;
                continue;
            }
            var middle = SpacePosition.Lerp(path[k], path[k + 1], Math.Min(1, left / length));
            path[k + 1] = Walk(path[k], middle, out var onGround) ? onGround : middle;
            path.RemoveRange(k + 2, path.Count - k - 2);
            return;
        }
    }

    static float _calculatePathLength(List<SpacePosition>? path) {
        float length = 0;
        for (int i = 1; i < path?.Count; i++) length += path[i - 1].Distance2D(path[i]);
        return length;
    }

    static string _pathToString(List<SpacePosition>? path) => $"[{string.Join(", ", (path ?? []).Select(static p => $"({p.X:F1},{p.Y:F1})"))}]";

    /// <summary>
    /// Which of several targets, tables with x, y and z, one gets to first, and where that is; the nearest that may be reached when none is near by.
    /// Targets count from 0.
    /// </summary>
    public static bool FindMostReachableTarget(
        Vector3 startPos, LuaTable targets, float reachDistance, float reachHeightDiff,
        out float reachableX, out float reachableY, out float reachableZ, out int targetIndex) {
        (reachableX, reachableY, reachableZ, targetIndex) = (0, 0, 0, -1);
        if (_sceneSpace == null) return false;
        var start = startPos.ToSpacePos();
        ReadPlaces(targets, _sharedPositionList);
        SpacePosition end;
        try {
            targetIndex = _sceneSpace.FindMostReachableTarget(
                null, start, _sharedPositionList, reachDistance, reachHeightDiff, out end, TargetDepth, TargetCells);
        } catch (Exception e) {
            GS_Debug.LogError("[TqSpace] FindMostReachableTarget exception: {0}, scene={1}, reachDistance={2}, reachHeightDiff={3}, "
                + "targetCount={4}, startPos=({5:F1},{6:F1},{7:F1})",
                e, _currentSceneName, reachDistance, reachHeightDiff, _sharedPositionList.Count, startPos.X, startPos.Y, startPos.Z);
            return false;
        }
        if (targetIndex < 0) {
            targetIndex = NearestOnSameGround(start);
            if (targetIndex < 0) return false;
            end = _sharedPositionList[targetIndex];
        }
        Give(end.ToClientPos(), out reachableX, out reachableY, out reachableZ);
        return true;
    }

    // Tables with x, y and z; what else stands there is passed over.
    static void ReadPlaces(LuaTable table, List<SpacePosition> places) {
        places.Clear();
        for (int i = 1, count = table.Length; i <= count; i++) {
            using var place = table.Get<LuaTable>(i);
            if (place != null) places.Add(place.As<Vector3>().ToSpacePos());
        }
    }

    static int NearestOnSameGround(SpacePosition start) {
        var (nearest, least) = (-1, float.MaxValue);
        for (int i = 0; i < _sharedPositionList.Count; i++) {
            var target = _sharedPositionList[i];
            if (target.DistanceSquare2D(start) is var away && away < least
                && _sceneSpace!.IsWalkableAndCanArriveTo(null, (int)start.X, (int)start.Y, (int)target.X, (int)target.Y)) (nearest, least) = (i, away);
        }
        return nearest;
    }
}
