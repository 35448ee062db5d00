using System.Diagnostics;
using System.Net;
using System.Net.NetworkInformation;
using System.Net.Sockets;
using Engine;

namespace ZkNetProbe;

/// <summary>The probe of every system: echoes, connections, and echoes that may go only so many steps. IPv4 only.</summary>
public sealed class EngineNetworkProbe : INetworkProbe {
    const int EchoPause = 100, TryPause = 50, Tries = 3, DefaultInterval = 100;

    static readonly byte[] letters = [.. Enumerable.Range(0, 32).Select(static i => (byte)('A' + i % 26))];

    public Task<PingResult> PingAsync(string host, int count = 4, int timeout = 1000, Action<PingProgress>? progress = null) {
        var result = new PingResult { host = host, total_count = count, start_time = DateTime.Now };
        return Whole(Run, result.Fail);

        async Task<PingResult> Run() {
            if (!NetworkProbeConfig.IsValidHost(host)) return result.Fail("host or IP address is invalid");
            IPAddress target;
            try {
                target = await Resolve(host) ?? throw new IOException("can't resolve host");
            } catch (Exception e) when (e is SocketException or IOException) {
                Log.Warning($"DNS failed [{host}]: {e.Message}");
                return result.Fail($"DNS failed: {e.Message}");
            }
            for (int i = 0; i < count; i++) {
                var reply = new PingReply { index = i };
                try {
                    var (echo, milliseconds) = await Echo(target, timeout, 128, [], false);
                    reply.success = echo.Status == IPStatus.Success;
                    reply.round_trip_time = milliseconds;
                    reply.address = echo.Address?.ToString();
                    reply.ttl = echo.Options?.Ttl ?? 0;
                    if (!reply.success) reply.error_message = echo.Status.ToString();
                } catch (Exception e) {                       // also where a system lets nobody send any
                    Log.Warning($"Ping {i + 1} [{host}]: {e.Message}");
                    reply.error_message = e.Message;
                }
                Add(result, reply, progress);
                if (i < count - 1) await Task.Delay(EchoPause);
            }
            return result.Finish();
        }
    }

    public Task<PingResult> TcpPingAsync(string host, int port, int count = 4,
        int timeout = 1000, int interval = 100, Action<PingProgress>? progress = null) {
        var result = new PingResult { host = $"{host}:{port}", total_count = count, start_time = DateTime.Now };
        return Whole(Run, result.Fail);

        async Task<PingResult> Run() {
            if (!NetworkProbeConfig.IsValidHost(host)) return result.Fail("host or IP address is invalid");
            if (port is < 1 or > 65535) return result.Fail("port is invalid");
            if (interval is < 0 or > 10000) interval = DefaultInterval;
            IPAddress target;
            try {
                target = await Resolve(host) ?? throw new IOException("host or IP address is invalid");
            } catch (Exception e) when (e is SocketException or IOException) {
                Log.Warning($"DNS error [{host}]: {e.Message}");
                return result.Fail($"DNS error: {e.Message}");
            }
            for (int i = 0; i < count; i++) {
                Add(result, await PerformTcpPing(target, port, timeout, i), progress);
                if (i < count - 1 && interval >= 1) await Task.Delay(interval);
            }
            return result.Finish();
        }
    }

    static async Task<PingReply> PerformTcpPing(IPAddress address, int port, int timeout, int index) {
        var reply = new PingReply { index = index, address = address.ToString(), timestamp = DateTime.Now };
        var watch = Stopwatch.StartNew();
        using var client = new TcpClient { SendTimeout = timeout, ReceiveTimeout = timeout };
        using var limit = new CancellationTokenSource(timeout);
        try {
            await client.ConnectAsync(address, port, limit.Token);
            (reply.success, reply.round_trip_time) = (true, watch.ElapsedMilliseconds);
        } catch (OperationCanceledException) {
            (reply.error_message, reply.round_trip_time) = ("time out", timeout);
        } catch (SocketException e) {
            reply.round_trip_time = watch.ElapsedMilliseconds;
            reply.error_message = e.SocketErrorCode switch {
                SocketError.ConnectionRefused => "connection refused",
                SocketError.TimedOut => "connection timed out",
                SocketError.HostUnreachable => "host unreachable",
                SocketError.NetworkUnreachable => "network unreachable",
                _ => $"Socket error: {e.SocketErrorCode}"
            };
            Log.Warning($"TCP connection failed [{address}:{port}]: {reply.error_message}");
        }
        return reply;
    }

