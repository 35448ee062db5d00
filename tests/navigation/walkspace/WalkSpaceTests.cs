/*
 * Checks the static scene queries of TqSpace: heights, walkability, ways, regions, corners,
 * dynamic surfaces and air walls. A test usually draws a small map as text, makes it the current
 * scene with Stand or Use, asks its questions and compares the answers. Some answers come back as
 * return values and out parameters, others as integers in shared arrays, which the constructor
 * registers before a test and the test then reads slot by slot. Scene and arrays are static state
 * of TqSpace, so Dispose clears the data after each test.
 */
using System.Numerics;
using Client.Navigation;
using TqSceneSpace;
using static Client.Navigation.TqSpace;

namespace Navigation.Tests;

/// <summary>What scripts ask about the scene they are in.</summary>
public sealed class WalkSpaceTests : NavigationTest {
    /// <summary>
    /// Results start at slot 1, which for ways and cell lists holds the number of entries; the
    /// entries follow from slot 2. The area has no count: its values begin at slot 1.
    /// </summary>
    readonly Numbers path = new(200), cells = new(200), area = new(121);

    /// <summary>
    /// xUnit makes a new instance for every test, so the arrays are new each time and have to be
    /// registered again with the static TqSpace.
    /// </summary>
    public WalkSpaceTests() {
        SetSharedPathDataAccess(path);
        SetSharedGridDataAccess(cells);
        SetSharedReachableAreaAccess(area);
    }

    public override void Dispose() {
        ClearData();
        base.Dispose();
    }

    /// <summary>
    /// Turns a picture into a grid. A digit is walkable ground of that height, '#' is a cell 3.2
    /// high that cannot be walked on, and '.' gets no height at all. The first line sets the width,
    /// so no line may be shorter.
    /// </summary>
    static SceneSpaceStatic Draw(string picture, out int width) {
        string[] lines = picture.Split('\n', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);
        var grid = new SceneSpaceStatic(width = lines[0].Length, lines.Length, "");
        // The last line of the picture is z = 0, so north is up: in a picture of two lines, z = 1
        // reads lines[^2], the upper one.
        for (int z = 0; z < lines.Length; z++)
            for (int x = 0; x < width; x++)
                if (lines[^(z + 1)][x] is var sign and not '.') grid.AddHeight(x, z, sign == '#' ? 3.2f : sign - '0', sign != '#');
        return grid;
    }

    static void Stand(string picture) => Use(Draw(picture, out _));

    /// <summary>
    /// Reads the way from the shared array. A point takes four slots, x, y and z in hundredths and
    /// then a kind, so point 1 starts at slot 6 and a stored 650 means 6.5. The array is read anew
    /// at each call; keep a copy before asking for another way.
    /// </summary>
    Vector3[] Way => [.. Enumerable.Range(0, path.Slots[1]).Select(i =>
        new Vector3(path.Slots[2 + 4 * i], path.Slots[3 + 4 * i], path.Slots[4 + 4 * i]) / 100)];

    [Fact]
    public void Without_a_scene_every_question_has_a_neutral_answer() {
        Vector3 from = new(1, 2, 3), to = new(4, 5, 6);
        // A stale count, to show that a search without a scene resets it to 0 and leaves no old
        // way to be read.
        path.Slots[1] = 9;
        Assert.False(IsWalkable(from) || IsWalkable(1, 1) || CheckIndirectPass(from, to, 1) || SearchWalkableAround(from, 5, out _, 0));
        Assert.Equal((InValidHeight, InValidHeight, InValidHeight), (GetHighestWalkHeight(1, 1), GetNearlyWalkHeight(from, true), GetBaseHeight(1, 1)));
        // With no scene the two line checks end at different places: CheckDirectWalk stays at the
        // start, HitBlock gives back the goal.
        Assert.False(CheckDirectWalk(from, to, out float x, out float y, out float z));
        Assert.Equal(from, new Vector3(x, y, z));
        Assert.False(HitBlock(from, to, 1, out x, out y, out z));
        Assert.Equal(to, new Vector3(x, y, z));
        Assert.True(CanArriveTo(0, 0, 1, 1));
        GenericFindPathWithShareArr(from, to, 0.1f);
        Assert.Equal(0, path.Slots[1]);
        Assert.Equal(-1, EstimateWalkablePathLength(from, to));
        Assert.False(CheckDirectWalkWithCornerClamp(from, to, out _, out _, out _) || DetectPosSafeDiagnal(1, 1, 1));
    }

