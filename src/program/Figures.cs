using System.Diagnostics;
using Engine;

namespace Client;

/// <summary>Measures a run: how long the start takes and where, then each frame's time and new memory.</summary>
sealed class Figures {
    readonly double runtime = (DateTime.Now - Process.GetCurrentProcess().StartTime).TotalSeconds;      // with the build, when ./play had to build
    readonly long begin = Stopwatch.GetTimestamp();
    readonly double[] frames = new double[100_000];
    double engine, game;
    long frameStart, memory;
    int count;

    /// <summary>Window, graphics driver and sound are there.</summary>
    public void EngineStarted() => engine = Stopwatch.GetElapsedTime(begin).TotalSeconds;

    /// <summary>The game, or the scene that was asked for, can be seen. Frames count from here.</summary>
    public void GameStarted() {
        game = Stopwatch.GetElapsedTime(begin).TotalSeconds - engine;
        FrameLoop.Add(FrameStage.EndOfFrame, Count);
    }

    void Count() {
        long now = Stopwatch.GetTimestamp();
        if (count == Warm) memory = GC.GetAllocatedBytesForCurrentThread();
        if (frameStart != 0 && count < frames.Length) frames[count++] = Stopwatch.GetElapsedTime(frameStart, now).TotalMilliseconds;
        frameStart = now;
    }

    const int Warm = 60;                                // pools grow and code is compiled in the first ones

    public void Print() {
        Console.WriteLine(FormattableString.Invariant($"start   {runtime + engine + game:0.00} s to the first picture of the game: {runtime:0.00} before Main, window and driver {engine:0.00}, ours {game:0.00}"));
        if (count <= Warm) return;
        long bytes = (GC.GetAllocatedBytesForCurrentThread() - memory) / (count - Warm);
        var times = frames[Warm..count];
        Array.Sort(times);
        Console.WriteLine(FormattableString.Invariant($"frames  {times.Length}: median {times[times.Length / 2]:0.00} ms, longest {times[^1]:0.00} ms ({times[^1] / times[times.Length / 2]:0.0} times), {bytes} bytes of new memory each"));
    }
}
