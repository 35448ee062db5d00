/*
 * Groups of extra heights and blocks are laid over a small grid drawn as a picture, and walk
 * queries show what each group changes. A group is added first and enabled afterwards, and the
 * tests look at the space before and after that step, and again once groups are removed or
 * cleared. The mask tests go one stage further back: CreateDynamicData turns a rectangle of
 * heights into the lists that AddDynamic takes. Bad input is judged by the lines that a
 * RecordingLogger gathers.
 */
using static TqSceneSpace.Tests.GridPicture;

namespace TqSceneSpace.Tests;

public class OverlayTests {
    /// <summary>
    /// Only its identity counts: OnlyFor compares references.
    /// </summary>
    private static readonly object Walker = new();

    [Fact]
    public void Group_takes_effect_when_enabled_and_leaves_nothing_behind() {
        SceneSpaceDynamic space = Build("...", "...");
        // The cell (1, 0) is listed twice, yet its level is read below as 10 and not 20, so
        // duplicates don't add up.
        space.AddDynamic(7, null, [At(1, 0), At(1, 0), At(1, 1)], null, 10, null);
        Assert.True(space.IsWalkable(null, At(1, 0), out _));
        Assert.False(space.IsPositionInGroup(At(1, 0), 7));

        space.SetDynamicGroupEnable(7, true);
        Assert.False(space.IsWalkable(null, At(1, 0), out _));
        // With bStatic the groups are left out and the bare grid answers.
        Assert.True(space.IsWalkable(null, At(1, 0), out _, bStatic: true));
        Assert.True(space.IsPositionInGroup(At(1, 0), 7));
        Assert.Equal((10, 0), (space.GetBlockLevel(1, 0, 0), space.GetBlockLevel(0, 0, 0)));
        // A pass level equal to the block level gets through: 9 is stopped by 10, while 10 is not.
        Assert.Equal((true, false), (space.IsBlocked(null, 1, 0, 10000, 9), space.IsBlocked(null, 1, 0, 10000, 10)));

        // Group 8 is never enabled. Its height still answers below because those queries have no
        // walker.
        space.AddDynamic(8, [At(1, 0, 8)], null, null, 0, null);
        space.RemoveGroup(7);
        Assert.Equal((false, true), (space.HasGroup(7), space.HasGroup(8)));
        Assert.True(space.IsWalkable(null, At(1, 0), out _));
        Assert.True(space.IsWalkable(null, At(1, 0, 8), out _));

        space.ClearDynamic();
        Assert.False(space.IsWalkable(null, At(1, 0, 8), out _));
        // The number 8 can be used again once everything is cleared.
        space.AddDynamic(8, [At(1, 0, 8)], null, null, 0, null);
        Assert.True(space.IsWalkable(null, At(1, 0, 8), out _));
    }

    [Fact]
    public void Disabled_height_is_offered_only_to_queries_without_a_walker() {
        SceneSpaceDynamic space = Build("...");
        space.AddDynamic(1, [At(1, 0, 8)], null, null, 0, null);
        Assert.Equal((true, false), (space.IsWalkable(null, At(1, 0, 8), out _), space.IsWalkable(Walker, At(1, 0, 8), out _)));
        space.SetDynamicGroupEnable(1, true);
        Assert.True(space.IsWalkable(Walker, At(1, 0, 8), out _));
    }

    [Fact]
    public void Checker_decides_for_each_walker() {
        SceneSpaceDynamic space = Build("...");
        // The group is enabled for all, but its block counts only where the checker says yes, so a
        // different object walks through.
        space.AddDynamic(1, null, [At(1, 0)], null, 0, new OnlyFor(Walker));
        space.SetDynamicGroupEnable(1, true);
        Assert.Equal((false, true), (space.IsWalkable(Walker, At(1, 0), out _), space.IsWalkable(new object(), At(1, 0), out _)));
    }

    [Fact]
    public void Bad_entries_are_logged_and_the_others_added() {
        SceneSpaceDynamic space = Build("...");
        using RecordingLogger logger = new();
        // The picture has one row of three cells, so x = 3, x = -0.1, NaN and the block at y = 1
        // lie outside. One good height, one blocked cell and one good block remain, and they must
        // survive their bad neighbours.
        space.AddDynamic(
            1, [new(3, 0, 1), new(-0.1f, 0, 1), new(float.NaN, 0, 1), At(0, 0, 8)], [At(1, 0)],
            [new GridBlockInfo { GridPos = (0, 1) }, new GridBlockInfo { GridPos = (2, 0), Low = -5, High = 5, BlockLevel = 300 }], 300, null);
        Assert.Equal([
            "Error SceneSpaceDynamicSimple.AddDynamic: pos out of bounds: (3, 0, 1)",
            "Error SceneSpaceDynamicSimple.AddDynamic: pos out of bounds: (-0.1, 0, 1)",
            "Error SceneSpaceDynamicSimple.AddDynamic: pos out of bounds: (NaN, 0, 1)",
            "Error SceneSpaceDynamicSimple.AddDynamic: blockLevel: 300 invalid, use 255 instead",
        ], logger.Lines[..4]);
        Assert.StartsWith("Error SceneSpaceDynamicSimple.AddDynamic: pos out of bounds: (0, 1)", Assert.Single(logger.Lines[4..]));
        Assert.True(space.IsWalkable(null, At(0, 0, 8), out _));
        // The level given for the whole group is cut from 300 to 255, whereas the block with a
        // level of its own keeps 300.
        Assert.Equal([(1, 255), (2, 300)], space.DebugGetDynamicBlocks((1, 0), int.MaxValue).Select(block => (block.GridPos.X, block.BlockLevel)));
        // A cell without blocks hands out the shared empty list, not a new one.
        Assert.Same(EmptyList<GridBlockInfo>.Get(), space.DebugGetDynamicBlocks((0, 0), 0));
    }

