using System.Diagnostics;
using System.Numerics;
using Client.Scripts;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

// Ways that are found at once. A long one leads along the waypoints, and only its beginning is worked out.
public sealed partial class PF_AStar {
    const int MostReports = 3, SlowMilliseconds = 100, ShortRoute = 5, FirstTarget = 2;

    readonly List<Point> m_cachedPList = [];
    readonly Point searchStart = new(), searchEnd = new();
    readonly Stopwatch m_kFindPathSw = new();
    LuaArrAccess? m_kluaArrAccess;
    int m_kReportCount;

    /// <summary>How many points, then x, height in thousandths and z of each cell, and its waypoint, which is 0 along a part that is worked out.</summary>
    public void SetLuaHostArr(LuaArrAccess luaArrAccess) => m_kluaArrAccess = luaArrAccess;

    /// <summary>How far round start and goal searches look, in cells.</summary>
    public void SetSearchLimitInfo(bool isUseLimit, int limitDist) {
        if (m_kMapInfo == null) GS_Debug.Log("m_kMapInfo is null");
        m_kMapInfo?.SetLimitSearchInfo(isUseLimit, limitDist);
    }

    public void SetSearchLimitInfoSeparate(bool isUseLimit, int limitDistX, int limitDistZ) {
        if (m_kMapInfo == null) GS_Debug.Log("m_kMapInfo is null");
        m_kMapInfo?.SetLimitSearchInfoSeparate(isUseLimit, limitDistX, limitDistZ);
    }

    // ---- into the scripts' array ----

    /// <summary>Writes a way; no points when there is none.</summary>
    public void FindPathWithShareArr(Vector3 startPos, Vector3 endPos, bool forceFindPath = false) {
        m_kFindPathSw.Restart();
        var path = m_kWayPointRuntimeData != null ? FindPathWithWayPoint(startPos, endPos) : FindPath(startPos, endPos);
        m_kFindPathSw.Stop();
        if (m_kFindPathSw.ElapsedMilliseconds > SlowMilliseconds && m_kReportCount < MostReports) {
            m_kReportCount++;
            GS_Debug.LogWarning("nav_cost_time costTime:{0}ms sceneName:{1}, haveWayPoint:{2}, "
                + "width:{3}, height:{4}, blockSize:{5}, startPos:{6}, endPos:{7}",
                m_kFindPathSw.ElapsedMilliseconds, m_kCurDataPath, m_kWayPointRuntimeData != null,
                m_kMapInfo?.ColumnCount, m_kMapInfo?.RowCount, m_kMapInfo?.DynamicMapData?.MapHeadInfo.BlockSize, startPos, endPos);
        }
        Write(path);
    }

    /// <summary>Writes a way that was looked for only so many cells round start and goal along x and z.</summary>
    public void FindPathWithLimit(Vector3 startPos, Vector3 endPos, int limitDistX, int limitDistZ, bool forceFindPath) {
        if (m_kMapInfo == null) {
            GS_Debug.LogError("m_kMapInfo is null! sceneName:" + m_kCurDataPath);
            m_kluaArrAccess?.SetInt(1, 0);
            return;
        }
        if (limitDistX != 0 && limitDistZ != 0) SetSearchLimitInfoSeparate(true, limitDistX, limitDistZ);
        var path = m_kWayPointRuntimeData == null || forceFindPath ? FindPath(startPos, endPos) : FindPathWithWayPoint(startPos, endPos);
        m_kMapInfo.ResetSearchLimitToDefault();
        Write(path);
    }

    void Write(List<Point> path) {
        if (path.Count == 0 || path[0].WayPointRef != 0) m_kluaArrAccess?.SetInt(1, 0);
        else WritePoints(path);
    }

    void WritePoints(List<Point> path) {
        if (m_kluaArrAccess is not { } array) return;
        for (int i = 0; i < path.Count; i++) WritePoint(array, i, path[i]);
        array.SetInt(1, path.Count);
    }

    static void WritePoint(LuaArrAccess array, int i, Point point) {
        int slot = 4 * i + 2;
        foreach (int value in (ReadOnlySpan<int>)[point.x, point.MeshY * 10, point.z, point.WayPointRef]) array.SetInt(slot++, value);
    }

    /// <summary>
    /// Writes a way to the goal, or to the first place nearer by that can be reached: the goal comes closer by that part of the distance each time, or
    /// stays where it is when the part is nothing. Without "isFindPath" only both ends are written.
    /// </summary>
    public void FindMaxLongPathWithShareArr(Vector3 startPos, Vector3 endPos, float step, bool isFindPath) {
        ClearCachePList();
        m_kluaArrAccess?.SetInt(1, 0);
        if (ConvertToPoint(startPos) is not { } start) return;
        var target = endPos;
        var candidate = ConvertToPoint(target);
        float part = 1;
        while (candidate == null || !IsWalkableAndCanArriveTo(start.x, start.z, start.heightLayer, candidate.x, candidate.z, candidate.heightLayer)) {
            if (candidate != null) HObjectPool<Point>.Push(candidate);
            float nearer = part - step;
            if (!(nearer < part && nearer - step >= 0)) {
                HObjectPool<Point>.Push(start);
                return;
            }
            part = nearer;
            target = Vector3.Lerp(startPos, endPos, part);
            candidate = ConvertToPoint(target);
        }
        if (!isFindPath) m_cachedPList.AddRange([start, candidate]);
        var path = !isFindPath ? m_cachedPList : m_kWayPointRuntimeData != null ? FindPathWithWayPoint(startPos, target) : FindPath(startPos, target);
        if (path.Count > 0 && m_kluaArrAccess is { } array) {
            WritePoints(path);
            WritePoint(array, path.Count, candidate);
            array.SetInt(1, path.Count + 1);
        }
        if (!isFindPath) return;
        HObjectPool<Point>.Push(start);
        HObjectPool<Point>.Push(candidate);
    }