    [Fact]
    public void Heights_are_those_of_the_cell() {
        Stand("""
            12#
            1..
            """);
        // Height queries at x = -0.5 still answer with cell 0, though IsWalkable rejects the same
        // place below. The wall at (2, 1) has no walk height, but GetBaseHeight does report its
        // 3.2.
        Assert.Equal((1, InValidHeight, 2, InValidHeight),
            (GetHighestWalkHeight(-0.5f, 1), GetHighestWalkHeight(2, 1), GetHighestWalkHeight(1.9f, 1), GetHighestWalkHeight(9, 9)));
        Assert.False(IsWalkable(-0.5f, 1));
        Assert.Equal(3.2f, GetBaseHeight(2, 1), 0.01f);
        // An empty cell inside the map and a place outside it have different base heights.
        Assert.Equal((HeightBase, -10000f), (GetBaseHeight(1, 0), GetBaseHeight(3, 0)));
        Assert.True(SearchWalkableAround(new(2.5f, 2, 1.5f), 5, out var found, 0));
        Assert.Equal(new(1.5f, 2, 1.5f), found);
        Assert.False(SearchWalkableAround(new(2.5f, 2, 1.5f), 1, out found, 2));
        GetAllGridDataByRect(1, 1, 9, 1);
        // A cell takes six slots here: x, z, the height in thousandths, and a fifth that is 1 for
        // ground and 0 for the wall. The rectangle reaches to x = 9, but cells beyond the map are
        // left out, so the count is 2.
        Assert.Equal([2, 1, 1, 2000, 0, 1, 0, 2, 1, 3200, 0, 0, 0], cells.Slots[1..14]);
        GetAllGridDataByRect(2, 0, 1, 0);
        Assert.Equal(0, cells.Slots[1]);
        GetTargetNearGridDataByAngle(0, 0, 1, Vector3.UnitZ, 90, 2, 2);         // ahead, to the left and to the right
        Assert.Equal([(0, 1), (0, 0), (1, 0)], Enumerable.Range(0, cells.Slots[1]).Select(i => (cells.Slots[2 + 6 * i], cells.Slots[3 + 6 * i])));
    }

    [Fact]
    public void A_map_may_lie_anywhere_in_the_world() {
        // The pair is the world position of the grid's first cell. World x = -8.5 lies 1.5 from
        // -10 and so falls into cell 1, of height 2.
        Use(Draw("12", out _), (-10, 20));
        Assert.Equal((1, 2, InValidHeight), (GetHighestWalkHeight(-10, 20), GetNearlyWalkHeight(new(-8.5f, 2, 20.5f), true), GetHighestWalkHeight(0, 0)));
        Assert.Equal((1, 2), (GetHighestWalkHeight(-9.5f, 20.5f), GetHighestWalkHeight(-8.5f, 20.5f)));
        Assert.True(IsWalkable(-9.5f, 20.5f) && CanArriveTo(-10, 20, -9, 20) && DetectPosSafeDiagnal(-9.4f, 1, 20.5f));
        // The start is walkable itself, yet the neighbour is found: with 1 as the last argument
        // the own cell does not count.
        Assert.True(SearchWalkableAround(new(-8.5f, 2, 20.5f), 3, out var found, 1));
        Assert.Equal(new(-9.5f, 1, 20.5f), found);
        GenericFindPathWithShareArr(new(-9.5f, 1, 20.5f), new(-8.5f, 2, 20.5f), 0.1f);
        Assert.Equal(new(-8.5f, 2, 20.5f), Way[^1]);
        GetAllGridDataByRect(-10, 20, -9, 20);
        Assert.Equal([2, -10, 20, 1000, 0, 1, 0, -9, 20, 2000, 0, 1, 0], cells.Slots[1..14]);
    }

