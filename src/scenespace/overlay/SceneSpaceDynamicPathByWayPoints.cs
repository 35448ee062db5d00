using System.Runtime.InteropServices;

namespace TqSceneSpace;

/// <summary>
/// A long route over the waypoint net, worked out stretch by stretch: a walker can set off along the first stretch
/// while the rest is only known as a chain of waypoints.
/// </summary>
public sealed class SceneSpaceDynamicPathByWayPoints {
    private const int WAY_POINT_SEARCH_RADIUS = 10;
    private const int MAX_DEPTH = 1000;
    private const int MAX_CHECK_COUNT = 20000;
    private const int END_POINT_TRIES = 5;
    private const float SMOOTH_LOOKBACK_DISTANCE = 50;

    private readonly List<SpacePosition> listSegmentPath = [];

    internal SceneSpaceDynamicPathByWayPoints(SceneSpaceDynamic space, SpacePosition start, SpacePosition end) {
        Space = space;
        Start = start;
        End = end;
    }

    public SceneSpaceDynamic Space { get; }
    public SpacePosition Start { get; }
    public SpacePosition End { get; }

    /// <summary>The whole route: start, waypoints, end.</summary>
    public List<SpacePosition> WayPoints { get; } = [];

    /// <summary>The route points that the current stretch leads from and to.</summary>
    public int PartDetailStartPointIdx { get; private set; }
    public int PartDetailEndPointIdx { get; private set; }

    /// <summary>The way to walk along the current stretch.</summary>
    public List<SpacePosition> PartDetailPath { get; private set; } = [];

    public PathFindErrorCode ErrorCode { get; private set; }

    /// <summary>Plans the route and works out its first stretch over that many route points; 0 works out all of it.</summary>
    public void StartFindPath(int detailPathWayPointsNum, object? walkObj, bool smooth, bool bStatic = false) {
        WayPoints.Clear();
        PartDetailPath = [];
        PartDetailStartPointIdx = 0;
        PartDetailEndPointIdx = 0;
        ErrorCode = PathFindErrorCode.None;

        SimpleWalkPos startWayPoint = Space.FindNearestWayPoint(SimpleWalkPos.ConvertFromSpacePosition(Start), WAY_POINT_SEARCH_RADIUS, bStatic);
        SimpleWalkPos endWayPoint = Space.FindNearestWayPoint(SimpleWalkPos.ConvertFromSpacePosition(End), WAY_POINT_SEARCH_RADIUS, bStatic);
        if (startWayPoint == default || endWayPoint == default) {
            FindDirectPath(walkObj, bStatic, startWayPoint == default
                ? PathFindErrorCode.StartWayPointNotFound
                : PathFindErrorCode.EndWayPointNotFound);
            return;
        }
        List<SimpleWalkPos> route = Space.GetShortestWayPointPath(startWayPoint, endWayPoint);
        if (route.Count == 0) {
            FindDirectPath(walkObj, bStatic, PathFindErrorCode.WayPointNetUnreachableAndDirectPathFailed);
            return;
        }
        CollectWayPoints(route, bStatic);

        int last = WayPoints.Count - 1;
        int end = detailPathWayPointsNum == 0 ? last : Math.Min(detailPathWayPointsNum - 1, last);
        _generateDetailPath(0, end, walkObj, smooth, bStatic);
        if (ErrorCode != PathFindErrorCode.None && end < last) _tryEndPointDetailPath(0, end + 1, walkObj, smooth, bStatic);
    }

    /// <summary>Works out the next stretch over that many further route points, 0 for all; the path is empty when the route is done.</summary>
    public void ContinueFindPath(int detailPathWayPointsNum, object? walkObj, bool smooth, bool bStatic = false) {
        int left = WayPoints.Count - 1 - PartDetailEndPointIdx;
        if (left <= 0) {
            PartDetailPath = [];
            return;
        }
        int count = detailPathWayPointsNum == 0 ? left : Math.Min(detailPathWayPointsNum, left);
        _generateDetailPath(PartDetailEndPointIdx, PartDetailEndPointIdx + count, walkObj, smooth, bStatic);
    }

