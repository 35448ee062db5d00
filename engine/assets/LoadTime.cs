using System.Diagnostics;

namespace Engine.Assets;

/// <summary>The main-thread time that all loads together may take of a frame. Whoever comes first goes at least one step ahead.</summary>
sealed class LoadTime {
    static readonly LoadTime shared = new(), endless = new() { until = long.MaxValue };
    const double QuietSeconds = 0.5;
    static int frame = -1;
    static long spent, lastUse;

    long until;

    /// <summary>No more in this frame.</summary>
    public bool IsUp => !IsEndless && Stopwatch.GetTimestamp() >= until;

    /// <summary>Somebody waits inside the call.</summary>
    public bool IsEndless => until == long.MaxValue;

    /// <summary>For work that has to be done inside the call.</summary>
    public static LoadTime Endless => endless;

    /// <summary>Nobody has loaded anything for a while, but those who do it at leisure.</summary>
    public static bool IsQuiet => Stopwatch.GetElapsedTime(lastUse).TotalSeconds > QuietSeconds;

    /// <summary>Runs a step of a load with what is left of this frame's time.</summary>
    public static bool Run(bool wait, Func<LoadTime, bool> step, bool atLeisure = false) {
        if (!atLeisure) lastUse = Stopwatch.GetTimestamp();
        if (wait) return step(endless);
        if (frame != Time.Frame) (frame, spent) = (Time.Frame, 0);
        long start = Stopwatch.GetTimestamp();
        shared.until = start + (long)(Math.Max(0.1f, Asset.LoadBudget) / 1000 * Stopwatch.Frequency) - spent;
        try { return step(shared); } finally { spent += Stopwatch.GetTimestamp() - start; }
    }
}
