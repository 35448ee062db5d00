using System.Diagnostics;

namespace TQ5.ClientTiming;

/// <summary>A clock that never goes back.</summary>
public interface IMonotonicClock {
    long Ticks { get; }

    /// <summary>Ticks a second.</summary>
    long Frequency { get; }
}

/// <summary>The most exact one of this machine.</summary>
public sealed class StopwatchClock : IMonotonicClock {
    public long Ticks => Stopwatch.GetTimestamp();
    public long Frequency => Stopwatch.Frequency;
}
