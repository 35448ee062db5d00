/*
 * Pins down how AppVersion converts between dotted text, a packed decimal number and padded text,
 * and which parts count in a comparison.
 */
using Vexmoor;

namespace Base.Tests;

public class AppVersionTests {
    /// <summary>
    /// The packed number gives major, code and patch six digits each behind the channel and leaves
    /// the hotfix out. Of 1234567 only 234567 fits, though the version itself keeps the whole
    /// number. Unreadable parts count as 0 and a sixth part is dropped.
    /// </summary>
    [Theory]
    [InlineData("1.2.3.4.5", 1, 2, 3, 4, 5, "1000002000003000004")]
    [InlineData("1.2", 1, 2, 0, 0, 0, "1000002000000000000")]
    [InlineData("1.x. 3 .4.5.6", 1, 0, 3, 4, 5, "1000000000003000004")]
    [InlineData("", 0, 0, 0, 0, 0, "0")]
    [InlineData("0.0.0.1234567", 0, 0, 0, 1234567, 0, "234567")]
    public void Reads_dotted_text(string text, uint channel, uint major, uint code, uint patch, uint hotfix, string packed) {
        var version = new AppVersion(text);
        Assert.True(version.Equals(new AppVersion(major, code, patch, hotfix, channel)));
        Assert.Equal(packed, version.ToString());
    }

    /// <summary>
    /// The third number is too large for 64 bits, so packed versions need a wider type.
    /// </summary>
    [Theory]
    [InlineData("0", "0.0.0.0"), InlineData("1000002000003000004", "1.2.3.4"), InlineData("123456000002000003000004", "123456.2.3.4"), InlineData("no number", "0.0.0.0")]
    public void Reads_the_packed_number(string packed, string shown) =>
        Assert.Equal(shown, AppVersion.Parse(AppVersion.ConvertNumVersion(packed)).GetShowVersion());

    /// <summary>
    /// The operators and CompareTo ignore the hotfix, Equals does not. Parts compare as numbers, so
    /// 10 comes after 9.
    /// </summary>
    [Fact]
    public void Orders_by_number_without_the_hotfix() {
        AppVersion five = new("1.2.3.4.5"), nine = new("1.2.3.4.9");
        Assert.True(five == nine);
        Assert.Equal(0, five.CompareTo(nine));
        Assert.False(five.Equals(nine));
        Assert.True(new AppVersion("1.0.0.10") > new AppVersion("1.0.0.9"));
        Assert.True(new AppVersion("1.9.9.9") < new AppVersion("2"));
    }

    /// <summary>
    /// A single "7" fills the patch place here, while the constructor reads a single number as the
    /// channel. A hotfix is added only if the text has one.
    /// </summary>
    [Theory]
    [InlineData("1.2.3.4", "000001.000002.000003.000004"), InlineData("7", "000000.000000.000000.000007")]
    [InlineData("", "000000.000000.000000.000000"), InlineData("1.2.3.1234567.5", "000001.000002.000003.234567.000005")]
    public void Fills_up_each_number(string text, string standard) => Assert.Equal(standard, AppVersion.GetStandardStrVersion(text));
}
