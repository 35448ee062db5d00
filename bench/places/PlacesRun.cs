using System.Diagnostics;
using System.Globalization;
using Client.Base;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Bench.Places;

/// <summary>The game at five places, at the grade that it chooses itself. Older commits are measured with this file, too, so it asks little of them.</summary>
public static class PlacesRun {
    const int Settling = 60, Frames = 60;

    static readonly (string Name, string Go)[] places = [
        ("town", "require('bay.coast').travel 'town'"), ("quay", "require('bay.coast').comeBack(-10, 1.25, 1.4, 100) require('bay.eye').turnTo(nil, 8)"),
        ("mill", "require('bay.coast').travel 'mill'"), ("cove", "require('bay.coast').travel 'cove'"), ("feast", "require('bay.coast').travel 'feast'")
    ];

    /// <summary>For each place: milliseconds of a frame by the clock, of the main thread's processor, and of those of the driver's own threads.</summary>
    [Bench(
        "one/places", "this game alone at five places: milliseconds of a frame, of the main thread, of the driver's threads, and triangles",
        NeedsPictures = true)]
    public static void Run(BenchReport report) => Play(report);

    /// <summary>What of it is the game's own.</summary>
    [Bench("one/places", "the same with a driver that draws nothing")]
    public static void RunIdle(BenchReport report) => Play(report);

    static void Play(BenchReport report) => Start(() => {
        foreach (var (name, go) in places) {
            Do(go);
            App.RunFrames(30);
            Wait(static () => Do("return require('bay.coast').isAway()") is [false, ..]);
            App.RunFrames(Settling);
            var before = Times();
            long start = Stopwatch.GetTimestamp();
            App.RunFrames(Frames);
            double clock = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
            var after = Times();
            report.Line(string.Create(CultureInfo.InvariantCulture,
                $"{name} {clock / Frames:0.00} {(after.Main - before.Main) / Frames:0.00} "
                + $"{(after.Driver - before.Driver) / Frames:0.00} {Gpu.LastFrame.Triangles}"));
        }
    });

    /// <summary>Does something in the game, as soon as its player stands on the pier.</summary>
    internal static void Start(Action play) {
        string folder = Directory.CreateTempSubdirectory("bench").FullName, content = Path.Combine(AppContext.BaseDirectory, "../../Program/release/content");
        App.Start(new AppOptions {
            Mode = AppMode.OffScreen, Identifier = Product.Identifier, PersistentFolder = folder, ShippedFolder = Path.GetFullPath(content), IsUnheard = true
        });
        try {
            Settings.SetInt("arrived", 1);
            (string, int)[] held = [("time", 4), ("weather", 2)];               // a clear evening that stays
            foreach (var (name, number) in held) Settings.SetInt(name, number);
            SceneLayers.Register();
            Areas.Join();
            ContentBundles.Open();
            Scene.Load("start")!.Finish();
            Wait(static () => GameMain.Instance is { IsShown: true });
            Do("require('bay.menu').onStart()");
            play();
        } finally {
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    internal static void Wait(Func<bool> done) { if (!App.RunUntil(done, 600)) throw new TimeoutException("The game never came so far"); }

    internal static object?[]? Do(string what) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(what);

    // Milliseconds of a processor since the start, as the system counts them for each thread.
    static (double Main, double Driver) Times() {
        double main = 0, driver = 0;
        foreach (string thread in Directory.GetDirectories("/proc/self/task")) {
            try {
                double time = double.Parse(File.ReadAllText(thread + "/schedstat").Split(' ')[0], CultureInfo.InvariantCulture) / 1e6;
                if (Path.GetFileName(thread) == $"{Environment.ProcessId}") main = time;
                else if (File.ReadAllText(thread + "/comm").StartsWith("llvmpipe", StringComparison.Ordinal)) driver += time;
            } catch (IOException) { }                   // it has just ended
        }
        return (main, driver);
    }
}
