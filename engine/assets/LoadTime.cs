using System.Diagnostics;

namespace Engine.Assets;

/// <summary>
/// The main-thread time of a frame for all that comes and goes while somebody plays. Whoever goes on with a load has as much as
/// <see cref="Asset.LoadBudget"/> leaves, and goes at least one step ahead. Whoever begins with something new does so as long as little was done.
/// Long frames have more of it: where there are few in a second, all would else come as many times as late.
/// </summary>
public sealed class LoadTime {
    static readonly LoadTime shared = new(), endless = new() { until = long.MaxValue };
    const int MostRefusals = 3;                         // when much comes at once, it is wanted soon
    const double QuietSeconds = 0.5;
    const float UsualFrame = 1 / 30f, MostFrames = 16;
    static readonly long little = Stopwatch.Frequency / 1000;
    static int frame = -1;
    static long spent, lastUse;
    static bool hasBegun;
    static float frames = 1, before;

    long until;

    LoadTime() { }

    /// <summary>No more in this frame.</summary>
    internal bool IsUp => !IsEndless && Stopwatch.GetTimestamp() >= until;

    /// <summary>Somebody waits inside the call.</summary>
    internal bool IsEndless => until == long.MaxValue;

    /// <summary>For work that has to be done inside the call.</summary>
    internal static LoadTime Endless => endless;

    /// <summary>How many usual frames this one stands for. A single one that took long stands for itself.</summary>
    public static float Frames {
        get {
            FollowFrame();
            return frames;
        }
    }

    /// <summary>Nobody has loaded anything for a while, but those who do it at leisure.</summary>
    internal static bool IsQuiet => Stopwatch.GetElapsedTime(lastUse).TotalSeconds > QuietSeconds;

    /// <summary>Runs a step of a load with what is left of this frame's time.</summary>
    internal static bool Run(bool wait, Func<LoadTime, bool> step, bool atLeisure = false) {
        FollowFrame();
        long start = Stopwatch.GetTimestamp();
        if (!atLeisure) lastUse = start;
        shared.until = start + (long)(Math.Max(0.1f, Asset.LoadBudget) * frames / 1000 * Stopwatch.Frequency) - spent;
        try { return step(wait ? endless : shared); } finally { Note(start); }
    }

    /// <summary>
    /// Whether a piece of work may begin now. The caller keeps count of how often it was refused. Exact frames count pieces in place of time, so that
    /// all runs are alike.
    /// </summary>
    public static bool MayBegin(ref int refusals) {
        FollowFrame();
        bool isUsedUp = (Time.IsExact ? hasBegun : spent >= little * frames) && !Asset.IsHurried;
        if (isUsedUp && refusals++ < MostRefusals) return false;
        (refusals, hasBegun) = (0, true);
        return true;
    }

    /// <summary>A piece of work is done that began at this time of the stopwatch.</summary>
    public static void Note(long begin) => spent += Stopwatch.GetTimestamp() - begin;

    internal static void Forget() => (frame, frames, before) = (-1, 1, 0);

    static void FollowFrame() {
        if (frame == Time.Frame) return;
        (frame, spent, hasBegun) = (Time.Frame, 0, false);
        frames = Time.IsExact ? 1 : Math.Clamp(Math.Min(before, Time.RealDelta) / UsualFrame, 1, MostFrames);
        before = Time.RealDelta;
    }
}
