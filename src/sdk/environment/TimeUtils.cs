using System.Diagnostics;

namespace Zk;

/// <summary>A time that only goes forward, whatever happens to the clock of the machine.</summary>
public static class TimeUtils {
    static readonly DateTimeOffset _baseTime = DateTimeOffset.UtcNow;
    static readonly Stopwatch _stopwatch = Stopwatch.StartNew();

    /// <summary>Nanoseconds since 1970.</summary>
    public static long GetUnixTimeNanoseconds() => _baseTime.ToUnixTimeMilliseconds() * 1_000_000 + _stopwatch.Elapsed.Ticks * 100;
}
