/*
 * Measures the baked shade of 64 houses in three steps: working it out, the size of its page and
 * drawing with it. One mesh and its charts serve every house; the page gives each house a place of
 * its own, and the same index i picks the pose, that place and the renderer. The pixels that the
 * timed work fills are afterwards uploaded as the lightmap, so the drawing depends on the
 * measuring before it.
 */
using System.Numerics;
using System.Text;
using Builder;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Bench.Stage;

public static class LightmapBench {
    const int Side = 8;

    const string House = """
        { "light": 3, "shapes": [
          { "shape": "Box", "size": [6, 5, 5], "position": [0, 2.5, 0], "bevel": 0.1 }, { "shape": "Roof", "size": [7, 2.5, 6.4], "position": [0, 6.2, 0] },
          { "shape": "Box", "size": [1.2, 2.2, 0.3], "position": [0, 1.1, -2.5], "bevel": 0.03 }, { "shape": "Box", "size": [2, 0.3, 1.4], "position": [0, 0.15, -3.2] },
          { "shape": "Box", "size": [0.8, 2, 0.8], "position": [2, 7, 0] }, { "shape": "Cylinder", "size": [0.9, 1.1, 0.9], "position": [-2, 0.55, -3.2], "sides": 10 } ] }
        """;

    [Bench("stage/lightmaps", "the soft shade of 64 houses: what it takes to work out, to keep and to draw", NeedsPictures = true)]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 960, Height = 540 });
        try {
            var mesh = MeshImporter.Read(ContentNode.Read("house.mesh.json", Encoding.UTF8.GetBytes(House)), out var charts);
            // Eight to a row, 9 metres apart, each turned 7 degrees further: house 10 stands at
            // (18, 0, 9), turned by 70.
            Matrix4[] places = [.. Enumerable.Range(0, Side * Side)
                .Select(static i => Matrix4.Pose(new(i % Side * 9, 0, i / Side * 9), Quaternion.Euler(0, i * 7, 0), Vector3.One))];
            var page = new LightPage([.. places.Select(_ => charts!)]);
            byte[] pixels = new byte[page.Width * page.Height * 4];
            var (corners, own) = (mesh.Indices, mesh.Positions);
            report.Time("worked out when the content is built, on all cores", () => {
                // All the houses go into one SkyShade, so a house can be shaded by its neighbours
                // as well as by itself.
                var shade = new SkyShade(places.Select(p => (own, corners, p)));
                // The houses share one array without a lock, which relies on the page giving each
                // index pixels of its own. Only W of the measured light is kept, in the third
                // channel; the others are constant.
                Parallel.For(0, places.Length, i => {
                    var light = shade.Measure(charts!, places[i], static (_, _) => Vector3.One, default);
                    page.Write(i, pixels, at => (0, 1, light[at].W, 1));
                });
            });
            report.Line($"{page.Width} x {page.Height} pixels: {pixels.Length >> 10} KB on the graphics card");

            var picture = new Texture2D(page.Width, page.Height, TextureFormat.Rgba8, linear: true);
            picture.SetBytes(pixels);
            picture.Upload();
            SceneEnvironment.Current.Lightmaps = [new() { ShadowMask = picture, HoldsTimes = true }];
            var material = new Material(Shader.Find("Standard"));
            var houses = new List<MeshRenderer>();
            for (int i = 0; i < places.Length; i++) {
                var house = new SceneObject("House").Add<MeshRenderer>();
                (house.Mesh, house.Material, house.LightmapScaleOffset) = (mesh, material, page.PlaceOf(i));
                // Has to be the pose from the places above, for which the shade was worked out.
                house.Transform.SetPose(places[i].Point(default), Quaternion.Euler(0, i * 7, 0));
                houses.Add(house);
            }
            new SceneObject("Sun") { Transform = { EulerAngles = new(40, 30, 0) } }.Add<Light>();
            new SceneObject("Eye") { Tag = "MainCamera", Transform = { Position = new(30, 14, -14), EulerAngles = new(18, 0, 0) } }.Add<Camera>();
            int Picture(int lightmap) {
                // Index 0 is the only entry in Lightmaps, and -1 draws the house without one.
                foreach (var house in houses) house.LightmapIndex = lightmap;
                App.RunFrames(1);
                return Gpu.LastFrame.Draws;
            }
            report.Compare("a picture with it", () => Picture(0), "without", () => Picture(-1));
        } finally { App.Stop(); }
    }
}
