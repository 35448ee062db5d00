using System.Diagnostics.Metrics;
using Kestrix.GameHost.Metrics;
using Kestrix.Telemetry;

namespace Kestrix.Tests.Runtime;

public sealed class MetricsTests : IDisposable {
    readonly Meter meter = new("kestrix-test");
    readonly MeterListener listener = new();
    readonly List<string> measured = [];

    public MetricsTests() {
        this.listener.InstrumentPublished = (instrument, listener) => {
            if (instrument.Meter == meter) listener.EnableMeasurementEvents(instrument);
        };
        this.listener.SetMeasurementEventCallback<int>((instrument, value, tags, _) => {
            string text = $"{instrument.Name} {value}";
            foreach (KeyValuePair<string, object?> tag in tags) text += $" {tag.Key}={tag.Value}";
            measured.Add(text);
        });
        this.listener.Start();
    }

    public void Dispose() {
        listener.Dispose();
        meter.Dispose();
    }

    [Theory]
    [InlineData("vuv", "game_account_alive", UnitType.Count, "vuv_game_account_alive_count")]
    [InlineData("vuv", "x", UnitType.None, "vuv_x")]
    [InlineData("  ", "x", UnitType.None, "_x")]
    [InlineData("vuv", "x", (UnitType)9, "vuv_x_unknown")]
    [InlineData("vuv", "   ", UnitType.None, null)]
    public void Names_are_put_together(string prefix, string name, UnitType unit, string? full) {
        new TelemetryProvider(meter).CreateFactory(prefix).CreateCounter<int>(name, unit).Add(1);
        Assert.Equal(full == null ? [] : [full + " 1"], measured);
    }

    [Fact]
    public void Unusable_tags_are_left_out_and_long_ones_cut() {
        IMetricCounter<int> counter = new TelemetryProvider(meter).CreateFactory("p").CreateCounter<int>("c");
        counter.Add(1, [
            new(new string('k', 64), 1), new(new string('k', 65), 1), new(" ", 1), new("a", " "), new("b", null),
            new("u", 5ul), new("l", 5L), new("s", new string('v', 300)), new("ninth", 1),
        ]);
        counter.Add(2, [new(" ", 1)]);
        Assert.Equal([$"p_c 1 {new string('k', 64)}=1 u=5 l=5 s={new string('v', 256)}", "p_c 2"], measured);
    }

    [Fact]
    public void The_hosts_counts_are_reported_and_calls_once_only() {
        var metrics = new EngineMetrics();
        metrics.IncCSRpcCount("early");
        metrics.FlushMetrics();
        metrics.CreateInstruments(new TelemetryProvider(meter).CreateFactory("vuv"));
        metrics.IncAvatarAlive();
        metrics.IncAvatarAlive();
        metrics.DecAccountAlive();
        for (int i = 0; i < 3; i++) metrics.IncCSRpcCount("move");
        metrics.IncClientReconnect();
        metrics.FlushMetrics();
        metrics.FlushMetrics();
        Assert.Equal(["vuv_game_client_reconnect 1", "vuv_game_cs_rpc 1 rpc_name=early", "vuv_game_cs_rpc 3 rpc_name=move"], measured);
        listener.RecordObservableInstruments();
        Assert.Contains("vuv_game_avatar_alive_count 2", measured);
        Assert.Contains("vuv_game_account_alive_count -1", measured);
    }

    [Fact]
    public void Without_a_meter_nothing_happens() {
        IMetricFactory factory = VuvMetrics.Factory;
        factory.CreateCounter<int>("").Add(1, [new("a", 1)]);
        factory.CreateObservableGauge<int>("x", () => throw new InvalidOperationException());
        listener.RecordObservableInstruments();
        Assert.Empty(measured);
    }
}
