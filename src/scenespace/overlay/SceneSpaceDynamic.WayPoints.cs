using System.Runtime.InteropServices;

namespace TqSceneSpace;

// A net of waypoints with one-way links, for routes too long for a search over the cells.
public sealed partial class SceneSpaceDynamic {
    public const int SPATIAL_INDEX_GRID_SIZE = 10;

    private const int DEFAULT_SEARCH_RADIUS = 10;
    private const int MAX_GAP_SAMPLES = 100;
    private const int MAX_GAP = 20;

    private static readonly List<(SimpleWalkPos WayPoint, int Score)> m_listFindNearestWayPointCache = [];

    /// <summary>For each waypoint that leads on, the waypoints it leads to and the costs.</summary>
    private Dictionary<ulong, Dictionary<ulong, int>>? m_kWayPointsNet;

    /// <summary>The same waypoints by squares of cells.</summary>
    private Dictionary<uint, List<ulong>>? m_kWayPointSpatialIndex;

    private Dictionary<int, HashSet<ulong>>? m_kMonsterWayPointsMap;

    /// <summary>Adds a one-way link, or gives it a new cost.</summary>
    public void AddWayPointLink(SimpleWalkPos pos, SimpleWalkPos connectedPos, int cost) {
        m_kWayPointSpatialIndex ??= [];
        m_kWayPointsNet ??= [];
        ref Dictionary<ulong, int>? links = ref CollectionsMarshal.GetValueRefOrAddDefault(m_kWayPointsNet, pos.Data, out bool known);
        if (!known) {
            uint key = BucketKey(pos.X / SPATIAL_INDEX_GRID_SIZE, pos.Y / SPATIAL_INDEX_GRID_SIZE);
            ref List<ulong>? bucket = ref CollectionsMarshal.GetValueRefOrAddDefault(m_kWayPointSpatialIndex, key, out _);
            (bucket ??= []).Add(pos.Data);
        }
        (links ??= [])[connectedPos.Data] = cost;
    }

    /// <summary>
    /// The nearest waypoint that can be walked to, looked for in growing rings of squares up to the radius; the word 0 when there is none.
    /// </summary>
    public SimpleWalkPos FindNearestWayPoint(SimpleWalkPos pos, int maxSearchRadius, bool bStatic = false) {
        if (m_kWayPointSpatialIndex == null || m_kWayPointsNet == null) return default;
        List<(SimpleWalkPos WayPoint, int Score)> candidates = SpaceCommon.IsMainThread() ? m_listFindNearestWayPointCache : [];
        // No square lies farther away than the widest grid.
        maxSearchRadius = Math.Min(maxSearchRadius, SimpleWalkPos.FIELD_MASK / SPATIAL_INDEX_GRID_SIZE);

        for (int radius = 0; radius <= maxSearchRadius; radius++) {
            if (CollectWayPoints(pos, radius, int.MaxValue, bStatic, candidates) is { } inSameCell) return inSameCell;
            if (!FindReachableWayPoint(pos, bStatic, candidates, out (SimpleWalkPos WayPoint, int Score) nearest)) continue;
            if (radius == maxSearchRadius) return nearest.WayPoint;
            // The next ring may hold a nearer one: from a position at a square's edge it begins close by.
            CollectWayPoints(pos, radius + 1, nearest.Score, bStatic, candidates);
            return FindReachableWayPoint(pos, bStatic, candidates, out (SimpleWalkPos WayPoint, int Score) nearer)
                ? nearer.WayPoint
                : nearest.WayPoint;
        }
        return default;
    }

    /// <summary>The cheapest chain of waypoints, both ends included; empty when there is none.</summary>
    public List<SimpleWalkPos> GetShortestWayPointPath(SimpleWalkPos start, SimpleWalkPos end) {
        if (m_kWayPointsNet == null || !m_kWayPointsNet.ContainsKey(start.Data) || !m_kWayPointsNet.ContainsKey(end.Data)) return [];
        if (start == end) return [start];

        Dictionary<ulong, (ulong CameFrom, int Cost)> reached = [];
        if (!WalkWayPoints(start, reached, wayPoint => wayPoint == end)) return [];
        List<SimpleWalkPos> path = [end];
        while (path[^1] != start) path.Add(new SimpleWalkPos(reached[path[^1].Data].CameFrom));
        path.Reverse();
        return path;
    }

    /// <summary>A planner for a long route between two positions.</summary>
    public SceneSpaceDynamicPathByWayPoints CreatePathByWayPoints(SpacePosition start, SpacePosition end) => new(this, start, end);

    public void AddMonsterToWayPoint(int monsterId, SimpleWalkPos wayPointId) {
        m_kMonsterWayPointsMap ??= [];
        ref HashSet<ulong>? wayPoints = ref CollectionsMarshal.GetValueRefOrAddDefault(m_kMonsterWayPointsMap, monsterId, out _);
        (wayPoints ??= []).Add(wayPointId.Data);
    }

