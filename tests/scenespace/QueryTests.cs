/*
 * Single questions are put to a space drawn as a picture: which heights a cell has, how strongly
 * it is blocked, and how far a straight walk or flight gets. The tests pin the limits, such as the
 * step of 2 m, and what the out values hold when a query fails, since that differs from query to
 * query. Walks follow the ground, while flights keep to the line between two heights and are also
 * stopped by groups and by a collision checker set on the space.
 */
using System.Numerics;
using static TqSceneSpace.Tests.GridPicture;

namespace TqSceneSpace.Tests;

public class QueryTests {
    /// <summary>
    /// The numbers are steps of 0.05 m above ground at 0: 1.95, 2 and 2.05 m. Exactly 2 m is still
    /// reached on the bare grid, but not when groups are asked too.
    /// </summary>
    [Theory]
    [InlineData(39, true, true)]
    [InlineData(40, false, true)]
    [InlineData(41, false, false)]
    public void Step_reaches_a_little_less_with_groups_than_without(int heightValues, bool withGroups, bool onGrid) {
        SceneSpaceDynamic space = Build(".");
        SpacePosition pos = At(0, 0, heightValues * 0.05f);
        Assert.Equal((withGroups, onGrid), (space.IsWalkable(null, pos, out _), space.IsWalkable(null, pos, out _, true)));
    }

    [Fact]
    public void Heights_of_a_cell() {
        SceneSpaceDynamic space = Build("=#.");
        SpacePosition bridge = At(0, 0, 3);
        // The 9 must vanish: the query empties the list before it fills it, and also empties it
        // when it fails.
        List<float> heights = [9];
        Assert.True(space.FetchGridAllWalkableHeights(0.5f, 0, heights));
        Assert.Equal([0, 4], heights);
        Assert.True(space.GetNearlyWalkHeight(null, bridge, out float height) && height == 4);
        // From height 3 the nearest is the bridge at 4. With true the answer is the ground at 0,
        // the height beneath.
        Assert.True(space.GetNearlyWalkHeight(null, bridge, out height, true) && height == 0);
        Assert.True(space.GetHighestWalkHeight(null, (0, 0), out height) && height == 4);
        Assert.True(space.GetLowestWalkHeight(null, (0, 0), out height) && height == 0);
        Assert.True(space.GetBaseLayerHeight((0, 0), out height, 1) && height == 4);
        // A blocked cell and a place outside the map give different values, -500 and -10000.
        Assert.Equal((0, -500, -10000), (space.GetBaseHeight(0, 0), space.GetBaseHeight(1, 0), space.GetBaseHeight(-1, 0)));

        // Where there is no height, each query has its own way to say so.
        Assert.True(!space.GetNearlyWalkHeight(null, At(1, 0, 7), out height) && height == 7);
        Assert.True(!space.GetNearlyWalkHeight(null, At(1, 0, 7), out height, true) && height == -10000);
        Assert.True(!space.GetHighestWalkHeight(null, (3, 0), out height) && height == -10000);
        Assert.True(!space.GetBaseLayerHeight((0, 0), out height, 2) && height == -10000);
        Assert.False(space.FetchGridAllWalkableHeights(1, 0, heights));
        Assert.Empty(heights);
    }

    [Fact]
    public void Block_below_all_heights_asks_for_the_strongest() {
        SceneSpaceStatic grid = BuildStatic("#");
        // The level of the grid itself is the floor for the answers below: at height 3, where
        // neither block reaches, 2 remains.
        grid.SetGridLevel(0, 0, 2);
        SceneSpaceDynamic space = new(grid);
        space.AddDynamic(1, null, null, [
            new GridBlockInfo { Low = 0, High = 2, BlockLevel = 3 }, new GridBlockInfo { Low = 5, High = 8, BlockLevel = 4 },
        ], 0, null);
        // At height 1 only the first block counts, giving 3. At -10000 no height is meant, so the
        // strongest of all, 4, is returned. The group was not enabled, yet its blocks show up in
        // these levels.
        Assert.Equal((3, 2, 4), (space.GetBlockLevel(0, 0, 1), space.GetBlockLevel(0, 0, 3), space.GetBlockLevel(0, 0, -10000)));
        space.DebugGetGridInfo(0, 0, out float height, out int level);
        Assert.Equal((-10000, 4), (height, level));
    }

    [Fact]
    public void Smooth_height_blends_the_cells_within_a_step() {
        SceneSpaceDynamic space = Build("019");
        Assert.Equal(0, space.GetSmoothWalkPos(At(0, 0)).Z);
        // x = 1 is the border between the cells at 0 and 1, so both weigh the same and give 0.5.
        Assert.Equal(0.5f, space.GetSmoothWalkPos(new(1, 0.5f, 0)).Z, 0.001f);
        // The cliff beyond a step and the outside both count as the walker's own height.
        Assert.Equal(0.5f, space.GetSmoothWalkPos(new(2, 0.5f, 0)).Z, 0.001f);
        // Outside the map the position comes back unchanged.
        Assert.Equal(new SpacePosition(-1, 0, 3), space.GetSmoothWalkPos((-1, 0, 3)));
    }

    [Fact]
    public void Straight_walk_follows_the_slope_and_stops_before_a_cliff() {
        SceneSpaceDynamic space = Build("01234.");
        Assert.True(space.DirectWalkFromTo(null, At(0, 0), At(4, 0), out SpacePosition arrive));
        Assert.Equal(At(4, 0, 4), arrive);
        // The last cell lies 4 m lower, more than a step, so the walk ends in cell 4 at height 4.
        Assert.False(space.DirectWalkFromTo(null, At(0, 0), At(5, 0), out arrive));
        Assert.Equal((4, 4f), (arrive.GridPos.X, arrive.Z));
        Assert.False(space.DirectWalkFromToOnBase(At(0, 0), At(5, 0), out arrive));
        Assert.Equal((4, 4f), (arrive.GridPos.X, arrive.Z));
        // The checker is one shared instance. It must let go of the scene after a walk, or it
        // would keep that space alive.
        Assert.Null(SegmentPointCheckerWalkable.ms_Instance.m_kScene);
    }

