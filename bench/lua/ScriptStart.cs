/*
 * Measures how long a Lua state takes to open with the registered classes, and how long the first
 * calls of their functions take. Run is entered in two processes: the first finds no mark in its
 * environment, publishes the bench into a temporary folder and starts the result, which finds the
 * mark and goes on to Measure. Start redirects nothing, so the second process prints to the same
 * console.
 */
using System.Diagnostics;
using System.Runtime.InteropServices;
using Client.Scripts;
using Engine;
using Engine.Scenes;

namespace Bench;

public static class ScriptStart {
    /// <summary>
    /// Run asks whether this is set, not what it holds. Without it the published program would
    /// publish itself again, without end.
    /// </summary>
    const string mark = "BENCH_COMPILED_AHEAD";

    [Bench("lua/start", "opening a state and the first call of everything that scripts can call, in a program that is compiled ahead of time")]
    public static void Run(BenchReport report) {
        if (Environment.GetEnvironmentVariable(mark) == null) RunCompiledAhead();
        else Measure(report);
    }

    /// <summary>Publishes the figures compiled for this machine, and runs this one there.</summary>
    static void RunCompiledAhead() {
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        // Climbs from the folder of the running program to the one that holds the solution, so the
        // bench has to run from somewhere inside that tree.
        var source = new DirectoryInfo(AppContext.BaseDirectory);
        while (!File.Exists(Path.Combine(source!.FullName, "Client.slnx"))) source = source.Parent;
        try {
            // Code compiled ahead of time is made for one runtime identifier, here that of this
            // machine. The artifacts go to the temporary folder as well, which keeps them apart
            // from the tree's own build.
            Start("dotnet", "publish", Path.Combine(source.FullName, "bench"),
                "-c", "Release", "-r", RuntimeInformation.RuntimeIdentifier, "--self-contained", "false",
                "-p:PublishReadyToRun=true", "-p:ArtifactsPath=" + Path.Combine(folder, "artifacts"), "-o", Path.Combine(folder, "out"), "-v", "q", "-nologo");
            Start("dotnet", Path.Combine(folder, "out", "Bench.dll"), "lua/start");
        } finally { Directory.Delete(folder, true); }
    }

    static void Start(string program, params string[] arguments) {
        var info = new ProcessStartInfo(program, arguments) { Environment = { [mark] = "1" } };
        using var process = Process.Start(info)!;
        process.WaitForExit();
        // A publish that fails ends the bench here, before anything is measured; the caller's
        // finally still removes the folder.
        if (process.ExitCode != 0) throw new InvalidOperationException($"{program} {arguments[0]} ended with {process.ExitCode}");
    }

    static void Measure(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        // Starts after the app does, so the time holds the registering of the types and the
        // opening of the state, but not the start of the engine.
        var clock = Stopwatch.StartNew();
        ScriptTypes.Add(Client.UI.Exports.Types);
        ScriptTypes.Add(Client.Tools.Exports.Types);
        ScriptTypes.Add(Client.Game.Exports.Types);
        using var env = new LuaEnv();
        report.Line($"a state with {ScriptTypes.All.Count} classes: {BenchReport.Text(clock.Elapsed.TotalSeconds)}");

        // Without an object every method ends with an error, which takes longer than the call itself.
        // Functions of static classes would do what they say, such as ending the program.
        env.Global.Set("names", ScriptTypes.All.Where(static t => !(t.Type.IsAbstract && t.Type.IsSealed) && !t.IsHidden).Select(static t => t.Name).ToArray());
        env.Global.Set("box", new SceneObject("box"));
        clock.Restart();
        // Every function is called without arguments, and pcall catches the error that follows, so
        // one failure doesn't end the loop. The count includes calls that fail.
        int calls = (int)env.DoString("""
            local calls = 0
            for _, name in ipairs(names) do
                for _, member in pairs(_G[name]) do
                    if type(member) == "function" then calls = calls + 1 pcall(member) end
                end
            end
            return calls
            """)[0]!;
        report.Line($"first calls of {calls} functions: {BenchReport.Text(clock.Elapsed.TotalSeconds)}");
        App.Stop();
    }
}