    [Fact]
    public void A_way_goes_round_walls_and_cuts_corners() {
        Stand("""
            1111111
            1#####1
            1#111#1
            1#1#1#1
            1111111
            """);
        GenericFindPathWithShareArr(new(0.5f, 1, 0.5f), new(6.5f, 1, 4.5f), 0.1f);
        var way = Way;
        Assert.Equal((new(0.5f, 1, 0.5f), new(6.5f, 1, 4.5f)), (way[0], way[^1]));
        // Corners may be cut only as far as each leg can still be walked in a straight line. Along
        // cell centres the way measures 6 + 4 = 10, hence the range below.
        for (int i = 1; i < way.Length; i++) Assert.True(CheckDirectWalk(way[i - 1], way[i], out _, out _, out _));
        Assert.InRange(EstimateWalkablePathLength(way[0], way[^1]), 9, 10.5f);

        GenericFindPathWithShareArr(new(0.5f, 1, 0.5f), new(3.5f, 1, 1.5f), 0.1f);             // into a wall: as near as one gets
        Assert.True(Way.Length > 0);
        GenericFindPathWithShareArr(new(3.5f, 1, 1.5f), new(0.5f, 1, 0.5f), 0.1f);             // out of one
        Assert.Empty(Way);
        GenericFindPathWithShareArr(way[0], way[0], 0.1f);
        // Assert.All also passes on an empty way, so a search from a place to itself may give no
        // points or just that place.
        Assert.All(Way, p => Assert.Equal(way[0], p));
    }

    [Fact]
    public void Whoever_follows_a_way_stays_on_the_ground() {
        Stand("1112345555");
        var way = FindWay(new(0.5f, 1, 0.5f), new(9.5f, 5, 0.5f))!;
        Assert.Equal((new(0.5f, 1, 0.5f), 9.5f), (way[0], way[^1].X));
        // Each step of the slope is 1 high, so a tolerance of 0.6 lets a point lie between two
        // steps but not a whole step off.
        foreach (var p in way) Assert.Equal(GetHighestWalkHeight(p.X, p.Z), p.Y, 0.6f);
        Assert.Null(FindWay(new(0.5f, 1, 0.5f), new(50, 1, 0.5f)));
    }

    [Fact]
    public void An_island_is_no_goal() {
        Stand("""
            111.1
            111.1
            """);
        // Region data lets CanArriveTo tell the island from the mainland. Once it is cleared,
        // CanArriveTo answers yes even for the island, and only the search, with its -1, shows
        // that no way exists.
        BuildRegionData(default, false);
        Assert.True(CanArriveTo(0, 0, 2, 1));
        Assert.False(CanArriveTo(0, 0, 4, 1) && EstimateWalkablePathLength(new(0.5f, 1, 0.5f), new(4.5f, 1, 0.5f)) > 0);
        ClearRegionData();
        Assert.True(CanArriveTo(0, 0, 4, 1));
        Assert.Equal(-1, EstimateWalkablePathLength(new(0.5f, 1, 0.5f), new(4.5f, 1, 0.5f)));
    }

    /// <summary>A terrace too high for a step, and an island.</summary>
    [Theory]
    [InlineData(0.5f, 0.5f, 9, 0.5f)]
    [InlineData(2.5f, 5, 9, 1.99f)]
    [InlineData(4.5f, 1, 9, 1.99f)]
    [InlineData(4.5f, 1, 2, -1)]
    public void The_nearest_place_that_one_gets_to_is_known_without_a_search(float x, float y, float farthest, float nearest) {
        Stand("""
            115.1
            115.1
            """);
        // A negative nearest stands for no answer. Both the terrace and the island lead to x =
        // 1.99, just inside the last cell within reach; from the island at 4.5 that is 2.51 away,
        // so a farthest of 9 finds it and 2 does not.
        Assert.Equal(nearest >= 0, FindReachable(new(0.5f, 1, 0.5f), new(x, y, 0.5f), farthest, out float foundX, out _, out float foundZ));
        if (nearest >= 0) Assert.Equal((nearest, 0.5f), (foundX, foundZ));
        Assert.False(FindReachable(new(3.5f, 1, 0.5f), new(x, y, 0.5f), farthest, out _, out _, out _));       // from where nobody can stand
    }

