using System.Diagnostics;
using System.Globalization;
using System.Text.RegularExpressions;

namespace Bench;

/// <summary>The whole game as it is played, in a program of its own. The driver takes all calls and draws nothing, so what is left is ours.</summary>
public static partial class TownBench {
    const int Rounds = 3, Frames = 3600;

    [Bench("town", "the harbour with all its people, a minute long; build the game with ./play first")]
    public static void Run(BenchReport report) {
        string game = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../Program/release/Program.dll"));
        if (!File.Exists(game)) { report.Line("no figure: the game isn't built"); return; }
        var rounds = new List<double[]>();
        for (int i = 0; i < Rounds; i++) if (Play(game) is { } numbers) rounds.Add(numbers);
        if (rounds.Count == 0) { report.Line("no figure: the game didn't start"); return; }
        double Least(int number) => rounds.Min(r => r[number]);
        string Said(FormattableString text) => text.ToString(CultureInfo.InvariantCulture);
        report.Line(Said($"a frame: {Least(0):0.00} ms (aim 1)"));
        report.Line(Said($"the longest: {Least(1) / Least(0):0.0} times as long (aim 1.5)"));
        report.Line(Said($"draws: {Least(2):0} (aim 300)"));
        report.Line(Said($"memory: {Least(3):0} MB (aim 500)"));
    }

    // Median and longest frame, draws, and memory, as the game itself says.
    static double[]? Play(string game) {
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        try {
            var start = new ProcessStartInfo("dotnet", [game, "--picture", Path.Combine(folder, "town.png"), "--frames", $"{Frames}", "--size", "960x540", "--figures"]) { RedirectStandardOutput = true, RedirectStandardError = true };
            using var process = Process.Start(start)!;
            process.ErrorDataReceived += static (_, _) => { };          // it complains of an empty picture
            process.BeginErrorReadLine();
            var line = FramesLine.Match(process.StandardOutput.ReadToEnd());
            return line.Success ? [.. line.Groups.Values.Skip(1).Select(static g => double.Parse(g.Value, CultureInfo.InvariantCulture))] : null;
        } finally { Directory.Delete(folder, true); }
    }

    [GeneratedRegex(@"frames .*median ([\d.]+) ms, longest ([\d.]+) ms.* (\d+) draws, (\d+) MB")]
    private static partial Regex FramesLine { get; }
}
