/*
 * Searches run over small pictures whose ways can be counted by hand, so depth, budget, end points
 * and regions can be checked exactly. A typical test builds a space, searches between two cell
 * centres and looks at the cells and heights of the resulting list; some then change the groups
 * and search again. The smoothing tests take such a list and check what may be left out of it.
 * CheckMainThreadCallback is static state, so the test that sets it must put it back.
 */
using static TqSceneSpace.Tests.GridPicture;

namespace TqSceneSpace.Tests;

public class PathTests {
    /// <summary>A bridge over a road, with a ramp up to it on the left.</summary>
    private static readonly string[] Bridge = ["#123====#", "#0......#", "#.......#"];

    [Fact]
    public void Way_leads_up_the_ramp_onto_the_bridge() {
        SceneSpaceDynamic space = Build(Bridge);
        // The straight walk ends beneath the bridge, not on it.
        SpacePosition start = At(5, 2, 0);
        // The cell (6, 2) has ground at 0 and the bridge at 4, so it is the height of the end that
        // says which is meant.
        SpacePosition end = At(6, 2, 4);
        Assert.True(space.DirectWalkFromTo(null, start, end, out SpacePosition arrive));
        // The straight walk succeeds although it ends at another height than asked, so a caller
        // who cares about the storey has to look at arrive.
        Assert.Equal(0, arrive.Z);
        Assert.True(space.AStarFindPath(null, start, end, out List<SpacePosition>? path, false, 1000, 20000, true));
        Assert.Equal((start, end), (path![0], path[^1]));
        // Height 2 exists only at (2, 2), the middle of the ramp, so this proves that the way went
        // up there and did not jump.
        Assert.Contains(path, point => point.Z == 2);
        // Over its own start the way stays on the bridge.
        Assert.Equal([0, 4], path.Where(point => point.GridPos == start.GridPos).Select(point => point.Z));
    }

    [Fact]
    public void Closed_gate_sends_the_way_round() {
        // The cell (3, 1) is the only gap in the wall between start and end. With it shut there is
        // no way at all.
        SceneSpaceDynamic space = Build(".......", "...#...", "...#...", "...#...", ".......", "###.###", ".......");
        SpacePosition start = At(1, 0);
        SpacePosition end = At(1, 4);
        Assert.True(space.AStarFindPath(null, start, end, out List<SpacePosition>? path, false, 1000, 20000, false));
        StaticGridTests.AssertWalkable(space, path!);
        Assert.True(space.AStarFindPath(null, start, end, out path, false, 1000, 20000, true));
        Assert.Contains(path!, point => point.GridPos == new IntVector2(3, 1));

        space.AddDynamic(1, null, [At(3, 1)], null, 1, null);
        space.SetDynamicGroupEnable(1, true);
        Assert.False(space.AStarFindPath(null, start, end, out path, false, 1000, 20000, false));
        // With bStatic the closed gate is not seen, since it exists only as a group.
        Assert.True(space.AStarFindPath(null, start, end, out _, false, 1000, 20000, false, bStatic: true));
        space.SetDynamicGroupEnable(1, false);
        // With true in the fifth place the answer comes without a list: path is null although a
        // way exists.
        Assert.True(space.AStarFindPath(null, start, end, out path, true, 1000, 20000, false));
        Assert.Null(path);
    }

    [Theory]
    [InlineData(1, 20000)]
    [InlineData(4, 20000)]
    [InlineData(1000, 1)]
    [InlineData(1000, 0)]
    [InlineData(1000, -5)]
    [InlineData(int.MinValue, int.MinValue)]
    public void Search_keeps_to_its_depth_and_budget(int maxDepth, int maxCheckCount) {
        // The blocked middle forces a way of five points: (0, 1), (0, 0), (1, 0), (2, 0) and (2,
        // 1), or its mirror image. Depth 4 is therefore one too few and 5 just enough.
        SceneSpaceDynamic space = Build("...", ".#.", "...");
        // A limit of zero or below means that nothing may be searched. It is neither an error nor
        // "without limit", even at int.MinValue.
        Assert.False(space.AStarFindPath(null, At(0, 1), At(2, 1), out _, false, maxDepth, maxCheckCount, false));
        Assert.True(space.AStarFindPath(null, At(0, 1), At(2, 1), out List<SpacePosition>? path, false, 5, int.MaxValue, true));
        // Past a blocked cell there are only straight steps.
        Assert.Equal(5, path!.Count);
    }