    [Fact]
    public void A_long_way_is_worked_out_in_parts() {
        string hills = string.Concat(Enumerable.Repeat("11112222333344443333222", 9))[..200];
        Stand(string.Join('\n', Enumerable.Repeat(hills, 4)));
        // Ten way points in a chain, 20 apart, each linked to the one before and the one after.
        // The links at the two ends name ids 0 and 11, which do not exist. Monster 70 is at ids 4
        // and 8 (i = 3 and 7).
        var data = new WayPointMapRuntimeData();
        for (int i = 0; i < 10; i++)
            data.WayPointNodeDict[(uint)i + 1] = new() {
                Id = (uint)i + 1, PosX = 10 + 20 * i, PosZ = 1 + i % 2,
                LinkDataList = [new() { TargetId = i, Cost = 20 }, new() { TargetId = i + 2, Cost = 20 }],
                MonsterIdDict = i % 4 == 3 ? new() { [70] = 0 } : null
            };
        Assert.True(_importWayPointsRuntimeData(data));
        var end = new Vector3(199, GetHighestWalkHeight(199, 1), 1);
        GenericFindPathWithShareArr(new(1, 1, 1), end, 0.1f);
        // The fourth slot tells the parts of a long way apart: 0 marks the detailed points, which
        // come first, and the coarse ones after them are numbered 1, 2, 3 and so on.
        int[] kinds = [.. Enumerable.Range(0, path.Slots[1]).Select(i => path.Slots[5 + 4 * i])];
        int detailed = kinds.Count(static k => k == 0);
        Assert.True(detailed >= 2 && kinds.Length > detailed);
        Assert.Equal(Enumerable.Range(1, kinds.Length - detailed), kinds[detailed..]);
        Assert.Equal(GetHighestWalkHeight(Way[detailed - 1].X, Way[detailed - 1].Z), Way[detailed - 1].Y, 0.1f);       // whoever is there can ask again
        Assert.Equal(198, EstimateWalkablePathLength(new(1, 1, 1), end), 120f);

        SetSharedMonsterWayPointsAccess(cells);
        Assert.True(FindNearestMonsterWayPoints(190, 1, 70, true));
        // The count, then the ids with the nearest first: from x = 190, point 8 at x = 150 comes
        // before point 4 at x = 70.
        Assert.Equal([2, 8, 4], cells.Slots[1..4]);
        GetWayPointPos(8, out int x, out int z);
        Assert.Equal((150, 2), (x, z));
        Assert.False(FindNearestMonsterWayPoints(190, 1, 71, true));
        GetWayPointPos(77, out x, out z);
        Assert.Equal((0, 0), (x, z));
    }

    [Fact]
    public void What_can_be_reached_stands_in_rows_round_the_player() {
        Stand("""
            11111
            1#114
            1#111
            """);
        // A mark in the last slot, which the small updates below must leave alone.
        area.Slots[^1] = 7;
        // The first argument is the reach in cells, and the player's own cell lands at column and
        // row of that number. Rows are always 11 slots apart, so with reach 1 her cell is slot 1 +
        // 1 + 11 = 13.
        UpdateReachableArea(1, 5, 1.5f, 0, 1.5f);
        Assert.Equal((1, -1, -1), (area.Slots[1 + 11 + 1], area.Slots[1 + 11 * 2 + 1], area.Slots[1]));             // in a wall only her own cell is in reach
        UpdateReachableArea(2, 5, 2.5f, 1, 1.5f);
        int At(int i, int j) => area.Slots[1 + i + 11 * j];
        // With reach 2 around cell (2, 1), At(i, j) is map cell (i, j - 1). At(1, 2) is the wall,
        // At(0, 3) is reached by going round it, and At(4, 2) is the cell of height 4, too high to
        // step on.
        Assert.Equal((1, -1, 1, 1, -1, 7), (At(2, 2), At(1, 2), At(0, 3), At(3, 1), At(4, 2), area.Slots[^1]));
        // Reach 9 needs more rows than the array holds, and the caller gets the exception.
        Assert.Throws<IndexOutOfRangeException>(() => UpdateReachableArea(9, 5, 2, 1, 1));
    }

