/*
 * Measures how smoothly the game runs in this tree and in an older commit. Run checks the commit
 * out beside this tree, copies the current PlacesRun.cs into it and builds both; Play then starts
 * a tree's bench as a process of its own and reads the figures from what it prints. The table
 * joins three kinds of runs: rounds of both trees by turns, one with a driver that draws nothing,
 * and one while other threads keep cores busy.
 */
using System.Diagnostics;
using System.Globalization;

namespace Bench.Places;

/// <summary>Whether the game is smooth without a graphics card. "bench places 37b21b4f" has the figures of that commit beside it.</summary>
public static class PlacesBench {
    const string First = "37b21b4f";                    // before the pictures were made for such machines
    const int Rounds = 3, Taken = 4;

    /// <summary>
    /// Milliseconds for a picture by the clock, on the main thread and on the driver's threads,
    /// then triangles, in the order in which PlacesRun prints them.
    /// </summary>
    sealed record Figures(double Clock, double Main, double Driver, double Triangles);

    [Bench("places", "pictures a second at five places without a graphics card, 1280 x 720, beside an older commit, and where the time goes")]
    public static void Run(BenchReport report) {
        string root = AimsBench.Root(), commit = BenchReport.Words.FirstOrDefault() ?? First, older = Path.Combine(root, "artifacts/older", commit);
        // The older tree stays after the run, so a later one with the same commit finds it and
        // skips this step.
        if (!Directory.Exists(older)) Tell(root, "git", "worktree", "add", "--detach", older, commit);
        string file = "bench/places/PlacesRun.cs";
        Directory.CreateDirectory(Path.Combine(older, "bench/places"));
        // Overwrites the copy each time, so both trees are measured by the same code and name the
        // same places, which the table relies on when it looks them up.
        File.Copy(Path.Combine(root, file), Path.Combine(older, file), true);
        foreach (string tree in (ReadOnlySpan<string>)[root, older]) Build(tree, isThis: tree == root);

        var (now, before, idle) = (new List<Dictionary<string, Figures>>(), new List<Dictionary<string, Figures>>(), Play(root, isIdle: true));
        // The trees take turns, so a machine that slows down over time slows both.
        for (int i = 0; i < Rounds; i++) {
            now.Add(Play(root));
            before.Add(Play(older));
        }
        var crowded = BesideOthers(() => Play(root));
        report.Line(
            $"{"",-8}{"a second",10}{"at " + commit,14}{Taken + " cores taken",16}{"corners",10}{"pixels",10}{"ours",8}{"triangles",11}"
            + "   (ms of processors for a picture)");
        foreach (string place in now[0].Keys) {
            Figures best = Best(now, place), was = Best(before, place);
            // With a driver that draws nothing, the main thread's time is the game's own work.
            // What the real run takes beyond it is the column of corners: 12 ms against 5 ms idle
            // gives 7.0. A picture of 20 ms makes 50.0 a second.
            double ours = idle[place].Main;
            report.Line(string.Create(CultureInfo.InvariantCulture,
                $"{place,-8}{1000 / best.Clock,10:0.0}{1000 / was.Clock,14:0.0}{1000 / crowded[place].Clock,16:0.0}"
                + $"{best.Main - ours,10:0.0}{best.Driver,10:0.0}{ours,8:0.0}{best.Triangles,11:0}"));
            report.Line(string.Create(CultureInfo.InvariantCulture, $"{"  then",-48}{was.Main - ours,10:0.0}{was.Driver,10:0.0}{"",8}{was.Triangles,11:0}"));
        }
    }

    /// <summary>
    /// Takes the whole round with the shortest clock time, so the figures in a row belong together
    /// and aren't mixed from several rounds.
    /// </summary>
    static Figures Best(List<Dictionary<string, Figures>> rounds, string place) => rounds.Select(r => r[place]).MinBy(static f => f.Clock)!;

    // As another program would, that needs so many cores.
    static T BesideOthers<T>(Func<T> work) {
        bool isDone = false;
        // The list is needed, since a lazy query would make new threads for each loop below, and
        // Join would meet threads that were never started. The volatile read keeps the check
        // inside the empty loop; without it the threads might spin on for good.
        var others = Enumerable.Range(0, Taken).Select(_ => new Thread(() => { while (!Volatile.Read(ref isDone)) { } })).ToList();
        foreach (var other in others) other.Start();
        try { return work(); }
        finally {
            // Runs even if the work throws, since these threads would otherwise keep the process
            // alive.
            Volatile.Write(ref isDone, true);
            foreach (var other in others) other.Join();
        }
    }

    static void Build(string tree, bool isThis) {
        // One shell does all three steps, as the functions it reads from the scripts are gone when
        // it ends. Only the older tree's bench is built here; Play expects this tree's own to be
        // in its artifacts already.
        Tell(tree, "bash", "-c", ". kit/setup/needs.sh; . kit/setup/build.sh; build_game");
        if (!isThis) Tell(tree, "dotnet", "build", "bench", "-c", "Release", "-v", "quiet", "-nologo", "-clp:NoSummary");
    }

    static Dictionary<string, Figures> Play(string tree, bool isIdle = false) {
        string text = Tell(
            tree, "env", $"GALLIUM_NOOP={(isIdle ? "true" : "false")}", $"GALLIUM_THREAD={(isIdle ? "false" : "true")}",
            "DOTNET_GCgen0size=0x4000000", "dotnet", "artifacts/bin/Bench/release/Bench.dll", "one/places");
        var found = new Dictionary<string, Figures>();
        foreach (string line in text.Split('\n')) {
            string[] words = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            // Takes lines of a name and four numbers and passes over everything else. "town 16.60
            // 5.20 30.10 41000" becomes 16.6 ms by the clock, 5.2 on the main thread, 30.1 on the
            // driver's, and 41000 triangles. If a name comes twice, the later line counts.
            if (words.Length != 5 || !words[1..].All(static w => double.TryParse(w, CultureInfo.InvariantCulture, out _))) continue;
            double[] numbers = [.. words[1..].Select(static w => double.Parse(w, CultureInfo.InvariantCulture))];
            found[words[0]] = new(numbers[0], numbers[1], numbers[2], numbers[3]);
        }
        return found.Count > 0 ? found : throw new InvalidDataException($"The game told no figures:\n{text}");
    }

    static string Tell(string folder, string program, params string[] arguments) {
        var start = new ProcessStartInfo(program, arguments) { WorkingDirectory = folder, RedirectStandardOutput = true, RedirectStandardError = true };
        using var process = Process.Start(start)!;
        process.ErrorDataReceived += static (_, _) => { };                      // what the game warns of isn't asked for here
        // The error stream has to be drained while the output is read, or a program that writes
        // much to it would fill the pipe and wait, and ReadToEnd below would wait with it.
        process.BeginErrorReadLine();
        string text = process.StandardOutput.ReadToEnd();
        process.WaitForExit();
        return text;
    }
}
