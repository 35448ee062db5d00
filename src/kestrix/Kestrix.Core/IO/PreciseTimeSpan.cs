using System.Diagnostics;

namespace Kestrix.Core.IO;

/// <summary>Monotonic time in clock ticks since the type was first used.</summary>
public readonly record struct PreciseTimeSpan : IComparable<PreciseTimeSpan> {
    static readonly long StartTime = Stopwatch.GetTimestamp();
    static readonly double PrecisionRatio = (double)Stopwatch.Frequency / TimeSpan.TicksPerSecond;
    static readonly double ReversePrecisionRatio = (double)TimeSpan.TicksPerSecond / Stopwatch.Frequency;

    readonly long ticks;

    PreciseTimeSpan(long ticks) => this.ticks = ticks;

    public static readonly PreciseTimeSpan Zero = new(0);
    public static readonly PreciseTimeSpan MinusOne = new(-1);

    public long Ticks => ticks;

    /// <summary>Now.</summary>
    public static PreciseTimeSpan FromStart => new(Stopwatch.GetTimestamp() - StartTime);

    public static PreciseTimeSpan FromTimeSpan(TimeSpan duration) =>
        new(Stopwatch.IsHighResolution ? (long)(duration.Ticks * PrecisionRatio) : duration.Ticks);

    public TimeSpan ToTimeSpan() => new((long)(ticks * ReversePrecisionRatio));

    public static PreciseTimeSpan Deadline(TimeSpan delay) => FromStart + delay;

    public static PreciseTimeSpan Deadline(PreciseTimeSpan delay) => new(Sum(FromStart.ticks, delay.ticks));

    /// <summary>Never is later than everything, not earlier.</summary>
    static long Sum(long time, long delay) => delay > long.MaxValue - Math.Max(0, time) ? long.MaxValue : time + delay;

    public int CompareTo(PreciseTimeSpan other) => ticks.CompareTo(other.ticks);

    public static PreciseTimeSpan operator +(PreciseTimeSpan left, TimeSpan right) => new(Sum(left.ticks, FromTimeSpan(right).ticks));
    public static PreciseTimeSpan operator -(PreciseTimeSpan left, PreciseTimeSpan right) => new(left.ticks - right.ticks);
    public static bool operator <(PreciseTimeSpan left, PreciseTimeSpan right) => left.ticks < right.ticks;
    public static bool operator >(PreciseTimeSpan left, PreciseTimeSpan right) => left.ticks > right.ticks;
    public static bool operator <=(PreciseTimeSpan left, PreciseTimeSpan right) => left.ticks <= right.ticks;
    public static bool operator >=(PreciseTimeSpan left, PreciseTimeSpan right) => left.ticks >= right.ticks;
}