    public Task<TraceResult> TraceAsync(string host, int maxHops = 30, int timeout = 1000, Action<TraceProgress>? progress = null) {
        var result = new TraceResult { host = host, start_time = DateTime.Now };
        return Whole(Run, result.Fail);

        async Task<TraceResult> Run() {
            if (!NetworkProbeConfig.IsValidHost(host)) return result.Fail("host or IP address is invalid");
            IPAddress? target;
            try { target = await Resolve(host); } catch (SocketException e) {
                Log.Warning($"DNS error [{host}]: {e.Message}");
                return result.Fail($"DNS error: {e.Message}");
            }
            if (target == null) return result.Fail("cannot resolve host");
            result.resolved_address = target.ToString();
            bool isReached = false;
            for (int ttl = 1; ttl <= maxHops && !isReached && !Calls.HasEnded(progress); ttl++) {       // others wait for their turn
                var hop = new TraceHop { hop_number = ttl, address = "*", is_timeout = true };
                for (int attempt = 0; attempt < Tries && hop.is_timeout; attempt++) {
                    try {
                        var (echo, milliseconds) = await Echo(target, timeout, ttl, letters, true);
                        if (echo.Status is IPStatus.Success or IPStatus.TtlExpired or IPStatus.TimeExceeded) {
                            hop.round_trip_times.Add(milliseconds);
                            (hop.is_timeout, hop.address) = (false, echo.Address?.ToString() ?? "*");
                            isReached = echo.Status == IPStatus.Success;
                        }
                    } catch (Exception e) {                       // also where a system lets nobody send any
                        Log.Warning($"Trace  {ttl} try {attempt + 1} failed: {e.Message}");
                    }
                    if (attempt < Tries - 1) await Task.Delay(TryPause);
                }
                if (!hop.is_timeout) hop.round_trip_time = (long)hop.round_trip_times.Average();
                result.hops.Add(hop);
                progress.Tell(new() { current_hop = ttl, max_hops = maxHops, last_hop = hop });
                await Task.Delay(EchoPause);
            }
            return result.Finish();
        }
    }

    /// <summary>Whatever fails stands in the result.</summary>
    static async Task<T> Whole<T>(Func<Task<T>> run, Func<string, T> fail) {
        try { return await run(); } catch (Exception e) {
            Log.Warning($"The probe failed: {e}");
            return fail(e.Message);
        }
    }

    static void Add(PingResult result, PingReply reply, Action<PingProgress>? progress) {
        reply.timestamp = DateTime.Now;
        result.replies.Add(reply);
        if (reply.success) result.success_count++; else result.lost_count++;
        progress.Tell(new() { current = result.replies.Count, total = result.total_count, last_reply = reply });
    }

    static async Task<IPAddress?> Resolve(string host) {
        host = NetworkProbeConfig.SanitizeHost(host);
        return IPAddress.TryParse(host, out var address)
            ? address
            : (await Dns.GetHostAddressesAsync(host)).FirstOrDefault(static a => a.AddressFamily == AddressFamily.InterNetwork);
    }

    // Its own watch: the system gives no time for answers of others than the host. Some systems let nobody choose the content.
    static async Task<(System.Net.NetworkInformation.PingReply Reply, long Milliseconds)> Echo(IPAddress target,
        int timeout, int ttl, byte[] content, bool whole) {
        using var ping = new Ping();
        var watch = Stopwatch.StartNew();
        System.Net.NetworkInformation.PingReply reply;
        try { reply = await ping.SendPingAsync(target, timeout, content, new(ttl, whole)); } catch (PlatformNotSupportedException) {
            watch.Restart();
            reply = await ping.SendPingAsync(target, timeout, [], new(ttl, whole));
        }
        return (reply, reply.Status == IPStatus.Success && reply.RoundtripTime > 0 ? reply.RoundtripTime : watch.ElapsedMilliseconds);
    }
}
