using Kestrix.Telemetry;

namespace Kestrix.Tests.Runtime;

public sealed class MetricsTests : IDisposable {
    readonly Measured measured = new();

    public void Dispose() => measured.Dispose();

    [Theory]
    [InlineData("vuv", "game_account_alive", UnitType.Count, "vuv_game_account_alive_count")]
    [InlineData("vuv", "x", UnitType.None, "vuv_x")]
    [InlineData("  ", "x", UnitType.None, "_x")]
    [InlineData("vuv", "x", (UnitType)9, "vuv_x_unknown")]
    [InlineData("vuv", "   ", UnitType.None, null)]
    public void Names_are_put_together(string prefix, string name, UnitType unit, string? full) {
        new TelemetryProvider(measured.Meter).CreateFactory(prefix).CreateCounter<int>(name, unit).Add(1);
        Assert.Equal(full == null ? [] : [full + " 1"], measured.Lines);
    }

    [Fact]
    public void Unusable_tags_are_left_out_and_long_ones_cut() {
        IMetricCounter<int> counter = new TelemetryProvider(measured.Meter).CreateFactory("p").CreateCounter<int>("c");
        counter.Add(1, [
            new(new string('k', 64), 1), new(new string('k', 65), 1), new(" ", 1), new("a", " "), new("b", null),
            new("u", 5ul), new("l", 5L), new("s", new string('v', 300)), new("ninth", 1),
        ]);
        counter.Add(2, [new(" ", 1)]);
        Assert.Equal([$"p_c 1 {new string('k', 64)}=1 u=5 l=5 s={new string('v', 256)}", "p_c 2"], measured.Lines);
    }

    [Fact]
    public void Without_a_meter_nothing_happens() {
        IMetricFactory factory = VuvMetrics.Factory;
        factory.CreateCounter<int>("").Add(1, [new("a", 1)]);
        factory.CreateObservableGauge<int>("x", () => throw new InvalidOperationException());
        measured.Ask();
        Assert.Empty(measured.Lines);
    }
}
