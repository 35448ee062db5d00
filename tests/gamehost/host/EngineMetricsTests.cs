/*
 * Checks how the host's metrics reach a meter: calls and reconnects are added up and sent by
 * FlushMetrics, while the numbers of living avatars and accounts are read when the meter asks.
 */
using Kestrix.GameHost.Metrics;
using Kestrix.Telemetry;
using Kestrix.Tests.Runtime;

namespace GameHost.Tests;

public sealed class EngineMetricsTests : IDisposable {
    readonly Measured measured = new();

    public void Dispose() => measured.Dispose();

    [Fact]
    public void The_hosts_counts_are_reported_and_calls_once_only() {
        var metrics = new EngineMetrics();
        // Counted and flushed before there are instruments, and still reported later, so a flush
        // without them may not drop the count.
        metrics.IncCSRpcCount("early");
        metrics.FlushMetrics();
        metrics.CreateInstruments(new TelemetryProvider(measured.Meter).CreateFactory("vuv"));
        metrics.IncAvatarAlive();
        metrics.IncAvatarAlive();
        metrics.DecAccountAlive();
        for (int i = 0; i < 3; i++) metrics.IncCSRpcCount("move");
        metrics.IncClientReconnect();
        metrics.FlushMetrics();
        // The second flush has nothing new and may not add a line.
        metrics.FlushMetrics();
        Assert.Equal(["vuv_game_client_reconnect 1", "vuv_game_cs_rpc 1 rpc_name=early", "vuv_game_cs_rpc 3 rpc_name=move"], measured.Lines);
        measured.Ask();
        Assert.Contains("vuv_game_avatar_alive_count 2", measured.Lines);
        // The count has no lower limit: one less than zero is -1.
        Assert.Contains("vuv_game_account_alive_count -1", measured.Lines);
    }
}
