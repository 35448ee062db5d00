using System.Diagnostics;

namespace Engine.Assets;

/// <summary>The main-thread time that all loads together may take of a frame. Whoever comes first goes at least one step ahead.</summary>
sealed class LoadTime {
    static readonly LoadTime shared = new(), endless = new() { until = long.MaxValue };
    static int frame = -1, busyFrame = -1;
    static long spent;

    long until;

    /// <summary>No more in this frame.</summary>
    public bool IsUp => !IsEndless && Stopwatch.GetTimestamp() >= until;

    /// <summary>Somebody waits inside the call.</summary>
    public bool IsEndless => until == long.MaxValue;

    /// <summary>For work that has to be done inside the call.</summary>
    public static LoadTime Endless => endless;

    /// <summary>Nobody else has loaded anything in this frame and the last one.</summary>
    public static bool IsQuiet => Time.Frame - busyFrame is < 0 or > 1;

    /// <summary>Runs a step of a load with what is left of this frame's time.</summary>
    public static bool Run(bool wait, Func<LoadTime, bool> step, bool atLeisure = false) {
        if (!atLeisure) busyFrame = Time.Frame;
        if (wait) return step(endless);
        if (frame != Time.Frame) (frame, spent) = (Time.Frame, 0);
        long start = Stopwatch.GetTimestamp();
        shared.until = start + (long)(Math.Max(0.1f, Asset.LoadBudget) / 1000 * Stopwatch.Frequency) - spent;
        try { return step(shared); } finally { spent += Stopwatch.GetTimestamp() - start; }
    }
}