    [Theory]
    [InlineData(0.9f, 0.1f, 0.2f, 0.8f, 0.525f, 0.475f)]
    [InlineData(0.2f, 0.8f, 0.9f, 0.1f, 0.9f, 0.1f)]             // safe already
    [InlineData(0.1f, 0.1f, 0.8f, 0.8f, 0.8f, 0.8f)]             // along the diagonal
    public void A_move_into_a_corner_ends_at_its_diagonal(float fromX, float fromZ, float x, float z, float endX, float endZ) {
        // In a north-west corner the safe side is x - z of at least 0.05. The first move goes from
        // a difference of 0.8 to -0.6 and is cut where it reaches 0.05, at (0.525, 0.475). The
        // third runs parallel to the diagonal, never crosses that limit and keeps its end.
        ClampToSafeDiagonal(ref x, ref z, CornerType.NorthWest, 0, 0, fromX, fromZ);
        Assert.Equal((endX, endZ), (MathF.Round(x, 3), MathF.Round(z, 3)));
    }

    [Fact]
    public void Corners_have_a_safe_side() {
        Stand("""
            #####
            #1#11
            11111
            ##1##
            """);
        // The types follow from the blocked sides: (1, 2) is open only to the south, (1, 1) has a
        // wall on one side only, and (3, 2) is closed to the north and west. At (2, 0) the edge of
        // the map counts as a wall.
        Assert.Equal((CornerType.ThreeWallsSouth, CornerType.None, CornerType.ThreeWallsNorth, CornerType.NorthWest),
            (DetectCornerType(1, 2), DetectCornerType(1, 1), DetectCornerType(2, 0), DetectCornerType(3, 2)));
        Assert.True(DetectPosSafeDiagnal(3.6f, 1, 2.5f) && DetectPosSafeDiagnal(2.5f, 1, 0.56f));
        Assert.False(DetectPosSafeDiagnal(3.5f, 1, 2.5f) || DetectPosSafeDiagnal(2.5f, 1, 0.54f));
        Assert.False(CheckDirectWalkWithCornerClamp(new(4.5f, 1, 1.5f), new(2.5f, 1, 3.5f), out float x, out float y, out float z));
        Assert.True(DetectPosSafeDiagnal(x, y, z));
        // Cell (2, 1) has a wall only to the north and so is no corner: there is nothing to move,
        // and the answer is false.
        Assert.False(TryFixPosSafeDiagonal(2.5f, 1, 1.5f, 1, 0, out _, out _, out _));
        Assert.True(TryFixPosSafeDiagonal(3.1f, 1, 2.9f, 1, 0, out x, out _, out z));
        Assert.True(DetectPosSafeDiagnal(x, 1, z));
        Assert.True(LineSegmentIntersection(0, 0, 1, 1, 0, 1, 1, 0, out x, out z, out float t1, out float t2));
        Assert.Equal((0.5f, 0.5f, 0.5f, 0.5f), (x, z, t1, t2));
        // These two segments are parallel, so there is no intersection and t1 takes the value
        // T_UNLIMIT.
        Assert.False(LineSegmentIntersection(0, 0, 1, 1, 0, 1, 1, 2, out _, out _, out t1, out _));
        Assert.Equal(T_UNLIMIT, t1);
    }

    [Fact]
    public void Who_pushes_into_a_corner_stays_in_the_room() {
        const int size = 24;
        var grid = new SceneSpaceStatic(size, size, "");
        // Leaving out columns 13 and 14 and row 5 makes a room whose corner is at (15, 6). The
        // walks start inside it and push towards that corner.
        for (int x = 0; x < size; x++) for (int z = 0; z < size; z++) if (x is not (13 or 14) && z != 5) grid.AddHeight(x, z, 1, true);
        Use(grid);
        // The seed differs from run to run and is part of the failure message, so a failed walk
        // can be repeated by putting that seed here.
        int seed = Environment.TickCount;
        var random = new Random(seed);
        for (int walk = 0; walk < 300; walk++) {
            var at = new Vector3(15.5f + 3 * random.NextSingle(), 1, 6.5f + 3 * random.NextSingle());
            for (int step = 0; step < 100; step++) {
                float angle = MathF.PI * (1 + random.NextSingle() / 2);                         // towards smaller x and z
                // The result is ignored on purpose: a blocked move still reports where she ends
                // up, and the next step starts there.
                CheckDirectWalkWithCornerClamp(at, at + new Vector3(MathF.Cos(angle), 0, MathF.Sin(angle)) * 0.1f, out float x, out float y, out float z);
                at = new(x, y, z);
                Assert.True(at is { X: >= 14.99f, Z: >= 5.99f }, $"She came to {at} (seed {seed}, walk {walk}, step {step})");
            }
        }
    }

