using System.Diagnostics;
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;
using Client;

namespace Bench;

/// <summary>What the whole game costs, beside what it may cost. Say "bench aims", alone on the machine.</summary>
public static class AimsBench {
    const int Rounds = 3, Town = 9000, Flight = 4500;       // frames; two rounds over the coast, of which the second counts

    static readonly string root = Root();

    [Bench("aims", "the game as it stands beside what it is to reach: the best of three rounds, with a driver that draws nothing")]
    public static void Run(BenchReport report) {
        Build();
        // What has changed since the first build is compiled only while it runs; players get all of it as machine code.
        Tell("dotnet", "build", "src/program/Program.csproj", "-c", "Release", "-p:MachineCode=true", "-v", "quiet", "-nologo", "-clp:NoSummary");
        Standing(report);
        var flights = Times(static () => Play("showcase/streaming", Flight)).ConvertAll(static f => (Longest: Number(f, @"the longest ([\d.]+) ms;", last: true), Median: Number(f, @"take ([\d.]+) ms", last: true)));
        Line(report, "the longest frame of a flight along the coast", flights.Min(static f => f.Longest / f.Median), "times the median", 2);
        ShowPlain(report, Flight / 2, flights[0].Median);
        double idle = Times(static () => Build()).Min(), changed = Times(BuildChanged).Min();
        Line(report, "until the title after one changed script", changed - idle, "s more", 1);
        Line(report, "16 times as many listeners to the pointer cost", WorldBench.Growth(report, 250, WorldBench.Listeners), "times as much", 20);
        Line(report, "16 times as many handlers of one event cost", WorldBench.Growth(report, 250, WorldBench.Handlers), "times as much", 20);
        Line(report, "16 times as many children that move cost", WorldBench.Growth(report, 1000, WorldBench.Children), "times as much", 20);
        double plain = WorldBench.Growth(report, 1000, static (count, _) => WorldBench.PlainChildren(count));
        report.Line(string.Create(CultureInfo.InvariantCulture, $"{"  a plain loop over as many objects in that order",-50} {plain,8:0.0#} times as much: 16,000 don't fit into the processor's cache"));
    }

    /// <summary>The town with all its people, for two and a half minutes: in the first seconds much is still compiled.</summary>
    static void Standing(BenchReport report) {
        var runs = Times(static () => Play("", Town));
        double Least(string pattern) => runs.Min(r => Number(r, pattern));
        Line(report, "a frame of the town", Least(@"frames .*?median ([\d.]+) ms"), "ms", 1);
        Line(report, "the same in time of a processor", Least(@"of a processor median ([\d.]+) ms"), "ms", 1);
        Line(report, "its longest frame", Least(@"frames .*?\(([\d.]+) times\)"), "times the median", 1.5);
        Line(report, "the same in time of a processor", Least(@"of a processor .*?\(([\d.]+) times\)"), "times the median", 1.5);
        ShowPlain(report, Town, Least(@"of a processor median ([\d.]+) ms"));
        report.Line(string.Create(CultureInfo.InvariantCulture, $"{"frames longer than twice the median",-50} {Least(@"twice the median: (\d+)"),8:0.0#} of {Town}"));
        Line(report, "draws of a frame", Least(@"(\d+) draws"), "", 300);
        Line(report, "from the start to the title", Least(@"title +([\d.]+) s"), "s", 4);
        Line(report, "memory at the title", Least(@"memory +(\d+) MB"), "MB", 500);
    }

    // What the machine itself does to frames of this length, in milliseconds, that reach for as much memory as the game has: nobody gets below it.
    static void ShowPlain(BenchReport report, int frames, double length) {
        byte[] memory = new byte[400 << 20];
        Array.Fill(memory, (byte)1);
        var (longest, late) = Times(() => Read(memory, frames, length / 1000)).Min();
        report.Line(string.Create(CultureInfo.InvariantCulture, $"{"  of a loop that only reads, as long and as often",-50} {longest,8:0.0#} times the median, {late} of {frames} longer than twice that"));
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

    static double Number(string text, string pattern, bool last = false) =>
        Regex.Match(text, pattern, last ? RegexOptions.RightToLeft : RegexOptions.None) is { Success: true } found ? double.Parse(found.Groups[1].Value, CultureInfo.InvariantCulture)
            : throw new InvalidDataException($"The game told no such figure:\n{text}");

    static string Root() {
        var folder = new DirectoryInfo(AppContext.BaseDirectory);
        while (!File.Exists(Path.Combine(folder.FullName, "Client.slnx"))) folder = folder.Parent ?? throw new DirectoryNotFoundException("These figures need the sources of the game");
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

    static string Play(string scene, int frames) {
        string picture = Path.GetTempFileName();
        try { return Tell(Path.Combine(root, "play"), [.. scene == "" ? [] : new[] { scene }, "--picture", picture, "--frames", $"{frames}", "--size", "960x540", "--figures"]); }
        finally { File.Delete(picture); }
    }

    static string Tell(string program, params string[] arguments) {
        var start = new ProcessStartInfo(program, arguments) { WorkingDirectory = root, RedirectStandardOutput = true };
        using var process = Process.Start(start)!;
        string text = process.StandardOutput.ReadToEnd();
        process.WaitForExit();
        return text;
    }
}
