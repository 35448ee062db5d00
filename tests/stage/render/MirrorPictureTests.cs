/*
 * Renders small scenes off screen and reads pixels back to see what a mirror shows. The first test
 * sets up a pipeline of its own, in which the nested feature copies the reflection into a texture
 * that the test holds, and looks at two heights in it. The second lets the app run its frames and
 * searches the mirror's own picture. Both place their coloured cubes with one helper, and red is
 * the colour they look for.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Stage.Tests.Render;

public sealed class MirrorPictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
    sealed class Keep(RenderTexture kept) : RenderFeature {
        /// <summary>
        /// The picture is fetched by its global shader name while the view is drawn, as the test
        /// has no other hold on it.
        /// </summary>
        protected override void Draw(RenderView view, CommandList commands) => commands.Blit(ShaderValues.Global.GetTexture("_Global_ReflectionTex"), kept);
    }

    [Theory]
    [InlineData(ReflectionType.PlanarReflection)]
    [InlineData(ReflectionType.ScreenSpacePlanarReflection)]
    public void What_stands_over_the_water_is_seen_upside_down_in_it(ReflectionType type) {
        var program = Asset.Parse<ComputeProgram>(File.ReadAllText(Path.Combine(TerrainSelectionTests.Project(), "content/materials/reflect.glsl")));
        var mirror = new ReflectionRendererFeature {
            m_ReflectionType = type, m_Quality = ReflectionQuality.Low, m_ScreenSpacePlanarReflectionSetting = { computeShader = program },
        };
        var kept = new RenderTexture(256, 256);
        bool saved = Gpu.SaveWork;
        Gpu.SaveWork = false;
        RenderPipeline.Current = new() { Paths = [new() { Features = [mirror, new Keep(kept) { Position = PassPosition.AfterTransparent }] }] };
        var water = new SceneObject("Water") { Transform = { Position = new(0, 6, 0) } };
        // ReflectionManager lists a plane only if a renderer is with it, so the water needs one
        // even without a mesh.
        water.Add<MeshRenderer>();
        water.Add<ReflectionPlane>();
        // The water is at 6, so a cube at 7.5 is mirrored at 2 * 6 - 7.5 = 4.5.
        Cube(new(0, 7.5f, 10), new(1, 0, 0));
        Cube(new(0, 4.5f, 14), new(0, 1, 0));           // below the water, where the mirrored one seems to be
        var eye = new SceneObject("Eye") { Tag = "MainCamera", Transform = { Position = new(0, 7, 0) } }.Add<Camera>();
        (eye.Clear, eye.Background, eye.Target) = (CameraClear.Colour, new(0, 0, 1), new RenderTexture(64, 64, depth: true));
        eye.Render();
        var picture = Texture2D.CopyOf(kept);
        Assert.Equal("red", At(4.5f));
        Assert.NotEqual("red", At(7.5f));
        Gpu.SaveWork = saved;

        string At(float height) {
            // The copy is 256 pixels wide and the eye's target 64, so the place goes through
            // viewport shares: 0.5 becomes pixel 128.
            var at = eye.WorldToViewport(new(0, height, 10));
            var seen = picture.GetPixel((int)(at.X * 256), (int)(at.Y * 256));
            return seen.R > 0.5f && seen.G < 0.2f ? "red" : seen.ToString()!;
        }
    }

    [Fact]
    public void What_lies_below_a_mirror_hides_nothing_in_it() {
        new SceneObject("Eye") { Tag = "MainCamera", Transform = { Position = new(0, 2, 0) } }.Add<Camera>();
        // An eye at height 2, mirrored at height 0, looks up from -2. The rock at -1 then stands
        // between it and the cube, and would hide the cube if it counted.
        new SceneObject("Rock") { Transform = { Position = new(0, -1, 0) } }.Add<Occluder>().Size = new(100, 0.5f, 100);
        Cube(new(0, 0.8f, 8), new(1, 0, 0));
        var mirror = new SceneObject("Water").Add<RD_SharedPlaneReflection>();
        (mirror.m_settings.ReflectionLayer, mirror.m_settings.m_ReflectionQuality) = (-1, MirrorQuality.High);
        App.RunFrames(2);
        Assert.Contains(Texture2D.CopyOf(mirror.Picture!).GetPixels(), static seen => seen is { R: > 0.5f, G: < 0.2f });
    }

    static void Cube(Vector3 place, Colour colour) {
        var cube = new SceneObject("Cube") { Transform = { Position = place } }.Add<MeshRenderer>();
        (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), new(Shader.Find("Unlit/Colour")));
        cube.Material!.SetColour("_Color", colour);
    }
}
