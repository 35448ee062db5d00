/*
 * Measures from construction or the last Reset by the system's clock, so setting that clock shifts
 * Elapse.
 */
namespace Brenk.Common;

/// <summary>Counts whole seconds.</summary>
public sealed class WatchDog {
    long t = GetTime();

    /// <summary>Since 1970.</summary>
    public static long GetTime() => DateTimeOffset.UtcNow.ToUnixTimeSeconds();

    public long Elapse() => GetTime() - t;
    public void Reset() => t = GetTime();
}
