using System.Diagnostics;
using System.Globalization;
using System.Runtime;
using Engine.Graphics;
using Engine.Scenes;

namespace Client;

/// <summary>A profiler for whole runs: the startup time and where it goes, then frame time and new memory, frame by frame.</summary>
sealed class Figures {
    const int Warm = 60;                                // pools grow and code is compiled in the first frames

    readonly DateTime begin = DateTime.UtcNow;            // local time would first read the time zones
    readonly long beginStamp = Stopwatch.GetTimestamp();
    readonly List<Frame> frames = [], making = [];       // the second: those in which the driver made shaders, as on a first start
    Moment? title, step;
    long memory, titleMemory, titleFiles;
    Frame last;
    int shaders;

    /// <summary>Seconds since Main began, and what of them went to others.</summary>
    readonly record struct Moment(double Total, double Runtime, double Driver);

    /// <summary>
    /// When it ended or, of a frame that is over, how long it took: by the clock, and of a processor.
    /// And what the runtime and the driver took of it.
    /// </summary>
    readonly record struct Frame(double Clock, double Own, double Runtime, double Driver) {
        public static Frame operator -(Frame a, Frame b) => new(a.Clock - b.Clock, a.Own - b.Own, a.Runtime - b.Runtime, a.Driver - b.Driver);
    }

    Moment Now => new(Stopwatch.GetElapsedTime(beginStamp).TotalSeconds,
        (JitInfo.GetCompilationTime(currentThread: true) + GC.GetTotalPauseDuration()).TotalSeconds, Gpu.DriverSeconds);

    /// <summary>The game, or the scene that was asked for, can be seen.</summary>
    public void GameStarted() => title = Now;

    /// <summary>What the start needed alone has gone.</summary>
    public void NoteMemory() => (titleMemory, titleFiles) = (Environment.WorkingSet, MappedFiles());

    // Programs and content that lie in memory as they lie on the disk: the system may drop them at any time, and other programs share them.
    static long MappedFiles() {
        if (!OperatingSystem.IsLinux()) return 0;
        string line = File.ReadLines("/proc/self/status").First(static l => l.StartsWith("RssFile:", StringComparison.Ordinal));
        return long.Parse(line.AsSpan(8, line.Length - 10),
            NumberStyles.AllowLeadingWhite | NumberStyles.AllowTrailingWhite, CultureInfo.InvariantCulture) << 10;
    }

    /// <summary>The player has made a step.</summary>
    public void StepMade() => step = Now;

    /// <summary>Frames count from here.</summary>
    public void CountFrames() {
        frames.Capacity = 100_000;
        making.Capacity = 1000;
        FrameLoop.Add(FrameStage.EndOfFrame, Count);
    }

    void Count() {
        var (clock, runtime, driver) = Now;
        var now = new Frame(clock, OwnTime.Now, runtime, driver);
        if (frames.Count == Warm) memory = GC.GetAllocatedBytesForCurrentThread();
        if (last != default && frames.Count < frames.Capacity) (shaders == Gpu.ShaderWork ? frames : making).Add(now - last);
        (last, shaders) = (now, Gpu.ShaderWork);
    }

    /// <summary>All of it, and into a file each frame.</summary>
    public void Print(string? times) {
        double before = (begin - Process.GetCurrentProcess().StartTime.ToUniversalTime()).TotalSeconds;       // with the build, when ./play had to build
        Print("title", title, before);
        Print("step", step, before);
        if (title != null) {
            Console.WriteLine($"memory  {titleMemory >> 20} MB when the game could be seen ({titleFiles >> 20} MB of it files as they lie on the disk), "
                + $"{Environment.WorkingSet >> 20} MB now; {GC.GetTotalMemory(false) >> 20} MB of it managed");
        }
        if (times != null) File.WriteAllLines(times, frames.Select(static f => FormattableString.Invariant($"{f.Own * 1000:0.000} {f.Clock * 1000:0.000}")));
        int count = frames.Count - Warm;
        if (count <= 0) return;
        long bytes = (GC.GetAllocatedBytesForCurrentThread() - memory) / (count + making.Count);
        frames.RemoveRange(0, Warm);
        Console.WriteLine($"frames  {count}: {Spread(frames, static f => f.Clock)}; of a processor {Spread(frames, static f => f.Own)}; "
            + $"{bytes} bytes of new memory each, {Gpu.LastFrame.Draws} draws, {Environment.WorkingSet >> 20} MB");
        double twice = 2 * frames.Select(static f => f.Own).Order().ElementAt(frames.Count / 2);
        Console.WriteLine(FormattableString.Invariant($"longer than twice the median: {frames.Count(f => f.Own > twice)} frames; the longest:"));
        foreach (var (number, frame) in frames.Index().OrderByDescending(static f => f.Item.Own).Take(10)) {
            string others = FormattableString.Invariant($"runtime {frame.Runtime * 1000:0.0}, graphics driver {frame.Driver * 1000:0.0}");
            Console.WriteLine(FormattableString.Invariant($"  frame {Warm + number,6}: {frame.Own * 1000,6:0.00} ms, of them {others}"));
        }
        if (making.Count > 0) Console.WriteLine($"shaders made in {making.Count} more frames: {Spread(making, static f => f.Clock)}");
    }

    static string Spread(List<Frame> frames, Func<Frame, double> part) {
        var times = frames.Select(part).Order().ToArray();
        double median = times[times.Length / 2], longest = times[^1];
        return FormattableString.Invariant($"median {median * 1000:0.00} ms, longest {longest * 1000:0.00} ms ({longest / median:0.0} times)");
    }

    static void Print(string name, Moment? reached, double before) {
        if (reached is not { } at) return;
        double all = before + at.Total, runtime = before + at.Runtime, ours = all - runtime - at.Driver;
        Console.WriteLine(FormattableString.Invariant($"{name,-7} {all:0.00} s after the start: ")
            + $"runtime {Part(runtime)}, graphics driver {Part(at.Driver)}, ours {Part(ours)}");

        string Part(double seconds) => FormattableString.Invariant($"{seconds:0.00} ({seconds / all:P0})");
    }
}
