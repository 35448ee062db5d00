/*
 * Gets a whole trace from the platform in one call and turns its JSON answer into a TraceResult.
 * Run checks and resolves the host, asks through ZkSDKProxy, converts each step with HopOf and
 * lets Finish judge whether the host was reached. Exceptions on the way are logged and become a
 * failed result, so a caller reads error_message instead of catching.
 */
using System.Net;
using System.Net.Sockets;
using System.Text.Json.Nodes;
using Zk;

namespace ZkNetProbe;

/// <summary>The way to a host as the platform tells it in one answer.</summary>
static class PlatformTrace {
    const int Requests = 3;                             // for each step

    public static async Task<TraceResult> Run(string host, int maxHops, int timeout, string probe) {
        var result = new TraceResult { host = host, start_time = DateTime.Now };
        if (!NetworkProbeConfig.IsValidHost(host)) return result.Fail("unavailable host");
        try {
            string safe = NetworkProbeConfig.SanitizeHost(host);
            // Needed before Finish, which compares the address of the last step with it to set
            // is_complete.
            result.resolved_address = await AddressOf(safe);
            string question = SdkJson.Write(new { host = safe, requestCount = Requests, timeout, maxHops });
            // The call blocks, so it is moved to a pool thread.
            string? answer = await Task.Run(() => ZkSDKProxy.CallString("CommonSDK", "executeTraceRoute", question));      // which may take a minute
            if (string.IsNullOrEmpty(answer)) return result.Fail("TraceRoute exec failed");
            // One malformed step fails the trace; the steps read before it stay in hops.
            foreach (var hop in JsonNode.Parse(answer)!.AsArray()) result.hops.Add(HopOf(hop!.AsObject()));
            return result.Finish();
        } catch (Exception e) {
            Log.W($"{probe} trace error [{host}]: {e.Message}");
            return result.Fail(e.Message);
        }
    }

    // IPv4 where there is one: the steps are told that way, too.
    static async Task<string> AddressOf(string host) {
        try {
            var known = await Dns.GetHostAddressesAsync(host);
            return (known.FirstOrDefault(static a => a.AddressFamily == AddressFamily.InterNetwork) ?? known[0]).ToString();
        } catch (SocketException e) {
            Log.W($"DNS parse failed [{host}]: {e.Message}");
            return host;
        }
    }

    /// <summary>
    /// RTT must be present, but any value other than an array counts as one lost try. Times of
    /// 12.4, -1 and 15.6 become 12, -1 and 16 with a mean of 14; negative ones are left out of the
    /// mean. hop_number is raised by one, so 0 becomes 1.
    /// </summary>
    internal static TraceHop HopOf(JsonObject told) {
        if (!told.TryGetPropertyValue("RTT", out var rtt)) throw new FormatException("A step has no RTT");
        List<long> times = rtt is JsonArray all ? [.. all.Select(static time => (long)Math.Round((double)time!))] : [-1];
        double[] answered = [.. times.Where(static time => time >= 0).Select(static time => (double)time)];
        return new() {
            hop_number = (int)told["hop_number"]! + 1,
            address = (told["ip"] ?? throw new FormatException("A step has no ip")).ToString(), round_trip_times = times,
            round_trip_time = answered.Length == 0 ? -1 : (long)answered.Average(), is_timeout = answered.Length == 0
        };
    }
}
