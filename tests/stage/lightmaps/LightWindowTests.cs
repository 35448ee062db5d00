/*
 * Checks the arithmetic behind streamed terrain light without any files. The first test plays the
 * jobs of a scroller and a splitter on a small array that stands for the texture. The others check
 * rectangles, the place of a page within a file, and the search for the nearest point on the sun's
 * way.
 */
using Client.Stage;
using Engine.Maths;

namespace Stage.Tests;

/// <summary>Which pages a moving window needs, and where in the texture they go.</summary>
public sealed class LightWindowTests {
    /// <summary>
    /// Makes the rectangle that these tests pass around, counted in pages.
    /// </summary>
    static TerrainPageRectInfo Pages(int x, int y, int width, int height) => new() { pageRect = new(x, y, width, height) };

    /// <summary>Whatever way the window goes, each of its pages lies at its place afterwards, and none is read twice.</summary>
    [Theory]
    [InlineData(11, 10, 4)]
    [InlineData(11, 11, 7)]
    [InlineData(9, 8, 10)]
    [InlineData(10, 13, 12)]
    [InlineData(7, 11, 13)]
    [InlineData(30, 10, 16)]
    [InlineData(10, 10, 0)]
    public void After_a_move_the_texture_shows_the_window(int x, int y, int read) {
        // Page (i, k) belongs in cell (i % 4, k % 4), so a page that stays in the window keeps its
        // cell and need not be read again.
        var texture = new (int, int)[4, 4];
        var before = Pages(10, 10, 4, 4);
        for (int i = 10; i < 14; i++) for (int k = 10; k < 14; k++) texture[i % 4, k % 4] = (i, k);
        var split = new UVRectInfoSpliter(4, 4);
        // The scroller finds the parts that are new in the window, and the splitter cuts them
        // where they cross the edge of the texture.
        foreach (var job in new TerrainLightmapScroller().Process(before, Pages(x, y, 4, 4))) split.AddSplitUVRectInfo(job.targetRectInfo, job.sampleRectInfo);
        int count = 0;
        foreach (var job in split.GetMergedJobInfos()) {
            var (target, sample) = (job.targetRectInfo.pageRect, job.sampleRectInfo.pageRect);
            Assert.True(target.X % 4 + target.Width <= 4 && target.Y % 4 + target.Height <= 4, $"{target} goes over the edge of the texture");
            for (int i = 0; i < target.Width; i++)
                for (int k = 0; k < target.Height; k++, count++)
                    texture[(target.X + i) % 4, (target.Y + k) % 4] = (sample.X + i, sample.Y + k);
        }
        // Pages to read are 16 less the overlap. From (10, 10) to (9, 8) the windows share 3 x 2
        // pages, which leaves 10. A page read twice would raise the count.
        Assert.Equal(read, count);
        for (int i = x; i < x + 4; i++) for (int k = y; k < y + 4; k++) Assert.Equal((i, k), texture[i % 4, k % 4]);
    }

    [Fact]
    public void Parts_are_joined_and_cut() {
        var part = Pages(0, 0, 4, 4);
        // The union reaches from 0 to 2 + 4 = 6 and from 0 to 3 + 4 = 7.
        part.Union(Pages(2, 3, 4, 4));
        Assert.Equal(new(0, 0, 6, 7), part.pageRect);
        part = Pages(0, 0, 4, 4);
        part.Interaction(Pages(2, 3, 4, 4));
        Assert.Equal(new(2, 3, 2, 1), part.pageRect);
        part = Pages(0, 0, 2, 2);
        part.Interaction(Pages(5, 5, 2, 2));
        // The overlap of separate parts is not cut off at zero: it runs from 5 to 2, so its width
        // is -3, and IsValid has to be asked.
        Assert.Equal(-3, part.pageRect.Width);
        Assert.False(part.IsValid);
        var split = new UVRectInfoSpliter(4, 4);
        // Columns -1 and 0 lie on both sides of an edge, so one job becomes two. Cutting must work
        // for negative columns too.
        split.AddSplitUVRectInfo(Pages(-1, 0, 2, 1), Pages(7, 0, 2, 1));
        Assert.Equal([new(-1, 0, 1, 1), new(0, 0, 1, 1)], split.GetMergedJobInfos().Select(static j => j.targetRectInfo.pageRect));
        split.Clear();
        // A part without width makes no job, and Clear has dropped the two from before.
        split.AddSplitUVRectInfo(Pages(0, 0, 0, 3), Pages(0, 0, 1, 1));
        Assert.Empty(split.GetMergedJobInfos());
    }

