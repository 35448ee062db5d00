/*
 * Checks the static height grid: which heights a cell accepts, whether packing keeps the cells as
 * they were, and how the region graph guides long ways. Grids are filled through AddHeight, and
 * the graph exists only after CreateRegionSamplesAndAdjInfo has run over the finished heights.
 * Found paths are walked again piece by piece with AssertWalkable, which the way point tests use
 * too.
 */
using static TqSceneSpace.Tests.GridPicture;

namespace TqSceneSpace.Tests;

public class StaticGridTests {
    [Theory]
    [InlineData(-1, 5, 0f, true, "Coordinates (-1, 5) are out of bounds.")]
    [InlineData(10, 5, 0f, true, "Coordinates (10, 5) are out of bounds.")]
    [InlineData(1, 1, -600f, true, "Coordinates (1, 1) height value -600 is out of range.")]
    [InlineData(1, 1, float.NaN, true, "Coordinates (1, 1) height value NaN is out of range.")]
    [InlineData(2, 2, 30f, true, "Maximum layer count exceeded.")]
    [InlineData(2, 2, 0f, false, "Cannot add non-walkable height to a grid with existing layers.")]
    public void Refused_height_leaves_the_grid_alone_and_is_logged(int x, int y, float height, bool walkable, string message) {
        SceneSpaceStatic grid = new(10, 10, "");
        // Fills cell (2, 2) with three walkable layers, so that a fourth is one too many and a
        // surface that cannot be walked on is refused.
        for (int layer = 0; layer < 3; layer++) grid.AddHeight(2, 2, layer * 10, true);
        ulong before = grid.GetGridData(x, y);
        using RecordingLogger logger = new();
        // Bad input gives false and one error line rather than an exception. The logger is set
        // only after the grid is filled, so the list holds nothing but this refusal.
        Assert.False(grid.AddHeight(x, y, height, walkable));
        Assert.Equal(["Error " + message], logger.Lines);
        Assert.Equal(before, grid.GetGridData(x, y));
    }

    [Fact]
    public void Walkable_height_takes_the_place_of_a_surface() {
        SceneSpaceStatic grid = new(10, 10, "");
        grid.SetGridLevel(3, 3, 7);
        // Heights are stored in steps of 0.05 above -500: 1138.35 becomes 32767, -500 becomes 0
        // and 20 becomes 10400. This surface cannot be walked on, so it is a base height and
        // counts as no layer.
        Assert.True(grid.AddHeight(3, 3, 1138.35f, false));
        Assert.Equal((0, 1138.35f), (grid.GetLayerCount(3, 3), new SceneSpaceDynamic(grid).GetBaseHeight(3, 3)));
        // The first walkable height replaces the surface, which is why two layers are counted at
        // the end and not three. It is stored as 0, and must still count as a layer.
        Assert.True(grid.AddHeight(3, 3, -500, true));
        Assert.True(grid.AddHeight(3, 3, 20, true));
        Assert.Equal((2, 0, 10400), (grid.GetLayerCount(3, 3), grid.GetHeightNormalizeValue(3, 3, 0), grid.GetHeightNormalizeValue(3, 3, 1)));
        Assert.Equal(7, grid.GetGridLevel(3, 3));
        // Unlike AddHeight, setting a level outside the grid throws.
        Assert.Throws<ArgumentOutOfRangeException>(() => grid.SetGridLevel(10, 0, 1));
    }

    [Theory]
    [InlineData(5000)]
    [InlineData(80_000)]                                // more kinds of cells than can be numbered: it stays as it is
    public void Packed_grid_has_the_same_cells_and_can_still_be_changed(int kinds) {
        const int side = 400;
        SceneSpaceStatic grid = new(side, side, "");
        for (int i = 0; i < side * side; i++) {
            if (i % 7 == 0) continue;                   // never written
            // The kind of a cell is split into height and level to keep the heights low: kind
            // 65,000 has height step 5,000 and level 3.
            grid.AddHeight(i % side, i / side, i % kinds % 30_000 * SceneSpaceStatic.HEIGHT_PRECISE, i % 3 > 0);
            grid.SetGridLevel(i % side, i / side, i % kinds / 30_000 + 1);
        }
        ulong[] All() => [.. Enumerable.Range(0, side * side).Select(i => grid.GetGridData(i % side, i / side))];
        ulong[] before = All();
        grid.Pack();
        Assert.Equal(before, All());
        // With 5000 kinds, cell 15,003 was filled just like cell 3. The change must not reach it,
        // even if packing made the two share an entry.
        grid.SetGridLevel(3, 0, 99);
        Assert.Equal((99, grid.GetHeightNormalizeValue(4, 0, 0)), (grid.GetGridLevel(3, 0), grid.GetHeightNormalizeValue(4, 0, 0)));
        before[3] = grid.GetGridData(3, 0);
        Assert.Equal(before, All());
    }

