/*
 * Compares the path search of the scene space with an A* search over plain arrays that uses the
 * same walk test. Both run on one grid of walls and rocks, for a long way through all the gaps and
 * for a short one before the first wall. They fill the same path list, whose length in metres is
 * reported so that a faster but worse way would show.
 */
using TqSceneSpace;

namespace Bench.SceneSpace;

public static class PathFigures {
    private const int SIZE = 512;

    [Bench("scenespace/path", "A way across 512 × 512 cells with walls, beside a search over plain arrays with the same walk test")]
    public static void Run(BenchReport report) {
        SceneSpaceDynamic space = new(Walls());
        ArraySearch arrays = new(space);
        SpacePosition start = new(1.5f, 1.5f, 0);
        SpacePosition end = new(SIZE - 1.5f, SIZE - 1.5f, 0);
        SpacePosition near = new(9.5f, 20.5f, 0);
        List<SpacePosition> path = [];
        // Many short searches first: the compiler spends its care only on what is called often.
        for (int i = 0; i < 200; i++) {
            space.FindPath(null, start, near, null, path, int.MaxValue, int.MaxValue, false, false);
            arrays.Find(start, near, path);
            // The pauses give the runtime's background compilation time to put the faster code in
            // place before anything is measured.
            if (i % 50 == 0) Thread.Sleep(100);
        }
        foreach ((string what, SpacePosition to) in new[] { ("whole way", end), ("a way round a few rocks", near) }) {
            report.Compare(
                what, () => space.FindPath(null, start, to, null, path, int.MaxValue, int.MaxValue, false, false),
                "arrays", () => arrays.Find(start, to, path),
                () => $"{path.Zip(path.Skip(1), static (a, b) => a.Distance2D(b)).Sum():0} m");
            report.Line($"{path.Zip(path.Skip(1), static (a, b) => a.Distance2D(b)).Sum():0} m");
            report.Allocated(what, () => space.FindPath(null, start, to, null, path, int.MaxValue, int.MaxValue, false, false), 3);
        }
    }

    /// <summary>Walls across the whole grid, each with one gap, by turns at either end, and scattered rocks between them.</summary>
    private static SceneSpaceStatic Walls() {
        SceneSpaceStatic grid = new(SIZE, SIZE, "");
        Random random = new(1);
        for (int y = 0; y < SIZE; y++) {
            for (int x = 0; x < SIZE; x++) {
                // Walls stand at y = 32, 96 and so on up to 480. Even ones leave x from 472 to 511
                // open and odd ones x below 40, so the way has to swing from side to side.
                bool wall = y % 64 == 32 && (y / 64 % 2 == 0 ? x < SIZE - 40 : x >= 40);
                // Rocks take about a fifth of the cells, but none within four cells of the edge,
                // which keeps the start and the far end free.
                bool rock = random.Next(5) == 0 && x > 3 && y > 3 && x < SIZE - 4 && y < SIZE - 4;
                if (!wall && !rock) grid.AddHeight(x, y, 0, true);
            }
        }
        return grid;
    }

    /// <summary>
    /// What somebody writes who needs it fast, for one level of cells: all that is known of a cell lies in arrays, which are marked with the number
    /// of the search and so never cleared.
    /// </summary>
    private sealed class ArraySearch(SceneSpaceDynamic space) {
        private struct Cell {
            public float Cost;
            /// <summary>
            /// CameFrom is the index of the cell before, or -1 at the start. The other fields mean
            /// something only if Search equals the number of the running search.
            /// </summary>
            public int CameFrom, Search, Height;
            public bool IsClosed;
        }

        private readonly Cell[] cells = new Cell[SIZE * SIZE];
        private readonly System.Collections.Generic.PriorityQueue<int, float> open = new();
        /// <summary>
        /// Raised before each search, so the first has number 1 and untouched cells, with 0, count
        /// as unseen.
        /// </summary>
        private int search;

        /// <summary>
        /// Returns false with an empty path if the end can't be reached. Both positions must lie
        /// inside the grid, since their indexes are not checked.
        /// </summary>
        public bool Find(SpacePosition from, SpacePosition to, List<SpacePosition> path) {
            search++;
            open.Clear();
            path.Clear();
            // A cell's index is y * 512 + x, with fractions cut off: (9.5, 20.5) gives 20 * 512 +
            // 9 = 10249.
            int start = (int)from.Y * SIZE + (int)from.X, end = (int)to.Y * SIZE + (int)to.X;
            cells[start] = new() { CameFrom = -1, Search = search, Height = SpaceCommon.HeightToNormalizeValue(from.Z) };
            open.Enqueue(start, 0);
            Span<bool> free = stackalloc bool[4];
            while (open.TryDequeue(out int at, out _)) {
                if (at == end) return Collect(end, path);
                // The queue can't lower a priority, so a cell that was reached more cheaply lies
                // in it twice. The cheaper entry comes out first and the later one is skipped
                // here.
                if (cells[at].IsClosed) continue;
                cells[at].IsClosed = true;
                int x = at % SIZE, y = at / SIZE;
                for (int i = 0; i < 8; i++) {
                    // A diagonal step needs both straight neighbours free, so that no corner is
                    // cut. Step 4 looks at free[0] and free[1], step 7 at free[3] and free[0].
                    // This relies on the four straight directions coming first and in turning
                    // order.
                    if (i >= 4 && !(free[i - 4] && free[i - 3 & 3])) continue;
                    (int nextX, int nextY) = (x + SimpleWalkPos.EightDirections[i].X, y + SimpleWalkPos.EightDirections[i].Y);
                    int height = 0;
                    // As an unsigned number -1 becomes huge, so one comparison covers both edges,
                    // and it must come before the walk test.
                    bool walkable = (uint)nextX < SIZE && (uint)nextY < SIZE
                        && space.TestWalk(null, nextX, nextY, cells[at].Height, false, out height) && height >= 0;
                    if (i < 4) free[i] = walkable;
                    if (!walkable) continue;
                    ref Cell next = ref cells[nextY * SIZE + nextX];
                    float cost = cells[at].Cost + (i < 4 ? 1 : 1.414f);
                    // A cell from an older search fails the first test and is overwritten as if
                    // new. One from this search is kept if it is closed or was reached at no
                    // greater cost.
                    if (next.Search == search && (next.IsClosed || cost >= next.Cost)) continue;
                    next = new() { Cost = cost, CameFrom = at, Search = search, Height = height };
                    int wide = Math.Abs(nextX - end % SIZE), high = Math.Abs(nextY - end / SIZE);
                    // The estimate is the cost over open ground: 3 cells across and 2 up give 3 +
                    // 0.828 = 3.828, the same as two diagonal steps and a straight one. It does
                    // not exceed the true rest, so closed cells need not be opened again.
                    open.Enqueue(nextY * SIZE + nextX, cost + Math.Max(wide, high) + 0.414f * Math.Min(wide, high));
                }
            }
            return false;
        }

        private bool Collect(int end, List<SpacePosition> path) {
            // Follows the cells backwards until the -1 of the start, hence the reversal
            // afterwards. Points are cell centres.
            for (int at = end; at >= 0; at = cells[at].CameFrom) path.Add(new(at % SIZE + 0.5f, at / SIZE + 0.5f, 0));
            path.Reverse();
            return true;
        }
    }
}
