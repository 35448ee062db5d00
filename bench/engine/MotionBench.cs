/*
 * Measures a crowd of animated, skinned figures and splits the frame time into its parts. Body and
 * Clip make one mesh and one motion clip that all figures share, and Figure builds a skeleton of
 * scene objects and puts an Animator and a SkinnedRenderer on it. The three agree on the names
 * "bone 0", "bone 1" and so on and on limbs of six bones, so a change to one needs the same change
 * in the others. Run times whole frames, posing alone and frames with the animators off, and gets
 * the rest by subtraction.
 */
using System.Numerics;
using System.Text;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;

namespace Bench;

public static class MotionBench {
    const int Figures = 300, Bones = 30, Pictures = 60;

    [Bench("engine/motion", "300 walking figures with 30 bones each: a frame without what the driver draws, and what of it animation takes")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions {
            Mode = AppMode.OffScreen, Width = 1280, Height = 720, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName,
        });
        try {
            var eye = new SceneObject("eye").Add<Camera>();
            eye.Transform.Position = new(0, 12, -22);
            eye.Transform.LookAt(new(0, 0, 4));
            new SceneObject("sun").Add<Light>().Transform.EulerAngles = new(40, 30, 0);
            var (mesh, clip, material) = (Body(), Clip(), new Material(Engine.Graphics.Shader.Find("Standard")));
            var animators = new List<Animator>();
            for (int i = 0; i < Figures; i++) {
                var animator = Figure(mesh, clip, material, i);
                // 25 figures to a row, centred on x: they stand from -13.2 to 13.2, in 12 rows
                // from z = 0 to 16.5.
                animator.Transform.Position = new((i % 25 - 12) * 1.1f, 0, i / 25 * 1.5f);
                animators.Add(animator);
            }
            App.RunFrames(60);
            report.Line($"{Gpu.LastFrame.Draws} draws, {Gpu.LastFrame.Triangles} triangles");

            double frame = report.Time(() => App.RunFrames(1));
            report.Allocated("a frame", () => App.RunFrames(1), 20);
            // Moves the animators directly and outside any frame, so nothing but the posing is
            // timed.
            double posing = report.Time(() => { foreach (var a in animators) a.Move(1 / 60f); });
            // Has to come after the two measurements above, since the animators stay off from here
            // on. The figures are still drawn.
            foreach (var a in animators) a.Enabled = false;
            double still = report.Time(() => App.RunFrames(1));
            // What remains of the frame after drawing and posing is put down to bones and bounds:
            // 10 ms, 6 ms still and 3 ms posing would leave 1 ms.
            report.Line($"a frame takes {BenchReport.Text(frame)}, and {BenchReport.Text(still)} while all stand still: "
                + $"posing alone {BenchReport.Text(posing)}, bones and bounds {BenchReport.Text(frame - still - posing)}");
        } finally { App.Stop(); }
    }

    internal static Animator Figure(Mesh mesh, MotionClip clip, Material material, int number) {
        var figure = new SceneObject($"figure {number}");
        var at = figure.Transform;
        // Every sixth bone hangs from the figure itself and starts a limb; the others hang from
        // the bone before.
        for (int b = 0; b < Bones; b++) {               // five limbs of six bones
            if (b % 6 == 0) at = figure.Transform;
            at = new SceneObject($"bone {b}", at).Transform;
            // Limbs start at height 1, at x from -0.3 to 0.3 in steps of 0.15. The bones of the
            // first two go down and those of the other three go up.
            at.LocalPosition = b % 6 == 0 ? new((b / 6 - 2) * 0.15f, 1, 0) : new(0, b < 12 ? -0.16f : 0.12f, 0);
        }
        var animator = figure.Add<Animator>();
        // Spreads the starting points over the clip, so that the figures are not all in the same
        // pose: figure 3 starts at 1.11 % 1 = 0.11.
        animator.Play(clip, at: number * 0.37f % 1);
        var body = new SceneObject("body", figure.Transform).Add<SkinnedRenderer>();
        (body.Mesh, body.Material) = (mesh, material);
        return animator;
    }

    // Every bone turns, and its limb with it.
    internal static MotionClip Clip() {
        var text = new StringBuilder("""{ "duration": 1, "loops": true, "curves": {""");
        string path = "";
        for (int b = 0; b < Bones; b++) {
            // The path grows along a limb in the way Figure nests the objects: "bone 6", then
            // "bone 6/bone 7".
            path = b % 6 == 0 ? $"bone {b}" : $"{path}/bone {b}";
            // The first and last keys are equal, so the loop closes without a jump. Bone 3 turns
            // from 13 to -13 and back.
            text.Append($$"""{{(b > 0 ? "," : "")}} "{{path}}": { "rotation": [[0, {{10 + b}}, 0, 5], [0.5, {{-10 - b}}, 5, 0], [1, {{10 + b}}, 0, 5]] }""");
        }
        return Asset.Parse<MotionClip>(text.Append("} }").ToString());
    }

    // A box for each bone.
    internal static Mesh Body() {
        var cube = Asset.BuiltIn<Mesh>("Cube")!;
        var all = new MeshPart[Bones];
        var (indices, weights, names, binds) = (new List<byte>(), new List<float>(), new string[Bones], new Matrix4[Bones]);
        for (int b = 0; b < Bones; b++) {
            // The boxes all lie at the origin: the bind matrices are the identity, so vertices are
            // given in the space of their bone, which carries them to their place.
            all[b] = new(cube, 0, Matrix4.Pose(default, Quaternion.Identity, new(0.08f, 0.14f, 0.08f)), new(1, 1, 0, 0));
            (names[b], binds[b]) = ($"bone {b}", Matrix4.Identity);
            // A vertex has four slots for bones, of which the first takes the full weight. The
            // lists follow the order of the boxes, so Merge must keep that order. The cast to byte
            // limits Bones to 256.
            for (int v = 0; v < cube.VertexCount; v++) { indices.AddRange([(byte)b, 0, 0, 0]); weights.AddRange([1, 0, 0, 0]); }
        }
        var merged = Mesh.Merge(all);
        var mesh = new Mesh { Positions = merged.Positions, Normals = merged.Normals };
        // Joins the index lists of all boxes into one, so that the figure is a single part with a
        // single material.
        mesh.SetIndices([.. Enumerable.Range(0, Bones).SelectMany(b => merged.IndicesOf(b).ToArray())]);
        mesh.Skin = new(names, binds, [.. indices], [.. weights]);
        return mesh;
    }
}
