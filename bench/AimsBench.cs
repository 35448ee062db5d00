using System.Diagnostics;
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;
using Client;

namespace Bench;

/// <summary>What the whole game costs, beside what it may cost. Say "bench aims", alone on the machine.</summary>
public static class AimsBench {
    const int Rounds = 5, Warm = 60,
        Town = 9000, Flight = 3900, SecondFlight = 2050;    // frames: two rounds over the coast, of which the second counts, without its ends

    static readonly string root = Root();

    [Bench("aims", "the game as it stands beside what it is to reach: the best of five rounds, with a driver that draws nothing")]
    public static void Run(BenchReport report) {
        Build();
        // What has changed since the first build is compiled only while it runs; players get all of it as machine code.
        Tell("dotnet", "build", "src/program/Program.csproj", "-c", "Release", "-p:MachineCode=true", "-v", "quiet", "-nologo", "-clp:NoSummary");
        Standing(report);
        var flights = Times(static () => Play("showcase/streaming", Flight)).Select(static run => run.Frames[SecondFlight..]);
        ShowLongest(report, "the longest frame of a flight along the coast", [.. flights], 2);
        double idle = Times(static () => Build()).Min(), changed = Times(BuildChanged).Min();
        Line(report, "until the title after one changed script", changed - idle, "s more", 1);
        Line(report, "16 times as many listeners to the pointer cost", WorldBench.Growth(report, 250, WorldBench.Listeners), "times as much", 20);
        Line(report, "16 times as many handlers of one event cost", WorldBench.Growth(report, 250, WorldBench.Handlers), "times as much", 20);
        Line(report, "16 times as many children that move cost", WorldBench.Growth(report, 1000, WorldBench.Children), "times as much", 20);
        double plain = WorldBench.Growth(report, 1000, static (count, _) => WorldBench.PlainChildren(count));
        report.Line(string.Create(CultureInfo.InvariantCulture,
            $"{"  a plain loop over as many objects in that order",-50} {plain,8:0.0#} times as much: 16,000 don't fit into the processor's cache"));
    }

    /// <summary>The town with all its people, for two and a half minutes.</summary>
    static void Standing(BenchReport report) {
        var runs = Times(static () => Play("", Town));
        double Least(string pattern) => runs.Min(r => Number(r.Text, pattern));
        Line(report, "a frame of the town", Least(@"frames .*?median ([\d.]+) ms"), "ms", 1);
        Line(report, "the same in time of a processor", Least(@"of a processor median ([\d.]+) ms"), "ms", 1);
        int begun = runs.Max(static run => FramesOf(1000, run.Frames));
        ShowLongest(report, "its longest frame, after the first second", [.. runs.Select(run => run.Frames[begun..])], 1.5);
        ShowLongest(report, "  in that second, while code is still compiled", [.. runs.Select(run => run.Frames[Warm..begun])]);
        Line(report, "draws of a frame", Least(@"(\d+) draws"), "", 300);
        Line(report, "from the start to the title", Least(@"title +([\d.]+) s"), "s", 4);
        Line(report, "memory at the title", Least(@"memory +(\d+) MB"), "MB", 500);
    }

    // The first so many milliseconds of a run.
    static int FramesOf(double time, double[] frames) {
        int count = 0;
        while (count < frames.Length && (time -= frames[count]) > 0) count++;
        return count;
    }

    /// <summary>
    /// All rounds are alike, frame by frame, so what the game does comes in each of them. What one has by itself is told apart: the machine takes a thread's
    /// processor away for milliseconds, in time that counts as the thread's, as a loop shows that only reads, in as much memory as the game has.
    /// </summary>
    static void ShowLongest(BenchReport report, string what, List<double[]> rounds, double? aim = null) {
        int count = rounds.Min(static r => r.Length);
        double median = rounds.Min(static r => r.Order().ElementAt(r.Length / 2));
        double inEach = Enumerable.Range(0, count).Max(i => rounds.Where(r => r[i] > 0).Select(r => r[i]).DefaultIfEmpty().Min()) / median;
        if (aim is not { } most) {
            report.Line(string.Create(CultureInfo.InvariantCulture, $"{what,-50} {inEach,8:0.0#} times the median"));
            return;
        }
        Line(report, what, inEach, "times the median", most);
        double longestOfOne = rounds.Min(static r => r.Max()) / median;
        int lateInOne = rounds.Min(r => r.Count(time => time > 2 * median));
        report.Line(string.Create(CultureInfo.InvariantCulture,
            $"{"  of one round by itself",-50} {longestOfOne,8:0.0#} times the median, {lateInOne} of {count} longer than twice that"));
        byte[] memory = new byte[400 << 20];
        Array.Fill(memory, (byte)1);
        var (longest, late) = Times(() => Read(memory, count, median / 1000)).Min();
        report.Line(string.Create(CultureInfo.InvariantCulture,
            $"{"  of a loop that only reads, as long and as often",-50} {longest,8:0.0#} times the median, {late} of {count} longer than twice that"));
    }

