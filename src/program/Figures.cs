using System.Diagnostics;
using System.Runtime;
using Engine.Graphics;
using Engine.Scenes;

namespace Client;

/// <summary>Measures a run: how long the start takes and where, then each frame's time and new memory.</summary>
sealed class Figures {
    const int Warm = 60;                                // pools grow and code is compiled in the first frames

    readonly DateTime begin = DateTime.UtcNow;            // local time would first read the time zones
    readonly long beginStamp = Stopwatch.GetTimestamp();
    readonly double[] frames = new double[100_000], own = new double[100_000];
    Moment? title, step;
    long frameStart, memory, titleMemory;
    double ownStart;
    Moment frameBegan;
    (int Frame, double Time, Moment Shares) longest;
    int count;

    /// <summary>Seconds since Main began, and what of them went to others.</summary>
    readonly record struct Moment(double Total, double Runtime, double Driver);

    Moment Now => new(Stopwatch.GetElapsedTime(beginStamp).TotalSeconds,
        (JitInfo.GetCompilationTime(currentThread: true) + GC.GetTotalPauseDuration()).TotalSeconds, Gpu.DriverSeconds);

    /// <summary>The game, or the scene that was asked for, can be seen.</summary>
    public void GameStarted() => (title, titleMemory) = (Now, Environment.WorkingSet);

    /// <summary>The player has made a step.</summary>
    public void StepMade() => step = Now;

    /// <summary>Frames count from here.</summary>
    public void CountFrames() => FrameLoop.Add(FrameStage.EndOfFrame, Count);

    void Count() {
        long now = Stopwatch.GetTimestamp();
        if (count == Warm) memory = GC.GetAllocatedBytesForCurrentThread();
        double ownNow = OwnTime.Now;
        if (frameStart != 0 && count < frames.Length) (own[count], frames[count++]) = ((ownNow - ownStart) * 1000, Stopwatch.GetElapsedTime(frameStart, now).TotalMilliseconds);
        var moment = Now;
        if (count > Warm && own[count - 1] > longest.Time) longest = (count, own[count - 1], new(0, moment.Runtime - frameBegan.Runtime, moment.Driver - frameBegan.Driver));
        (frameStart, ownStart, frameBegan) = (now, ownNow, moment);
    }

    public void Print() {
        double before = (begin - Process.GetCurrentProcess().StartTime.ToUniversalTime()).TotalSeconds;       // with the build, when ./play had to build
        Print("title", title, before);
        Print("step", step, before);
        if (title != null) Console.WriteLine(FormattableString.Invariant($"memory  {titleMemory >> 20} MB when the game could be seen, {Environment.WorkingSet >> 20} MB now; {GC.GetTotalMemory(false) >> 20} MB of it managed"));
        if (count <= Warm) return;
        long bytes = (GC.GetAllocatedBytesForCurrentThread() - memory) / (count - Warm);
        Console.WriteLine(FormattableString.Invariant($"frames  {count - Warm}: {Spread(frames)}; of a processor {Spread(own)}; {bytes} bytes of new memory each, {Gpu.LastFrame.Draws} draws, {Environment.WorkingSet >> 20} MB"));
        Console.WriteLine(FormattableString.Invariant($"longest frame {longest.Frame}: {longest.Time:0.0} ms of a processor, with {longest.Shares.Runtime * 1000:0.0} for the runtime and {longest.Shares.Driver * 1000:0.0} for the graphics driver"));
    }

    string Spread(double[] all) {
        var times = all[Warm..count];
        Array.Sort(times);
        return FormattableString.Invariant($"median {times[times.Length / 2]:0.00} ms, longest {times[^1]:0.00} ms ({times[^1] / times[times.Length / 2]:0.0} times)");
    }

    static void Print(string name, Moment? reached, double before) {
        if (reached is not { } at) return;
        double all = before + at.Total, runtime = before + at.Runtime, ours = all - runtime - at.Driver;
        Console.WriteLine(FormattableString.Invariant($"{name,-7} {all:0.00} s after the start: runtime {runtime:0.00} ({runtime / all:P0}), graphics driver {at.Driver:0.00} ({at.Driver / all:P0}), ours {ours:0.00} ({ours / all:P0})"));
    }
}
