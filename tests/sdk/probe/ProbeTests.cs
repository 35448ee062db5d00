using System.Net;
using System.Net.Sockets;
using System.Text.Json;
using Engine;
using Engine.Tests;
using ZkNetProbe;

namespace Client.Tests.Sdk;

public sealed class ProbeTests : EngineTest {
    // Answers come to the main thread, which has to go on meanwhile.
    static T Done<T>(Task<T> task) {
        Assert.True(App.RunUntil(() => task.IsCompleted));
        return task.Result;
    }

    [Theory]
    [InlineData("10.1.2.3", true)]
    [InlineData("a-b.example", true)]
    [InlineData("-a.example", false)]
    [InlineData("a..example", false)]
    [InlineData("a.example.", false)]
    [InlineData("a.example;ls", false)]
    [InlineData("a.example\n", false)]
    [InlineData(" a.example", false)]
    [InlineData("", false)]
    public void Only_plain_hosts_are_probed(string host, bool isValid) => Assert.Equal(isValid, NetworkProbeConfig.IsValidHost(host));

    [Fact]
    public void Connections_are_timed_and_refusals_counted() {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        int port = ((IPEndPoint)listener.LocalEndpoint).Port, told = 0;
        var manager = NetworkProbeManager.Instance;
        var open = Done(manager.TcpPingAsync("127.0.0.1", port, 3, 10_000, 0, progress: p => told += p.current));
        Assert.Equal((true, 3, 0, 6), (open.is_success, open.success_count, open.lost_count, told));
        var unheard = Done(manager.TcpPingAsync("127.0.0.1", port, 2, progress: static _ => throw new InvalidOperationException("a fault")));
        Assert.Equal((true, 2, $"127.0.0.1:{port}"), (unheard.is_success, unheard.success_count, unheard.host));
        App.RunFrames(1);                               // what other threads log is handed on with the next frame
        Assert.Equal(2, Errors.RemoveAll(static e => e.Contains("a fault")));
        listener.Stop();
        var closed = Done(manager.TcpPingAsync("127.0.0.1", port, 2, 10_000, 0));
        Assert.Equal((false, 1f, "connection refused"), (closed.is_success, closed.lost_rate, closed.replies[1].error_message));
        Assert.Equal("port error: need 1-65535", Done(manager.TcpPingAsync("127.0.0.1", 0)).error_message);
        Assert.Equal("timeout must 100-30000 ms", Done(manager.PingAsync("127.0.0.1", timeout: 50)).error_message);
    }

    [Fact]
    public void The_main_thread_may_ask_for_a_way() {
        var way = Done(new IOSNativeProbe().TraceAsync("127.0.0.1", 1, 100));
        Assert.Equal(("127.0.0.1", 1), (way.resolved_address, way.total_hops));
    }

    sealed class Slow : INetworkProbe {
        public readonly TaskCompletionSource Go = new();
        public readonly List<string> Ran = [];

        public async Task<PingResult> PingAsync(string host, int count, int timeout, Action<PingProgress>? progress) {
            await Go.Task;
            lock (Ran) Ran.Add(host);
            return host == "broken" ? throw new InvalidOperationException("a fault") : new() { host = host };
        }

        public Task<TraceResult> TraceAsync(string host, int maxHops, int timeout, Action<TraceProgress>? progress) => throw new NotSupportedException();
        public Task<PingResult> TcpPingAsync(string host, int port, int count, int timeout, int interval, Action<PingProgress>? progress) =>
            throw new NotSupportedException();
    }

    [Fact]
    public void One_runs_after_the_other_and_few_may_wait() {
        var queue = new NetworkProbeTaskQueue();
        var slow = new Slow();
        var first = queue.EnqueuePingTask(slow, "broken");
        Waiting.Until(() => queue.GetActiveTaskCount() == 1);
        var waiting = Enumerable.Range(0, 10).Select(i => queue.EnqueuePingTask(slow, $"h{i}")).ToList();
        Assert.Equal("task queue max size", Done(queue.EnqueuePingTask(slow, "late")).error_message);
        slow.Go.SetResult();
        Assert.Equal("a fault", Done(first).error_message);
        Done(Task.WhenAll(waiting));
        Assert.Equal(["broken", .. Enumerable.Range(0, 10).Select(i => $"h{i}")], slow.Ran);
        queue.Stop();
        Assert.Equal("task close", Done(queue.EnqueuePingTask(slow, "x")).error_message);
        queue.Reset();
        Assert.Null(Done(queue.EnqueuePingTask(slow, "x")).error_message);
        Assert.Contains("a fault", TakeError());
    }

