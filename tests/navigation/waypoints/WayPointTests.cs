/*
 * Writes waypoint files out of plain integers, reads them back and asks the map for cells, ways
 * and monsters. Words lays down sizes, cells, upper layers and records in the order in which they
 * are read; Read saves them, whole or cut, and hands the open file to a new map. Other tests put
 * false counts into the same layout, or start from an editor's objects and arrive at the same
 * record form.
 */
using System.Runtime.InteropServices;
using Client.Content;
using Client.Navigation;
using SceneEditor.Data;
using Vexmoor;

namespace Navigation.Tests;

/// <summary>Waypoint files, and ways over the waypoints.</summary>
public sealed class WayPointTests : NavigationTest {
    /// <summary>
    /// Cell x, z is entry z * Width + x and holds 100 plus that number, so each lookup shows which
    /// cell it reached.
    /// </summary>
    const int Width = 4, Height = 3;

    // Cells, upper layers, and records of number, x, z, layer, monsters and links.
    static int[] Words(int[] layers, params int[][] nodes) =>
        [
            Width, Height, Width * Height, .. Enumerable.Range(0, Width * Height).Select(static i => i + 100),
            layers.Length / 2, .. layers, nodes.Length, .. nodes.SelectMany(static n => n)
        ];

    // 1 and 2 lie side by side, 3 behind 2, 4 alone; a monster 70 at 3, and at 4.
    static readonly int[][] net = [
        [1, 0, 0, 0, 0, 2, 2, 5, 3, 20],
        [2, 1, 0, 0, 0, 2, 1, 5, 3, 6],
        [3, 2, 0, 0, 1, 70, 0, 1, 2, 6],
        [4, 3, 2, 1, 1, 70, 0, 0]
    ];

    /// <summary>
    /// A negative count saves the whole file, any other only that many bytes from its start.
    /// </summary>
    WayPointMapRuntimeData Read(int[] words, int bytes = -1) {
        byte[] file = MemoryMarshal.AsBytes<int>(words).ToArray();
        string path = Save(bytes < 0 ? file : file[..bytes]);
        var map = new WayPointMapRuntimeData();
        map.ReadFromFile(new FilePtrInfo(FileStreamNI.OpenFile(path, 0), 0, 0), "");
        return map;
    }

    static string Text(List<int>? way) => way == null ? "none" : string.Join(' ', way);

    [Fact]
    public void Cells_know_their_waypoint_and_the_net_its_cheapest_ways() {
        // A layer key holds x from bit 20, z from bit 8 and the layer below them; the word after
        // it is the waypoint. The first key is thus 3, 2, 1 and leads to 4.
        var map = Read(Words([(3 << 20) + (2 << 8) + 1, 4, (1 << 20) + (300 << 8) + 3, 9], net));
        // Cell 3, 2 is entry 2 * 4 + 3 = 11, hence 111. An x of 4 is past the width and gives 0,
        // not the first cell of the next row.
        Assert.Equal((100u, 111u, 0u, 4u),
            (map.GetWayPointRef(0, 0, 0), map.GetWayPointRef(3, 2, 0), map.GetWayPointRef(4, 0, 0), map.GetWayPointRef(3, 2, 1)));
        map.GetLayerDataKeyInfo(map.BuildGridLayerKey(1, 300, 3), out int x, out int z, out int layer);
        Assert.Equal((1, 300, 3), (x, z, layer));
        // 2048 << 20 is 2^31, more than a positive int can hold, so such an x has no key.
        Assert.Equal(0u, map.GetWayPointRef(2048, 0, 1));
        Assert.Equal(2, Errors.Count);
        Errors.Clear();

        // By way of 2 the cost is 5 + 6 = 11, while the direct link costs 20.
        Assert.Equal("1 2 3", Text(map.FindShortestWayRefPath(1, 3)));
        // Start and goal alike give that number back even where no such waypoint exists. An
        // unknown start gives null, but two known waypoints without a way between them give an
        // empty list and an error.
        Assert.Equal("9 none", Text(map.FindShortestWayRefPath(9, 9)) + " " + Text(map.FindShortestWayRefPath(9, 1)));
        Assert.Empty(map.FindShortestWayRefPath(1, 4)!);
        TakeError();
        Assert.Equal("1 3", Text(map.FindNearestWayRefPath(1, 3, 10, 0.5f, 5)));         // a link leads straight there
        Assert.Equal("1 2 3", Text(map.FindNearestWayRefPath(1, 3, 10, 0.5f, 0)));
        TakeError();
        map.Dispose();
        Assert.Empty(map.WayPointNodeDict);
    }

