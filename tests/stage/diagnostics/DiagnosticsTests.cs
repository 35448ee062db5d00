/*
 * Draws small scenes into an off-screen target and checks diagnostic components by the pixels or
 * textures they produce. Seen runs frames and turns the middle of the picture into a string with
 * one character for each metre, so that a test can compare whole rows. The mesh tests switch
 * components on and off and compare these strings, while the lightmap test compares textures
 * directly.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.CustomScene.Runtime.Tests;

namespace Stage.Tests;

/// <summary>What developers place in a scene to measure or look at drawing. The picture shows 20 x 2 metres, a pixel for each quarter.</summary>
public sealed class DiagnosticsTests : EngineTest {
    readonly Camera eye;

    public DiagnosticsTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 80, Height = 8 }) {
        // Half a height of 1 and a target ten times as wide as high give 20 metres in width. With
        // the eye at 9.5 they run from -0.5 to 19.5, so a unit cube at a whole metre x fills
        // exactly the pixels 4x to 4x + 3.
        eye = new SceneObject("Eye") { Tag = "MainCamera", Transform = { Position = new(9.5f, 0, -5) } }.Add<Camera>();
        (eye.Target, eye.Orthographic, eye.HalfHeight, eye.Background) = (new(80, 8, linear: true), true, 1, Colour.Black);
    }

    // From left to right, with a line for each metre.
    string Seen() {
        App.RunFrames(2);
        var picture = Texture2D.CopyOf(eye.Target!);
        return string.Concat(Enumerable.Range(0, 20).Select(x => picture.GetPixel(x * 4 + 2, 4).G > 0.5f ? '#' : '.'));
    }

    static Material White() => new(Asset.Parse<Shader>("""
        #shader White
        #pass Forward
        #vertex
        void main() { gl_Position = toClip(toWorld(vertexPosition)); }
        #fragment
        void main() { pixel = vec4(1); }
        """));

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Meshes_are_drawn_once_more_where_the_component_stands(bool isSingle) {
        var root = new SceneObject("Root");
        foreach (int x in new[] { 1, 3 }) {
            var cube = new SceneObject("Cube", root.Transform) { Transform = { Position = new(x, 0, 0) } }.Add<MeshRenderer>();
            (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), White());
        }
        // A renderer with neither mesh nor material below the root must be passed over without
        // spoiling the copies of its neighbours.
        new SceneObject("Bare", root.Transform).Add<MeshRenderer>();
        // The copies are shifted by the place of the probe: cubes at 1 and 3 show up again at 11
        // and 13.
        var probe = new SceneObject("Probe") { Transform = { Position = new(10, 0, 0) } }.Add<CommandBufferPerformanceTest>();
        probe.RenderingRoot = root.Transform;
        if (isSingle) probe.BuildSingleCommandBuffer();
        Assert.Equal(".#.#.......#.#......", Seen());
        // What the probe draws must survive a change of pipeline, so it can't hang on the one that
        // was current when it was enabled.
        RenderPipeline.Current = new();                 // that of the game comes when the scene is already there
        Assert.Equal(".#.#.......#.#......", Seen());
        probe.Enabled = false;
        Assert.Equal(".#.#................", Seen());
    }

    [Fact]
    public void Ten_meshes_stand_in_a_row_in_colours_of_their_own() {
        var row = new SceneObject("Row") { Active = false, Transform = { Position = new(4, 0, 0) } };
        var test = row.Add<ConstBufferTest>();
        row.Active = true;
        // The component is already enabled here, so it has to bear missing parts and begin to draw
        // once both are set.
        Assert.Equal(new string('.', 20), Seen());      // neither a mesh nor a material
        (test.Mesh, test.Material) = (Asset.BuiltIn<Mesh>("Cube"), new(Asset.Parse<Shader>("""
            #shader Row
            #pass Forward
            varying vec4 colour;
            #vertex
            uniform mat4 objectToWorld[10];
            uniform vec4 testColor[10];
            void main() {
                colour = vec4(testColor[instanceNumber].rgb, objectToWorld[instanceNumber][3].x / 20);
                gl_Position = toClip(toWorld(vertexPosition));
            }
            #fragment
            void main() { pixel = vec4(colour.a, 1, colour.rg); }
            """)));
        // The shader writes green as 1, which Seen looks for, and puts the x of the instance's
        // matrix, divided by 20, into red.
        Assert.Equal("....##########......", Seen());
        var picture = Texture2D.CopyOf(eye.Target!);
        // Red tells which matrix an instance got: the mesh at 7 metres must read 7 / 20 = 0.35.
        // The linear target keeps that number as it was written.
        for (int i = 4; i < 14; i++) Assert.Equal(i / 20f, picture.GetPixel(i * 4 + 2, 4).R, 0.01f);
        row.Active = false;
        Assert.Equal(new string('.', 20), Seen());
    }

    [Fact]
    public void Lightmaps_lie_open_while_somebody_looks() {
        var map = new Texture2D(4, 2, TextureFormat.Rgba32Float, linear: true);
        // Values go up to 9, so a copy that cuts off at 1 would be found out.
        for (int x = 0; x < 4; x++) for (int y = 0; y < 2; y++) map.SetPixel(x, y, new(x * 3, y, 0.1f));
        map.Upload();
        // The lightmap has to be in place before the visualizer is added, as its textures are read
        // right after that, without a frame between.
        new SceneObject("Air").Add<SceneEnvironment>().Lightmaps.Add(new() { Colour = map });
        var view = new SceneObject("View").Add<LightmapVisualizer>();
        var (drawn, read) = (Assert.Single(view.renderTextures), Assert.Single(view.textures));
        Assert.Equal((4, 2), (drawn.Width, drawn.Height));
        for (int x = 0; x < 4; x++) for (int y = 0; y < 2; y++) Assert.Equal(map.GetPixel(x, y), read.GetPixel(x, y));
        view.Enabled = false;
        Assert.True(view.textures.Length == 0 && !drawn.Alive() && !read.Alive());
    }
}
