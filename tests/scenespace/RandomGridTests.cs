/*
 * Builds 4000 small random grids for each case and checks the library's path search on every one
 * against a model that keeps its heights in plain arrays. The model copies itself into a library
 * grid, picks a start and an end, and works out the lowest cost to each node it can reach with
 * Dijkstra's search. The test compares whether there is a way at all, prices the returned path
 * with the model's own step rules, and compares its length with that of the shortened path.
 */
namespace TqSceneSpace.Tests;

/// <summary>Compares the path search with a flood fill and a textbook search over plain lists of heights.</summary>
public class RandomGridTests {
    /// <summary>
    /// Counted in height units of 0.05, so 39 is a height of 1.95. Model levels lie 30 units apart:
    /// one level (30) can be climbed, two (60) cannot.
    /// </summary>
    private const int MAX_STEP = 39;

    // Without heights the estimate is off by its weight alone. With them it counts a climb dearer than the climb is,
    // by up to 0.2 for each step.
    [Theory]
    [InlineData(false, 1.0011)]
    [InlineData(true, 1.2)]
    public void Search_finds_a_way_exactly_where_there_is_one(bool layered, double longest) {
        // The fixed seed gives the same grids on each run. Grids and end points draw from this one
        // generator, so one draw more or less changes all rounds after it.
        Random random = new(20);
        int found = 0;
        for (int round = 0; round < 4000; round++) {
            Model model = new(random, layered);
            SceneSpaceDynamic space = new(model.ToSpace());
            SimpleWalkPos start = model.RandomNode(random);
            SimpleWalkPos end = model.RandomNode(random);
            Dictionary<SimpleWalkPos, double> costs = model.FindCosts(start);

            // A straight walk can end on the other layer of the end cell. Layers of one cell are
            // at least 90 units, a height of 4.5, apart, so a tolerance of 2 tells them from each
            // other.
            bool straight = space.DirectWalkFromTo(null, start.Center, end.Center, out SpacePosition arrive)
                && Math.Abs(arrive.Z - end.Center.Z) <= 2;
            bool any = space.AStarFindPath(null, start.Center, end.Center, out List<SpacePosition>? path, false, 10000, 10000, true);
            Assert.Equal(costs.ContainsKey(end) || straight, any);
            if (!any || straight) continue;

            found++;
            SimpleWalkPos[] nodes = path!.Select(SimpleWalkPos.ConvertFromSpacePosition).ToArray();
            Assert.Equal(start, nodes[0]);
            Assert.Equal(end, nodes[^1]);
            double cost = 0;
            // Single throws if two neighbouring points are not one step in the model, so this line
            // checks that each step is allowed as well as adding up the cost. It relies on the
            // search above keeping the points on a line.
            for (int i = 1; i < nodes.Length; i++) cost += model.Steps(nodes[i - 1]).Single(step => step.Node == nodes[i]).Cost;
            Assert.InRange(cost, costs[end] - 0.001, costs[end] * longest + 0.001);

            // Leaving out points on a line must not shorten the way.
            space.AStarFindPath(null, start.Center, end.Center, out List<SpacePosition>? corners, false, 10000, 10000, false);
            Assert.Equal(Length(path!), Length(corners!), 0.01);
        }
        // Rounds with no way or a straight one skip the checks above, so without this count the
        // test could pass while checking next to nothing.
        Assert.True(found > 500, $"only {found} ways needed a search");
    }

    private static double Length(List<SpacePosition> path) => path.Zip(path.Skip(1), (a, b) => (double)a.Distance2D(b)).Sum();

    private sealed class Model {
        private readonly int size;
        private readonly int[][] layers;

        public Model(Random random, bool layered) {
            size = random.Next(3, 16);
            double walls = random.NextDouble() * 0.5;
            layers = new int[size * size][];
            for (int i = 0; i < layers.Length; i++) {
                // Levels a step apart, and cells whose layers lie too far apart to be taken for one another.
                int low = layered ? random.Next(4) : 0;
                // Cell 0 is never a wall, which lets RandomNode's loop end even when all other
                // cells are empty.
                layers[i] = i > 0 && random.NextDouble() < walls ? []
                    : !layered || random.Next(2) == 0 ? [10000 + 30 * low]
                    : [10000 + 30 * low, 10000 + 30 * (low + 3 + random.Next(2))];
            }
        }

        public SceneSpaceStatic ToSpace() {
            SceneSpaceStatic grid = new(size, size, "random");
            for (int i = 0; i < layers.Length; i++) {
                foreach (int layer in layers[i]) grid.AddHeight(i % size, i / size, SpaceCommon.NormalizeValueToHeight(layer), true);
            }
            return grid;
        }

        public SimpleWalkPos RandomNode(Random random) {
            int i;
            do i = random.Next(layers.Length); while (layers[i].Length == 0);
            return new SimpleWalkPos(i % size, i / size, layers[i][random.Next(layers[i].Length)]);
        }

        public Dictionary<SimpleWalkPos, double> FindCosts(SimpleWalkPos start) {
            Dictionary<SimpleWalkPos, double> costs = [];
            // The full name is needed because TqSceneSpace has a PriorityQueue of its own, which
            // would be picked here.
            System.Collections.Generic.PriorityQueue<SimpleWalkPos, double> queue = new();
            queue.Enqueue(start, 0);
            while (queue.TryDequeue(out SimpleWalkPos node, out double cost)) {
                // No step has a negative cost, so a node first leaves the queue at its lowest
                // cost. Later entries for it are dropped here.
                if (!costs.TryAdd(node, cost)) continue;
                foreach ((SimpleWalkPos next, double stepCost) in Steps(node)) queue.Enqueue(next, cost + stepCost);
            }
            return costs;
        }

        public IEnumerable<(SimpleWalkPos Node, double Cost)> Steps(SimpleWalkPos from) {
            for (int dx = -1; dx <= 1; dx++) {
                for (int dy = -1; dy <= 1; dy++) {
                    bool diagonal = dx != 0 && dy != 0;
                    // A diagonal step needs ground within reach on both cells beside it, measured
                    // from the height of the starting node, so no way cuts a wall's corner.
                    if (dx == 0 && dy == 0 || diagonal && (LayerAt(from, dx, 0) == null || LayerAt(from, 0, dy) == null)) continue;
                    if (LayerAt(from, dx, dy) is not { } layer) continue;
                    // One level up on a diagonal costs 1.414 + 30 * 0.0001 = 1.417.
                    yield return (
                        new SimpleWalkPos(from.X + dx, from.Y + dy, layer),
                        (diagonal ? 1.414 : 1) + Math.Abs(layer - from.HeightValue) * 0.0001);
                }
            }
        }

        private int? LayerAt(SimpleWalkPos from, int dx, int dy) {
            int x = from.X + dx;
            int y = from.Y + dy;
            if (x < 0 || y < 0 || x >= size || y >= size) return null;
            // At most one layer can match: the span within reach is 78 units wide and layers lie
            // at least 90 apart. From 10030, layers 10000 and 10090 give 10000.
            int layer = layers[x + y * size].LastOrDefault(layer => Math.Abs(layer - from.HeightValue) <= MAX_STEP, -1);
            return layer < 0 ? null : layer;
        }
    }
}