    public void ClearMonsterWayPoints() => m_kMonsterWayPointsMap?.Clear();

    /// <summary>
    /// The monster's waypoints in the order of their distance along the net from the waypoint nearest to a position;
    /// only the first of them unless isGroupPoint asks for all.
    /// </summary>
    public List<SimpleWalkPos> FindNearestMonsterWayPoints(SimpleWalkPos pos, int monsterId, bool isGroupPoint) {
        List<SimpleWalkPos> found = [];
        if (m_kMonsterWayPointsMap == null || !m_kMonsterWayPointsMap.TryGetValue(monsterId, out HashSet<ulong>? wayPoints)) return found;
        SimpleWalkPos start = FindNearestWayPoint(pos, DEFAULT_SEARCH_RADIUS);
        if (start == default) return found;

        WalkWayPoints(start, [], wayPoint => {
            if (!wayPoints.Contains(wayPoint.Data)) return false;
            found.Add(wayPoint);
            return !isGroupPoint;
        });
        return found;
    }

    /// <summary>How many rings of squares a search for the nearest waypoint should look through, judged by how the waypoints lie.</summary>
    public int EstimateRecommendedSearchRadius() {
        if (m_kWayPointSpatialIndex == null || m_kWayPointsNet == null) {
            SpaceLog.Warn("[Waypoint Distribution Analysis] The waypoint network is not initialized");
            return DEFAULT_SEARCH_RADIUS;
        }

        int wayPointCount = m_kWayPointsNet.Count;
        int bucketCount = m_kWayPointSpatialIndex.Count;
        double mean = (double)wayPointCount / bucketCount;
        double deviation = Math.Sqrt(m_kWayPointSpatialIndex.Values.Average(bucket => (bucket.Count - mean) * (bucket.Count - mean)));
        int smallest = m_kWayPointSpatialIndex.Values.Min(bucket => bucket.Count);
        int largest = m_kWayPointSpatialIndex.Values.Max(bucket => bucket.Count);

        int minX = m_kWayPointSpatialIndex.Keys.Min(key => new SimpleGrid(key).X);
        int maxX = m_kWayPointSpatialIndex.Keys.Max(key => new SimpleGrid(key).X);
        int minY = m_kWayPointSpatialIndex.Keys.Min(key => new SimpleGrid(key).Y);
        int maxY = m_kWayPointSpatialIndex.Keys.Max(key => new SimpleGrid(key).Y);
        int spanX = maxX - minX + 1;
        int spanY = maxY - minY + 1;
        int area = spanX * spanY;
        double coverage = (double)bucketCount / area;
        int gap = _calculateMaxGridGap(m_kWayPointSpatialIndex);
        int radius = coverage switch {
            > 0.7 => 3,
            > 0.4 => 5,
            > 0.2 => 8,
            _ => Math.Max(DEFAULT_SEARCH_RADIUS, gap + 2),
        };

        SpaceLog.Info("[Roadpoint distribution analysis] ====== Start ======");
        SpaceLog.Info($"[Waypoint distribution analysis] Total number of waypoints: {wayPointCount}");
        SpaceLog.Info($"[Waypoint distribution analysis] Number of occupied grids: {bucketCount}");
        SpaceLog.Info($"[Waypoint distribution analysis] Grid range: X[{minX}, {maxX}] ({spanX}), Y[{minY}, {maxY}] ({spanY})");
        SpaceLog.Info($"[Waypoint distribution analysis] Grid coverage: {coverage:P2} ({bucketCount}/{area})");
        SpaceLog.Info(
            $"[Waypoint distribution analysis] Number of waypoints per grid - average: {mean:F2}, standard deviation: {deviation:F2}");
        SpaceLog.Info($"[Waypoint distribution analysis] Number of waypoints per grid - minimum: {smallest}, maximum: {largest}");
        SpaceLog.Info($"[Waypoint distribution analysis] Maximum grid gap: {gap} ({gap * SPATIAL_INDEX_GRID_SIZE} meters)");
        SpaceLog.Info(
            $"[Waypoint distribution analysis] Recommended search radius: {radius} grid ({radius * SPATIAL_INDEX_GRID_SIZE} meters)");
        SpaceLog.Info("[Waypoint Distribution Analysis] ====== End ======");
        return radius;
    }

    public List<SpacePosition> DebugGetWayPoints() =>
        m_kWayPointsNet?.Keys.Select(wayPoint => new SimpleWalkPos(wayPoint).Center).ToList() ?? [];

    public Dictionary<SpacePosition, List<SpacePosition>> DebugGetWayPointConnections() =>
        m_kWayPointsNet?.ToDictionary(
            links => new SimpleWalkPos(links.Key).Center,
            links => links.Value.Keys.Select(target => new SimpleWalkPos(target).Center).ToList()) ?? [];

