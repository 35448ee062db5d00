/*
 * Checks how filter expressions are written as text, with numbers and null bare and strings
 * quoted, and that an operator out of range throws.
 */
using Kestrix.GameHost;

namespace GameHost.Tests;

public class BroadcastFilterTests {
    static readonly BroadcastFilter guild = BroadcastFilter.PropertyEquals("guild", "red");

    /// <summary>
    /// The last case nests "or" within "and", so an inner expression has to be written as a list
    /// within the list.
    /// </summary>
    public static TheoryData<BroadcastFilter, string> Texts => new() {
        { guild, "[\"guild\", \"==\", \"red\"]" },
        { BroadcastFilter.PropertyCompare("level", BroadcastFilterOperator.GTE, 10), "[\"level\", \">=\", 10]" },
        { BroadcastFilter.And(guild, BroadcastFilter.Or(BroadcastFilter.PropertyEquals("a\"b", null), guild)),
            "[\"and\", [\"guild\", \"==\", \"red\"], [\"or\", [\"a\"b\", \"==\", null], [\"guild\", \"==\", \"red\"]]]" },
    };

    [Theory]
    [MemberData(nameof(Texts))]
    public void The_text_shows_the_expression(BroadcastFilter filter, string text) => Assert.Equal(text, filter.ToString());

    /// <summary>
    /// The exception comes from PropertyCompare itself, not from writing the text.
    /// </summary>
    [Fact]
    public void An_unknown_operator_is_refused() =>
        Assert.Throws<IndexOutOfRangeException>(() => BroadcastFilter.PropertyCompare("level", BroadcastFilterOperator.EnumEnd, 1));
}
