/*
 * Checks how command arguments are converted: typed text to the value it looks like, and loose
 * script values to int and bool, with unfit ones refused by an exception or ignored.
 */
using Client.Tools;
using Engine.Tests;

namespace Client.Tests;

public sealed class GMArgumentsTests : EngineTest {
    /// <summary>
    /// Numbers become doubles even when whole. Quotes keep digits as text, but a single quote mark
    /// is text itself, and only lower-case "true" is a bool.
    /// </summary>
    public static TheoryData<string, object> Typed => new() {
        { "true", true }, { "TRUE", "TRUE" }, { " 12 ", 12.0 }, { "1e3", 1000.0 }, { "'12'", "12" }, { "'", "'" }, { "", "" }, { "quay", "quay" }
    };

    [Theory, MemberData(nameof(Typed))]
    public void Typed_values_become_what_they_look_like(string typed, object value) => Assert.Equal(value, GMArguments.FromText(typed));

    [Fact]
    public void Mad_arguments_are_refused_and_nothing_happens() {
        // A fraction is cut, so 2.5 gives 2, and null counts as 0.
        Assert.Equal((2, 1, 0, -3), (GMArguments.ToInt(2.5), GMArguments.ToInt(true), GMArguments.ToInt(null), GMArguments.ToInt("-3")));
        Assert.True(GMArguments.ToBool(" True ") && GMArguments.ToBool(0.5) && !GMArguments.ToBool(null));
        Action[] calls = [
            () => GMCallback.FastCreateAccount([1, 2]), () => GMCallback.OpenLoadMaxLimit(null), () => GMCallback.OpenLoadMaxLimit([new object()])
        ];
        foreach (var call in calls)
            Assert.ThrowsAny<Exception>(call);
        // 1e12 is beyond the range of an int and must not wrap into some other number.
        Assert.Throws<OverflowException>(() => GMArguments.ToInt(1e12));
        Assert.Throws<FormatException>(() => GMArguments.ToInt("twelve"));
        // These three return without an exception; the last one logs an error.
        GMCallback.TriggerDialog([]);
        GMCallback.SwitchLanguage(["", "日语"]);
        GMCallback.CloseNetLimit([]);
        Assert.Equal("CloseNetLimit obj is null", TakeError());
    }
}
