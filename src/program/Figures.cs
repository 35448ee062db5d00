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
    readonly double[] frames = new double[100_000];
    Moment? title, step;
    long frameStart, memory, titleMemory;
    int count;

    /// <summary>Seconds since Main began, and what of them went to others.</summary>
    readonly record struct Moment(double Total, double Runtime, double Driver);

    Moment Now => new(Stopwatch.GetElapsedTime(beginStamp).TotalSeconds,
        (JitInfo.GetCompilationTime(currentThread: true) + GC.GetTotalPauseDuration()).TotalSeconds, Gpu.DriverSeconds);

    /// <summary>The game, or the scene that was asked for, can be seen.</summary>
    public void GameStarted() => title = Now;

    /// <summary>What the start needed alone has gone.</summary>
    public void NoteMemory() => titleMemory = Environment.WorkingSet;

    /// <summary>The player has made a step.</summary>
    public void StepMade() => step = Now;

    /// <summary>Frames count from here.</summary>
    public void CountFrames() => FrameLoop.Add(FrameStage.EndOfFrame, Count);

    void Count() {
        long now = Stopwatch.GetTimestamp();
        if (count == Warm) memory = GC.GetAllocatedBytesForCurrentThread();
        if (frameStart != 0 && count < frames.Length) frames[count++] = Stopwatch.GetElapsedTime(frameStart, now).TotalMilliseconds;
        frameStart = now;
    }

    public void Print() {
        double before = (begin - Process.GetCurrentProcess().StartTime.ToUniversalTime()).TotalSeconds;       // with the build, when ./play had to build
        Print("title", title, before);
        Print("step", step, before);
        if (title != null) Console.WriteLine(FormattableString.Invariant($"memory  {titleMemory >> 20} MB when the game could be seen, {Environment.WorkingSet >> 20} MB now; {GC.GetTotalMemory(false) >> 20} MB of it managed"));
        if (count <= Warm) return;
        long bytes = (GC.GetAllocatedBytesForCurrentThread() - memory) / (count - Warm);
        var times = frames[Warm..count];
        Array.Sort(times);
        Console.WriteLine(FormattableString.Invariant($"frames  {times.Length}: median {times[times.Length / 2]:0.00} ms, longest {times[^1]:0.00} ms ({times[^1] / times[times.Length / 2]:0.0} times), {bytes} bytes of new memory each, {Gpu.LastFrame.Draws} draws, {Environment.WorkingSet >> 20} MB"));
    }

    static void Print(string name, Moment? reached, double before) {
        if (reached is not { } at) return;
        double all = before + at.Total, runtime = before + at.Runtime, ours = all - runtime - at.Driver;
        Console.WriteLine(FormattableString.Invariant($"{name,-7} {all:0.00} s after the start: runtime {runtime:0.00} ({runtime / all:P0}), graphics driver {at.Driver:0.00} ({at.Driver / all:P0}), ours {ours:0.00} ({ours / all:P0})"));
    }
}