    [Theory]
    [InlineData(-1, 0.5)]
    [InlineData(3, 0.5)]
    [InlineData(float.NaN, 0.5)]
    [InlineData(0.5, float.NegativeInfinity)]
    [InlineData(1.5, 0.5)]
    public void End_that_nobody_can_stand_on_has_no_way(float x, float y) {
        // The values cover both sides of the map, NaN, an infinity and the blocked cell in the
        // middle. Each is tried as end and as start, because the two are looked up separately by
        // the caller's order of arguments.
        SceneSpaceDynamic space = Build(".#.");
        Assert.False(space.AStarFindPath(null, At(0, 0), new(x, y), out _, false, 1000, 20000, false));
        Assert.False(space.AStarFindPath(null, new(x, y), At(0, 0), out _, false, 1000, 20000, false));
        Assert.False(space.LongDistanceFindPath(null, new(x, y), At(0, 0), out _, 100, 1000, 20000, false));
        Assert.False(space.FindMaxReachEnd(null, new(x, y), At(0, 0), out _, 0.1f));
        Assert.Equal(-1, space.FindMostReachableTarget(null, At(0, 0), [new(x, y)], 0, 0, out _, 1000, 20000));
        // Making the route reports nothing; the error code is read only after StartFindPath.
        SceneSpaceDynamicPathByWayPoints route = space.CreatePathByWayPoints(At(0, 0), new(x, y));
        route.StartFindPath(5, null, true);
        Assert.Equal(PathFindErrorCode.StartWayPointNotFound, route.ErrorCode);
    }

    [Fact]
    public void Way_within_a_cell_is_straight() {
        SceneSpaceDynamic space = Build(".");
        // Start and end are both listed even when they are the same point, and a depth and budget
        // of 1 are enough.
        Assert.True(space.AStarFindPath(null, At(0, 0), At(0, 0), out List<SpacePosition>? path, false, 1, 1, false));
        Assert.Equal([At(0, 0), At(0, 0)], path);
    }

    [Fact]
    public void Search_ends_at_the_first_cell_near_enough() {
        SceneSpaceDynamic space = Build(".....", ".###.", ".....");
        // The wall covers x = 1 to 3 of the middle row. The first cell whose centre passes 3 is
        // the one at x = 3, so the way ends there and doesn't go on to the goal at x = 4.
        List<SpacePosition>? path = space.AStarFindPathNear(null, At(0, 1), At(4, 1), point => point.X > 3, 1000, 20000, false);
        Assert.Equal((At(0, 1), 3), (path![0], path[^1].GridPos.X));
        // If the start is near enough already, the list holds that single point, unlike the two
        // that AStarFindPath gives within one cell.
        Assert.Equal([At(0, 1)], space.AStarFindPathNear(null, At(0, 1), At(4, 1), _ => true, 1000, 20000, false)!);
    }

    [Fact]
    public void Search_within_a_search_has_sets_of_its_own_unless_they_are_shared() {
        SceneSpaceDynamic space = Build(".....", ".###.", ".....");
        // The condition runs a whole search of its own at each call. That one succeeds, so the
        // negation yields false and the outer search must go on to its goal, which it reaches only
        // if the inner one left its sets alone.
        List<SpacePosition>? Nested() => space.AStarFindPathNear(
            null, At(0, 1), At(4, 1), _ => !space.AStarFindPath(null, At(0, 0), At(2, 2), out List<SpacePosition>? _, false, 1000, 20000, false),
            1000, 20000, false);
        Assert.Equal(At(4, 1), Nested()![^1]);

        // Once the callback says that this is the main thread, searches share one context, and the
        // inner search finds it in use.
        SpaceCommon.CheckMainThreadCallback = () => true;
        try {
            Assert.Equal(
                "FindPathContext re-entrancy detected! A pathfinding operation is already using this context.",
                Assert.Throws<InvalidOperationException>(Nested).Message);
            // The exception has left the shared context free and empty.
            Assert.True(space.AStarFindPath(null, At(0, 1), At(4, 1), out _, false, 1000, 20000, false));
        } finally {
            // The callback is static, so without this later tests would share the context too.
            SpaceCommon.CheckMainThreadCallback = null;
        }
    }