    /// <summary>The longest against the median, and how many take twice as long, in time of a processor.</summary>
    static (double Longest, int Late) Read(byte[] memory, int frames, double seconds) {
        const int calibration = 2_000_000;
        double begun = OwnTime.Now;
        uint place = Read(memory, calibration, 1);
        int reads = (int)(calibration * seconds / (OwnTime.Now - begun));
        double[] times = new double[frames];
        foreach (ref double time in times.AsSpan()) {
            begun = OwnTime.Now;
            place = Read(memory, reads, place);
            time = OwnTime.Now - begun;
        }
        Array.Sort(times);
        double median = times[frames / 2];
        return (times[^1] / median, times.Count(time => time > 2 * median));
    }

    // All over it, each place found by the last.
    [MethodImpl(MethodImplOptions.NoInlining | MethodImplOptions.AggressiveOptimization)]
    static uint Read(byte[] memory, int reads, uint place) {
        for (int i = 0; i < reads; i++) place = place * 1664525 + 1013904222 + memory[place % (uint)memory.Length];
        return place;
    }

    static List<T> Times<T>(Func<T> measure) => [.. Enumerable.Range(0, Rounds).Select(_ => measure())];

    static void Line(BenchReport report, string what, double now, string unit, double aim) =>
        report.Line(string.Create(CultureInfo.InvariantCulture, $"{what,-50} {now,8:0.0#} {unit,-18} aim {aim:0.##}{(now <= aim ? "" : ", missed")}"));

    static double Number(string text, string pattern) =>
        Regex.Match(text, pattern) is { Success: true } found ? double.Parse(found.Groups[1].Value, CultureInfo.InvariantCulture)
            : throw new InvalidDataException($"The game told no such figure:\n{text}");

    internal static string Root() {
        var folder = new DirectoryInfo(AppContext.BaseDirectory);
        while (!File.Exists(Path.Combine(folder.FullName, "Client.slnx")))
            folder = folder.Parent ?? throw new DirectoryNotFoundException("These figures need the sources of the game");
        return folder.FullName;
    }

    /// <summary>Seconds that it takes until the game would start.</summary>
    static double Build() {
        var clock = Stopwatch.StartNew();
        Tell("bash", "-c", ". kit/setup/needs.sh; . kit/setup/build.sh; build_game");
        return clock.Elapsed.TotalSeconds;
    }

    static double BuildChanged() {
        string script = Path.Combine(root, "content/scripts/bay/gulls.lua");
        byte[] before = File.ReadAllBytes(script);
        try {
            File.WriteAllBytes(script, [.. before, .. "\n-- measured\n"u8]);
            return Build();
        } finally {
            File.WriteAllBytes(script, before);
            Build();
        }
    }

    /// <summary>What the game tells, and how many milliseconds of a processor each frame took.</summary>
    static (string Text, double[] Frames) Play(string scene, int frames) {
        string picture = Path.GetTempFileName(), times = Path.GetTempFileName();
        try {
            string text = Tell(Path.Combine(root, "play"),
                [.. scene == "" ? [] : new[] { scene }, "--picture", picture, "--frames", $"{frames}", "--size", "960x540", "--times", times]);
            var lines = File.ReadLines(times).Select(static line => line.Split(' '));
            return (text, Frames([.. lines.Select(static line => line.Select(static number => double.Parse(number, CultureInfo.InvariantCulture)).ToArray())]));
        } finally {
            File.Delete(picture);
            File.Delete(times);
        }
    }

    // Frames that are alike in all runs wait for what workers read, where a player's go on. Woken, the thread finds its processor's caches cold, and
    // neither that frame nor the next counts.
    static double[] Frames(double[][] told) {
        const double sleep = 0.3;
        bool Waited(int i) => i >= 0 && told[i] is [var own, var clock] && clock - own > sleep;
        return [.. told.Select((frame, i) => Waited(i) || Waited(i - 1) ? 0 : frame[0])];
    }

    static string Tell(string program, params string[] arguments) {
        var start = new ProcessStartInfo(program, arguments) { WorkingDirectory = root, RedirectStandardOutput = true };
        using var process = Process.Start(start)!;
        string text = process.StandardOutput.ReadToEnd();
        process.WaitForExit();
        return text;
    }
}