    [Fact]
    public void Region_graph_leads_round_a_wall_to_a_far_target() {
        // 45 × 45 cells; a wall with a gap at the top parts the first column of regions from the second.
        SceneSpaceStatic grid = new(45, 45, "");
        for (int x = 0; x < 45; x++) {
            for (int y = 0; y < 45; y++) {
                if (x != 20 || y > 40) grid.AddHeight(x, y, 0, true);
            }
        }
        SceneSpaceDynamic space = new(grid);
        // Before the graph is built there is no sample to draw, and the long search fails without
        // a path.
        Assert.Equal((-1, -1), space.RandomStaticValidSampleGrid());
        Assert.False(space.LongDistanceFindPath(null, At(1, 1), At(44, 1), out List<SpacePosition>? path, 100, 1000, 20000, false));
        Assert.Null(path);

        grid.CreateRegionSamplesAndAdjInfo();
        // At the far edges only a square of the shorter side is searched.
        Assert.True(grid._getCenterWalkableInRange(40, 20, 20, out int sampleX, out int sampleY));
        // The region at (40, 20) is 5 cells wide and 20 high, so the middle of a 5 by 5 square is
        // taken: 40 + 2 and 20 + 2.
        Assert.Equal((42, 22), (sampleX, sampleY));
        Assert.True(grid._findRegionPath(At(1, 1), At(44, 1), out List<(int X, int Y)>? regions, 100));
        Assert.Equal((0, 0), regions[0]);
        Assert.Equal((2, 0), regions[^1]);
        // The same way fails once the last argument, the search's limit, is 1.
        Assert.False(grid._findRegionPath(At(1, 1), At(44, 1), out _, 1));
        // One diagonal and two straight steps: 1.414 + 2 = 3.414.
        Assert.Equal(3.414f, SceneSpaceStatic._estimateRegionDistance(0, 0, 3, 1), 0.0001f);

        Assert.True(SceneSpaceDynamic.ShouldLongDistanceFindPath(At(1, 1), At(41, 1)));
        Assert.True(space.LongDistanceFindPath(null, At(1, 1), At(44, 1), out path, 100, 1000, 20000, false));
        Assert.Equal((At(1, 1), At(44, 1)), (path![0], path[^1]));
        // The wall is open only from y = 41 up, so a path without such a point would have gone
        // through it.
        Assert.Contains(path, point => point.Y > 40);
        AssertWalkable(space, path);
        // Both ends in one region leave the region graph nothing to do.
        Assert.False(grid.LongDistanceFindPath(space, null, At(1, 1), At(3, 1), out _, 100, 1000, 20000, false));
    }

    [Fact]
    public void Region_without_ground_has_no_part_in_the_graph() {
        SceneSpaceStatic grid = new(40, 20, "");
        // Fills only the left one of two 20 by 20 regions. The right one gets no sample, so the
        // random draw has a single possible result.
        for (int i = 0; i < 20 * 20; i++) grid.AddHeight(i % 20, i / 20, 0, true);
        grid.CreateRegionSamplesAndAdjInfo();
        Assert.Equal((10, 10), grid.RandomValidSampleGrid());
        Assert.False(grid._findRegionPath(At(1, 1), At(30, 1), out _, 100));
        // The region number is rounded towards zero: -19.5 still belongs to region 0, while -20
        // gives -1 and is refused.
        Assert.False(grid._findRegionPath(At(1, 1), new SpacePosition(-20, 1), out _, 100));
        Assert.True(grid._findRegionPath(At(1, 1), new SpacePosition(-19.5f, 1), out _, 100));
    }

    /// <summary>
    /// Walks each pair of neighbouring points in a straight line and compares the height on
    /// arrival, since the right cell may be reached on a wrong layer. A path of fewer than two
    /// points passes unchecked, so callers check the ends themselves.
    /// </summary>
    internal static void AssertWalkable(SceneSpaceDynamic space, List<SpacePosition> path) {
        for (int i = 1; i < path.Count; i++) {
            Assert.True(space.DirectWalkFromTo(null, path[i - 1], path[i], out SpacePosition arrive), $"{path[i - 1]} to {path[i]}");
            Assert.InRange(arrive.Z, path[i].Z - 2, path[i].Z + 2);
        }
    }
}
