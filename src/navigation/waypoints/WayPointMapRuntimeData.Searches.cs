/*
 * Answers three kinds of question over the loaded waypoints: the cheapest way between two of them,
 * the nearest ones with a given monster, and a way picked step by step by its heading. The first
 * two hand the work to the WayPointSearch object, which reads the net back through TryGetLinks and
 * HasMonster. FindNearestWayRefPath walks by itself, with FindCandidates and Best choosing the
 * next waypoint, and falls back on the cheapest way when it gets stuck. The working lists are
 * fields that calls share, so two searches must not run at the same time.
 */
using System.Numerics;
using Vexmoor;

namespace Client.Navigation;

// Ways over the waypoints. Each search answers with a list that its next one changes.
public sealed partial class WayPointMapRuntimeData {
    /// <summary>
    /// PosX and PosZ are whole numbers, so two waypoints lie 0 or at least 1 apart, and this
    /// catches just those of the same cell, whatever their layers.
    /// </summary>
    const float SamePlace = 0.01f;

    // How far a search that finds nothing looks beyond what it was given: costs, and how much off the straight way.
    static readonly (float Cost, float Cos)[] passes = [(1, 1), (1.5f, 0.5f), (2, 0)];

    readonly List<uint> nearestWayPointNodeList = [];
    readonly List<int> m_kGreedyPathList = [];
    readonly HashSet<int> m_kGreedyVisited = [];
    readonly List<CandidateWayPoint> m_kCandidateList = [];

    /// <summary>
    /// For a link straight to the goal DistanceFromCurrent holds the link's cost, otherwise the
    /// straight distance. Best returns the goal before it compares, so the two are not mixed.
    /// </summary>
    public record struct CandidateWayPoint(int WayPointId, float DistanceToEnd, float DistanceFromCurrent, float AngleCos);

    /// <summary>
    /// True with an empty span means a dead end, false means no such waypoint; the search relies on
    /// the difference to skip links to ids that aren't there.
    /// </summary>
    bool IWayPointNet.TryGetLinks(int id, out ReadOnlySpan<WayPointLinkData> links) {
        bool isThere = WayPointNodeDict.TryGetValue((uint)id, out var node);
        links = isThere ? node!.Links : default;
        return isThere;
    }

    /// <summary>
    /// Throws for an unknown id, so TryGetLinks has to succeed first, as it does in WithMonster.
    /// </summary>
    bool IWayPointNet.HasMonster(int id, int monsterId) => WayPointNodeDict[(uint)id].MonsterIdDict?.ContainsKey(monsterId) == true;

    /// <summary>The cheapest way, both ends with it; empty when there is none, nothing for ends that aren't there.</summary>
    public List<int>? FindShortestWayRefPath(int start, int end) =>
        start == end ? search.Only(start)
        : WayPointNodeDict.ContainsKey((uint)start) && WayPointNodeDict.ContainsKey((uint)end) ? search.Shortest(start, end) : null;

    /// <summary>
    /// The waypoints that have a monster, the nearest first, from where somebody stands; only one, and its cell, unless the whole group is asked for.
    /// </summary>
    public List<uint> Dijkstra(float fX, float fZ, int iMonsterId, out int x, out int z, bool isGroupPoint) {
        // These stay 0 when nothing is found or a group is asked for. As 0, 0 can also be a real
        // cell, callers have to go by the list's count.
        x = z = 0;
        nearestWayPointNodeList.Clear();
        // The search starts at the lowest layer. A cell without a waypoint gives 0, and then
        // nothing is found unless a waypoint 0 exists.
        search.WithMonster((int)GetWayPointRef(MapInfo.Pos2Index(fX), MapInfo.Pos2Index(fZ), 0), iMonsterId, isGroupPoint, nearestWayPointNodeList);
        if (!isGroupPoint && nearestWayPointNodeList.Count > 0 && WayPointNodeDict[nearestWayPointNodeList[0]] is var node) (x, z) = (node.PosX, node.PosZ);
        return nearestWayPointNodeList;
    }

    /// <summary>The cell of a waypoint.</summary>
    public void GetWayPointsPos(int id, out int x, out int z) {
        x = z = 0;
        if (!WayPointNodeDict.TryGetValue((uint)id, out var node)) return;
        GS_Debug.Log("way point info " + node);
        (x, z) = (node.PosX, node.PosZ);
    }

    public void DebugPrintWayPointLinks(int wayPointId) { }

