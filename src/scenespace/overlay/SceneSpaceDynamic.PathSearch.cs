namespace TqSceneSpace;

// The search for a way over the cells, round whatever a straight walk runs into.
public sealed partial class SceneSpaceDynamic {
    public const int DIRECTION_COUNT = 8;
    public const int STRAIGHT_DIRECTION_COUNT = 4;
    public const float DIAGONAL_COST = 1.414f;

    private const int LONG_DISTANCE = 40;

    /// <summary>For each direction the ones that must be open: a diagonal step needs both cells beside it.</summary>
    private static ReadOnlySpan<byte> NeededBeside => [0, 0, 0, 0, 0b0011, 0b0110, 0b1100, 0b1001];

    /// <summary>A walk that ends farther than this above or below its target has ended on another level.</summary>
    private const float MAX_LEVEL_DIFFERENCE = 2;

    /// <summary>
    /// Finds a way from start to end of at most maxDepth steps, expanding fewer than maxCheckCount nodes. Points on one line of cells
    /// are left out unless bDelaySmooth keeps them for a later smoothing. There is no path when none was found or checkOnly asks for none.
    /// </summary>
    public bool AStarFindPath(
        object? walkObj, SpacePosition start, SpacePosition end, out List<SpacePosition>? path, bool checkOnly,
        int maxDepth, int maxCheckCount, bool bDelaySmooth, bool bStatic = false) {
        List<SpacePosition>? points = checkOnly ? null : [];
        bool found = FindPath(walkObj, start, end, null, points, maxDepth, maxCheckCount, bDelaySmooth, bStatic);
        path = found ? points : null;
        return found;
    }

    /// <summary>The same search, which also ends at the first cell whose centre checkNear accepts.</summary>
    public List<SpacePosition>? AStarFindPathNear(
        object? walkObj, SpacePosition start, SpacePosition end, Func<SpacePosition, bool> checkNear,
        int maxDepth, int maxCheckCount, bool bDelaySmooth, bool bStatic = false) {
        List<SpacePosition> points = [];
        return FindPath(walkObj, start, end, checkNear, points, maxDepth, maxCheckCount, bDelaySmooth, bStatic) ? points : null;
    }

    /// <summary>
    /// Searches towards all targets at once and answers the index of the one reached first, or −1. With a distance or a height
    /// difference above 0 it is enough to come that near.
    /// </summary>
    public int FindMostReachableTarget(
        object? walkObj, SpacePosition start, List<SpacePosition>? targets, float reachDistance, float reachHeightDiff,
        out SpacePosition reachableTarget, int maxDepth, int maxCheckCount) {
        reachableTarget = start;
        if (targets == null || targets.Count == 0) {
            WarnNoTarget("empty target list", start, null);
            return -1;
        }

        Span<SimpleWalkPos> targetNodes = targets.Count <= 64 ? stackalloc SimpleWalkPos[targets.Count] : new SimpleWalkPos[targets.Count];
        bool anyInside = false;
        for (int i = 0; i < targets.Count; i++) {
            targetNodes[i] = default;
            if (!IsInside(targets[i].X, targets[i].Y)) continue;
            anyInside = true;
            ToWalkPos(walkObj, targets[i], false, out targetNodes[i]);
        }
        if (!anyInside) {
            WarnNoTarget("no walkable target found", start, targets.Count);
            return -1;
        }

        ICheckWithTarget? targetCheck = reachDistance > 0 || reachHeightDiff > 0
            ? CheckWithTargetDistance.Get(reachDistance, reachHeightDiff)
            : null;
        if (!FindNearestTarget(
            walkObj, start, targetNodes, targetCheck, maxDepth, maxCheckCount, out SimpleWalkPos bestNode, out int bestIndex, out float bestG)) {
            WarnNoTarget("no reachable target found", start, targets.Count);
            return -1;
        }
        reachableTarget = bestNode == targetNodes[bestIndex] ? targets[bestIndex] : bestNode.Center;
        LogTarget(start, reachableTarget, bestG);
        return bestIndex;
    }

    /// <summary>Whether two positions lie so far apart that the region graph should lead from one to the other.</summary>
    public static bool ShouldLongDistanceFindPath(SpacePosition start, SpacePosition end) =>
        MathF.Abs(start.X - end.X) >= LONG_DISTANCE || MathF.Abs(start.Y - end.Y) >= LONG_DISTANCE;

