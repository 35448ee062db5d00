using SceneEditor.Data;
using Vexmoor;

namespace Client.Navigation;

/// <summary>The waypoints of an editor as a net, for monsters that go from one to another.</summary>
public sealed class MonsterMapInfo : IWayPointNet, IDisposable {
    readonly Dictionary<int, MonsterPointNode> m_kMonsterPoints = [];
    readonly List<int> m_kMapGridRef = [];
    readonly WayPointSearch search;
    readonly List<uint> found = [];
    int m_iWidth, m_iHeight;

    /// <summary>A waypoint, the monsters that it has, and where one gets from there.</summary>
    readonly record struct MonsterPointNode(int id, int posX, int posZ, int layer, HashSet<int> monsterIds, WayPointLinkData[] links);

    MonsterMapInfo() => search = new(this);

    public static bool DecodeFromData(WayPointMap monsterMap, out MonsterMapInfo monsterMapInfo) {
        monsterMapInfo = new() { m_iWidth = (int)monsterMap.MIWidth, m_iHeight = (int)monsterMap.MIHeight };
        foreach (var (key, point) in monsterMap.MKMonsterPoints)
            monsterMapInfo.m_kMonsterPoints[(int)key] = new(
                (int)point.MLId, (int)point.MIPosX, (int)point.MIPosZ, (int)point.MILayer, [.. point.MKMonsterIds.Select(static m => (int)m)],
                [.. point.MKLinks.Select(static l => new WayPointLinkData { TargetId = (int)l.MITarget, Cost = l.MFCost })]);
        monsterMapInfo.m_kMapGridRef.AddRange(monsterMap.MKMapGridRefs.Select(static c => (int)c.MIWayPointRef));
        return true;
    }

    bool IWayPointNet.TryGetLinks(int id, out ReadOnlySpan<WayPointLinkData> links) {
        bool isThere = m_kMonsterPoints.TryGetValue(id, out var node);
        links = node.links;
        return isThere;
    }

    bool IWayPointNet.HasMonster(int id, int monsterId) => m_kMonsterPoints[id].monsterIds.Contains(monsterId);

    /// <summary>The cell of the waypoint with a monster that is nearest to somebody in the map.</summary>
    public bool Dijkstra(float fX, float fZ, int iMonsterId, out int x, out int z) {
        x = z = 0;
        var (column, row) = (MapInfo.Pos2Index(fX), MapInfo.Pos2Index(fZ));
        if ((uint)column >= m_iWidth || (uint)row >= m_iHeight || row + column * m_iHeight >= m_kMapGridRef.Count) return false;
        found.Clear();
        search.WithMonster(m_kMapGridRef[row + column * m_iHeight], iMonsterId, false, found);
        if (found.Count == 0) return false;
        var node = m_kMonsterPoints[(int)found[0]];
        (x, z) = (node.posX, node.posZ);
        return true;
    }

    /// <summary>The cheapest way, both ends with it; empty when there is none, nothing for ends that aren't there. The next search changes it.</summary>
    public List<int>? FindShortestPath(int start, int end) {
        if (start == end) return search.Only(start);
        if (!m_kMonsterPoints.ContainsKey(start)) GS_Debug.LogError("FindShortestPath 没有对应的数据点: start:{0}", start);
        else if (!m_kMonsterPoints.ContainsKey(end)) GS_Debug.LogError("FindShortestPath 没有对应的数据点: end:{0}", end);
        else return search.Shortest(start, end);
        return null;
    }

    public void Dispose() { }
}
