using Vexmoor;

namespace Client.Navigation;

/// <summary>A net of waypoints with one-way links.</summary>
interface IWayPointNet {
    /// <summary>False when there is no such waypoint.</summary>
    bool TryGetLinks(int id, out ReadOnlySpan<WayPointLinkData> links);
    bool HasMonster(int id, int monsterId);
}

/// <summary>The cheapest ways through such a net. Its lists belong to it until the next search.</summary>
sealed class WayPointSearch(IWayPointNet net) {
    readonly Dictionary<int, int> m_kDistanceDict = [], m_kPrevNodes = [];
    readonly PriorityQueue<int, int> m_kDistPriorityQueue = new();
    readonly HashSet<int> m_kVisited = [];
    readonly Dictionary<int, float> m_kCost = [];
    readonly PriorityQueue<int, float> m_kFlotPriorityQueue = new();
    readonly List<int> m_kPathList = [];

    /// <summary>From start to end, both of which are there; empty when none leads so far. Lengths are whole numbers.</summary>
    public List<int> Shortest(int start, int end) {
        m_kPathList.Clear();
        m_kVisited.Clear();
        m_kPrevNodes.Clear();
        m_kDistPriorityQueue.Clear();
        m_kDistanceDict.Clear();
        m_kDistanceDict[start] = 0;
        m_kDistPriorityQueue.Enqueue(start, 0);
        while (m_kDistPriorityQueue.TryDequeue(out int id, out int distance)) {
            m_kVisited.Add(id);
            if (id == end) break;
            if (m_kDistanceDict[id] < distance || !net.TryGetLinks(id, out var links)) continue;
            foreach (var link in links) {
                int next = link.TargetId;
                if (m_kVisited.Contains(next)) continue;
                if (!net.TryGetLinks(next, out _)) {
                    GS_Debug.LogError("m_kDistanceDict don't containKey iNext:{0}", next);
                    continue;
                }
                int length = (int)(link.Cost + distance);
                if (length >= m_kDistanceDict.GetValueOrDefault(next, int.MaxValue)) continue;
                (m_kDistanceDict[next], m_kPrevNodes[next]) = (length, id);
                m_kDistPriorityQueue.Enqueue(next, length);
            }
        }
        if (!m_kDistanceDict.ContainsKey(end)) {
            GS_Debug.LogError("Can't Find Shortest Path! start:{0}, end:{1}", start, end);
            return m_kPathList;
        }
        for (int id = end; id != start; id = m_kPrevNodes[id]) m_kPathList.Add(id);
        m_kPathList.Add(start);
        m_kPathList.Reverse();
        return m_kPathList;
    }

    /// <summary>
    /// Fills the list with the waypoints that have a monster, in the order in which one gets there; only with the first unless all are asked for.
    /// </summary>
    public void WithMonster(int start, int monsterId, bool isAll, List<uint> found) {
        m_kVisited.Clear();
        m_kCost.Clear();
        m_kFlotPriorityQueue.Clear();
        m_kFlotPriorityQueue.Enqueue(start, 0);
        m_kCost[start] = 0;
        while (m_kFlotPriorityQueue.TryDequeue(out int id, out float cost)) {
            if (!m_kVisited.Add(id) || !net.TryGetLinks(id, out var links)) continue;
            if (net.HasMonster(id, monsterId)) {
                found.Add((uint)id);
                if (!isAll) return;
            }
            foreach (var link in links) {
                float length = cost + link.Cost;
                if (m_kVisited.Contains(link.TargetId) || length >= m_kCost.GetValueOrDefault(link.TargetId, float.MaxValue)) continue;
                m_kCost[link.TargetId] = length;
                m_kFlotPriorityQueue.Enqueue(link.TargetId, length);
            }
        }
    }

    public List<int> Only(int id) {
        m_kPathList.Clear();
        m_kPathList.Add(id);
        return m_kPathList;
    }
}