    /// <summary>Walks straight where that is possible, and otherwise from region to region.</summary>
    public bool LongDistanceFindPath(
        object? walkObj, SpacePosition start, SpacePosition end, out List<SpacePosition>? path,
        int maxRegionCheckCount, int maxDetailPathDepth, int maxDetailCheckCount, bool bDelaySmooth) {
        path = null;
        if (!IsInside(start.X, start.Y) || !IsInside(end.X, end.Y)) return false;
        if (DirectWalkFromTo(walkObj, start, end, out SpacePosition arrive)) {
            path = [start, arrive];
            return true;
        }
        return m_kBaseSpace.LongDistanceFindPath(
            this, walkObj, start, end, out path, maxRegionCheckCount, maxDetailPathDepth, maxDetailCheckCount, bDelaySmooth);
    }

    /// <summary>The search behind both forms; a path that is given is filled from start to end.</summary>
    internal bool FindPath(
        object? walkObj, SpacePosition start, SpacePosition end, Func<SpacePosition, bool>? checkArrived, List<SpacePosition>? path,
        int maxDepth, int maxCheckCount, bool bDelaySmooth, bool bStatic) {
        path?.Clear();
        if (!IsInside(start.X, start.Y) || !IsInside(end.X, end.Y)) return false;

        // A straight walk that ends under or over the target is no answer yet: there may be stairs.
        if (DirectWalkFromTo(walkObj, start, end, out SpacePosition arrive, 1, bStatic) && MathF.Abs(arrive.Z - end.Z) <= MAX_LEVEL_DIFFERENCE) {
            path?.Add(start);
            path?.Add(arrive);
            return true;
        }
        if (!ToWalkPos(walkObj, start, bStatic, out SimpleWalkPos startNode) || !ToWalkPos(walkObj, end, bStatic, out SimpleWalkPos endNode)) {
            return false;
        }

        using FindPathContext.Guard guard = FindPathContext.Guard.Take();
        SingleGoal goal = new(endNode, checkArrived);
        int reached = Search(guard.Context, walkObj, startNode, ref goal, maxDepth, maxCheckCount, bStatic);
        if (reached < 0) return false;
        if (path != null) CollectPath(guard.Context.Nodes, reached, start, end, endNode, path, bDelaySmooth);
        return true;
    }

    private bool FindNearestTarget(
        object? walkObj, SpacePosition start, ReadOnlySpan<SimpleWalkPos> targets, ICheckWithTarget? targetCheck,
        int maxDepth, int maxCheckCount, out SimpleWalkPos bestNode, out int bestIndex, out float bestG) {
        bestNode = default;
        bestIndex = -1;
        bestG = float.MaxValue;
        if (!IsInside(start.X, start.Y) || !ToWalkPos(walkObj, start, false, out SimpleWalkPos startNode)) return false;

        TargetsGoal goal = new(targets, targetCheck);
        if (goal.IsTarget(startNode)) {
            bestNode = startNode;
            bestIndex = goal.ReachedIndex;
            bestG = 0;
            return true;
        }
        using FindPathContext.Guard guard = FindPathContext.Guard.Take();
        int reached = Search(guard.Context, walkObj, startNode, ref goal, maxDepth, maxCheckCount, false);
        if (reached < 0) return false;
        bestNode = guard.Context.Nodes.PosOf(reached);
        bestIndex = goal.ReachedIndex;
        bestG = guard.Context.Nodes[reached].G;
        return true;
    }

    /// <summary>Expands nodes, the most promising first, until one reaches the goal. Answers its index in the table, or −1.</summary>
    private int Search<TGoal>(
        FindPathContext context, object? walkObj, SimpleWalkPos start, ref TGoal goal, int maxDepth, int maxCheckCount, bool bStatic)
        where TGoal : struct, ISearchGoal, allows ref struct {
        context.EnsureCapacity(maxCheckCount);
        PriorityQueue<int, float> openSet = context.OpenSet;
        SearchNodeTable nodes = context.Nodes;
        ReadOnlySpan<IntVector2> directions = SimpleWalkPos.EightDirections.AsSpan();
        int width = Width;
        int height = Height;
        int closedCount = 0;
        int startIndex = nodes.FindOrAdd(start.X, start.Y, start.HeightValue);
        nodes[startIndex].G = 0;
        openSet.Enqueue(startIndex, 0);

        while (openSet.Count > 0) {
            int index = openSet.Dequeue();
            float g = nodes[index].G;
            if (g == SearchNodeTable.CLOSED) continue;
            SimpleWalkPos pos = nodes.PosOf(index);
            if (goal.IsReached(pos)) return index;

            nodes[index].G = SearchNodeTable.CLOSED;
            if (++closedCount >= maxCheckCount) return -1;
            int depth = nodes[index].Depth + 1;
            if (depth >= maxDepth) continue;

            int open = 0;
            for (int i = 0; i < directions.Length; i++) {
                if ((open & NeededBeside[i]) != NeededBeside[i]) continue;
                int x = pos.X + directions[i].X;
                int y = pos.Y + directions[i].Y;
                if ((uint)x >= (uint)width || (uint)y >= (uint)height) continue;
                if (!TestWalk(walkObj, x, y, pos.HeightValue, bStatic, out int heightValue)) continue;
                open |= 1 << i;

                float offer = (i < STRAIGHT_DIRECTION_COUNT ? 1 : DIAGONAL_COST)
                    + Math.Abs(heightValue - pos.HeightValue) * FindPathContext.ParamTentativeMultiplyHeight + g;
                int neighbour = nodes.FindOrAdd(x, y, heightValue);
                ref SearchNodeTable.Node node = ref nodes[neighbour];
                if (!(offer < node.G)) continue;
                node.G = offer;
                node.Depth = depth;
                node.CameFrom = index;
                float priority = offer + goal.Estimate(new SimpleWalkPos(x, y, heightValue)) * FindPathContext.ParamMultiplyH;
                if (!openSet.TryEnqueue(neighbour, priority)) return -1;
            }
        }
        return -1;
    }

