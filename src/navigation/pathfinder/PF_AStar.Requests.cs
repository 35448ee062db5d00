/*
 * Works out long ways one leg at a time, each leg ending at a waypoint or at the goal.
 * FindPathAsync files a request in m_kPathFindDict, UpdateAllPathFindData moves the requests on,
 * and DoCancelFindPath removes those on the cancel list. In UpdatePathFind the state of a request
 * picks its step; the step sets the next state and returns null to go on at once, or a result to
 * stop. After the ends and the route are known, a request goes round through BeginLeg,
 * WaitForBlocks, FindLeg and WaitForPlayer until the player is at the goal.
 */
using System.Numerics;
using Client.Base;
using Engine;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

// Long ways that are worked out from waypoint to waypoint, while the player walks and blocks of the map come.
public sealed partial class PF_AStar {
    const float ArrivedCells = 2;

    readonly Dictionary<int, PathFindData> m_kPathFindDict = [];
    readonly List<int> m_kPathCancelList = new(32), pending = [];
    /// <summary>
    /// Shared by the requests and filled anew for each leg, so its points are good only until the
    /// next leg is searched.
    /// </summary>
    readonly List<Point> m_kPathDataCachePtList = [];

    /// <summary>
    /// Asks for a way, and gives up those asked for before. "onComplete" gets the number, how much of the way is found, and that part: each time it has grown,
    /// and once at the end.
    /// </summary>
    public int FindPathAsync(Vector3 startPos, Vector3 endPos, Action<int, float, List<Point>?>? onComplete) {
        // Without waypoints no request is made: the answer is number 0, progress 1 and no points.
        if (m_kWayPointRuntimeData == null) {
            if (onComplete != null) Calls.Answer(() => onComplete(0, 1, null));
            return 0;
        }
        // Older requests are only listed here and leave the dictionary in DoCancelFindPath. The
        // new number is added after the listing, so it doesn't cancel itself.
        m_kPathCancelList.AddRange(m_kPathFindDict.Keys);
        var request = PathFindData.AllocObj(startPos, endPos, onComplete);
        m_kPathFindDict.Add(request.Serial, request);
        return request.Serial;
    }

    /// <summary>Nobody hears of it any more from the next step on.</summary>
    public void CancelFindPath(int serial) => m_kPathCancelList.Add(serial);

    public void DoCancelFindPath() {
        // A number listed twice, or one already gone, finds nothing to remove, so a request is
        // released once.
        foreach (int serial in m_kPathCancelList) if (m_kPathFindDict.Remove(serial, out var request)) PathFindData.ReleaseObj(request);
        m_kPathCancelList.Clear();
    }

    /// <summary>One step of each request.</summary>
    public void UpdateAllPathFindData() {
        if (m_kMapInfo?.DynamicMapData == null) return;
        pending.Clear();
        pending.AddRange(m_kPathFindDict.Keys);         // those who are called may ask for more
        foreach (int serial in pending) {
            // Map and request are looked up again each time round, since a callback of an earlier
            // request may have changed either.
            if (m_kMapInfo == null || !m_kPathFindDict.TryGetValue(serial, out var request)) continue;
            var result = UpdatePathFind(request);
            if (result == PathFindErrorEnum.WaitNextUpdate) continue;
            // The finished states have no step in UpdatePathFind, which then answers
            // WaitNextUpdate, so a request that keeps such a state isn't completed twice.
            request.PathFindStateEnum = result == PathFindErrorEnum.Success ? PathFindStateEnum.FinishedWithSuccess : PathFindStateEnum.FinishedWithError;
            request.CompletePathFind();
        }
    }

    /// <summary>Goes on until something must be waited for, or the request is done.</summary>
    public PathFindErrorEnum UpdatePathFind(PathFindData pathFindData) {
        while (true) {
            // If both end blocks are loaded, the first update runs AskForEnds, FindEnds and
            // FindRoute in one go, since the first two return null. The second runs BeginLeg, and
            // the third WaitForBlocks and, when the blocks are there, FindLeg.
            var result = pathFindData.PathFindStateEnum switch {
                PathFindStateEnum.None => AskForEnds(pathFindData),
                PathFindStateEnum.IsWaitStartAndEndBlockLoaded => FindEnds(pathFindData),
                PathFindStateEnum.IsWaitWayPointFind => FindRoute(pathFindData),
                PathFindStateEnum.IsWaitAllMapBlockLoaded => WaitForBlocks(pathFindData),
                PathFindStateEnum.IsWaitFindPath => FindLeg(pathFindData),
                PathFindStateEnum.IsWaitArriveNextWayPoint => WaitForPlayer(pathFindData),
                PathFindStateEnum.StartLoadNextWayPointBlock => BeginLeg(pathFindData),
                _ => PathFindErrorEnum.WaitNextUpdate
            };
            if (result is { } told) return told;
        }
    }

