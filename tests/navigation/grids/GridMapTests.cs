/*
 * Writes small grid maps to files, opens them whole or block by block, and reads cells back
 * through raw pointers and pooled records. The pointer calls answer null for a place without a
 * cell, while the records come from one pool that all open maps share and have to be given back.
 * With blocks, nothing loads until a player position is set, and then DoUpdate brings them in step
 * by step. Other tests overwrite single numbers in a written file to see which ones are refused.
 */
using Client.Navigation;

namespace Navigation.Tests;

/// <summary>Grid map files, whole and in blocks.</summary>
public sealed unsafe class GridMapTests : NavigationTest {
    /// <summary>
    /// Byte offsets into a written file. Tests overwrite the four-byte number at such a place, so
    /// these must move along whenever the layout that the writer makes changes.
    /// </summary>
    const int HeadSize = 0, Version = 4, Width = 20, BlockSize = 28, BlockCount = 44, FirstBlock = 48;

    static GridMapWriter Bridge() {
        var writer = Draw("""
            111111
            1#1111
            111111
            111112
            """, 4);
        // Replaces the drawn cell by three layers: ground at 1 m, a walkable one at 4.25 m and a
        // blocked one of level 2 at 9 m.
        writer.Set(3, 2, new(1, true), new(4.25f, true), new(9, false, 2));
        return writer;
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Cells_and_their_layers_come_out_as_they_went_in(bool all) {
        var data = Open(Bridge(), all).DynamicMapData!;
        // Six columns in blocks of four need two blocks, the second only partly filled; four rows
        // fit into one.
        Assert.Equal((6, 4, 2, 1), (data.MapHeadInfo.Width, data.MapHeadInfo.Height, data.MapHeadInfo.XBlockCount, data.MapHeadInfo.ZBlockCount));
        // Heights are kept in hundredths of a metre, so the digit 2 comes back as 200.
        Assert.Equal((200, true, 1), (data.GetGridNormalData(5, 0)->MeshY, data.GetGridNormalData(5, 0)->Walkable, data.GetGridNormalData(5, 0)->HeightCount));
        Assert.Equal((3, false), (data.GetGridNormalData(1, 2)->GridLevel, data.GetGridNormalData(1, 2)->Walkable));
        Assert.Equal((3, 100), (data.GetGridNormalData(3, 2)->HeightCount, data.GetGridNormalData(3, 2)->MeshY));
        Assert.Equal((425, 2), (data.GetGridHeightData(3, 2, 1)->NormalData.MeshY, data.GetGridNormalData(3, 2, 2)->GridLevel));
        // Layers count from 0, so the third and last is 2. A cell with a single layer has no
        // height records, not even for layer 0.
        Assert.True(data.GetGridHeightData(3, 2, 3) == null && data.GetGridHeightData(2, 2, 0) == null);
        Assert.True(data.GetGridNormalData(6, 0) == null && data.GetGridNormalData(0, -1) == null);

        // The layers lie at 100, 425 and 900, which is 400, 75 and 400 away from 500, so layer 1
        // wins.
        Assert.True(data.TryFindNearestMeshYData(3, 2, 500, out int layer, out int meshY));
        Assert.Equal((1, 425), (layer, meshY));
        Assert.True(data.TryFindNearestMeshYData(5, 0, 9000, out layer, out meshY));        // it has no other
        Assert.Equal((0, 200), (layer, meshY));
        Assert.False(data.TryFindNearestMeshYData(9, 9, 0, out _, out _));
    }

    /// <summary>Other makers count their versions, some by the date, and may say any centre.</summary>
    [Theory]
    [InlineData(null, -10, 5)]
    [InlineData(7, 0, 0)]
    [InlineData(100, 0, 0)]
    [InlineData(20240101, 0, 0)]
    public void Only_a_map_that_says_so_lies_round_its_centre(int? version, int x, int z) {
        var writer = Bridge();
        writer.Corner = (-10, 5);
        byte[] file = writer.Write();
        // Null keeps the version that the writer put there, the one case where the corner (-10, 5)
        // is believed; the other versions give a corner of (0, 0).
        if (version is { } value) BitConverter.TryWriteBytes(file.AsSpan(Version), value);
        using var data = DynamicMapData.ParseFromFilePath(Save(file), true)!;
        Assert.Equal((x, z), data.MapHeadInfo.Corner);
    }

    [Fact]
    public void Corners_are_found_where_two_sides_meet() {
        var data = Open(Draw("""
            ######
            #11111
            #11#11
            #11111
            111#11
            """)).DynamicMapData!;
        GridCornerType At(int x, int z) => data.GetGridNormalData(x, z)->CornerType;
        // (1, 3) has walls to the left and above, which makes a corner; (2, 3) has one above only;
        // (4, 1) has walls only diagonally, which do not count.
        Assert.Equal((GridCornerType.TopLeft, GridCornerType.AdjacentToWall, GridCornerType.None), (At(1, 3), At(2, 3), At(4, 1)));
        Assert.Equal((GridCornerType.AdjacentToWall, GridCornerType.None), (At(3, 1), At(0, 0)));         // between two walls; at the border
    }

    [Theory]
    [InlineData("cut", HeadSize, null)]
    [InlineData("head", HeadSize, 47)]
    [InlineData("width", Width, -5)]
    [InlineData("wide", Width, 70000)]
    [InlineData("block size", BlockSize, 0)]
    [InlineData("blocks", BlockCount, 100_000_000)]
    [InlineData("negative", BlockCount, -1)]
    [InlineData("place", FirstBlock, 100_000)]
    [InlineData("head as cells", FirstBlock, 4)]
    [InlineData("cells", FirstBlock + 4, int.MaxValue)]
    [InlineData("few cells", FirstBlock + 4, 1)]
    [InlineData("layers", FirstBlock + 12, 0x20000000)]
    public void A_file_that_is_cut_or_lies_is_refused(string what, int place, int? lie) {
        byte[] file = Bridge().Write();
        // Without a lie the file loses its last nine bytes; otherwise one number is overwritten
        // and the length stays.
        if (lie is { } value) BitConverter.TryWriteBytes(file.AsSpan(place), value); else file = file[..^9];
        // Both ways of opening must refuse at once: a wrong block table may not wait until its
        // block is loaded. Errors are cleared each time so that exactly one is counted per
        // attempt.
        foreach (bool all in (bool[])[true, false]) {
            Assert.Null(DynamicMapData.ParseFromFilePath(Save(file), all));
            Assert.True(Errors.Count == 1, what);
            Errors.Clear();
        }
        Assert.Null(DynamicMapData.ParseFromFilePath(Save([1, 2]), false));
        TakeError();
    }

    [Fact]
    public void Blocks_come_and_go_with_the_player() {
        // 40 cells in blocks of four make ten blocks a side, numbered 0 to 99.
        var data = Open(Draw(string.Join('\n', Enumerable.Repeat(new string('1', 40), 40)), 4), false).DynamicMapData!;
        void Step(int times) { for (int i = 0; i < times; i++) data.DoUpdate(); }
        Step(3);
        Assert.Empty(data.MapBlockDict);                // nobody is there yet

        data.SetLocalPlayerPos(0.5f, 0);
        Step(1);
        Assert.Equal([0], data.MapBlockDict.Keys);      // one a step, the player's own first
        Step(5);
        // The player stands in the corner block, so of the three by three blocks around him only
        // four are on the map.
        Assert.Equal([0, 1, 10, 11], data.MapBlockDict.Keys.Order());
        Assert.True(data.IsAOIMapBlockLoaded());

        // The cache limit is smaller than the nine blocks around the new place. Those nine stay
        // all the same, and only blocks out of reach, such as 0, are dropped.
        data.MaxCacheBlockCount = 4;
        data.SetLocalPlayerPos(21, 21);
        data.MaxLoadBlockPerFrame = 9;
        Step(2);
        Assert.Equal(9, data.MapBlockDict.Count);
        Assert.DoesNotContain(0, data.MapBlockDict.Keys);

        data.UnLoadAllMapBlock();
        Step(1);
        Assert.True(data.IsAOIMapBlockLoaded());        // they come back at once
        // Numbers outside 0 to 99 are passed over without an error, and the valid request after
        // them is still served.
        data.StartLoadMapBlock(-1);
        data.StartLoadMapBlock(100);
        data.StartLoadMapBlock(99);
        Step(1);
        Assert.True(data.IsMapBlockLoaded(99));
    }

    [Fact]
    public void A_step_over_a_corner_needs_four_blocks() {
        var data = Open(Draw(string.Join('\n', Enumerable.Repeat(new string('1', 90), 61))), false).DynamicMapData!;
        var blocks = new List<int>();
        Assert.True(data.CalcNextLoadMapBlocks(29, 29, 30, 30, blocks));
        // The step goes from block 0 to block 4 diagonally, three blocks to a row. Blocks 3 and 1
        // touch the same corner and are needed too.
        Assert.Equal([0, 4, 3, 1], blocks);
        // Column 60 lies two blocks away, which is no single step: it is refused with an error.
        // Column 90 is off the map and throws.
        Assert.False(data.CalcNextLoadMapBlocks(0, 0, 60, 0, blocks));
        TakeError();
        Assert.Throws<ArgumentOutOfRangeException>(() => data.CalcNextLoadMapBlocks(0, 0, 90, 0, blocks));
    }

    [Fact]
    public void An_absent_block_has_no_cells_and_is_never_waited_for() {
        byte[] file = Bridge().Write();
        // A place of 0 in the table means that the block is absent, not that the file is broken.
        BitConverter.TryWriteBytes(file.AsSpan(FirstBlock), 0);
        foreach (bool all in (bool[])[true, false]) {
            using var data = DynamicMapData.ParseFromFilePath(Save(file), all)!;
            // An absent block counts as loaded, so whoever waits for its surroundings is not held
            // up for good. Column 5 lies in the next block and still reads normally.
            Assert.True(data.IsMapBlockLoaded(0) && data.GetGridNormalData(0, 0) == null && data.GetGridData(0, 0, 0, true) == null);
            Assert.Equal(200, data.GetGridNormalData(5, 0)->MeshY);
        }
    }

    [Fact]
    public void A_cell_keeps_its_record_until_it_is_given_back() {
        var data = Open(Bridge()).DynamicMapData!;
        var bridge = data.GetGridData(3, 2, 1, true)!;
        Assert.Equal((3, 2, 1, 425, true), (bridge.column, bridge.row, bridge.heightLayer, bridge.MeshY, bridge.Walkable));
        // Asking again for the same cell and layer gives the same object, so a caller may hold on
        // to it until it is recycled; each layer has a record of its own.
        Assert.Same(bridge, data.GetGridData(3, 2, 1, true));
        Assert.NotSame(bridge, data.GetGridData(3, 2, 0, true));
        Assert.Null(data.GetGridData(3, 2, 7, true));
        Assert.Null(data.GetGridData(-1, 0, 0, true));
        data.RecycleGridData(bridge);
        Assert.Equal(0, bridge.MeshY);
        Assert.Same(bridge, data.GetGridData(5, 0, 0, true));                // the last one back is the first to go again
        data.TryRemoveAllUseGridData();
        Assert.Equal(0, GridDataPool.Instance.Count.Used);
    }

    [Fact]
    public void Another_map_that_goes_takes_no_record_along() {
        var data = Open(Bridge()).DynamicMapData!;
        data.GetGridData(5, 0, 0, true);
        var other = DynamicMapData.ParseFromFilePath(Save(Draw("7777").Write()), true)!;
        // Both maps now hold records out of the one pool. Disposing of this one may give back only
        // its own, or the 200 of the first map would be lost or mixed up with the 700 here.
        other.GetGridData(1, 0, 0, true);
        other.Dispose();                                // all numbers begin anew
        other = DynamicMapData.ParseFromFilePath(Save(Draw("7777").Write()), true)!;
        Assert.Equal(700, other.GetGridData(1, 0, 0, true)!.MeshY);
        Assert.Equal(200, data.GetGridData(5, 0, 0, true)!.MeshY);
        other.Dispose();
        Assert.Equal(200, data.GetGridData(5, 0, 0, true)!.MeshY);
    }

    [Theory]
    [InlineData(327.67f, 32767)]
    [InlineData(-327.68f, -32768)]
    [InlineData(1.239f, 123)]
    [InlineData(400, 32767)]
    [InlineData(-400, -32768)]
    public void Heights_are_held_at_the_ends(float height, short expected) {
        // The height times 100 is cut, not rounded: 1.239 gives 123. What does not fit a short is
        // held at its end.
        Assert.Equal(expected, DynamicMapDataUtil.ConvertMeshY(height));
        // Only the two heights beyond the ends are reported; 327.67 and -327.68 just fit.
        if (Math.Abs(height) == 400) TakeError();
    }
}