    /// <summary>Follows the predecessors back to the start, which alone has none.</summary>
    private static void CollectPath(
        SearchNodeTable nodes, int reached, SpacePosition start, SpacePosition end, SimpleWalkPos endNode, List<SpacePosition> path,
        bool bDelaySmooth) {
        SimpleWalkPos last = nodes.PosOf(reached);
        path.Add(last == endNode ? end : last.Center);
        for (int index = nodes[reached].CameFrom; index >= 0; index = nodes[index].CameFrom) {
            // The way may lead over the start's cell on another level; that is not the start.
            SpacePosition point = nodes[index].CameFrom < 0 ? start : nodes.PosOf(index).Center;
            if (bDelaySmooth) path.Add(point);
            else SpaceCommon.AddGridSmoothPosition(path, point);
        }
        path.Reverse();
    }

    /// <summary>The walk position that a walker takes at a position. Its height is the position's own where one cannot stand.</summary>
    private bool ToWalkPos(object? walkObj, SpacePosition pos, bool bStatic, out SimpleWalkPos walkPos) {
        walkPos = SimpleWalkPos.ConvertFromSpacePosition(pos);
        if (!TestWalk(walkObj, walkPos.X, walkPos.Y, walkPos.HeightValue, bStatic, out int heightValue)) return false;
        walkPos.HeightValue = heightValue;
        return true;
    }

    private static void WarnNoTarget(string why, SpacePosition start, int? targetCount) => SpaceLog.Warn(() =>
        $"FindMostReachableTarget failed: {why}. start={start}" + (targetCount == null ? "" : $", targetCount={targetCount}"));

    private static void LogTarget(SpacePosition start, SpacePosition target, float g) =>
        SpaceLog.Info(() => $"FindMostReachableTarget succeeded: start={start}, bestTarget={target}, g={g}");

    private interface ISearchGoal {
        bool IsReached(SimpleWalkPos pos);
        float Estimate(SimpleWalkPos pos);
    }

    private readonly struct SingleGoal(SimpleWalkPos end, Func<SpacePosition, bool>? checkArrived) : ISearchGoal {
        public bool IsReached(SimpleWalkPos pos) => pos == end || checkArrived != null && checkArrived(pos.Center);
        public float Estimate(SimpleWalkPos pos) => pos.TentativeDistance(end);
    }

    /// <summary>Several targets; the walk position 0 stands for one outside the grid.</summary>
    private ref struct TargetsGoal(ReadOnlySpan<SimpleWalkPos> targets, ICheckWithTarget? targetCheck) : ISearchGoal {
        private readonly ReadOnlySpan<SimpleWalkPos> targets = targets;

        public int ReachedIndex { get; private set; } = -1;

        public bool IsTarget(SimpleWalkPos pos) {
            ReachedIndex = pos == default ? -1 : targets.IndexOf(pos);
            return ReachedIndex >= 0;
        }

        public bool IsReached(SimpleWalkPos pos) {
            if (targetCheck == null) return IsTarget(pos);
            for (int i = 0; i < targets.Length; i++) {
                if (targets[i] == default || !targetCheck.CheckPosWithTarget(pos, targets[i])) continue;
                ReachedIndex = i;
                return true;
            }
            return false;
        }

        public readonly float Estimate(SimpleWalkPos pos) {
            float nearest = float.MaxValue;
            foreach (SimpleWalkPos target in targets) {
                if (target != default) nearest = MathF.Min(nearest, pos.TentativeDistance(target));
            }
            return nearest;
        }
    }
}