    [Fact]
    public void A_way_to_a_bridge_ends_on_it_and_not_below() {
        // A bridge four metres high over flat ground, with a ramp at both ends.
        var grid = new SceneSpaceStatic(60, 40, "");
        float Deck(int x) => Math.Min(4, Math.Min((x - 9) * 0.4f, (50 - x) * 0.4f));
        bool IsBridge(int x, int z) => z is 18 or 19 or 20 && x is >= 10 and < 50;
        for (int x = 0; x < 60; x++)
            for (int z = 0; z < 40; z++) {
                // Ground lies under the bridge only where the deck is at least 2.4 high. At x = 12
                // the deck is at 1.2 and is the only layer; at x = 20 it is at 4 and the cell has
                // two layers.
                if (!IsBridge(x, z) || Deck(x) >= 2.4f) grid.AddHeight(x, z, 0, true);
                if (IsBridge(x, z)) grid.AddHeight(x, z, Deck(x), true);
            }
        Use(grid);
        int seed = Environment.TickCount;
        var random = new Random(seed);
        for (int i = 0; i < 200; i++) {
            // The start is on the flat ground on either side of the bridge, z 0 to 16 or 22 to 38,
            // never under it. The goal is on the level part of the deck.
            Vector3 ground = new(22 + 16 * random.NextSingle(), 0, random.Next(2) * 22 + 16 * random.NextSingle());
            Vector3 top = new(20 + 19 * random.NextSingle(), 4, 18.2f + 2.6f * random.NextSingle());
            GenericFindPathWithShareArr(ground, top, 0.1f);
            var way = Way;
            CheckDirectWalk(way[^2], way[^1], out float x, out float y, out float z);
            // Only an end below the goal fails: she must stand higher than 2, or be more than 1
            // away from the goal on the map. A way that stops short is accepted.
            Assert.True(y > 2 || Vector2.Distance(new(x, z), new(top.X, top.Z)) > 1,
                $"From {ground} to {top} she came to {x}, {y}, {z} (seed {seed}, way {i}): {string.Join(' ', way)}");
        }
    }

    [Fact]
    public void Questions_allocate_nothing() {
        Stand(string.Join('\n', Enumerable.Repeat(new string('1', 60), 60)));
        Vector3 from = new(3, 1, 3), to = new(50, 1, 40);
        float sum = 0;
        Assert.Equal(0, LeastAllocated(() => {
            for (int i = 0; i < 50; i++) {
                sum += GetNearlyWalkHeight(from, true) + GetHighestWalkHeight(i, 3);
                sum += (IsWalkable(to) ? 1 : 0) + (CheckDirectWalk(from, to, out _, out _, out _) ? 1 : 0);
            }
            SearchWalkableAround(from, 5, out _, 0);
            UpdateReachableArea(3, 5, 30, 1, 30);
        }));
        // A sum above zero shows that the measured queries did find ground and did not just return
        // early.
        Assert.True(sum > 0);
    }

    [Fact]
    public void The_map_can_be_shown_and_goes_with_the_scene() {
        Stand("12#");
        DebugShow();
        // Showing twice must not leave a second set behind: after the single DebugHide below, no
        // such object may be found.
        DebugShow();
        TestFindPath(new(0.5f, 1, 0.5f), new(1.5f, 2, 0.5f));
        Engine.App.RunFrames(1);
        // The shown grid is hit only when the ray asks for all layers; with the default layers it
        // must not get in the way.
        Assert.True(Engine.Collisions.Physics.RayCast(new(new(0.5f, 9, 0.5f), -Vector3.UnitY), out _, layers: ~0));
        Assert.False(Engine.Collisions.Physics.RayCast(new(new(0.5f, 9, 0.5f), -Vector3.UnitY), out _));             // nobody walks on it
        DebugHide();
        Assert.Null(Engine.Scenes.Scene.FindObject("TqSpaceGrids", true));
        DebugShow();
        ClearData();
        Assert.Null(Engine.Scenes.Scene.FindObject("TqSpaceGrids", true));
    }

