/*
 * Measures what the engine's renderer costs for 10,000 cubes, and for 2,000 small meshes that
 * share buffers or don't. All benches but Kinds go through InScene, which starts the app off
 * screen, builds the cubes and a BareLoop of the same picture, hands the loop and the transforms
 * to the work and stops the app even when the work throws. The work moves the transforms itself
 * and calls App.RunFrames. Gpu.LastFrame is read after the frames it should tell of, before others
 * run.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Bench.Graphics;

public static class RendererBench {
    const int Count = 10_000, Materials = 20, Width = 1280, Height = 720;

    [Bench("graphics/pictures", "what the bare loop of the other figure draws, beside our picture", NeedsPictures = true)]
    public static void Pictures(BenchReport report) => InScene((bare, _) => {
        // Difference compares with what the screen holds, so the engine draws just before it;
        // nothing has moved since the BareLoop took its places.
        App.RunFrames(1);
        report.Line($"{bare.Difference():0.00%} of the picture differs");
    });

    [Bench("graphics/renderers", "10,000 mesh renderers with 20 materials: what a frame costs for each")]
    public static void Run(BenchReport report) => InScene((_, moving) => {
        report.Line($"a frame where nothing moves: {report.Time(() => App.RunFrames(1)) / Count} each");
        // The step is far too small to see, yet it changes each transform, so all 10,000 have
        // moved while the picture stays much the same.
        report.Line($"a frame where all move: {report.Time(() => {
            foreach (var t in moving) t.LocalPosition += new Vector3(0, 0, 1e-5f);
            App.RunFrames(1);
        }) / Count} each");
        report.Line($"{Gpu.LastFrame.Draws} draws, {Gpu.LastFrame.Triangles} triangles");
        report.Allocated("a frame", () => App.RunFrames(1), 20);
    });

    [Bench("graphics/kinds", "2,000 different small meshes with one material, in buffers that they share and in buffers of their own")]
    public static void Kinds(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 });
        try {
            var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
            (eye.Clear, eye.Transform.Position) = (CameraClear.Colour, new(0, 0, -60));
            var material = new Material(Shader.Find("Unlit/Colour"));
            var (sharing, alone) = (Group(true), Group(false));
            // Leaves just the given group active, so both sides draw the same shapes and differ
            // only in MayShare.
            long Frame(SceneObject shown) {
                (sharing.Active, alone.Active) = (shown == sharing, shown == alone);
                App.RunFrames(20);
                return Gpu.LastFrame.Triangles;
            }
            report.Compare("20 frames, shared", () => Frame(sharing), "each its own", () => Frame(alone));
            // The comparison may end with either group, so each is shown again before its draws
            // are read.
            Frame(sharing);
            int draws = Gpu.LastFrame.Draws;
            Frame(alone);
            report.Line($"{draws} draws and {Gpu.LastFrame.Draws}");

            SceneObject Group(bool share) {
                var group = new SceneObject("Group");
                for (int i = 0; i < 2000; i++) {
                    var shown = new SceneObject("Thing", group.Transform).Add<MeshRenderer>();
                    // Makes 50 columns and 40 rows: thing 0 stands at (-25, -20), thing 1999 at
                    // (24, 19).
                    shown.Transform.Position = new(i % 50 - 25, i / 50 - 20, 0);
                    shown.Mesh = new Mesh { Positions = [new(0, 0, 0), new(0, 1, 0), new(1, 1, 0)], Indices = [0, 1, 2], MayShare = share };
                    shown.Material = material;
                }
                return group;
            }
        } finally { App.Stop(); }
    }

    [Bench("graphics/cameras", "10,000 mesh renderers of which all move, seen by four cameras and by one")]
    public static void Cameras(BenchReport report) => InScene((_, moving) => {
        // Since these see none of the cubes, what they add is the cost of finding that out, not of
        // drawing.
        var others = Enumerable.Range(0, 3).Select(static i => {
            var eye = new SceneObject("other").Add<Camera>();
            (eye.Clear, eye.Target) = (CameraClear.Colour, new RenderTexture(64, 64, depth: true));
            eye.Transform.SetPose(new(0, 0, -60), Quaternion.Euler(0, 180, 0));        // looks away from them
            return eye;
        }).ToArray();
        long Frame(bool all) {
            foreach (var eye in others) eye.Enabled = all;
            foreach (var t in moving) t.LocalPosition += new Vector3(0, 0, 1e-5f);
            App.RunFrames(1);
            return Gpu.LastFrame.Triangles;
        }
        report.Compare("four cameras", () => Frame(true), "one camera", () => Frame(false));
    });

    [Bench("graphics/probes", "10,000 mesh renderers of which all move, in the light of probes and without")]
    public static void Probes(BenchReport report) => InScene((_, moving) => {
        const int side = 64;
        var lamps = new Half[side * side * ProbeGrid.LampNumbers];
        Array.Fill(lamps, (Half)0.1f);
        var grid = new ProbeGrid {
            Corner = new(-64, -64), Step = 2, Width = side, Depth = side,
            Heights = new Half[side * side], Sky = new byte[side * side], Lamps = lamps,
        };
        var probes = new LightProbes([grid]);
        float way = 0.2f;                               // more than what counts as standing still
        long Frame(bool isLit) {
            SceneEnvironment.Current.Probes = isLit ? probes : null;
            // Turns about on each call, so the cubes swing by 0.2 and don't drift off, however
            // many frames the timing takes.
            way = -way;
            foreach (var t in moving) t.LocalPosition += new Vector3(0, 0, way);
            App.RunFrames(1);
            return Gpu.LastFrame.Triangles;
        }
        report.Time("a frame with probes", () => Frame(true));
        SceneEnvironment.Current.Probes = null;
        App.RunFrames(200);                             // their light has gone
        report.Time("without", () => Frame(false));
        // Brings the probes back before allocations are counted, so that the switch itself isn't
        // in the count.
        Frame(true);
        report.Allocated("a frame with probes", () => Frame(true), 20);
    });

    static void InScene(Action<BareLoop, List<Transform>> work) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = Width, Height = Height });
        try {
            var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
            (eye.Clear, eye.Background) = (CameraClear.Colour, Colour.Black);
            eye.Transform.Position = new(0, 0, -60);
            var materials = Enumerable.Range(0, Materials).Select(i => {
                var m = new Material(Shader.Find("Unlit/Colour"));
                m.SetColour("_Color", ColourOf(i));
                return m;
            }).ToArray();
            var places = new Matrix4[Count];
            var moving = new List<Transform>();
            var order = Enumerable.Range(0, Count).ToArray();
            new Random(1).Shuffle(order);               // in a scene nobody has sorted them
            for (int i = 0; i < Count; i++) {
                var cube = new SceneObject().Add<MeshRenderer>();
                int at = order[i];
                // Fills a block of 40 by 25 by 10. For at = 1234 the column is 34, the row 30 % 25
                // = 5 and the layer 1, which gives (22.4, -11.2, 3).
                cube.Transform.SetPose(new((at % 40 - 20) * 1.6f, (at / 40 % 25 - 12) * 1.6f, at / 1000 * 3), Quaternion.Euler(at, at * 7, 0));
                (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), materials[i % Materials]);
                // Read only after SetPose, and in the order of creation: place i goes with
                // material i % Materials, as the colours for the BareLoop do.
                places[i] = cube.Transform.LocalToWorld;
                moving.Add(cube.Transform);
            }
            App.RunFrames(10);
            // Disposed at the end of the try block, so its GL objects are deleted before App.Stop
            // runs in the finally.
            using var bare = new BareLoop(places, [.. places.Select(static (_, i) => ColourOf(i % Materials))], eye);
            work(bare, moving);
        } finally { App.Stop(); }
    }

    /// <summary>
    /// Five steps of red times four of green tell the 20 materials apart: 13 gives red 0.3 + 3 *
    /// 0.15 = 0.75 and green 0.3 + 2 * 0.2 = 0.7.
    /// </summary>
    static Colour ColourOf(int material) => new(0.3f + material % 5 * 0.15f, 0.3f + material / 5 * 0.2f, 0.6f);
}
