/*
 * Measures how loading disturbs running frames, and what copies of a template cost. Run writes a
 * scene into a bundle with WriteScene, opens it, and lets two FrameLoop callbacks record the
 * length of each frame while the scene is loaded and unloaded six times. Instances draws nothing
 * and runs headless, making and destroying copies of a small template. Both stop the app before
 * they delete the temporary folder, which is also the app's persistent folder.
 */
using System.Diagnostics;
using System.Globalization;
using System.Text;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;

namespace Bench;

public static partial class LoadingBench {
    public sealed partial class Marker : Component { [Stored] public int Number; [Stored] public Marker? Next; [Stored] public List<float> Values = []; }

    [Bench("engine/loading", "a scene of 5,000 objects comes out of a bundle while others are drawn")]
    public static void Run(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 960, Height = 540, PersistentFolder = folder });
        try {
            Bundle.Open(WriteScene(folder));
            new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
            var cube = Asset.BuiltIn<ObjectTemplate>("Cube")!;
            // A wall of 40 x 25 cubes in front of the camera gives the frames a steady load of
            // drawing.
            for (int i = 0; i < 1000; i++) cube.Instantiate().Transform.Position = new(i % 40 - 20, i / 40 - 12, 25);

            var frames = new List<double>();
            long start = 0;
            // The two callbacks share start: the Input stage sets it and EndOfFrame reads it, so
            // time spent between frames is not counted.
            FrameLoop.Add(FrameStage.Input, () => start = Stopwatch.GetTimestamp());
            FrameLoop.Add(FrameStage.EndOfFrame, () => frames.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds));
            // Drops the old samples first, so that the list then holds only frames from this call.
            void Frames(int count) { frames.Clear(); App.RunUntil(() => frames.Count >= count, 60); }

            // The first load also compiles the code for it.
            for (int round = 0; round < 6; round++) {
                Frames(60);
                // The usual frame is the 31st of 60 by length. The longest of the last 12 shows
                // how uneven frames are without a load, as a measure for the longest one during
                // it.
                double usual = frames.Order().ElementAt(30), alone = frames.TakeLast(12).Max();
                // Cleared before the load begins, so that Max and Count below cover the frames of
                // the load only.
                frames.Clear();
                var load = Scene.Load("many", SceneMode.Add)!;
                App.RunUntil(() => load.IsDone, 60);
                report.Line($"{(round == 0 ? "first load" : "again")}: {frames.Count} frames, "
                    + $"the longest {frames.Max() / usual:0.00} times the usual one of {usual:0.0} ms; without a load {alone / usual:0.00} times");
                // Finished at once, so that the next round starts with the scene gone and the name
                // free to load again.
                Scene.Unload("many")!.Finish();
            }
            // Finish does all the work inside the call, with no frames run in between.
            var whole = report.Time(() => { Scene.Load("many", SceneMode.Add)!.Finish(); Scene.Unload("many")!.Finish(); });
            report.Line($"all inside one call: {BenchReport.Text(whole)} with the unload");
        } finally {
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    [Bench("engine/instances", "copies of a template with 8 objects and 4 components")]
    public static void Instances(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        try {
            // Three of the seven children carry a Marker; with the root's that makes 4 components
            // on 8 objects.
            var children = Enumerable.Range(0, 7).Select(static i => i < 3 ? """{ "components": [ { "type": "Marker", "number": 4 } ] }""" : "{ }");
            string text = """{ "components": [ { "type": "Marker" } ], "children": [ """ + string.Join(",", children) + " ] }";
            var template = Asset.Parse<ObjectTemplate>(text);
            // Destroyed within the timed call, so that copies do not pile up and slow down later
            // ones.
            report.Line($"an instance, and its end: {BenchReport.Text(report.Time(() => template.Instantiate().DestroyNow()))}");
            report.Allocated("an instance", () => template.Instantiate().DestroyNow());
            report.Line($"reading its text: {BenchReport.Text(report.Time(() => Asset.Parse<ObjectTemplate>(text).DestroyNow()))}");
        } finally {
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    // Behind the camera, so that drawing them takes no time of the frames that are measured.
    static string WriteScene(string folder) {
        // 1,000 groups with 4 parts each are the 5,000 objects. Their z runs from -10 down to -43.
        var text = new StringBuilder("{ \"objects\": [");
        for (int i = 0; i < 1000; i++) {
            // The invariant culture keeps the numbers valid JSON whatever the machine's settings
            // are.
            text.Append(CultureInfo.InvariantCulture,
                $"{(i > 0 ? "," : "")}{{ \"name\": \"Group {i}\", \"position\": [{i % 30}, 0, {-10 - i / 30}], \"children\": [");
            // Each part's "next" names part 0 of its own group, as o7.2 points to o7.0, so loading
            // has references to resolve too. The ids contain both numbers to stay unique in the
            // scene.
            for (int k = 0; k < 4; k++)
                text.Append(CultureInfo.InvariantCulture, $$"""
                    {{(k > 0 ? "," : "")}}{ "id": "o{{i}}.{{k}}", "name": "Part", "rotation": [0, {{k * 20}}, 0], "components": [ { "type": "MeshRenderer", "mesh": "Cube", "material": "Standard" },
                      { "type": "Marker", "number": {{i}}, "next": "#o{{i}}.0", "values": [1, 2.5, 3] } ] }
                    """);
            text.Append("] }");
        }
        var writer = new BundleWriter("many");
        // The name "many" is the one that Scene.Load and Scene.Unload ask for, so they have to
        // change together.
        writer.Add("many.scene.json", "many", typeof(Scene), Encoding.UTF8.GetBytes(text.Append("] }").ToString()), compress: true);
        string path = Path.Combine(folder, "many.bundle");
        // Closed when the method returns, and so before the caller opens the bundle by its path.
        using var file = File.Create(path);
        writer.Save(file);
        return path;
    }
}