    [Fact]
    public void Whoever_finds_a_full_queue_is_told_so_and_who_waits_when_it_is_cleared() {
        var manager = NetworkProbeManager.Instance;
        var slow = new Slow();
        var running = NetworkProbeTaskQueue.Instance.EnqueuePingTask(slow, "first");
        Waiting.Until(() => NetworkProbeTaskQueue.Instance.GetActiveTaskCount() == 1);
        var waiting = Enumerable.Range(0, 10).Select(_ => manager.PingAsync("127.0.0.1")).ToList();
        Assert.Equal(("task is max queue size", "max queue size error", "task queue size error"), (Done(manager.PingAsync("127.0.0.1")).error_message,
            Done(manager.TcpPingAsync("127.0.0.1", 80)).error_message, Done(manager.TraceAsync("127.0.0.1")).error_message));
        manager.ClearTaskQueue();
        Assert.All(Done(Task.WhenAll(waiting)), static one => Assert.Equal("task cancel", one.error_message));
        slow.Go.SetResult();
        Assert.Equal("first", Done(running).host);
    }

    [Fact]
    public void Whoever_asks_again_on_a_refusal_is_answered_later() {
        int asked = 0;
        void Ask() => NetworkProbe.Measure("no host:80", _ => {
            int before = ++asked;
            if (asked < 5) Ask();
            Assert.Equal(before, asked);
        });
        Ask();
        Assert.True(App.RunUntil(() => asked == 5));
    }

    [Fact]
    public void All_servers_of_a_list_are_measured_whoever_else_is_probed() {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        var slow = new Slow();
        var running = NetworkProbeTaskQueue.Instance.EnqueuePingTask(slow, "first");
        var told = new List<int>();
        for (int i = 0; i < 30; i++) NetworkProbe.Measure($"{listener.LocalEndpoint}", told.Add);
        Assert.True(App.RunUntil(() => told.Count == 30));
        Assert.All(told, static milliseconds => Assert.True(milliseconds > 0));
        slow.Go.SetResult();
        Done(running);
    }

    [Fact]
    public void Records_have_one_name_in_json() =>
        Assert.Equal("""{"hop_number":2,"address":"*","round_trip_time":0,"is_timeout":true,"round_trip_times":[]}""",
            JsonSerializer.Serialize(new TraceHop { HopNumber = 2, Address = "*", IsTimeout = true }));

    [Theory]
    [InlineData("Reply from 10.0.0.1: bytes=32 time<1ms TTL=64", true, "10.0.0.1", 1, 64)]
    [InlineData("来自 10.0.0.1 的回复: 字节=32 时间=23ms TTL=118", true, "10.0.0.1", 23, 118)]
    [InlineData("REQUEST TIMED OUT.", false, null, 0, 0)]
    [InlineData("请求超时。", false, null, 0, 0)]
    [InlineData("    Minimum = 1ms, Maximum = 2ms, Average = 1ms", null, null, 0, 0)]
    [InlineData("Reply from 10.0.0.1: bytes=32 time=99999999999999999999ms TTL=64", null, null, 0, 0)]
    public void The_tool_of_windows_is_understood(string line, bool? success, string? address, long time, int ttl) {
        var result = new PingResult { total_count = 1 };
        WindowsNativeProbe.ProcessPingLine(line, result, null);
        var reply = result.replies.SingleOrDefault();
        Assert.Equal((success, address, time, ttl), (reply?.success, reply?.address, reply?.round_trip_time ?? 0, reply?.ttl ?? 0));
    }

    [Theory]
    [InlineData("  3    <1 ms     2 ms     3 ms  gate.example [10.1.2.3]", 3, "10.1.2.3", 2, "1ms, 2ms, 3ms")]
    [InlineData("  4     *        *        *     Request timed out.", 4, "*", -1, "*, *, *")]
    [InlineData(" 12     9 毫秒     *        7 毫秒  10.1.2.3", 12, "10.1.2.3", 8, "9ms, *, 7ms")]
    [InlineData("Tracing route to gate.example", 0, null, 0, "")]
    public void So_is_the_one_for_ways(string line, int number, string? address, long time, string times) {
        int current = 0;
        var hop = WindowsNativeProbe.ProcessTracertLine(line, ref current);
        Assert.Equal((number, address, time, times),
            (current, hop?.address, hop?.round_trip_time ?? 0, WindowsNativeProbe.FormatTimeValues(hop?.round_trip_times ?? [])));
    }

    [Theory]
    [InlineData("""{ "hop_number": 0, "ip": "10.1.2.3", "RTT": [10, -1, 30.4] }""", 1, 20, false)]
    [InlineData("""{ "hop_number": 4, "ip": "*", "RTT": null }""", 5, -1, true)]
    [InlineData("""{ "hop_number": 4, "ip": "*" }""", 0, 0, false)]
    public void Platforms_tell_the_way_in_their_own_form(string told, int number, long time, bool isTimeout) {
        TraceHop? hop = null;
        try { hop = PlatformTrace.HopOf(System.Text.Json.Nodes.JsonNode.Parse(told)!.AsObject()); } catch (FormatException) { }
        Assert.Equal((number, time, isTimeout), (hop?.hop_number ?? 0, hop?.round_trip_time ?? 0, hop?.is_timeout ?? false));
    }
}
