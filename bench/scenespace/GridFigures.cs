/*
 * Measures single cell queries on the scene grid and the memory that a large grid takes. RunCells
 * fills a grid at random, copies each cell's value into a plain array and asks both for the same
 * 10,000 cells, then times the walk test of the dynamic space above the grid. RunMemory builds an
 * empty grid with its dynamic space and divides the allocated bytes by the cells.
 */
using TqSceneSpace;

namespace Bench.SceneSpace;

public static class GridFigures {
    private const int SIZE = 512;

    [Bench("scenespace/cells", "Queries of single cells, beside reading the same cells from a plain array")]
    public static void RunCells(BenchReport report) {
        SceneSpaceStatic grid = new(SIZE, SIZE, "");
        ulong[] plain = new ulong[SIZE * SIZE];
        Random random = new(1);
        for (int i = 0; i < plain.Length; i++) {
            // About three cells in four get a walkable height of 0, 1 or 2; the rest stay empty,
            // so that both answers occur.
            if (random.Next(4) != 0) grid.AddHeight(i % SIZE, i / SIZE, random.Next(3), true);
            plain[i] = grid.GetGridData(i % SIZE, i / SIZE);
        }
        (int X, int Y)[] cells = Enumerable.Range(0, 10000).Select(_ => (random.Next(SIZE), random.Next(SIZE))).ToArray();
        SceneSpaceDynamic space = new(grid);
        int found = 0;

        void Report(string what, Action query) {
            // The time is for all cells together, so it is divided first: 10,000 cells in 20 µs
            // are 2 ns each, or 500 million a second.
            double seconds = report.Time(query) / cells.Length;
            report.Line($"{what}: {1 / seconds / 1e6:0} million cells a second");
        }
        report.Compare($"{cells.Length} cells", () => {
            int walkable = 0;
            foreach ((int x, int y) in cells) walkable += grid.HasAnyWalkable(x, y) ? 1 : 0;
            return walkable;
        }, "plain array", () => {
            int walkable = 0;
            // A cell counts as walkable when any of its lowest four bits is set.
            foreach ((int x, int y) in cells) walkable += (plain[x + y * SIZE] & 0xF) != 0 ? 1 : 0;
            return walkable;
        });
        Report("cell of the grid", () => {
            foreach ((int x, int y) in cells) found += grid.HasAnyWalkable(x, y) ? 1 : 0;
        });
        Report("walk test with groups", () => {
            foreach ((int x, int y) in cells) found += space.IsWalkable(null, new SpacePosition(x, y, 0), out _) ? 1 : 0;
        });
        // Using the sum keeps the queries from being dropped as dead code, and a grid without
        // walkable cells would make the figures meaningless.
        if (found == 0) throw new InvalidOperationException("nothing walkable");
    }

    [Bench("scenespace/memory", "What a grid of 4,096 × 4,096 cells takes")]
    public static void RunMemory(BenchReport report) {
        const int size = 4096;
        // Counts only what this thread allocates, whether or not it is collected later.
        long before = GC.GetAllocatedBytesForCurrentThread();
        SceneSpaceStatic grid = new(size, size, "");
        SceneSpaceDynamic space = new(grid);
        long bytes = GC.GetAllocatedBytesForCurrentThread() - before;
        report.Line($"{(double)bytes / size / size:0.0000} bytes a cell");
        GC.KeepAlive(space);
    }
}
