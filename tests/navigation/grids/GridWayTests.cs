/*
 * Draws a map, searches it and compares the way as text, or sends a ray over it and looks where it
 * ended. PathFind has three outcomes that the tests keep apart: false, true with an empty path,
 * and true with points. The points and the grid records behind a search come from pools, so
 * whoever takes them has to give them back. Heights matter throughout, as a start or goal names a
 * height as well as a cell.
 */
using Client.Navigation;
using Vexmoor.Base;

namespace Navigation.Tests;

/// <summary>Ways and rays over a grid map.</summary>
public sealed class GridWayTests : NavigationTest {
    string Way(Point from, Point to, bool diagonal = true, bool turns = false) {
        var path = new List<Point>();
        // "none" means that the request was refused, as with a goal in a wall or off the map. An
        // empty string means that it was taken but gave no points, either because nothing leads
        // there or because one is there already.
        if (!Map!.PathFind(from, to, path, diagonal, turns)) return "none";
        string way = string.Join(' ', path.Select(static p => $"{p.x},{p.z}"));
        // The points belong to the pool, so they go back only once the text has been made from
        // them.
        path.ForEach(HObjectPool<Point>.Push);
        return way;
    }

    /// <summary>
    /// The height is passed in hundredths; the default of 1 m fits cells drawn as 1.
    /// </summary>
    static Point At(int x, int z, float y = 1) => new(x, z, 0, (short)(y * 100));

    [Fact]
    public void A_way_leads_round_walls_and_never_over_a_corner() {
        Open(Draw("""
            11111
            1###1
            11111
            """));
        // Diagonal steps are allowed, yet (0, 1) to (1, 2) would brush the wall at (1, 1), so the
        // way goes through (0, 2). With turns on, only the bends and the goal are listed.
        Assert.Equal("0,1 0,2 1,2 2,2", Way(At(0, 0), At(2, 2)));
        Assert.Equal("0,2 2,2", Way(At(0, 0), At(2, 2), turns: true));
        Assert.Equal("4,0", Way(At(0, 0), At(4, 0), turns: true));
        Assert.Equal("", Way(At(1, 0), At(1, 0)));                      // there already
        Assert.Equal("none", Way(At(0, 0), At(2, 1)));                  // into the wall
        Assert.Equal("none", Way(At(0, 0), At(9, 9)));
        Assert.Equal("none", Way(At(-1, 0), At(1, 0)));
    }

    [Theory]
    [InlineData("13", "1,0")]
    [InlineData("14", "")]
    [InlineData("1.1", "")]
    public void Steps_are_at_most_two_metres_high(string picture, string way) {
        Open(Draw(picture));
        // The goal takes its height from the last digit. From 1 to 3 is two metres and works; from
        // 1 to 4 is three and gives an empty way.
        Assert.Equal(way, Way(At(0, 0), At(picture.Length - 1, 0, picture[^1] - '0')));
        Errors.Clear();
    }

    [Fact]
    public void One_bridge_has_a_way_over_it_and_another_under_it() {
        var writer = Draw("""
            1161111
            1161111
            1151111
            """);
        // This one cell has ground at 1 and a deck at 6. Ways along the row use the ground, ways
        // along the column come from 5 and 6 and use the deck.
        writer.Set(2, 1, new(1, true), new(6, true));
        Open(writer);
        Assert.Equal("1,1 2,1 3,1", Way(At(0, 1), At(3, 1)));
        Assert.Equal("2,1 2,2", Way(At(2, 0, 5), At(2, 2, 6)));
        Assert.Equal("", Way(At(0, 0), At(2, 2, 6)));                   // nothing leads up
    }