    // ---- as a list, which the next search changes ----

    /// <summary>From cell to cell, the points where the way turns.</summary>
    public List<Point> FindPath(Vector3 startPos, Vector3 endPos) {
        ClearCachePList();
        if (ConvertToPoint(startPos) is not { } start) {
            GS_Debug.Log("startPt is null! sceneName:{0}, startPos:{1}", SceneName, startPos);
            return m_cachedPList;
        }
        if (ConvertToPoint(endPos) is not { } end) GS_Debug.Log("endPt is null! sceneName:{0}, endPos:{1}", SceneName, endPos);
        else {
            if (!Search(start, end, m_cachedPList)) GS_Debug.Log("FindPath Error! sceneName:{0}, startPos:{1}, endPos:{2}", SceneName, startPos, endPos);
            HObjectPool<Point>.Push(end);
        }
        HObjectPool<Point>.Push(start);
        return m_cachedPList;
    }

    // Adds a way in cells of the world; false when there is none.
    bool Search(Point from, Point to, List<Point> path) {
        searchStart.SetData(from.x - corner.X, from.z - corner.Z, from.heightLayer, from.MeshY);
        searchEnd.SetData(to.x - corner.X, to.z - corner.Z, to.heightLayer, to.MeshY);
        int first = path.Count;
        bool isFound = m_kMapInfo?.PathFind(searchStart, searchEnd, path, true, true) == true;
        m_kMapInfo?.DynamicMapData?.TryRemoveAllUseGridData();
        if (!isFound) return false;
        for (int i = first; i < path.Count; i++) (path[i].x, path[i].z) = (path[i].x + corner.X, path[i].z + corner.Z);
        return path.Count > first || from.x == to.x && from.z == to.z;
    }

    /// <summary>To the third waypoint of the route, and then the waypoints themselves; a short way from cell to cell.</summary>
    public List<Point> FindPathWithWayPoint(Vector3 startPos, Vector3 endPos, bool forceFindPath = false) {
        ClearCachePList();
        if (m_kWayPointRuntimeData is not { } net) {
            GS_Debug.Log("FindPathWithWayPoint m_kWayPointRuntimeData is null!");
            return m_cachedPList;
        }
        if (ConvertToPoint(startPos) is not { } start) {
            GS_Debug.Log("startPt is null! startPos:{0}", startPos);
            return m_cachedPList;
        }
        if (ConvertToPoint(endPos) is not { } end) {
            GS_Debug.Log("endPt is null! endPos:{0}", endPos);
            HObjectPool<Point>.Push(start);
            return m_cachedPList;
        }
        var (from, to) = ((int)WayPointOf(start), (int)WayPointOf(end));
        HObjectPool<Point>.Push(end);
        var route = from == to || from == 0 || to == 0 ? [from] : net.FindShortestWayRefPath(from, to);
        if (route is { Count: >= ShortRoute }) AddRoute(start, route);
        HObjectPool<Point>.Push(start);
        return route is { Count: < ShortRoute } ? FindPath(startPos, endPos) : m_cachedPList;
    }

    uint WayPointOf(Point point) => m_kWayPointRuntimeData!.GetWayPointRef(point.x - corner.X, point.z - corner.Z, point.heightLayer);

    void AddRoute(Point start, List<int> route) {
        if (!m_kWayPointRuntimeData!.WayPointNodeDict.TryGetValue((uint)route[FirstTarget], out var first)) {
            GS_Debug.LogError("lastNode is null! lastWayPointRef:{0}", route[FirstTarget]);
            return;
        }
        if (PointOf(first) is not { } target) {
            GS_Debug.LogError("lastWayPointPt is null! lastNode x:{0}, z:{1}, layer:{2}", first.PosX, first.PosZ, first.Layer);
            return;
        }
        if (Search(start, target, m_cachedPList))
            for (int i = FirstTarget; i < route.Count; i++) {
                var node = m_kWayPointRuntimeData.WayPointNodeDict.GetValueOrDefault((uint)route[i]);
                if (node == null) GS_Debug.LogError("nextWayPointNode is null! wayPointRef:{0}", route[i]);
                if (node == null || PointOf(node) is not { } point) break;
                point.WayPointRef = route[i];
                m_cachedPList.Add(point);
            }
        else GS_Debug.Log("find path failed! startPt:{0}, lastWayPointPt:{1}", start, target);
        HObjectPool<Point>.Push(target);
    }

    Point? PointOf(WayPointNode node) => ConvertToPoint(node.PosX + corner.X, node.PosZ + corner.Z, node.Layer);

    /// <summary>Gives back the points of the last search.</summary>
    public void ClearCachePList() {
        foreach (var point in m_cachedPList) HObjectPool<Point>.Push(point);
        m_cachedPList.Clear();
    }
}