    // ---- the steps: none means that the next one follows at once ----

    PathFindErrorEnum? AskForEnds(PathFindData request) {
        request.StartMapBlockIndex = AskForBlock(request.StartPos);
        request.EndMapBlockIndex = AskForBlock(request.EndPos);
        request.PathFindStateEnum = PathFindStateEnum.IsWaitStartAndEndBlockLoaded;
        return null;
    }

    int AskForBlock(Vector3 pos) {
        // A place outside the map isn't reported here; FindEnds turns down an index below 0.
        int block = IsPosInValid(pos.X, pos.Z) ? DynamicMapDataConst.INVALID_MAP_BLOCK_INDEX : GetMapBlockIndex(pos.X, pos.Z);
        m_kMapInfo!.DynamicMapData!.StartLoadMapBlock(block);
        return block;
    }

    PathFindErrorEnum? FindEnds(PathFindData request) {
        var blocks = m_kMapInfo!.DynamicMapData!;
        if (request.StartMapBlockIndex < 0) return PathFindErrorEnum.CantFindStartPt;
        if (request.EndMapBlockIndex < 0) return PathFindErrorEnum.CantFindEndPt;
        if (!blocks.IsMapBlockLoaded(request.StartMapBlockIndex) || !blocks.IsMapBlockLoaded(request.EndMapBlockIndex)) {
            // The count goes up before it is compared, so a request still waits when the count
            // equals the limit and gives up on the next update.
            if (++request.WaitUpdateCount > DynamicMapDataConst.PATH_FIND_DATA_MAX_WAIT_UPDATE_TIMES) return PathFindErrorEnum.UpdateTimesExpired;
            blocks.StartLoadMapBlock(request.StartMapBlockIndex);
            blocks.StartLoadMapBlock(request.EndMapBlockIndex);
            return PathFindErrorEnum.WaitNextUpdate;
        }
        // Places become cells only now that the blocks under both ends are loaded. The request
        // keeps its own copies for the steps to come.
        if (!Take(ConvertToPoint(request.StartPos), request.StartPt)) return PathFindErrorEnum.CantFindStartPt;
        if (!Take(ConvertToPoint(request.EndPos), request.EndPt)) return PathFindErrorEnum.CantFindEndPt;
        request.PathFindStateEnum = PathFindStateEnum.IsWaitWayPointFind;
        return null;
    }

    static bool Take(Point? found, Point into) {
        if (found == null) return false;
        // The values are copied before the point goes back to the pool, where another search may
        // take and overwrite it. With nothing found, the target stays unchanged.
        into.Copy(found);
        HObjectPool<Point>.Push(found);
        return true;
    }

    PathFindErrorEnum? FindRoute(PathFindData request) {
        // The waypoints are looked up afresh, as they may have changed since the request was made.
        if (m_kWayPointRuntimeData is not { } net) return PathFindErrorEnum.CantFindWayPointData;
        var (from, to) = ((int)WayPointOf(request.StartPt), (int)WayPointOf(request.EndPt));
        if (from != to) {
            if (net.FindShortestWayRefPath(from, to) is not { } route) return PathFindErrorEnum.CantFindWayPointData;
            request.AddWayPointList(route);
            request.MapBlockIndexList.Clear();
            foreach (int id in route) {
                if (!net.WayPointNodeDict.TryGetValue((uint)id, out var node)) {
                    GS_Debug.LogError("curWayPoint is null! sceneName:{0}, curWayPointRef:{1}", SceneName, id);
                    return PathFindErrorEnum.CantFindWayPointData;
                }
                // Waypoints are stored in cells counted from the corner, while GetMapBlockIndex
                // takes places of the world, so the corner is added.
                request.AddMapBlockIndex(GetMapBlockIndex(node.PosX + corner.X, node.PosZ + corner.Z));
            }
        }
        request.PathFindStateEnum = PathFindStateEnum.StartLoadNextWayPointBlock;
        return PathFindErrorEnum.WaitNextUpdate;
    }

