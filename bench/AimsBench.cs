using System.Diagnostics;
using System.Globalization;
using System.Text.RegularExpressions;

namespace Bench;

/// <summary>What the whole game costs, beside what it may cost. Say "bench aims", alone on the machine.</summary>
public static class AimsBench {
    const int Rounds = 3, Frames = 8000;

    static readonly string root = Root();

    [Bench("aims", "the game as it stands beside what it is to reach: the best of three rounds, with a driver that draws nothing")]
    public static void Run(BenchReport report) {
        Build();
        var runs = Enumerable.Range(0, Rounds).Select(static _ => Play()).ToList();
        double median = runs.Min(static r => Number(r, @"median ([\d.]+) ms"));
        Line(report, "a frame of the town", median, "ms", 1);
        Line(report, "the longest of its frames", runs.Min(static r => Number(r, @"\(([\d.]+) times\)")), "times the median", 1.5);
        // Lines for the draws of that frame and for a ride along the coast belong here.
        Line(report, "from the start to the title", runs.Min(static r => Number(r, @"title +([\d.]+) s")), "s", 4);
        double idle = Enumerable.Range(0, Rounds).Min(static _ => Build()), changed = Enumerable.Range(0, Rounds).Min(static _ => BuildChanged());
        Line(report, "the same after one changed script", changed - idle, "s more", 1);
        Line(report, "memory at the title", runs.Min(static r => Number(r, @"memory +(\d+) MB")), "MB", 500);
        Line(report, "16 times as many listeners to the pointer cost", WorldBench.Growth(report, 250, WorldBench.Listeners), "times as much", 20);
        Line(report, "16 times as many handlers of one event cost", WorldBench.Growth(report, 250, WorldBench.Handlers), "times as much", 20);
        Line(report, "16 times as many children that move cost", WorldBench.Growth(report, 1000, WorldBench.Children), "times as much", 20);
    }

    static void Line(BenchReport report, string what, double now, string unit, double aim) =>
        report.Line(string.Create(CultureInfo.InvariantCulture, $"{what,-50} {now,8:0.0#} {unit,-18} aim {aim:0.##}{(now <= aim ? "" : ", missed")}"));

    static double Number(string text, string pattern) =>
        Regex.Match(text, pattern) is { Success: true } found ? double.Parse(found.Groups[1].Value, CultureInfo.InvariantCulture) : throw new InvalidDataException($"The game told no such figure:\n{text}");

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

    static string Play() {
        string picture = Path.GetTempFileName() + ".png";
        try { return Tell(Path.Combine(root, "play"), "--picture", picture, "--frames", $"{Frames}", "--size", "960x540", "--figures"); } finally { File.Delete(picture); }
    }

    static string Tell(string program, params string[] arguments) {
        var start = new ProcessStartInfo(program, arguments) { WorkingDirectory = root, RedirectStandardOutput = true };
        using var process = Process.Start(start)!;
        string text = process.StandardOutput.ReadToEnd();
        process.WaitForExit();
        return text;
    }
}