    /// <summary>A way in short steps that keeps its heading; the shortest one where that leads nowhere.</summary>
    public List<int> FindNearestWayRefPath(int start, int end, float searchRadius, float minAngleCos, int maxSteps) {
        m_kGreedyPathList.Clear();
        m_kGreedyVisited.Clear();
        if (start == end) {
            m_kGreedyPathList.Add(start);
            return m_kGreedyPathList;
        }
        if (!WayPointNodeDict.TryGetValue((uint)start, out var current)) {
            GS_Debug.LogError("FindNearestWayRefPath: 起点路点不存在 start:{0}", start);
            return m_kGreedyPathList;
        }
        if (!WayPointNodeDict.TryGetValue((uint)end, out var goal)) {
            GS_Debug.LogError("FindNearestWayRefPath: 终点路点不存在 end:{0}", end);
            return m_kGreedyPathList;
        }
        m_kGreedyPathList.Add(start);
        m_kGreedyVisited.Add(start);
        int steps = 0;
        while (steps < maxSteps) {
            steps++;
            // Within one cell there is no heading to the goal, as normalizing a zero vector gives
            // NaN. The break leaves the rest to the cheapest search below.
            if (Vector2.Distance(PlaceOf(goal), PlaceOf(current)) < SamePlace) break;
            FindCandidates(current, goal, searchRadius, minAngleCos);
            if (m_kCandidateList.Count == 0) {
                GS_Debug.LogError("FindNearestWayRefPath: 经过两次放宽仍无法找到候选路点 current:{0}, end:{1}, steps:{2}, linkCount:{3}",
                    current.Id, end, steps, current.Links.Length);
                GS_Debug.LogError("FindNearestWayRefPath: 提前使用Dijkstra后备方案");
                // This is the search's own list and not m_kGreedyPathList, so a later
                // FindShortestWayRefPath changes it too.
                if (FindShortestWayRefPath(start, end) is { Count: > 0 } shortest) return shortest;
                GS_Debug.LogError("FindNearestWayRefPath: Dijkstra后备也失败了！返回已有部分路径，长度:{0}", m_kGreedyPathList.Count);
                return m_kGreedyPathList;
            }
            int next = Best(end);
            m_kGreedyPathList.Add(next);
            // A visited waypoint is no candidate again, so the walk can't circle; it gets stuck
            // and falls back instead.
            m_kGreedyVisited.Add(next);
            if (next == end) return m_kGreedyPathList;
            current = WayPointNodeDict[(uint)next];
        }
        // Reached when maxSteps is used up, or is zero or less, or when both places coincide. The
        // cheapest way begins at start again, so the steps taken so far are dropped if there is
        // one.
        GS_Debug.LogError("FindNearestWayRefPath: 未能到达终点 current:{0}, end:{1}, steps:{2}, pathLength:{3}", current.Id, end, steps, m_kGreedyPathList.Count);
        return FindShortestWayRefPath(start, end) is { Count: > 0 } path ? path : m_kGreedyPathList;
    }

    static Vector2 PlaceOf(WayPointNode node) => new(node.PosX, node.PosZ);

    /// <summary>
    /// A link straight to the goal is taken at any cost and heading. Otherwise the passes loosen
    /// the limits until one yields something; a list left empty tells the caller to fall back.
    /// </summary>
    void FindCandidates(WayPointNode current, WayPointNode goal, float searchRadius, float minAngleCos) {
        m_kCandidateList.Clear();
        foreach (var link in current.Links) {
            if (link.TargetId != (int)goal.Id) continue;
            m_kCandidateList.Add(new(link.TargetId, 0, link.Cost, 1));
            return;
        }
        Vector2 here = PlaceOf(current), ahead = Vector2.Normalize(PlaceOf(goal) - here);
        for (int pass = 0; pass < passes.Length && m_kCandidateList.Count == 0; pass++) {
            // With a radius of 10 and a cosine of 0.8 the passes allow cost 10 and cosine 0.8,
            // then 15 and 0.4, then 20 and -0.5. The last one ignores minAngleCos and admits turns
            // of up to 120 degrees.
            float mostCost = searchRadius * passes[pass].Cost, leastCos = pass == passes.Length - 1 ? -0.5f : minAngleCos * passes[pass].Cos;
            foreach (var link in current.Links) {
                if (m_kGreedyVisited.Contains(link.TargetId) || link.Cost > mostCost) continue;
                if (!WayPointNodeDict.TryGetValue((uint)link.TargetId, out var target)) continue;
                var way = PlaceOf(target) - here;
                float step = way.Length(), cos = Vector2.Dot(ahead, way / step);
                // A target in the same cell has a step of 0 and a NaN cosine; the test of the step
                // keeps it out.
                if (step >= SamePlace && cos >= leastCos) m_kCandidateList.Add(new(link.TargetId, Vector2.Distance(PlaceOf(goal), PlaceOf(target)), step, cos));
            }
        }
    }

    // The nearest; of those about as near the one that lies more ahead.
    int Best(int end) {
        // The first candidate always beats this start value. After that the order of the links
        // matters: with lengths 5, 5.4 and 4 and cosines 0.6, 0.9 and 0.7, the second wins by its
        // heading, then the third because it is 1.4 nearer.
        var best = new CandidateWayPoint(0, 0, float.MaxValue, -1);
        foreach (var candidate in m_kCandidateList) {
            if (candidate.WayPointId == end) return end;
            float nearer = best.DistanceFromCurrent - candidate.DistanceFromCurrent;
            if (nearer > 1 || candidate.AngleCos > best.AngleCos && Math.Abs(nearer) < 1) best = candidate;
        }
        return best.WayPointId;
    }
}