    [Fact]
    public void Wide_walker_needs_room_on_all_sides() {
        SceneSpaceDynamic space = Build(".....", ".....", ".....", "..#..");
        // A width of 3 needs one free cell on each side. At x = 0 that side is outside the map, so
        // the walk fails before it starts.
        Assert.False(space.DirectWalkFromTo(null, At(0, 2), At(3, 2), out SpacePosition arrive, 3));
        Assert.Equal(At(0, 2), arrive);
        Assert.True(space.DirectWalkFromTo(null, At(1, 2), At(3, 2), out _, 3));
        // Around (1, 1) the walker covers x = 0 to 2 and y = 0 to 2, which includes the blocked
        // (2, 0), so it doesn't leave its first cell.
        Assert.False(space.DirectWalkFromTo(null, At(1, 1), At(3, 1), out arrive, 3));
        Assert.Equal(1, arrive.GridPos.X);
    }

    [Fact]
    public void Walk_between_two_blocked_cells_that_touch_fails() {
        SceneSpaceDynamic space = Build("#.", ".#");
        // The line passes exactly through the corner where the two blocked cells touch, and that
        // must not count as a gap.
        Assert.False(space.DirectWalkFromTo(null, At(0, 0), At(1, 1), out _));
    }

    [Fact]
    public void First_walkable_position_on_a_line() {
        SceneSpaceDynamic space = Build("##..2");
        Assert.True(space.FindFirstWalkableFromTo(null, At(0, 0), At(4, 0), out SpacePosition pos));
        Assert.Equal((2, 0f), (pos.GridPos.X, pos.Z));
        // The condition is asked on top of being walkable: the ground at 0 is passed over and the
        // cell at height 2 is taken.
        Assert.True(space.FindFirstWalkableFromTo(null, At(0, 0), At(4, 0), out pos, point => point.Z > 1));
        Assert.Equal((4, 2f), (pos.GridPos.X, pos.Z));
        // The start may itself be the answer. Its height of 1 is within a step, and it is returned
        // on the ground at 0.
        Assert.True(space.FindFirstWalkableFromTo(null, At(2, 0, 1), At(4, 0), out pos));
        Assert.Equal(At(2, 0), pos);
        Assert.False(space.FindFirstWalkableFromTo(null, At(0, 0), At(1, 0), out pos));
        // If nothing is found, pos holds the start.
        Assert.Equal(At(0, 0), pos);
    }

    [Fact]
    public void Flight_is_stopped_by_floors_and_by_blocks_above_its_level() {
        SceneSpaceDynamic space = Build("..=..");
        Assert.True(space.CheckPassHeight(null, At(0, 0, 1), 9, 0));
        Assert.False(space.CheckPassHeight(null, At(2, 0, 1), 9, 0));

        // Down through the bridge.
        SpacePosition high = At(0, 0, 7);
        SpacePosition low = At(4, 0, 1);
        Assert.False(space.DirectPassFromTo(null, high, low, 0, out SpacePosition arrive, true, 0, false));
        // The flight sinks 6 m over 4 cells, 1.5 m each. At x = 2, where the bridge begins, it is
        // at 7 - 1.5 * 1.5 = 4.75, and within that cell it would cross the floor at 4.
        Assert.Equal((1, 4.75f), (arrive.GridPos.X, MathF.Round(arrive.Z, 2)));
        // With false in place of true the floor is not looked at, and the same line gets through.
        Assert.True(space.DirectPassFromTo(null, high, low, 0, out arrive, false, 0, false));
        Assert.Equal(low, arrive);
        Assert.False(space.DirectPassFromTo(null, At(0, 0, 1), At(4, 0, 1), 0, out _, true, 0, true));

        space.AddDynamic(1, null, [At(3, 0)], null, 5, null);
        space.SetDynamicGroupEnable(1, true);
        // A block of level 5 stops a pass level of 4 and lets 5 through.
        Assert.Equal((false, true), (
            space.CheckInDirectPassFromTo(null, At(0, 0, 1), At(4, 0, 1), 4), space.CheckInDirectPassFromTo(null, At(0, 0, 1), At(4, 0, 1), 5)));
        // Over the bridge it has to rise first.
        Assert.True(space.CheckInDirectPassFromTo(null, At(0, 0, 1), At(2, 0, 6), 5));
        // The flight that has just succeeded ends at height 6, above this ceiling, so only the
        // checker can make it fail now.
        space.DynamicCollision = new Ceiling(5);
        Assert.False(space.CheckInDirectPassFromTo(null, At(0, 0, 1), At(2, 0, 6), 5));
        Assert.False(space.CheckPassHeight(null, At(9, 0, 1), 2, 5));
    }

    /// <summary>
    /// Stops whatever is higher than the given height; exactly at that height is still free.
    /// Walker, place and pass level play no part.
    /// </summary>
    private sealed class Ceiling(float height) : ISpaceCollisionChecker {
        public bool CheckDynamicCollision(object? obj, SpacePosition pos, int passLevel) => pos.Z > height;
        public bool CheckDynamicCollision(object? obj, Vector2 pos2D, float heightLow, float heightHigh, int passLevel) => heightHigh > height;
    }
}
