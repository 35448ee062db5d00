/*
 * Puts a map, and for long ways a net of waypoints, into the shared path finder and asks it as
 * scripts would. Three script arrays are handed over once, and the finder writes paths, cell lists
 * and reachable areas into them, each in its own slot layout. Requests that run on need a player
 * position and repeated calls of DoUpdate, which load blocks and call back with parts of the way.
 * As the finder outlives each test, Dispose takes off the obstacles and the data before the base
 * class cleans up.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Client.Content;
using Client.Navigation;
using Engine;
using Engine.Scenes;
using Vexmoor;

namespace Navigation.Tests;

/// <summary>What scripts ask the path finder of the cells of a scene, and the ways that it finds.</summary>
public sealed class PathFinderTests : NavigationTest {
    /// <summary>
    /// A corner far from the origin, with one side negative, so that mixing up world and map
    /// coordinates would show.
    /// </summary>
    static readonly (int X, int Z) far = (-100, 40);
    readonly Numbers path = new(400), cells = new(100), area = new(100);
    readonly PF_AStar finder;

    public PathFinderTests() {
        finder = PF_AStar.Instance;
        finder.SetLuaHostArr(path);
        finder.SetGridDataLuaHostArr(cells);
        finder.SetReachableAreaTable(area);
    }

    public override void Dispose() {
        // The finder is shared, so obstacles left here would lie on the next test's map.
        finder.ClearReplacers();
        finder.ClearData();
        base.Dispose();
    }

    // The first row and column of a map count as outside.
    void Stand(string picture, (int, int) corner = default, Action<GridMapWriter>? more = null, bool all = true, int blockSize = 30) {
        var writer = Draw(picture, blockSize);
        writer.Corner = corner;
        more?.Invoke(writer);
        var data = DynamicMapData.ParseFromFilePath(Save(writer.Write()), all)!;
        var map = new MapInfo(data.MapHeadInfo.Width, data.MapHeadInfo.Height, data);
        map.InitAStar();
        // The finder takes over the map itself; the Map of the base class stays unset here.
        finder.Use(map, "a_dynamicmapdata.bytes");
    }

    /// <summary>
    /// Slot 1 holds the number of points and each point takes four slots from slot 2 on, with x
    /// first and z third. So the last of n points has x in slot 4n - 2 and z in slot 4n.
    /// </summary>
    string Way => string.Join(' ', Enumerable.Range(0, path.Slots[1]).Select(i => $"{path.Slots[2 + 4 * i]},{path.Slots[4 + 4 * i]}"));

    const string Yard = """
        0000000
        0000000
        0####00
        0000000
        0000000
        """;

    [Fact]
    public void Without_a_map_every_question_has_a_neutral_answer() {
        Assert.True(finder.IsPosInValid(3, 3) && finder.CanArriveTo(1, 1, 2, 2));
        Assert.False(finder.IsInit() || finder.IsWalkable(3, 0, 3) || finder.IsWalkableXZ(new(3, 0, 3)));
        Assert.False(PF_AStar.CheckRayLine(1, 1, 0, 3, 3, 0) || finder.GetNearestValidPos(new(3, 0, 3), 0, 2, out _, out _, out _));
        // The heights have their own answers for "nothing there": -1000, but 0 at the origin, and
        // -1 for the original height.
        Assert.Equal((-1000, 0, -1), (PF_AStar.GetMeshHeightLua(3, 1, 3, true), PF_AStar.GetMeshHeightLua(0, 0, 0, true), PF_AStar.GetOriginalMeshY(3, 0, 3)));
        // A stale count must be set to 0, or a script would read old points as a new way.
        path.Slots[1] = 5;
        finder.FindPathWithShareArr(new(1, 0, 1), new(3, 0, 3));
        Assert.Equal(0, path.Slots[1]);
        var told = new List<string>();
        // Without a map the request gets serial 0 and is answered before the call returns, with
        // progress 1 and no way.
        Assert.Equal(0, finder.FindPathAsync(default, Vector3.One, (serial, progress, way) => told.Add($"{serial} {progress} {way == null}")));
        Assert.Equal(["0 1 True"], told);
    }

    [Theory]
    [InlineData(0, 0)]
    [InlineData(-100, 40)]
    [InlineData(-3, -2)]
    public void Ways_go_round_walls_wherever_the_map_lies(int cornerX, int cornerZ) {
        // The wall covers columns 1 to 4 of row 2. Column 0 counts as outside, so the only way
        // round leads through column 5.
        Stand(Yard, (cornerX, cornerZ));
        Vector3 At(float x, float z) => new(cornerX + x, 0, cornerZ + z);
        finder.FindPathWithShareArr(At(1.5f, 1.5f), At(1.5f, 3.5f));
        Assert.Equal((cornerX + 1, cornerZ + 3), (path.Slots[4 * path.Slots[1] - 2], path.Slots[4 * path.Slots[1]]));
        Assert.Contains($"{cornerX + 5},", Way);
        Assert.False(finder.IsWalkable(cornerX, 0, cornerZ + 1));                        // the first column
        Assert.True(finder.IsWalkable(cornerX + 1.5f, 0, cornerZ + 1));
        Assert.False(finder.CheckDirectWalk(At(2.5f, 1.5f), At(2.5f, 3.5f), out float x, out _, out float z));
        // The walk stops at z 2, the near edge of the wall cell, not at the centre of the cell
        // before it.
        Assert.Equal((cornerX + 2.5f, cornerZ + 2f), (x, z), (a, b) => Math.Abs(a.Item1 - b.Item1) + Math.Abs(a.Item2 - b.Item2) < 0.01f);
        Assert.True(finder.GetNearestValidPos(At(2.5f, 2.5f), 0, 1, out x, out _, out z));
        // From inside the wall the answer is the centre of a free cell in the next row; with a
        // radius of 0 there is none to take.
        Assert.Equal((cornerX + 1.5f, cornerZ + 3.5f), (x, z));
        Assert.False(finder.GetNearestValidPos(At(2.5f, 2.5f), 0, 0, out _, out _, out _));
        // Drawn walls have level 3: a ray of level 3 passes over them, one of level 2 is stopped.
        // A coordinate that is no number gives false.
        Assert.True(PF_AStar.CheckRayLine(cornerX + 2, cornerZ + 1, 0, cornerX + 2, cornerZ + 3, 3));
        Assert.False(PF_AStar.CheckRayLine(cornerX + 2, cornerZ + 1, 0, cornerX + 2, cornerZ + 3, 2));
        Assert.False(PF_AStar.CheckRayLine(cornerX + 2, cornerZ + 1, 0, float.NaN, cornerZ + 3, 3));
        finder.GetAllGridDataByRect(cornerX + 1, cornerZ + 2, cornerX + 1, cornerZ + 3);
        // After the count each cell takes six slots: column, row, two that are 0 here, then
        // walkable as 0 or 1, and the grid level. The first cell is the wall, with 0 and 3.
        Assert.Equal([2, cornerX + 1, cornerZ + 2, 0, 0, 0, 3, cornerX + 1, cornerZ + 3, 0, 0, 1, 0], cells.Slots[1..14]);
        var found = new List<GridData>();
        finder.GetAllGridDataByRect(cornerX + 1, cornerZ + 2, cornerX + 1, cornerZ + 3, found);
        Assert.Equal([(cornerX + 1, cornerZ + 2, false), (cornerX + 1, cornerZ + 3, true)], found.Select(static g => (g.column, g.row, g.Walkable)));
        // The id has to carry negative columns too, such as -97 in the far case.
        Assert.Equal(new(cornerX + 3, cornerZ + 2), PF_AStar.GridIdToPos(PF_AStar.GetGridId(cornerX + 3, cornerZ + 2)));
    }

    [Fact]
    public void What_covers_cells_changes_ways_at_once() {
        Stand(Yard);
        var gate = finder.CreateReplacer();
        // This opens a cell that the map itself has as a wall.
        gate.AddGrid(2, 2, true, 0, 0);
        finder.AddReplacer(gate, false);
        finder.FindPathWithShareArr(new(2.5f, 0, 1.5f), new(2.5f, 0, 3.5f));
        Assert.Equal("2,3", Way);                       // straight through
        var bars = finder.CreateReplacer();
        bars.m_iPriority = 5;
        bars.AddGrid(2, 2, false, 4, 0);
        bars.AddGrid(2, 2, true, 0, 0);                 // the first word counts
        finder.AddReplacer(bars, false);
        // With its higher priority, bars hides the open gate beneath it. Its level 4 stops shots
        // of level 3 and lets those of level 4 pass.
        Assert.False(finder.IsWalkableXZHeight(2, 2, 0) || finder.IsGridShootable(2, 2, 0, 3) || finder.IsShootAbleXZInt(2, 2, 0));
        Assert.True(finder.IsGridShootable(2, 2, 0, 4));
        bars.m_bIsNoObstacle = true;                    // those below don't take over
        Assert.Null(finder.GetReplacer(2, 2));
        // True gives the object back to the pool, which is why the next CreateReplacer returns the
        // same one.
        finder.RemoveReplacer(bars, true);
        Assert.Same(gate, finder.GetReplacer(2, 2));
        Assert.Same(bars, finder.CreateReplacer());
        finder.RemoveReplacer(gate, false);
        // With no obstacle left on the cell, the wall of the map shows again.
        Assert.False(finder.IsWalkableXZHeight(2, 2, 0));
        finder.AddReplacer(gate, false);
        Assert.Contains("重复添加GridReplacer", TakeError());
        bars.AddGrid(2, 2, true, 0, 0);
        finder.AddReplacer(bars, false);
        bars.ClearGrids();                              // it has lost its cells while it covered them
        // The finder cannot go by the obstacle's own cells here, as that list is empty; the cell
        // must be freed all the same.
        finder.ClearReplacers();
        Assert.False(finder.IsWalkableXZHeight(2, 2, 0));
        // Two obstacles without cells may both be added, and they cover nothing.
        finder.AddReplacer(finder.CreateReplacer(), false);
        finder.AddReplacer(finder.CreateReplacer(), false);
        Assert.Null(finder.GetReplacer(2, 2));
    }

    [Fact]
    public void A_wall_that_grows_and_moves_leaves_nothing_behind() {
        Stand("""
            0000
            0000
            0000
            """);
        string Walls() => string.Join(' ', Enumerable.Range(1, 3).Where(x => !finder.IsWalkableXZHeight(x, 1, 0)));
        var wall = finder.CreateReplacer();
        wall.AddGrid(1, 1, false, 0, 0);
        finder.AddReplacer(wall, false);
        wall.AddGrid(2, 1, false, 0, 0);
        // Cells added to an obstacle that already lies there take effect with UpdateReplacer.
        finder.UpdateReplacer(wall);
        Assert.Equal("1 2", Walls());
        finder.RemoveReplacer(wall, true);
        Assert.Same(wall, finder.CreateReplacer());
        wall.AddGrid(2, 1, false, 0, 0);
        finder.AddReplacer(wall, false);
        // The object is reused, so cell 1 from its earlier life would show up here if recycling
        // had kept it.
        Assert.Equal("2", Walls());
        wall.ClearGrids();
        wall.AddGrid(3, 1, false, 0, 0);
        // The update has to free cell 2, which the obstacle no longer lists, as well as cover cell
        // 3.
        finder.UpdateReplacer(wall);
        Assert.Equal("3", Walls());
    }

    [Fact]
    public void A_bridge_is_as_high_as_it_says() {
        Stand("""
            00000
            0888.
            0888.
            """);
        var bridge = finder.CreateReplacer();
        bridge.AddGrid(2, 1, true, 0, 300);
        finder.AddReplacer(bridge, false);
        // The offset of 300 counts as 30 in mesh units, which on ground of 800 gives 830.
        Assert.Equal((830, 30), ((int)finder.GetGridDynamicData(2, 1, 0).MeshY, finder.GetReplacerMeshY(2, 1, 0)));
        finder.FindPathWithShareArr(new(1.5f, 8, 1.5f), new(3.5f, 8, 1.5f));
        Assert.Equal("3,1", Way);                       // not below ground, where nobody could step
        (bridge.m_bUseBaseHeight, bridge.m_fBaseHeight) = (true, 1500);
        // A base height replaces the ground: 1500 counts as 150, and the offset of 30 on top gives
        // 180.
        Assert.Equal((180, 180), ((int)finder.GetGridDynamicData(2, 1, 0).MeshY, finder.GetReplacerMeshY(2, 1, 0)));
    }

    [Fact]
    public void The_ground_has_no_steps_where_one_walks() {
        Stand("""
            000000
            001250
            001110
            000000
            """);
        Assert.Equal(1, finder.GetLerpMeshHeightByXZFloat(2.5f, 1, 2.5f, false));
        // Heights are blended between cell centres. At (2.25, 2.75) the cell of height 1 has a
        // weight of 0.75 along each axis and its neighbours are 0, which gives 0.5625.
        Assert.Equal(0.75f * 0.75f, finder.GetLerpMeshHeightByXZFloat(2.25f, 1, 2.75f, true), 0.001f);
        // An even blend of 2 and 5 would give 2.75; the neighbour that is too high is left out
        // instead.
        Assert.Equal(2, finder.GetLerpMeshHeightByXZFloat(3.75f, 2, 2.5f, true), 0.001f);                    // 5 is too high a step
        // The asked height of 9 is too far from the ground at 1, so there is no answer.
        Assert.Equal(-1000, finder.GetLerpMeshHeightByXZFloat(2.5f, 9, 2.5f, false));
        Assert.Equal(0, LeastAllocated(() => { for (int i = 0; i < 100; i++) finder.GetLerpMeshHeightByXZFloat(2.3f, 1, 2.2f, false); }));
    }

    [Fact]
    public void Layers_are_told_apart_by_height() {
        Stand("""
            00000
            00000
            00000
            """, more: static w => w.Set(2, 1, new(0, true), new(4, false), new(6, true)));
        // The layers lie at 0, 4 and 6. A height of 0.4 is near enough to the first, but 9 is too
        // far from the last and gives -1.
        Assert.Equal((0, 2, 0, -1),
            (finder.GetHeightLayer(2, 0.4f, 1), finder.GetHeightLayer(2, 6, 1), finder.GetHeightLayer(1, 0, 1), finder.GetHeightLayer(2, 9, 1)));
        // The layer count comes on top of 128: 131 stands for three layers and 129 for one.
        Assert.Equal((131, 129), (finder.GetGridLayerCount(2, 1), finder.GetGridLayerCount(1, 1)));
        Assert.True(finder.IsWalkable(2, 6, 1) && !finder.IsWalkable(2, 4, 1) && finder.GetMeshYByXZ(2, 1, 2, out float y) && y == 6);
        finder.GetAllGridDataByRect(2, 1, 2, 1);
        // A single cell is listed once for each of its layers.
        Assert.Equal(3, cells.Slots[1]);
        Assert.Throws<NotImplementedException>(() => finder.IsWaterXZInt(2, 1, 0));
    }

    [Fact]
    public void Ground_that_cannot_be_reached_is_known() {
        Stand("""
            00000000
            00#0#0#0
            00######
            00000000
            00000000
            """);
        // The region of (1, 1) is 0. The pockets in row 3 open to the row above, so they belong to
        // it as well.
        finder.MarkCantArriveRegion(1, 1, 1, 1, 0, 0, 0);
        Assert.Equal((0, 0, 0, 0), (finder.GetRegion(1, 1), finder.GetRegion(7, 1), finder.GetRegion(1, 3), finder.GetRegion(3, 3)));
        Stand("""
            0######
            00#0#00
            00#####
            000000#
            000000#
            """);
        finder.MarkCantArriveRegion(1, 1, 1, 1, 0, 0, 0);
        // Closed pockets get numbers of their own: (3, 3) stands alone as 1, while (5, 3) and (6,
        // 3) touch and share 2.
        Assert.Equal((0, 1, 2, 2), (finder.GetRegion(1, 3), finder.GetRegion(3, 3), finder.GetRegion(5, 3), finder.GetRegion(6, 3)));
        Assert.False(finder.CanArriveTo(1, 1, 3, 3));
        // The goal lies in a closed pocket, so it is drawn back towards the start by 0.25 at a
        // time until it can be reached, which here is in cell (2, 1).
        finder.FindMaxLongPathWithShareArr(new(1.5f, 0, 1.5f), new(5.5f, 0, 3.4f), 0.25f, false);
        Assert.Equal("1,1 2,1 2,1", Way);
        // A step that is zero, negative or too small to move the goal must end with an empty way
        // and not go on for ever.
        foreach (float step in (float[])[0, -1, 1e-9f]) {
            finder.FindMaxLongPathWithShareArr(new(1.5f, 0, 1.5f), new(5.5f, 0, 3.4f), step, false);
            Assert.Equal("", Way);                      // a goal that never comes nearer
        }
        finder.ClearData();
        Assert.True(finder.CanArriveTo(1, 1, 3, 3));
    }

    [Fact]
    public void Cells_in_reach_are_found_step_by_step() {
        Stand("""
            0000000
            0000000
            0000900
            0000000
            0000000
            """);
        finder.UpdateReachableArea(1, 3, 3.5f, 0, 2.5f);
        // Cells round (3, 2) are read row by row. Rows lie seven slots apart, twice the 3 that is
        // passed in plus one, and -1 marks the cell of height 9 at (4, 2).
        Assert.Equal([1, 1, 1, 1, 1, -1, 1, 1, 1], Enumerable.Range(0, 9).Select(i => area.Slots[1 + i % 3 + i / 3 * 7]));
    }

    // ---- long ways, part by part ----

    // Four waypoints along a street: cells, no upper layers, and each with links to the next ones.
    void AddWayPoints(int width, int height, Func<int, int> serves, params int[] places) {
        var words = new List<int>([width, height, width * height]);
        // For each cell, column by column, comes the id of the waypoint that serves it; the order
        // of the two loops is part of the file layout.
        for (int x = 0; x < width; x++) for (int z = 0; z < height; z++) words.Add(serves(x));
        words.AddRange([0, places.Length]);
        for (int i = 0; i < places.Length; i++) {
            // Ids count from 1, so waypoint i + 1 has i and i + 2 as neighbours, and the ends have
            // just one. Each link is a pair of an id and the number 10, which is why the count
            // written below is half the length.
            int[] links = [.. new[] { i, i + 2 }.Where(n => n >= 1 && n <= places.Length).SelectMany(static n => new[] { n, 10 })];
            words.AddRange([i + 1, places[i], 2, 0, 0, links.Length / 2, .. links]);
        }
        var net = new WayPointMapRuntimeData();
        net.ReadFromFile(new FilePtrInfo(FileStreamNI.OpenFile(Save(MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(words)).ToArray()), 0), 0, 0), "");
        // The net goes in beside the map, so Stand has to come first.
        finder.Use(net, "a_waypointruntimedata.bytes");
    }

    [Fact]
    public void A_long_way_is_found_while_somebody_walks_and_blocks_come() {
        string row = new('0', 60);
        // Blocks load only around the player, so the way has to be found while large parts of the
        // map are still missing.
        Stand(string.Join('\n', row, row, row, row, row), far, all: false, blockSize: 10);
        AddWayPoints(60, 5, static x => x / 10 + 1, 5, 15, 25, 35, 45, 55);
        var told = new List<(float Progress, string Way)>();
        // The second request replaces this one, whose callback may then no longer be called.
        int old = finder.FindPathAsync(Place(2), Place(58), (_, _, _) => Assert.Fail("It was given up"));
        int serial = finder.FindPathAsync(Place(2), Place(58), (number, progress, way) =>
            told.Add((progress, string.Join(' ', way!.Select(static p => p.x - far.X)))));
        Assert.Equal(old + 1, serial);
        float at = 2;
        // The walker goes only as far as the way told so far, as a player would. The limit of 600
        // rounds lets a way that gets stuck fail below instead of hanging.
        for (int i = 0; i < 600 && at < 58; i++) {
            finder.SetLocalPlayerPos(far.X + at, far.Z + 2.5f);
            finder.DoUpdate(1 / 30f);
            if (told.Count > 0 && at < int.Parse(told[^1].Way.Split(' ')[^1])) at += 0.5f;
        }
        // A few more rounds after the arrival would show an end that is reported again and again.
        for (int i = 0; i < 5; i++) finder.DoUpdate(1 / 30f);
        // The last part goes from waypoint 45 straight to the goal, so 55 does not appear.
        Assert.Equal((1, "5 15 25 35 45 58"), told[^1]);
        int ends = told.Count(static t => t.Progress == 1 && t.Way.EndsWith(" 58", StringComparison.Ordinal));
        Assert.Equal(2, ends);                          // the last part, and the end once
        finder.CancelFindPath(serial);
        finder.DoUpdate(1);
        finder.FindPathWithShareArr(Place(2), Place(58));
        // To the third, then waypoints.
        Assert.Equal("25 25 35 45 55", string.Join(' ', Way.Split(' ').Select(static p => int.Parse(p.Split(',')[0]) - far.X)));

        static Vector3 Place(float x) => new(far.X + x + 0.5f, 0, far.Z + 2.5f);
    }

    [Fact]
    public void A_request_that_leads_nowhere_ends_once() {
        Stand("0000000000\n0000#00000\n0000#00000\n0000#00000\n0000#00000");
        AddWayPoints(10, 5, static x => x < 5 ? 1 : 2, 2, 7);
        // The map leaves a gap in the top row, at (4, 4). The obstacles close it, though the
        // waypoints still claim a link from one side to the other.
        for (int z = 0; z < 5; z++) {
            var wall = finder.CreateReplacer();
            wall.AddGrid(4, z, false, 3, 0);
            finder.AddReplacer(wall, false);
        }
        int calls = 0;
        // In turn: a goal behind the closed wall, a start off the map, a goal off the map, and one
        // that can be reached. Each has to end, and none may keep calling back.
        foreach (var (from, to) in new[] { (2f, 8f), (-50f, 8f), (2f, 900f), (2f, 3f) }) {
            calls = 0;
            finder.SetLocalPlayerPos(2.5f, 2.5f);
            finder.FindPathAsync(new(from, 0, 2), new(to, 0, 2), (_, _, _) => calls++);
            for (int i = 0; i < 400; i++) finder.DoUpdate(1 / 30f);
            Assert.InRange(calls, 1, 2);                // a part of the way may have been there
        }
    }

    [Fact]
    public void A_request_outlives_the_faults_of_who_asked_but_not_its_scene() {
        int calls = 0;
        for (int scene = 0; scene < 2; scene++) {
            Stand(string.Join('\n', Enumerable.Repeat(new string('0', 60), 5)));
            AddWayPoints(60, 5, static x => x / 10 + 1, 5, 15, 25, 35, 45, 55);
            finder.SetLocalPlayerPos(2.5f, 2.5f);
            // The counter goes up before the exception is thrown, so it shows each call, even the
            // failed ones. The exception ends up in the error log and does not come out of
            // DoUpdate.
            if (scene == 0) finder.FindPathAsync(new(2, 0, 2), new(58, 0, 2), (_, _, _) => throw new InvalidOperationException($"call {++calls}"));
            for (int i = 0; i < 50; i++) finder.DoUpdate(1 / 30f);
            if (scene == 0) Assert.Contains("call 1", TakeError());
            finder.ClearData();
        }
        // After the fault the request is not called again, neither in the remaining rounds nor in
        // the second scene.
        Assert.Equal(1, calls);
    }

    [Fact]
    public void A_walker_tries_the_ways_in_a_scene_without_the_game() {
        string row = new('0', 60);
        Stand(string.Join('\n', row, row, row, row, row));
        AddWayPoints(60, 5, static x => x / 10 + 1, 5, 15, 25, 35, 45, 55);
        // The files hold only their own names as text; the map and the waypoints that are walked
        // come from the two calls above.
        foreach (string name in (string[])["trial", "points"]) File.WriteAllText(Path.Combine(Folders.Shipped, name + ".bytes"), name);
        // The object is made inactive so that names, places and speed are set before the component
        // starts.
        var trial = new SceneObject("trial") { Active = false }.Add<NavPerformanceTest>();
        (trial.DynamicMapDataFileName, trial.WayPointMapName, trial.PointGo, trial.MoveSpeed) = ("trial", "points", new("marker"), 30);
        (trial.StartTrans, trial.TargetTrans) = (new SceneObject("walker").Transform, new SceneObject("goal").Transform);
        (trial.StartTrans.Position, trial.TargetTrans.Position) = (new(2, 0, 2), new(58, 0, 2));
        trial.SceneObject.Active = true;
        // The component starts by copying its files, and the walk may begin only when the second
        // one has arrived.
        Assert.True(App.RunUntil(static () => File.Exists(DynamicMapDataConst.DATA_SAVE_DIR + "points.bytes")));
        trial.StartNav();
        Assert.True(App.RunUntil(() => Vector3.Distance(trial.StartTrans.Position, trial.TargetTrans.Position) < 1), $"{trial.StartTrans.Position}");
        Assert.Equal(58, trial.m_kGoList[trial.m_kPathPointList!.Count - 1].Transform.Position.X);
    }

    [Fact]
    public void What_is_shown_of_a_map_goes_with_it() {
        // The second round has its waypoint elsewhere, so a marker left over from the first map
        // would not pass for the new one.
        for (int map = 1; map < 3; map++) {
            Stand("000\n000\n000");
            var net = new WayPointMapRuntimeData();
            net.WayPointNodeDict[1] = new() { Id = 1, PosX = map, PosZ = 1 };
            finder.Use(net, "a_waypointruntimedata.bytes");
            finder.ShowNavGrid();
            Assert.NotNull(Scene.FindObject($"WayPoint_ID1_Pos({map},1)"));
            finder.ClearData();
            // Clearing the data takes the shown grid out of the scene as well.
            Assert.Null(Scene.FindObject("SceneGrid_Astar"));
        }
    }
}