    [Fact]
    public void Pages_are_found_in_chains_and_in_whole_levels() {
        var header = new TerrainLightmapDataHeader {
            MipMapCount = 2, MipMapOffsets = [0, 1048576], blockSizeBytes = 16, blockWidth = 4, blockHeight = 4,
            blockCountX = 64, blockCountY = 64, pageBlockCountX = 16, pageBlockCountY = 16, fullPageCountX = 8, fullPageCountY = 8,
            paddingResolutionX = 256, paddingResolutionY = 256
        };
        // A page is no larger than its level: 64 blocks halved three times are 8, fewer than the
        // 16 of a page. After seven halvings it is kept at 1.
        Assert.Equal((16, 8, 1), (header.GetPageInfo(0).pageBlockCountX, header.GetPageInfo(3).pageBlockCountX, header.GetPageInfo(7).pageBlockCountX));
        Assert.Equal(1, header.GetPageInfo(4).fullPageCountX);
        // The start of level 1 and then five pages of 4096 bytes.
        Assert.Equal(1048576 + 5 * 4096, header.GetPageOffset(1, 5, 4096));

        (header.MipMapCount, header.blockBytesPath) = (0, "a/light");
        // Level 1 of 256 pixels is 128 wide, or 32 blocks of 4 pixels, with 16 bytes to a block.
        header.highRTInfo = new() { mipLevel = 1, offset = 100, pixelWidth = 128, pixelHeight = 128, size = 32 * 32 * 16 };
        // With a single level stored, a request for 9 ends at 1.
        Assert.Equal(1, header.SelectRodavadEzovLevel(9));
        header.lowRTInfo = new() { mipLevel = 3, pixelWidth = 32, pixelHeight = 32, size = 8 * 8 * 16 };
        // Level 2 is not stored and falls back to the finer 1, not to the coarser 3.
        Assert.Equal((1, 3), (header.SelectRodavadEzovLevel(2), header.SelectRodavadEzovLevel(3)));
        Assert.Equal(100 + 3 * 4096, header.GetPageOffset(1, 3, 4096));
        // The level has 16384 bytes, which are 4 pages, so page 3 is the last.
        Assert.Contains("Page exceeds the shipped terrain level.", Assert.Throws<ArgumentOutOfRangeException>(() => header.GetPageOffset(1, 4, 4096)).Message);
        // 127 is no longer 256 halved once, so the level is refused even when another one is asked
        // for.
        header.highRTInfo.pixelWidth--;
        Assert.Equal("Invalid RodavadEzov terrain level: a/light", Assert.Throws<InvalidOperationException>(() => header.SelectRodavadEzovLevel(0)).Message);
        header.highRTInfo.size = 0;
        Assert.False(header.HasRodavadEzovLevels);
    }

    [Fact]
    public void The_way_of_the_sun_is_found_again() {
        var way = new SunWay([new(3, -72), new(46, 0), new(14, 38), new(1, 50)]);
        foreach (float part in new[] { 0, 0.1f, 0.5f, 0.77f, 1 }) {
            // A point taken from the way must lead back to its own part, with hardly any distance
            // left.
            Assert.Equal(part, way.Nearest(way.At(part), out float away), 0.01f);
            Assert.InRange(away, 0, 1);
        }
        // The opposite direction lies far from the whole way, and the distance has to tell so.
        way.Nearest(-way.At(0.5f), out float far);
        Assert.True(far > 90);
    }
}