    [Fact]
    public void Space_may_change_between_two_steps_of_a_search() {
        SceneSpaceDynamic space = Build("......", "..#...", "......");
        int steps = 0;
        // Changes the space from inside a running search. The second call adds a height and blocks
        // the whole column of the goal, the fourth takes it all away. It returns false throughout,
        // so it never ends the search itself.
        bool Change(SpacePosition _) {
            switch (steps++) {
                case 1:
                    space.AddDynamic(1, [At(2, 1, 1)], [At(5, 0), At(5, 1), At(5, 2)], null, 1, null);
                    space.SetDynamicGroupEnable(1, true);
                    break;
                case 3: space.ClearDynamic(); break;
            }
            return false;
        }
        Assert.Equal(At(5, 1), space.AStarFindPathNear(null, At(0, 1), At(5, 1), Change, 1000, 20000, false)![^1]);
        // At least four calls are needed for the clearing to have happened; otherwise the test
        // would prove less than it seems to.
        Assert.True(steps > 3);
    }

    [Fact]
    public void Search_allocates_only_its_first_time() {
        SceneSpaceDynamic space = Build(".....", ".###.", ".....");
        List<SpacePosition> path = [];
        bool Find() => space.FindPath(null, At(0, 1), At(4, 1), null, path, 1000, 20000, false, false);
        // The first search may still grow the sets and the list. The same list is passed again, so
        // the measured calls find the room ready.
        Assert.True(Find());
        Assert.Equal(0, LeastAllocated(() => Find()));
    }

    [Fact]
    public void Nearest_of_several_targets_is_reached() {
        // The column x = 5 is blocked from top to bottom, which makes x = 6 an island.
        SceneSpaceDynamic space = Build(".....#.", ".###.#.", ".....#.");
        using RecordingLogger logger = new();
        SpacePosition island = At(6, 1);
        // The result is an index into the targets. (2, 2) at index 2 is closer than (4, 1), and
        // neither the island nor the place off the map spoils the choice.
        Assert.Equal(2, space.FindMostReachableTarget(null, At(0, 1), [island, At(4, 1), At(2, 2), (-5, 0, 0)], 0, 0, out SpacePosition target, 1000, 20000));
        Assert.Equal(At(2, 2), target);
        // Only the beginning is compared, as the cost that follows g= is not fixed here.
        Assert.StartsWith("Info FindMostReachableTarget succeeded: start=(0.5, 1.5, 0), bestTarget=(2.5, 2.5, 0), g=", logger.Lines[^1]);
        // Already there.
        Assert.Equal(1, space.FindMostReachableTarget(null, At(0, 1), [island, At(0, 1)], 0, 0, out target, 1, 1));
        // The island itself is out of reach, the shore before it is not.
        Assert.Equal(-1, space.FindMostReachableTarget(null, At(0, 1), [island], 0, 0, out target, 1000, 20000));
        // On failure the target is the start, so it still names a place where the walker stands.
        Assert.Equal(At(0, 1), target);
        Assert.Equal("Warn FindMostReachableTarget failed: no reachable target found. start=(0.5, 1.5, 0), targetCount=1", logger.Lines[^1]);
        // With a range of 2 the target counts as reached from (4, 1), since 6.5 - 4.5 = 2. The
        // index is still that of the island.
        Assert.Equal(0, space.FindMostReachableTarget(null, At(0, 1), [island], 2, 0, out target, 1000, 20000));
        Assert.Equal(At(4, 1), target);

        // No walkable target, no reachable one and no list all return -1; the warning alone tells
        // them apart.
        Assert.Equal(-1, space.FindMostReachableTarget(null, At(0, 1), [(-5, 0, 0)], 0, 0, out _, 1000, 20000));
        Assert.Equal("Warn FindMostReachableTarget failed: no walkable target found. start=(0.5, 1.5, 0), targetCount=1", logger.Lines[^1]);
        Assert.Equal(-1, space.FindMostReachableTarget(null, At(0, 1), null, 0, 0, out _, 1000, 20000));
        Assert.Equal("Warn FindMostReachableTarget failed: empty target list. start=(0.5, 1.5, 0)", logger.Lines[^1]);
    }