    [Fact]
    public void A_surface_goes_with_all_its_files_and_comes_again() {
        Stand("""
            0#
            0#
            """);
        var plank = new SpaceWalkableRectMaskData(1, 1, default, [0]);
        // The second round shows that the same id can be used again after its removal.
        for (int round = 0; round < 2; round++) {
            _addDynamicMaskToScene(7, new(1.5f, 0, 0.5f), 0, "plank", plank);
            _addDynamicMaskToScene(7, new(1.5f, 0, 1.5f), 0, "board", plank);
            Assert.True(IsWalkable(new(1.5f, 0, 0.5f)) && IsWalkable(new(1.5f, 0, 1.5f)));
            Assert.False(IsClosed(new(1.5f, 0, 0.5f)));
            // Both surfaces were added under id 7 with different names, and one call takes them
            // both away.
            RemoveDynamicMask(7);
            Assert.False(IsWalkable(new(1.5f, 0, 0.5f)) || IsWalkable(new(1.5f, 0, 1.5f)));
        }
    }

    [Fact]
    public void Targets_are_where_scripts_say_or_nowhere() {
        Stand("0000");
        using var env = new Client.Scripts.LuaEnv();
        (bool, int, float) Nearest(string targets) {
            using var table = (Client.Scripts.LuaTable)env.DoString($"return {targets}")[0]!;
            return (FindMostReachableTarget(new(0.5f, 0, 0.5f), table, 0, 0, out float x, out _, out _, out int target), target, x);
        }
        // The index counts from 0 and passes over entries that are no tables: 'nothing' is left
        // out, so the third entry has index 1. It wins because 2.5 is nearer to the start at 0.5
        // than 3.5. Numbers written as strings are accepted, but 0/0 is refused with an error.
        Assert.Equal((true, 1, 2.5f), Nearest("{ { x = 3.5, y = 0, z = 0.5 }, 'nothing', { x = '2.5', y = 0, z = '0.5' } }"));
        Assert.Contains("x must be a number", Assert.ThrowsAny<Exception>(() => Nearest("{ { x = 0/0, y = 0, z = 0.5 } }")).Message);
    }

    [Fact]
    public void Air_walls_close_cells_and_open_them_again() {
        using var env = new Client.Scripts.LuaEnv();
        Use(Draw("""
            000
            0#0
            000
            """, out _), (-10, 20));
        using var places = (Client.Scripts.LuaTable)env.DoString("return { { x = -9.5, y = 0, z = 20.5 } }")[0]!;
        SyncAirWallPoints(5, places, false);
        ShowAirWallEffect(5);
        // Giving the points and showing the effect closes nothing yet; the row stays open until
        // AddAirWall.
        Assert.True(CheckDirectWalk(new(-9.9f, 0, 20.5f), new(-7.5f, 0, 20.5f), out _, out _, out _));
        AddAirWall(5, 2);
        Assert.False(CheckDirectWalk(new(-9.9f, 0, 20.5f), new(-7.5f, 0, 20.5f), out _, out _, out _));
        // Clearing the effects does not forget the points given for id 5, so showing them again
        // works without another SyncAirWallPoints.
        SceneAirWallEfffectController.Instance.Clear();
        ShowAirWallEffect(5);
        Assert.True(SceneAirWallEfffectController.Instance.HasReplacer(5));
        RemoveAirWall(5);
        Assert.True(CheckDirectWalk(new(-9.9f, 0, 20.5f), new(-7.5f, 0, 20.5f), out _, out _, out _));
        ClearDynamic();
        Assert.False(SceneAirWallEfffectController.Instance.HasReplacer(5));
    }
}
