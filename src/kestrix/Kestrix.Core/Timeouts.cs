namespace Kestrix.Core;

/// <summary>Timers that give something up.</summary>
public static class Timeouts {
    /// <summary>
    /// When the time is over, everything runs first that has arrived by then: after a long frame the answer may be among it. Gets the
    /// timer's id, so that whoever has the answer meanwhile can tell that it doesn't matter any more.
    /// </summary>
    public static ulong AddTimeout(this ITimerManager timers, TimeSpan delay, Action<ulong> expired) =>
        timers.AddTimer(delay, id => IOManager.Instance.ExecuteAsync(() => expired(id)));
}
