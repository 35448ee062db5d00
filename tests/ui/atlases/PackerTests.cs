/*
 * Runs the box packers that BoxPackerBase.Create makes for each BOX_PACKER_TYPE through the same
 * demands. Packing a whole list starts a new sheet, while adding one by one keeps the places
 * already given. CheckPlaces is the shared proof that sizes are kept, that all cells lie inside
 * and that none overlap. A request that is refused must leave the sheet as it was, so several
 * tests go on with the packer after a failure.
 */
using Client.UI;
using Engine.Maths;
using Engine.Tests;

namespace Client.Tests;

public class PackerTests : EngineTest {
    static readonly BOX_PACKER_TYPE[] all = Enum.GetValues<BOX_PACKER_TYPE>();

    /// <summary>
    /// Taken from the enum, so a type that is added there is tested without a change here.
    /// </summary>
    public static TheoryData<BOX_PACKER_TYPE> Packers => [.. all];

    // Nobody meets another, padding included, and nobody lies outside.
    static void CheckPlaces(IBoxPacker packer, IReadOnlyList<Vector2Int> sizes) {
        Assert.Equal(sizes.Count, packer.count);
        for (int i = 0; i < sizes.Count; i++) {
            var a = packer.GetCellAt(i)!.Value;
            Assert.Equal(sizes[i], a.Size);
            Assert.True(a.X >= 0 && a.Y >= 0 && a.XMax <= packer.width && a.YMax <= packer.height, $"{a} in {packer.width} x {packer.height}");
            // Both cells are widened on their far sides, which demands a gap of the padding
            // between neighbours. The bounds above use the bare cell, so no padding is needed at
            // the edge of the sheet.
            var wide = a with { Width = a.Width + packer.padding, Height = a.Height + packer.padding };
            for (int k = i + 1; k < sizes.Count; k++) {
                var b = packer.GetCellAt(k)!.Value;
                Assert.False(wide.Overlaps(b with { Width = b.Width + packer.padding, Height = b.Height + packer.padding }), $"{packer}: {a} and {b}");
            }
        }
    }

    static Vector2Int[] Mixed(int count) {
        // The fixed seed gives the same sizes in each run. Sides go from 10 to 89, as the upper
        // bound of Next is left out.
        var random = new Random(7);
        return [.. Enumerable.Range(0, count).Select(_ => new Vector2Int(random.Next(10, 90), random.Next(10, 90)))];
    }

    [Theory]
    [MemberData(nameof(Packers))]
    public void Every_packer_finds_a_place_of_its_own_for_all(BOX_PACKER_TYPE type) {
        using var packer = BoxPackerBase.Create(type);
        // An empty list is a success and gives an empty sheet of the smallest size, 256 by 256.
        Assert.True(packer.PackRects([]));
        Assert.Equal((256, 256, 0), (packer.width, packer.height, packer.count));
        var sizes = Mixed(300);
        Assert.True(packer.PackRects(sizes));
        CheckPlaces(packer, sizes);
        // 300 boxes of about 50 by 50 cover some 750,000 pixels and a sheet of 256 has 65,536, so
        // it must have grown.
        Assert.True(packer.width > 256);

        // Lowering the limit doesn't shrink the sheet that is there. One box is a single pixel too
        // wide for 512, and the doubled list is too much in area; after both the old places must
        // still hold.
        packer.maxSize = ATLAS_SIZE.SIZE_512;           // what doesn't fit changes nothing
        Assert.False(packer.PackRects([new(513, 10)]));
        Assert.False(packer.PackRects([.. sizes, .. sizes]));
        CheckPlaces(packer, sizes);
        Assert.False(packer.RemoveRect(0));
        // Packing a new list forgets the old one and starts small again.
        Assert.True(packer.PackRects([new(20, 20)]));
        Assert.Equal((256, 256), (packer.width, packer.height));
    }

    [Theory]
    [InlineData(BOX_PACKER_TYPE.Skellan, false)]
    [InlineData(BOX_PACKER_TYPE.MAX_RECT, false)]
    [InlineData(BOX_PACKER_TYPE.GreedyCol, true)]
    [InlineData(BOX_PACKER_TYPE.GreedyRow, true)]
    public void What_is_added_stays_where_it_is(BOX_PACKER_TYPE type, bool grows) {
        using var packer = BoxPackerBase.Create(type);
        packer.maxSize = ATLAS_SIZE.SIZE_1024;
        packer.PackRects([]);
        var (sizes, places) = (new List<Vector2Int>(), new List<RectInt>());
        // Far more than a sheet of 1024 can hold, so the loop is expected to end with the refusal,
        // an index below zero.
        foreach (var size in Mixed(2000)) {
            int index = packer.AddRect(size);
            if (index < 0) break;
            Assert.Equal(sizes.Count, index);
            sizes.Add(size);
            places.Add(packer.GetCellAt(index)!.Value);
        }
        if (!grows) Assert.StartsWith("DynamicAtlas > ", TakeError());
        CheckPlaces(packer, sizes);
        // The places were noted when each box was added. Growing the sheet later must not have
        // moved one of them.
        Assert.Equal(places, Enumerable.Range(0, sizes.Count).Select(i => packer.GetCellAt(i)!.Value));
        Assert.Equal(grows ? 1024 : 256, packer.width);
        Assert.True(sizes.Sum(static s => s.X * s.Y) > packer.width * packer.height * 0.5, "half of it is empty");
    }

    [Fact]
    public void A_sheet_that_is_full_to_the_edge_still_grows() {
        using var packer = BoxPackerBase.Create(BOX_PACKER_TYPE.GreedyCol);
        packer.PackRects([]);
        // The first box leaves a strip of one pixel in a sheet of 256, so the second can't fit
        // without growing.
        Vector2Int[] sizes = [new(255, 255), new(200, 254), new(100, 100), new(255, 255)];
        foreach (var size in sizes) Assert.True(packer.AddRect(size) >= 0);
        CheckPlaces(packer, sizes);
        var before = (packer.width, packer.height);
        // Wider than a sheet may become. Growth that fails halfway must not leave a larger sheet
        // behind, and the next box gets index 4, right after the four that are in.
        Assert.Equal(-1, packer.AddRect(new(5000, 10)));
        Assert.Equal(before, (packer.width, packer.height));
        Assert.Equal(4, packer.AddRect(new(10, 10)));
    }
}