    [Fact]
    public void A_window_keeps_the_search_near() {
        Open(Draw("""
            1111111
            1#####1
            1#111#1
            11#1#11
            """));
        // The only way leads over the top row, three rows away from start and goal. The limit
        // below shuts that row out, so the same request comes back empty.
        Assert.NotEqual("", Way(At(0, 0), At(6, 0)));
        Map!.SetLimitSearchInfoSeparate(true, 0, 1);
        Assert.Equal("", Way(At(0, 0), At(6, 0)));
        Map.ResetSearchLimitToDefault();
        // With the limit switched off, its size no longer matters.
        Map.SetLimitSearchInfo(false, 1);
        Assert.NotEqual("", Way(At(0, 0), At(6, 0)));
    }

    [Fact]
    public void Searches_leave_nothing_behind_and_allocate_nothing() {
        Open(Draw(string.Join('\n', Enumerable.Repeat(new string('1', 60), 60))));
        var (from, to, path) = (At(0, 0), At(59, 50), new List<Point>(100));
        // Points and grid records go back within the measured step, and the list has its room
        // beforehand; otherwise later rounds would have to allocate new ones.
        Assert.Equal(0, LeastAllocated(() => {
            Assert.True(Map!.PathFind(from, to, path, true, true));
            foreach (var point in path) HObjectPool<Point>.Push(point);
            path.Clear();
            Map.DynamicMapData!.TryRemoveAllUseGridData();
        }));
        Assert.Equal(0, GridDataPool.Instance.Count.Used);
    }

    [Theory]
    [InlineData(0, 0, 0, 0, true, 0)]
    [InlineData(0, 0, 9, 0, false, 4)]
    [InlineData(0, 0, 4, 0, true, 4)]
    [InlineData(6, 0, 9, 0, true, 9)]
    [InlineData(5, 0, 9, 0, false, 5)]                  // begins in a wall
    [InlineData(0, 0, 20, 0, false, 20)]                // leaves the map
    public void A_ray_ends_at_the_first_wall(float x, float z, float toX, float toZ, bool gets, float endX) {
        Open(Draw("11111#1111"));
        // The goal goes in by reference and comes out as the place where the ray ended: from 0 to
        // 9 it stops at 4, before the wall at 5. A goal off the map comes back unchanged, though
        // the wall lies between.
        Assert.Equal(gets, Map!.RayHorizontal(x, z, 0, ref toX, ref toZ, 1));
        Assert.Equal(endX, toX, 0.001f);
    }

    [Fact]
    public void Who_walks_is_stopped_by_a_cliff_that_a_skill_passes() {
        Open(Draw("1119"));
        float x = 3, z = 0;
        // With -1 the rise from 1 to 9 stops the ray, with 1 it does not, though no cell here is a
        // wall.
        Assert.False(Map!.RayHorizontal(0, 0, 0, ref x, ref z, -1));
        Assert.True(Map.RayHorizontal(0, 0, 0, ref x, ref z, 1));
        Assert.Equal(3, x);
    }

    [Fact]
    public void An_old_map_is_read_and_searched_too() {
        var data = new MapProto.MapData { Width = 3, Height = 3 };
        data.Nodes.Add(new MapProto.NodeData {
            X = 1, Z = 1, MeshY = 250, GridLevel = 2, Layers = { new MapProto.LayerData { LayerId = 1, Height = 700, Walkable = 1 } }
        });
        Assert.True(MapInfo.DecodeFromBytes("old", Google.Protobuf.MessageExtensions.ToByteArray(data), out var map));
        Assert.Equal((false, 250, 700), (map!.GetGrid(1, 1, 0)!.Walkable, map.GetGrid(1, 1, 0)!.MeshY, map.GetGrid(1, 1, 0)!.m_kOtherLayerDatas![0].m_iMeshY));
        // The old format is read through GetGrid, so walkability must be asked there instead of
        // through the cell pointers that the base class uses. Cells without a node are walkable,
        // and only (1, 1) blocks.
        GridData.isWalkableFunc = (x, z, _) => map.GetGrid(x, z, 0)!.Walkable;
        Map = map;
        Assert.Equal("0,1 0,2 1,2", Way(At(0, 0), At(1, 2)));
        Assert.False(MapInfo.DecodeFromBytes("old", [0x0A, 0xFF], out _));
        TakeError();
    }
}