    /// <summary>
    /// Fills the list with the walkable waypoints of a ring of squares that lie nearer than the limit, the nearest first.
    /// Answers a waypoint in the position's own cell at once.
    /// </summary>
    private SimpleWalkPos? CollectWayPoints(
        SimpleWalkPos pos, int radius, int scoreLimit, bool bStatic, List<(SimpleWalkPos WayPoint, int Score)> candidates) {
        candidates.Clear();
        int centerX = pos.X / SPATIAL_INDEX_GRID_SIZE;
        int centerY = pos.Y / SPATIAL_INDEX_GRID_SIZE;
        for (int i = -radius; i <= radius; i++) {
            // Between the two outer columns only the ends of a column lie on the ring.
            int step = Math.Abs(i) == radius ? 1 : 2 * radius;
            for (int j = -radius; j <= radius; j += step) {
                int x = centerX + i;
                int y = centerY + j;
                if (x < 0 || y < 0 || !m_kWayPointSpatialIndex!.TryGetValue(BucketKey(x, y), out List<ulong>? bucket)) continue;
                foreach (ulong code in bucket) {
                    SimpleWalkPos wayPoint = new(code);
                    if (!IsWalkable(null, wayPoint.ToSpacePosition(), out _, bStatic)) continue;
                    if (wayPoint.GridEqual(pos)) return wayPoint;
                    int dx = wayPoint.X - pos.X;
                    int dy = wayPoint.Y - pos.Y;
                    int score = dx * dx + dy * dy;
                    if (score >= scoreLimit) continue;
                    int index = candidates.FindIndex(candidate => candidate.Score >= score);
                    candidates.Insert(index < 0 ? candidates.Count : index, (wayPoint, score));
                }
            }
        }
        return null;
    }

    /// <summary>The first candidate that a small search reaches.</summary>
    private bool FindReachableWayPoint(
        SimpleWalkPos pos, bool bStatic, List<(SimpleWalkPos WayPoint, int Score)> candidates, out (SimpleWalkPos WayPoint, int Score) reachable) {
        foreach ((SimpleWalkPos WayPoint, int Score) candidate in candidates) {
            SimpleWalkPos wayPoint = candidate.WayPoint;
            int distance = Math.Max(Math.Abs(wayPoint.X - pos.X), Math.Abs(wayPoint.Y - pos.Y));
            if (!FindPath(
                null, pos.Center, wayPoint.ToSpacePosition(), null, null, 2 * distance + 1, 16 * distance + 8, false, bStatic)) {
                continue;
            }
            reachable = candidate;
            return true;
        }
        reachable = default;
        return false;
    }

    /// <summary>Visits waypoints along the links, the cheapest to reach first, until the visitor has enough.</summary>
    private bool WalkWayPoints(SimpleWalkPos start, Dictionary<ulong, (ulong CameFrom, int Cost)> reached, Func<SimpleWalkPos, bool> visit) {
        PriorityQueue<ulong, int> openSet = new();
        HashSet<ulong> visited = [];
        reached[start.Data] = (0, 0);
        openSet.Enqueue(start.Data, 0);
        while (openSet.Count > 0) {
            (ulong wayPoint, int cost) = openSet.DequeueWithPriority();
            if (!visited.Add(wayPoint)) continue;
            if (visit(new SimpleWalkPos(wayPoint))) return true;
            if (!m_kWayPointsNet!.TryGetValue(wayPoint, out Dictionary<ulong, int>? links)) continue;
            foreach ((ulong target, int linkCost) in links) {
                if (visited.Contains(target)) continue;
                int offer = cost + linkCost;
                if (reached.TryGetValue(target, out (ulong CameFrom, int Cost) known) && offer >= known.Cost) continue;
                reached[target] = (wayPoint, offer);
                if (!openSet.TryEnqueue(target, offer)) return false;
            }
        }
        return false;
    }

    /// <summary>How far the next square with waypoints may lie away, over a random sample of them.</summary>
    private static int _calculateMaxGridGap(Dictionary<uint, List<ulong>> index) {
        SimpleGrid[] buckets = index.Keys.Select(SimpleGrid.Decode).ToArray();
        Random random = new();
        int maxGap = 0;
        for (int sample = Math.Min(MAX_GAP_SAMPLES, buckets.Length); sample > 0; sample--) {
            SimpleGrid center = buckets[random.Next(buckets.Length)];
            int gap = buckets
                .Select(bucket => Math.Max(Math.Abs(bucket.X - center.X), Math.Abs(bucket.Y - center.Y)))
                .Where(distance => distance is > 0 and <= MAX_GAP)
                .DefaultIfEmpty()
                .Min();
            maxGap = Math.Max(maxGap, gap);
        }
        return maxGap;
    }

    private static uint BucketKey(int x, int y) => new SimpleGrid(x, y).Data;
}