    PathFindErrorEnum? BeginLeg(PathFindData request) {
        int at = request.CurNavWayPointIndex, count = request.WayPointRefList.Count;
        if (at >= count) return Arrive(request);
        if (m_kWayPointRuntimeData?.WayPointNodeDict.GetValueOrDefault((uint)request.WayPointRefList[at]) is not { } node) {
            GS_Debug.LogError("找不到WayPoint: wayPoint:{0}", request.WayPointRefList[at]);
            return PathFindErrorEnum.CantFindWayPointInPathFind;
        }
        if (PointOf(node) is not { } point) {
            GS_Debug.LogError("CantFindNextPt x:{0}, z:{1}, height:{2}", node.PosX, node.PosZ, node.Layer);
            return PathFindErrorEnum.CantFindNextPt;
        }
        // A later leg starts where the one before it ended, not where the player stands, so the
        // parts join without a gap.
        if (at > 0) request.StartPt.Copy(request.NextPt);
        // The goal takes the place of the last waypoint. On a route of 5, the legs end at the
        // first four waypoints and then at the goal.
        request.NextPt.Copy(at < count - 1 ? point : request.EndPt);
        HObjectPool<Point>.Push(point);
        // Raised here, so FindLeg and WaitForPlayer see the number of legs begun, the present one
        // included.
        request.CurNavWayPointIndex++;
        request.PathFindStateEnum = PathFindStateEnum.IsWaitAllMapBlockLoaded;
        return PathFindErrorEnum.WaitNextUpdate;
    }

    static PathFindErrorEnum Arrive(PathFindData request) {
        request.Progress = 1;
        return PathFindErrorEnum.Success;
    }

    PathFindErrorEnum? WaitForBlocks(PathFindData request) {
        if (request.WayPointRefList.Count > 0 && !m_kMapInfo!.DynamicMapData!.IsAOIMapBlockLoaded()) return PathFindErrorEnum.WaitNextUpdate;
        request.PathFindStateEnum = PathFindStateEnum.IsWaitFindPath;
        return null;
    }

    PathFindErrorEnum? FindLeg(PathFindData request) {
        int count = request.WayPointRefList.Count;
        var target = count > 0 ? request.NextPt : request.EndPt;
        // The points of the leg before, perhaps of another request, go back to the pool, so nobody
        // may hold on to them beyond this step.
        foreach (var point in m_kPathDataCachePtList) HObjectPool<Point>.Push(point);
        m_kPathDataCachePtList.Clear();
        if (!Search(request.StartPt, target, m_kPathDataCachePtList)) {
            GS_Debug.Log("Path Find Failed! startPt:{0}, endPt:{1}", request.StartPt, request.EndPt);
            return PathFindErrorEnum.CantFindPath;
        }
        request.CopyPathList(m_kPathDataCachePtList);
        if (count == 0) return PathFindErrorEnum.Success;
        // The index is already one ahead. With 5 waypoints the first leg gives 2 / 5 = 0.4 and the
        // fourth 1; the cap holds back the 6 / 5 of the last.
        request.Progress = Math.Min(1, (request.CurNavWayPointIndex + 1f) / count);
        request.PathFindStateEnum = PathFindStateEnum.IsWaitArriveNextWayPoint;
        // Called after points, progress and state are set, so that it finds the request up to
        // date.
        request.StepPathFind();
        return PathFindErrorEnum.WaitNextUpdate;
    }

    PathFindErrorEnum? WaitForPlayer(PathFindData request) {
        var player = m_kMapInfo!.DynamicMapData!.LocalPlayerPos;
        // A 0 in either coordinate is taken to mean that the player's place hasn't been set yet,
        // and the request waits.
        if (player.X == 0 || player.Z == 0) {
            GS_Debug.Log("Wait For Call SetLocalPos()");
            return PathFindErrorEnum.WaitNextUpdate;
        }
        // The player's place is counted from the corner and NextPt is in cells of the world, so
        // the corner is added: with a corner at 100, 30.7 becomes 130.
        if (!DynamicMapData.IsArrive((int)player.X + corner.X, (int)player.Z + corner.Z, request.NextPt.x, request.NextPt.z, ArrivedCells))
            return PathFindErrorEnum.WaitNextUpdate;
        // Once the index has reached the count, the leg just walked led to the goal. Otherwise
        // BeginLeg follows in the same update.
        if (request.CurNavWayPointIndex >= request.WayPointRefList.Count) return Arrive(request);
        request.PathFindStateEnum = PathFindStateEnum.StartLoadNextWayPointBlock;
        return null;
    }

    internal void HighlightWayPoints(List<uint> wayPointList) { }
    internal void ResetHighlightedWayPoints() { }
}