    /// <summary>Without a route over the net one search over the cells has to do.</summary>
    private void FindDirectPath(object? walkObj, bool bStatic, PathFindErrorCode errorCode) {
        if (!Space.AStarFindPath(
            walkObj, Start, End, out List<SpacePosition>? path, false, MAX_DEPTH, MAX_CHECK_COUNT, false, bStatic) || path == null) {
            ErrorCode = errorCode;
            return;
        }
        WayPoints.Add(Start);
        WayPoints.Add(End);
        PartDetailPath = path;
        PartDetailEndPointIdx = 1;
    }

    private void CollectWayPoints(List<SimpleWalkPos> route, bool bStatic) {
        WayPoints.Add(Start);
        if (!IsSameCell(Start, route[0].ToSpacePosition())) WayPoints.Add(route[0].ToSpacePosition());
        int count = IsSameCell(End, route[^1].ToSpacePosition()) ? route.Count - 1 : route.Count;
        for (int i = 1; i < count; i++) {
            SpacePosition pos = route[i].ToSpacePosition();
            if (Space.IsWalkable(null, pos, out _, bStatic)) WayPoints.Add(pos);
        }
        WayPoints.Add(End);
    }

    /// <summary>Searches from route point to route point, and passes over those that cannot be reached.</summary>
    private void _generateDetailPath(int start, int end, object? walkObj, bool smooth, bool bStatic) {
        PartDetailPath = [];
        PartDetailStartPointIdx = start;
        PartDetailEndPointIdx = end;
        if (start < 0 || start > end || end >= WayPoints.Count) {
            ErrorCode = PathFindErrorCode.InvalidWayPointIndexRange;
            return;
        }

        for (int i = start; i < end;) {
            SpacePosition anchor = WayPoints[i];
            i++;
            while (!AppendSegment(anchor, WayPoints[i], walkObj, smooth, bStatic)) {
                i++;
                if (i <= end) continue;
                ErrorCode = PathFindErrorCode.SegmentPathFindFailed;
                PartDetailPath = [];
                return;
            }
        }
        if (ErrorCode != PathFindErrorCode.None) return;

        AppendPoint(WayPoints[end]);
        if (smooth && PartDetailPath.Count > 2) {
            PartDetailPath = Space.SmoothPathShortestOptimized(walkObj, PartDetailPath, SMOOTH_LOOKBACK_DISTANCE, 0, bStatic);
        }
    }

    /// <summary>Looks for a route point beyond a failed stretch that can be reached after all.</summary>
    private void _tryEndPointDetailPath(int start, int firstEnd, object? walkObj, bool smooth, bool bStatic) {
        PartDetailPath = [];
        PartDetailStartPointIdx = start;
        if (start >= firstEnd) {
            ErrorCode = PathFindErrorCode.InvalidWayPointIndexRange;
            return;
        }
        for (int end = firstEnd; end < firstEnd + END_POINT_TRIES; end++) {
            PartDetailEndPointIdx = end;
            if (end >= WayPoints.Count) {
                ErrorCode = PathFindErrorCode.SegmentPathFindFailed;
                return;
            }
            if (!AppendSegment(WayPoints[start], WayPoints[end], walkObj, smooth, bStatic)) continue;
            if (end == WayPoints.Count - 1) AppendPoint(End); // no stretch follows that would begin there
            ErrorCode = PathFindErrorCode.None;
            return;
        }
    }

    /// <summary>Appends the way between two route points without its last point, with which the next one begins.</summary>
    private bool AppendSegment(SpacePosition from, SpacePosition to, object? walkObj, bool smooth, bool bStatic) {
        if (!Space.FindPath(walkObj, from, to, null, listSegmentPath, MAX_DEPTH, MAX_CHECK_COUNT, smooth, bStatic)) return false;
        foreach (SpacePosition point in CollectionsMarshal.AsSpan(listSegmentPath)[..^1]) AppendPoint(point);
        return true;
    }

    private void AppendPoint(SpacePosition point) {
        if (PartDetailPath.Count == 0 || !IsSameCell(PartDetailPath[^1], point)) PartDetailPath.Add(point);
    }

    private static bool IsSameCell(SpacePosition a, SpacePosition b) => a.GridPos == b.GridPos;
}
