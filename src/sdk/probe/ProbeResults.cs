namespace ZkNetProbe;

/// <summary>What all probes work out alike.</summary>
static class ProbeResults {
    /// <summary>Ends a run: its times, and how much was lost.</summary>
    public static PingResult Finish(this PingResult result) {
        result.end_time = DateTime.Now;
        result.is_success = result.success_count > 0;
        var times = result.replies.Where(static r => r.success).Select(static r => r.round_trip_time).ToList();
        if (times.Count > 0) (result.min_time, result.max_time, result.average_time) = (times.Min(), times.Max(), times.Average());
        result.lost_rate = result.total_count >= 1 ? (float)result.lost_count / result.total_count : 0;
        return result;
    }

    public static PingResult Fail(this PingResult result, string message) {
        (result.error_message, result.is_success, result.end_time) = (message, false, DateTime.Now);
        return result;
    }

    /// <summary>Ends a trace: it is complete when the last one that answered is the host.</summary>
    public static TraceResult Finish(this TraceResult result) {
        (result.end_time, result.total_hops) = (DateTime.Now, result.hops.Count);
        result.is_complete = result.hops.Count > 0 && result.hops[^1].address is { Length: > 0 } last && last != "*" && last == result.resolved_address;
        return result;
    }

    public static TraceResult Fail(this TraceResult result, string message) {
        (result.error_message, result.is_complete, result.end_time) = (message, false, DateTime.Now);
        return result;
    }
}