    [Fact]
    public void Regions_tell_islands_apart() {
        SceneSpaceDynamic space = Build(".#.#..", ".###..", "..#..#");
        // Without region data CanArriveTo says yes even to a separate island, so its answer is
        // only worth something once the data is built.
        Assert.True(space.CanArriveTo(0, 0, 4, 2) && !space.IsRegionDataValid);
        space.BeginRegionData(0, 0);
        // The area of the given cell gets 0, and the blocked cell (1, 2) reads 0 as well. A label
        // alone therefore doesn't tell that a cell can be walked on.
        Assert.Equal([0, 1, 1, 0], new[] { (0, 2), (2, 2), (4, 2), (1, 2) }.Select(cell => (int)space.GetRegion(cell.Item1, cell.Item2)));
        space.ClearRegionData();
        Assert.False(space.IsRegionDataValid);
        space.BuildRegionData(0, 0, null, 0, 0, 0, 0, false);
        // The single cell at the top shares the label of the area found after it.
        Assert.Equal([0, 1, 1, 0], new[] { (0, 2), (2, 2), (4, 2), (1, 2) }.Select(cell => (int)space.GetRegion(cell.Item1, cell.Item2)));
        Assert.False(space.CanArriveTo(0, 0, 4, 2));
        // The label of (1, 2) equals that of the start, so it is the walkable test that turns it
        // down.
        Assert.False(space.IsWalkableAndCanArriveTo(null, 0, 0, 1, 2));

        // With regions known, the end is drawn back over the blocked x = 2 to (1, 0), the last
        // place in the start's own area.
        Assert.True(space.FindMaxReachEnd(null, At(0, 0), At(4, 0), out SpacePosition end, 0.25f));
        Assert.Equal(At(1, 0), end);
        // These steps are all refused, and the end then falls back to the start.
        foreach (float step in new[] { 2, 0, -1, float.NaN }) Assert.False(space.FindMaxReachEnd(null, At(0, 0), At(4, 0), out end, step));
        Assert.Equal(At(0, 0), end);
        space.ClearRegionData();
        // With the regions cleared the far end is accepted as it is, although a wall lies between.
        Assert.True(space.FindMaxReachEnd(null, At(0, 0), At(4, 0), out end, 0.25f));
        Assert.Equal(At(4, 0), end);
    }

    [Fact]
    public void Smoothing_keeps_what_each_way_of_it_needs() {
        // The row y = 1 is blocked but for the gap at x = 4, so a way from bottom to top has to
        // bend there.
        SceneSpaceDynamic space = Build("..........", "..........", "####.#####", "..........");
        List<SpacePosition> line = Enumerable.Range(0, 10).Select(x => At(x, 3)).ToList();
        Assert.Equal([line[0], line[^1]], space.SmoothPath(null, line));
        Assert.Equal([line[0], line[^1]], space.SmoothPathOptimal(null, line));
        // Leaving a point of a straight line out makes it no shorter.
        Assert.Equal(line, space.SmoothPathShortest(null, line));
        Assert.Equal(line, space.SmoothPathShortestOptimized(null, line, 0, 0));

        Assert.True(space.AStarFindPath(null, At(0, 0), At(9, 3), out List<SpacePosition>? path, false, 1000, 20000, true));
        foreach (List<SpacePosition> smooth in new[] {
            space.SmoothPath(null, path), space.SmoothPathOptimal(null, path),
            space.SmoothPathShortest(null, path), space.SmoothPathShortestOptimized(null, path, 0, 0),
        }) {
            Assert.Equal((path![0], path[^1]), (smooth[0], smooth[^1]));
            // The gap needs at least one point between the ends, hence 3, and at least one point
            // must have been dropped.
            Assert.InRange(smooth.Count, 3, path.Count - 1);
            StaticGridTests.AssertWalkable(space, smooth);
        }
        // With 1 as the last argument the path comes back with every point kept.
        Assert.Equal(path!, space.SmoothPathShortestOptimized(null, path, 0, 1));

        Assert.Empty(space.SmoothPath(null, null));
        List<SpacePosition> two = [At(0, 0), At(0, 0)];
        // A list of two points is returned itself, not copied, so a change to the result would
        // change the caller's path.
        Assert.Same(two, space.SmoothPathShortest(null, two));
        // Equal points collapse into one, so a smoothed path can be shorter than two points.
        Assert.Equal([At(0, 0)], space.SmoothPathOptimal(null, [At(0, 0), At(0, 0), At(0, 0)]));
    }

    [Fact]
    public void Shortcut_under_a_bridge_is_not_taken() {
        SceneSpaceDynamic space = Build(Bridge);
        Assert.True(space.AStarFindPath(null, At(5, 0), At(5, 2, 4), out List<SpacePosition>? path, false, 1000, 20000, true));
        // In the plane the way from (5, 0) to (5, 2) is free, but it ends beneath the bridge. A
        // point at x = 2 or less shows that smoothing compared heights and kept the detour over
        // the ramp.
        Assert.Contains(space.SmoothPath(null, path), point => point.GridPos.X <= 2);
    }
}