    [Fact]
    public void Offset_moves_a_group_and_stops_at_its_limits() {
        SceneSpaceDynamic space = Build("...");
        space.AddDynamic(1, [At(1, 0, -450)], null, null, 0, null);
        SceneSpaceDynamicGroup group = space.GetGroup(1)!;
        using RecordingLogger logger = new();
        // The offset stops at 500 m, which is 10000 steps of 0.05 m, so the height ends at -450 +
        // 500 = 50.
        group.AddHeightOffset(600);
        Assert.Equal(["Warn Height offset exceeds maximum value"], logger.Lines);
        Assert.Equal(10000, group.HeightOffsetValue);
        Assert.True(space.IsWalkable(null, At(1, 0, 50), out float height));
        Assert.Equal(50, height);
        // The limit holds for the sum, not for the single change: 500 - 1000.01 is just under
        // -500, so it is cut and a second warning comes.
        group.AddHeightOffset(-1000.01f);
        Assert.Equal((-10000, 2), (group.HeightOffsetValue, logger.Lines.Count));
    }

    [Fact]
    public void Mask_lays_a_surface_with_holes_and_blocks_the_ground_beneath() {
        SceneSpaceDynamic space = Build("....", "....", "....", "....");
        // The -10000 marks a hole. It falls on the cell (2, 2), which gets neither a surface nor a
        // block.
        SpaceWalkableRectMaskData mask = new(2, 2, default, [0, 0, 0, -10000]);
        mask.CreateDynamicData(space, (1, 1, 3), 0, out List<SpacePosition> walkable, out List<GridBlockInfo> blocks, true);
        Assert.Equal([At(1, 1, 3), At(1, 2, 3), At(2, 1, 3)], walkable);
        // The range from -2 to 1 covers the ground at 0 but leaves the surface at 3 free.
        Assert.Equal([(-2f, 1f), (-2f, 1f), (-2f, 1f)], blocks.Select(block => (block.Low, block.High)));

        space.AddDynamic(1, walkable, null, blocks, 0, null);
        space.SetDynamicGroupEnable(1, true);
        // Asked from height 0, the ground would be nearest. It is blocked, so the answer is the
        // surface at 3.
        Assert.True(space.GetNearlyWalkHeight(null, At(1, 1), out float height));
        Assert.Equal(3, height);

        // Low enough to step onto: nothing is blocked. A quarter turn clockwise leads the second row to the right.
        mask = new SpaceWalkableRectMaskData(1, 3, new(0.5f, 0.5f), [1, 1, 1]);
        // The pivot is the centre of the mask's first cell, so that cell stays at (0, 3) while the
        // others swing out to x = 1 and x = 2.
        mask.CreateDynamicData(space, At(0, 3), 90, out walkable, out blocks, true);
        Assert.Equal([At(0, 3, 1), At(1, 3, 1), At(2, 3, 1)], walkable);
        Assert.Empty(blocks);
    }

    [Theory]
    [InlineData(0)]
    [InlineData(90)]
    [InlineData(180)]
    [InlineData(270)]
    [InlineData(-90)]
    public void Plank_stays_straight_when_it_is_turned(float angle) {
        SceneSpaceDynamic space = Build([.. Enumerable.Repeat(new string('.', 21), 21)]);
        // The pivot is the middle of the plank, so its nine cells reach four to each side of (10,
        // 10), well inside the 21 by 21 cells.
        SpaceWalkableRectMaskData plank = new(1, 9, new(0.5f, 4.5f), new float[9]);
        plank.CreateDynamicData(space, At(10, 10), angle, out List<SpacePosition> walkable, out _, false);
        Assert.Equal(9, walkable.Count);
        // At 0 and 180 degrees the plank runs along y and shares one x; at the other angles it
        // shares one y. A rounding slip at the pivot would show as a second value.
        Assert.Single(walkable.Select(place => angle % 180 == 0 ? place.X : place.Y).Distinct());
    }

    [Fact]
    public void Mask_that_cannot_be_laid_yields_nothing() {
        SceneSpaceDynamic space = Build("....");
        using RecordingLogger logger = new();
        // Missing heights leave the length in the message blank, while a short array shows its
        // own. Both give empty results and no exception.
        new SpaceWalkableRectMaskData(2, 2, default, null).CreateDynamicData(space, default, 0, out List<SpacePosition> walkable, out _, true);
        new SpaceWalkableRectMaskData(2, 2, default, new float[3]).CreateDynamicData(space, default, 0, out _, out _, true);
        Assert.Equal([
            "Error [SpaceWalkableRectMaskData] Heights array is invalid: length=, expected=4",
            "Error [SpaceWalkableRectMaskData] Heights array is invalid: length=3, expected=4",
        ], logger.Lines);
        Assert.Empty(walkable);
        // The heights are valid this time, and it is the place, far outside or not a number, that
        // leaves nothing to lay.
        new SpaceWalkableRectMaskData(2, 2, default, new float[4]).CreateDynamicData(space, (1e20f, float.NaN, 0), 0, out walkable, out _, true);
        Assert.Empty(walkable);
    }

    private sealed class OnlyFor(object walker) : ISpaceGroupEnableChecker {
        public bool CheckGroupEnable(object? obj, SceneSpaceDynamicGroup group) => obj == walker;
    }
}
