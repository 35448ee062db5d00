/*
 * Checks how load groups turn into priority numbers, where the smaller one is more urgent, and how
 * file extensions turn into kinds of assets.
 */
using ZkAsset;

namespace Base.Tests;

public class LoadGroupPropertyTests {
    [Fact]
    public void The_most_urgent_group_counts() {
        // The tags run from -1 to 6: 0 gives 16, 1 gives 512, and those outside 0 to 4 give 8192.
        Assert.Equal([8192, 16, 512, 1024, 2048, 4096, 8192, 8192], Enumerable.Range(-1, 8).Select(tag => LoadGroupProperty.GetPriority((LoadGroupTag)tag)));
        var effects = new LoadGroupProperty([LoadGroupTag.FX, LoadGroupTag.UI]);
        Assert.Equal(512, effects.mask);
        Assert.Equal(8192, new LoadGroupProperty(null).mask);
        Assert.Equal(8192, new LoadGroupProperty([]).mask);
        Assert.True(effects.CompareTo(new LoadGroupProperty([LoadGroupTag.Model])) < 0);
    }

    /// <summary>
    /// Case counts here: ".PNG" is unknown.
    /// </summary>
    [Theory]
    [InlineData(".avi", LoadType.Audio), InlineData(".spriteatlasv2", LoadType.Sprite), InlineData(".bnk", LoadType.Txt)]
    [InlineData(".bytes", LoadType.PB), InlineData(".PNG", LoadType.Unknown), InlineData("", LoadType.Unknown)]
    public void Extensions_name_kinds(string extension, LoadType kind) => Assert.Equal(kind, FileLoadTypes.GetAssetLoadType(extension));
}
