/*
 * Checks lamps, light depths and weather on the graphics side: each test builds a tiny scene, runs
 * the project's own shader or compute files on it and compares numbers read back. Parse loads
 * those files from the content folder, Cube and Lamp build the objects, and Read fetches a buffer
 * as uints. The expected values follow from the geometry, so moving an object or changing a
 * target's size or a clipping range means working them out again.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Stage.Environment;

public sealed class ClusterTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
    [Fact]
    public void Each_cluster_knows_the_lamps_that_reach_into_it() {
        var program = Parse<ComputeProgram>("materials/clusters.glsl");
        using var clusters = new JClusterLightInWorldSpace(program, program);
        var box = new SceneObject("Box") { Transform = { Position = new(16, 8, 16) } }.Add<BoxCollider>();
        box.Size = new(32, 16, 32);                     // a metre for each cluster along X, half a metre up, two along Z
        clusters.ClusterGenerate(box);
        // The null takes no number, so the lamp at array index 2 is expected as 1. It stands on
        // the corner where eight clusters meet, while the first sits in the middle of cluster (0,
        // 0, 0) and a range of 0.1 keeps it inside.
        Light?[] lamps = [Lamp(new(0.5f, 0.25f, 1), 0.1f), null, Lamp(new(16, 8, 16), 0.5f), new SceneObject("Sun").Add<Light>()];
        clusters.UpdateLightBuffer(lamps);
        clusters.LightClusterAssign();

        var (table, assigned) = (Read(clusters.assignTable), Read(clusters.lightAssignBuffer));
        // The table holds two uints for each cluster: where its run in the list of lamp numbers
        // starts, and how long it is. X runs fastest, then Y, then Z, so cluster (16, 16, 8) is (8
        // * 32 + 16) * 32 + 16 = 8720.
        string at(int x, int y, int z) {
            int cluster = (z * 32 + y) * 32 + x;
            return string.Join(' ', assigned.AsSpan((int)table[cluster * 2], (int)table[cluster * 2 + 1]).ToArray());
        }
        // Cluster (18, 16, 8) begins two metres from the second lamp, whose range is 0.5, so its
        // run is empty.
        Assert.Equal(("0", "", "1", "1", ""), (at(0, 0, 0), at(1, 0, 0), at(16, 16, 8), at(15, 15, 7), at(18, 16, 8)));
    }

    [Fact]
    public void Lamps_of_clusters_light_what_they_reach_while_they_are_bright() {
        // Stays off until program and size are set, so that ClusterLamps has both when it comes
        // on.
        var town = new SceneObject("Windows") { Active = false };
        var lamp = Lamp(new(0, 0, -1), 3, town.Transform);
        lamp.Enabled = false;                           // the engine itself doesn't know it
        var lamps = town.Add<ClusterLamps>();
        (lamps.program, lamps.size) = (Parse<ComputeProgram>("materials/clusters.glsl"), new(8));
        town.Active = true;
        SceneEnvironment.Current.AmbientIntensity = 0;
        var wall = Cube(new(0, 0, 0.5f));
        wall.Material = new(Shader.Find("Standard"));
        var eye = new SceneObject("Eye") { Transform = { Position = new(0, 0, -4) } }.Add<Camera>();
        eye.Target = new(8, 8);
        float seen() {
            eye.Render();
            return Texture2D.CopyOf(eye.Target!).GetPixel(4, 4).R;
        }
        float dark = seen();
        lamps.Strength = 1;
        float lit = seen();
        lamps.Strength = 0;
        Assert.True(lit > dark + 0.2f, $"{lit} by the lamp, {dark} without");
        // Exact equality, for a strength of zero must leave no trace of the lamp.
        Assert.Equal(dark, seen());
    }

    [Fact]
    public void A_light_sees_how_far_things_are() {
        Cube(default).Material = new(Shader.Find("Standard"));
        var eye = new SceneObject("Sun") { Transform = { Position = new(0, 0, -10) } }.Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Near, eye.Far) = (true, 1, 1, 21);
        var depths = new RenderTexture(8, 8, TextureFormat.R16, depth: true, linear: true);
        LightDepthTextureRenderFeature.Draw(eye, Parse<Shader>("materials/light-depth.glsl"), depths);
        var read = depths.ReadAsync();
        read.Finish();
        var pixels = MemoryMarshal.Cast<byte, ushort>(read.Result!);
        // The cube's near face lies at Z -0.5, which is 9.5 from the eye, and depth is linear from
        // Near to Far: (9.5 - 1) / 20 = 0.425. The corner pixel looks past the cube and keeps the
        // greatest value.
        Assert.Equal((ushort.MaxValue, 0.425), (pixels[0], Math.Round(pixels[4 * 8 + 4] / 65535.0, 3)));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Snow_lies_and_rain_falls_where_the_sky_is_seen(bool snows) {
        // The ground, a roof, and a beam, which keeps nothing off.
        ReadOnlySpan<(Vector3, Vector3)> parts = [
            (new(0, -0.5f, 0), new(20, 1, 20)), (new(4, 5, 2), new(4, 0.2f, 4)), (new(4, 5, -2.5f), new(6, 0.1f, 0.12f))
        ];
        foreach (var (place, size) in parts) {
            var part = Cube(place);
            (part.Transform.LocalScale, part.Material) = (size, new(Shader.Find("Standard")));
            // With black parts, the red in the picture comes from the weather.
            part.Material.SetColour("_Color", Colour.Black);
        }
        Camera Above(float height, float half = 8) {
            var eye = new SceneObject("Eye") { Transform = { Position = new(0, height, 0), EulerAngles = new(90, 0, 0) } }.Add<Camera>();
            (eye.Orthographic, eye.HalfHeight, eye.Near) = (true, half, 0.1f);
            return eye;
        }
        var snow = new SceneObject("Snow").Add<RD_SnowController>();
        (snow.roofCamera, snow.roofShader) = (Above(12, 27), Parse<Shader>("materials/light-depth.glsl"));
        snow.roofCamera.Enabled = false;
        App.RunFrames(1);
        if (snows) (snow.isSnow, snow.snowGenerated) = (true, 1);
        else (new SceneObject("Rain").Add<RD_RainFlashController>().EnableRain, SceneEnvironment.Current.FogColour) = (true, Colour.White);
        App.RunFrames(2);
        // This eye hangs at height 3, below the roof and the beam at 5, and so sees the ground
        // they cover. Its 16 pixels span 16 metres, so At(x, z) reads the square metre that begins
        // at that place.
        var under = Above(3);
        under.Target = new(16, 16);
        under.Render();
        var seen = Texture2D.CopyOf(under.Target);
        float At(int x, int z) => seen.GetPixel(8 + x, 8 + z).R;
        Assert.Equal(0, At(4, 2));
        // The darkest of three open spots has to pass. The one at (4, -3) lies below the beam,
        // which is only 0.12 wide.
        Assert.True(MathF.Min(At(-4, 2), MathF.Min(At(4, -3), At(-4, -3))) > (snows ? 0.3f : 0.02f));
    }

    [Fact]
    public void A_picture_of_depths_can_be_stored_with_a_light_but_is_never_drawn_by_the_way() {
        Cube(default).Material = new(Shader.Find("Standard"));
        var eye = new SceneObject("Sun") { Transform = { Position = new(0, 0, -10) } }.Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Near, eye.Far) = (true, 1, 1, 21);
        var light = eye.SceneObject.Add<RD_VisibleLight>();
        var tools = eye.SceneObject.Add<RD_LightBakeTools>();
        (tools.replacementMaterial, tools.size) = (new(Parse<Shader>("materials/light-depth.glsl")), 8);
        tools.Bake();
        var read = ((RenderTexture)light.GetCurLightDepthRT()!).ReadAsync();
        read.Finish();
        Assert.Equal(0.425, Math.Round(MemoryMarshal.Cast<byte, ushort>(read.Result!)[4 * 8 + 4] / 65535.0, 3));

        // Bake above draws on request; as part of a rendering path the same feature has to report
        // an error.
        RenderPipeline.Current.Paths[0].Features.Add(new LightDepthTextureRenderFeature());
        eye.Target = new(8, 8);
        eye.Render();
        eye.Render();
        Assert.StartsWith("不支持运行时运行", TakeError());
    }

    static T Parse<T>(string file) where T : Asset =>
        Asset.Parse<T>(File.ReadAllText(Path.Combine(Client.Stage.TerrainSelectionTests.Project(), "content", file)))!;

    static MeshRenderer Cube(Vector3 place) {
        var cube = new SceneObject("Cube") { Transform = { Position = place } }.Add<MeshRenderer>();
        cube.Mesh = Asset.BuiltIn<Mesh>("Cube");
        return cube;
    }

    // Waits until the copy from the GPU is done. The result is an array because a span could go
    // neither into the caller's tuple nor into its local function.
    static uint[] Read(GpuBuffer buffer) {
        var read = buffer.ReadAsync();
        read.Finish();
        return MemoryMarshal.Cast<byte, uint>(read.Result!).ToArray();
    }

    static Light Lamp(Vector3 place, float range, Transform? above = null) {
        var lamp = new SceneObject("Lamp", above) { Transform = { Position = place } }.Add<Light>();
        (lamp.Kind, lamp.Range) = (LightKind.Point, range);
        return lamp;
    }
}