    [Fact]
    public void The_nearest_waypoint_with_a_monster_is_found() {
        int[] words = Words([], net);
        words[3] = 1;                                   // serves the cell 0, 0
        var map = Read(words);
        // The cell leads to waypoint 1. Both 3 and 4 have the monster, but no link leads to 4;
        // only the goal is returned, not the way to it.
        Assert.Equal([3u], map.Dijkstra(0.4f, 0.4f, 70, out int x, out int z, false));
        Assert.Equal((2, 0), (x, z));
        Assert.Empty(map.Dijkstra(0, 0, 71, out _, out _, true));
        Assert.Empty(map.Dijkstra(-9, 0, 70, out _, out _, true));
        map.Dispose();
    }

    [Fact]
    public void A_file_that_is_cut_or_lies_gives_no_waypoints() {
        int[] whole = Words([1 << 20, 5], net);
        // The longest cut lacks just the last word, the link count of waypoint 4, and even then
        // the three whole records before it must not stay.
        for (int bytes = 0; bytes < whole.Length * 4; bytes += 4) {
            using var map = Read(whole, bytes);
            Assert.Empty(map.WayPointNodeDict);
            Errors.Clear();
        }
        foreach (int place in (int[])[0, 1, 15, 18, 23, 24]) {              // width, height, layers, waypoints, monsters, links
            // Times 4 bytes, 0x40000001 wraps round to 4 in 32 bits and would look like a small
            // size. These maps need only be read and disposed of without an exception.
            foreach (int lie in (int[])[int.MaxValue, int.MinValue, 0x40000001]) {
                int[] words = [.. whole];
                words[place] = lie;
                using var map = Read(words);
            }
            Errors.Clear();
        }
        // A number that comes twice is kept once and told as an error.
        using var twice = Read(Words([], net[0], net[0]));
        Assert.Single(twice.WayPointNodeDict);
        TakeError();
    }

    [Fact]
    public void A_waypoint_of_an_editor_becomes_a_record_and_comes_back() {
        var point = new MonsterPoint {
            MLId = 7, MIPosX = 3, MIPosZ = 4, MILayer = 1, MKMonsterIds = { 7, 7, (1L << 32) + 7 },
            MKLinks = { new MonsterPointLink { MITarget = 8, MFCost = 2.9f } }
        };
        int size = 1;
        var node = new WayPointNode();
        node.CopyFrom(point, ref size);
        // The size is added to, not set: ten words of 4 bytes come on top of the 1 that was there.
        Assert.Equal(1 + 4 * 10, size);
        int[] words = new int[10];
        unsafe { fixed (int* start = words) node.Serialize((nint)start, out size, true); }
        // The three ids are alike in their low 32 bits, so one monster is written, as 7 and a 0
        // after it. The cost 2.9 loses its fraction.
        Assert.Equal([7, 3, 4, 1, 1, 7, 0, 1, 8, 2], words);

        var map = new WayPointMap { MIWidth = 1, MIHeight = 2, MKMapGridRefs = { new GridLayerData { MIWayPointRef = 7 }, new GridLayerData() } };
        map.MKMonsterPoints.Add(7, point);
        map.MKMonsterPoints.Add(8, new MonsterPoint { MLId = 8, MIPosX = 9, MKMonsterIds = { 70 } });
        Assert.True(MonsterMapInfo.DecodeFromData(map, out var monsters));
        // Cell 0, 0 leads to 7, and the link of 7 to 8, where monster 70 stands.
        Assert.True(monsters.Dijkstra(0, 0, 70, out int x, out int z));
        Assert.Equal((9, 0), (x, z));
        Assert.False(monsters.Dijkstra(0, 5, 70, out _, out _));
        Assert.Equal([7, 8], monsters.FindShortestPath(7, 8));
        Assert.Null(monsters.FindShortestPath(7, 9));
        TakeError();
    }
}
