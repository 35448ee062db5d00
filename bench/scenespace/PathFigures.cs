using TqSceneSpace;

namespace Bench.SceneSpace;

public static class PathFigures {
    private const int SIZE = 512;

    [Bench("scenespace/path", "A way across 512 × 512 cells with walls, beside a textbook search with the same walk test")]
    public static void Run(BenchReport report) {
        SceneSpaceDynamic space = new(Walls());
        SpacePosition start = new(1.5f, 1.5f, 0);
        SpacePosition end = new(SIZE - 1.5f, SIZE - 1.5f, 0);
        List<SpacePosition> path = [];
        if (!space._findPath(null, start, end, null, path, int.MaxValue, int.MaxValue, false, false)) throw new InvalidOperationException("no way");
        float length = path.Zip(path.Skip(1), (a, b) => a.Distance2D(b)).Sum();
        (int textbookExpanded, double cost) = Textbook(space, start, end);
        report.Line($"way of {length:0} m in {path.Count} points; the textbook search expands {textbookExpanded} nodes for {cost:0} m");

        // Many short searches first: the compiler spends its care only on what is called often.
        SpacePosition near = new(9.5f, 20.5f, 0);
        for (int i = 0; i < 200; i++) {
            space._findPath(null, start, near, null, path, int.MaxValue, int.MaxValue, false, false);
            Textbook(space, start, near);
            if (i % 50 == 0) Thread.Sleep(100);
        }
        report.Compare(
            "whole way", () => space._findPath(null, start, end, null, path, int.MaxValue, int.MaxValue, false, false),
            "textbook search", () => Textbook(space, start, end).Cost * 1.001 >= length);
        report.Allocated("whole way", () => space._findPath(null, start, end, null, path, int.MaxValue, int.MaxValue, false, false), 3);
    }

    /// <summary>Walls across the whole grid, each with one gap, by turns at either end, and scattered rocks between them.</summary>
    private static SceneSpaceStatic Walls() {
        SceneSpaceStatic grid = new(SIZE, SIZE, "");
        Random random = new(1);
        for (int y = 0; y < SIZE; y++) {
            for (int x = 0; x < SIZE; x++) {
                bool wall = y % 64 == 32 && (y / 64 % 2 == 0 ? x < SIZE - 40 : x >= 40);
                bool rock = random.Next(5) == 0 && x > 3 && y > 3 && x < SIZE - 4 && y < SIZE - 4;
                if (!wall && !rock) grid.AddHeight(x, y, 0, true);
            }
        }
        return grid;
    }

    /// <summary>The search as books have it, over the base library's queue and dictionary.</summary>
    private static (int Expanded, double Cost) Textbook(SceneSpaceDynamic space, SpacePosition from, SpacePosition to) {
        SimpleWalkPos start = SimpleWalkPos.ConvertFromSpacePosition(from);
        SimpleWalkPos end = SimpleWalkPos.ConvertFromSpacePosition(to);
        System.Collections.Generic.PriorityQueue<SimpleWalkPos, float> open = new();
        Dictionary<SimpleWalkPos, (float G, SimpleWalkPos CameFrom)> reached = new() { [start] = (0, start) };
        HashSet<SimpleWalkPos> closed = [];
        open.Enqueue(start, 0);
        Span<bool> free = stackalloc bool[4];
        while (open.TryDequeue(out SimpleWalkPos pos, out _)) {
            if (pos == end) {
                List<SimpleWalkPos> path = [end];
                while (path[^1] != start) path.Add(reached[path[^1]].CameFrom);
                path.Reverse();
                return (closed.Count, reached[end].G);
            }
            if (!closed.Add(pos)) continue;
            float g = reached[pos].G;
            for (int i = 0; i < 8; i++) {
                if (i >= 4 && !(free[i - 4] && free[(i - 3) % 4])) continue;
                SimpleWalkPos next = pos + SimpleWalkPos.EightDirections[i];
                bool walkable = next.X < space.Width && next.Y < space.Height
                    && space._testWalk(null, next.X, next.Y, pos.HeightValue, false, out int heightValue)
                    && (next.HeightValue = heightValue) >= 0;
                if (i < 4) free[i] = walkable;
                if (!walkable || closed.Contains(next)) continue;
                float offer = g + (i < 4 ? 1 : 1.414f);
                if (reached.TryGetValue(next, out (float G, SimpleWalkPos CameFrom) known) && offer >= known.G) continue;
                reached[next] = (offer, pos);
                open.Enqueue(next, offer + next.TentativeDistance(end));
            }
        }
        return (closed.Count, double.NaN);
    }
}
