/*
 * Measures what two costly looks add to a frame: water that mirrors, and wool that moves in the
 * wind. Both are drawn in one scene, so the houses and the sea are also in the pictures of the
 * wool and weigh the same on both sides. Place puts the things there, Text reads shader sources
 * relative to the working directory, and Hairs and the sea's material are parsed from sources
 * whose includes are filled in by replacing text.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Bench.Stage;

public static class HarbourBench {
    const string Materials = "content/materials/", Wind = "#include wind.glsl";
    const string Still = "vec2 windAhead() { return vec2(1, 0); } float windSpeed() { return 1; } float windForce() { return 1; }";

    [Bench("stage/harbour", "a picture of 24 houses by the sea with what stands in the water, and of woolly things in the wind", NeedsPictures = true)]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 960, Height = 540 });
        try {
            var walls = new Material(Shader.Find("Standard"));
            // Two rows of twelve: house 13 stands at x = -31, z = 24. They reach from y = -2 to 6
            // and the sea's top is at 0, so each stands in the water.
            for (int i = 0; i < 24; i++) Place("Cube", walls, new(i % 12 * 7 - 38, 2, 16 + i / 12 * 8), new(5, 8, 5));
            var sea = new Material(Asset.Parse<Shader>(Text("water.glsl").Replace("#include picture-mirror.glsl", Text("picture-mirror.glsl"))));
            Place("Cube", sea, new(0, -0.5f, 0), new(200, 1, 200));
            new SceneObject("Sun") { Transform = { EulerAngles = new(40, 30, 0) } }.Add<Light>();
            new SceneObject("Eye") { Tag = "MainCamera", Transform = { Position = new(0, 4, -14), EulerAngles = new(6, 0, 0) } }.Add<Camera>();
            // The keyword, the queue and the two pictures asked of the pipeline belong together
            // and stay set after the call.
            int Picture(bool mirrors) {
                sea.SetKeyword("_USE_WATER_REFLECTION", mirrors);
                sea.Queue = mirrors ? 2501 : 2000;
                (RenderPipeline.Current.NeedsDepth, RenderPipeline.Current.NeedsColour) = (mirrors, mirrors);
                App.RunFrames(1);
                return Screen.Width;
            }
            report.Compare("with houses in the water", () => Picture(true), "without", () => Picture(false));
            // Either side of the comparison may have run last, so the mirrors are turned off
            // before the wool is measured.
            Picture(false);

            Material moved = Hairs(Text("wind.glsl")), fixedOnes = Hairs(Still);
            MeshRenderer[] wool = [.. Enumerable.Range(0, 48).Select(i => Place("Sphere", moved, new(i % 12 * 1.6f - 9, 2, i / 12 * 2 - 6), Vector3.One))];
            // Both sides set all 48 materials again, so that cost is in both times.
            int Blow(Material material) {
                foreach (var one in wool) one.Material = material;
                App.RunFrames(1);
                return Gpu.LastFrame.Draws;
            }
            report.Compare("wool in the wind of the look", () => Blow(moved), "in one of its own", () => Blow(fixedOnes));
        } finally { App.Stop(); }
    }

    // One of the shells that wool consists of.
    static Material Hairs(string wind) {
        // The order matters: Forward has to give up its name before FurRendererOn takes it. The
        // other way round both passes would end as Shorn.
        string text = Text("fur.glsl").Replace(Wind, wind).Replace("#pass Forward", "#pass Shorn").Replace("#pass FurRendererOn", "#pass Forward");
        var hairs = new Material(Asset.Parse<Shader>(text));
        hairs.SetFloat("_FUR_OFFSET", 0.5f);
        return hairs;
    }

    static string Text(string file) => File.ReadAllText(Materials + file);

    static MeshRenderer Place(string mesh, Material material, Vector3 at, Vector3 size) {
        var shown = new SceneObject(mesh) { Transform = { Position = at, LocalScale = size } }.Add<MeshRenderer>();
        (shown.Mesh, shown.Material) = (Asset.BuiltIn<Mesh>(mesh), material);
        return shown;
    }
}
