/*
 * Pings by running ping.exe and reading its output line by line. PingAsync starts the tool and
 * passes each line to ProcessPingLine, which adds replies to the shared result and tells the
 * progress; when the output ends, the losses are counted and Finish works out the statistics. TCP
 * pings go to EngineNetworkProbe and traces to PlatformTrace.
 */
using System.Diagnostics;
using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;
using Engine;
using Zk;
using Log = Zk.Log;

namespace ZkNetProbe;

/// <summary>The probe of Windows: its own tool sends the echoes, and its lines are read in English and Chinese.</summary>
public sealed partial class WindowsNativeProbe : INetworkProbe {
    /// <summary>
    /// Milliseconds added to the limit for the whole run: 4 echoes with a timeout of 1000 get 4 *
    /// (1000 + 1000) + 5000 = 13000.
    /// </summary>
    const int Spare = 5000;

    /// <summary>
    /// Captures address, time and TTL. As TTL is required, the closing summary with its own ms
    /// values does not match.
    /// </summary>
    [GeneratedRegex(@"([\d\.]+).*?(\d+)\s*ms.*?TTL[=\s]*(\d+)", RegexOptions.IgnoreCase)] private static partial Regex _pingReplyRegex { get; }
    [GeneratedRegex("Request timed out|超时", RegexOptions.IgnoreCase)] private static partial Regex _pingTimeoutRegex { get; }

    public async Task<PingResult> PingAsync(string host, int count = 4, int timeout = 1000, Action<PingProgress>? progress = null) {
        var result = new PingResult { host = host, total_count = count, start_time = DateTime.Now };
        if (!NetworkProbeConfig.IsValidHost(host)) return result.Fail("无效的主机名或IP地址");
        // The tool sends one echo a second.
        using var limit = new CancellationTokenSource(count * (timeout + 1000) + Spare);
        try {
            using var tool = Process.Start(new ProcessStartInfo("ping.exe", $"-n {count} -w {timeout} \"{NetworkProbeConfig.SanitizeHost(host)}\"") {
                WorkingDirectory = Environment.SystemDirectory, UseShellExecute = false, CreateNoWindow = true,
                RedirectStandardOutput = true, StandardOutputEncoding = Encoding.UTF8
            })!;
            try {
                while (await tool.StandardOutput.ReadLineAsync(limit.Token) is { } line) ProcessPingLine(line, result, progress);
            } catch (OperationCanceledException) {
                // Disposing a Process does not end the program, so it has to be killed here.
                tool.Kill();
                Log.W("Ping进程超时，已强制终止: " + host);
                return result.Fail("进程执行超时");
            }
        } catch (Exception e) {
            Log.W($"WindowsNativeProbe Ping异常 [{host}]: {e.Message}");
            return result.Fail(e.Message);
        }
        // What got no answer has a line in whatever language, or none.
        result.lost_count = result.total_count - result.success_count;
        // Replaces the running count of lost echoes. With 4 sent and 3 answered, an unreachable
        // line that matches neither pattern still makes 1 lost and a rate of 0.25.
        return result.Finish();
    }

    public Task<PingResult> TcpPingAsync(string host, int port, int count = 4, int timeout = 1000, int interval = 100, Action<PingProgress>? progress = null) =>
        new EngineNetworkProbe().TcpPingAsync(host, port, count, timeout, interval, progress);

    /// <summary>
    /// All steps arrive in one answer, so progress is not called.
    /// </summary>
    public Task<TraceResult> TraceAsync(string host, int maxHops = 30, int timeout = 1000, Action<TraceProgress>? progress = null) =>
        PlatformTrace.Run(host, maxHops, timeout, "WindowsNativeProbe");

    /// <summary>
    /// Lines that are neither a reply nor a timeout, such as headings, change nothing. The index is
    /// the number of replies held so far, so it starts at 0.
    /// </summary>
    internal static void ProcessPingLine(string line, PingResult result, Action<PingProgress>? progress) {
        var reply = new PingReply { index = result.replies.Count, timestamp = DateTime.Now };
        if (_pingReplyRegex.Match(line) is { Success: true } match) {
            if (!long.TryParse(match.Groups[2].ValueSpan, NumberStyles.None, CultureInfo.InvariantCulture, out long time)
                || !int.TryParse(match.Groups[3].ValueSpan, NumberStyles.None, CultureInfo.InvariantCulture, out int ttl)) return;
            (reply.success, reply.address, reply.round_trip_time, reply.ttl) = (true, match.Groups[1].Value, time, ttl);
            result.success_count++;
        } else if (_pingTimeoutRegex.IsMatch(line)) {
            reply.error_message = "请求超时";
            result.lost_count++;
        } else return;
        result.replies.Add(reply);
        progress.Tell(new() { current = result.replies.Count, total = result.total_count, last_reply = reply });
    }
}
