/*
 * Draws small scenes off screen at 320 by 240 and checks single pixels of the result, and also
 * checks how pixel data is decoded and fetched. A scene test builds a camera and cubes, runs
 * frames, and reads the screen through Picture. The camera stays at the origin and looks along +Z,
 * so cubes are placed at positive Z. The last two tests need no scene and work on textures
 * directly.
 */
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class PictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 320, Height = 240 }) {
    // The frame has to run before the copy, since the screen texture holds only what was last
    // drawn.
    static Texture2D Picture() {
        App.RunFrames(1);
        return Texture2D.CopyOf(RenderTexture.Screen);
    }

    [Fact]
    public void A_steady_picture_allocates_nothing() {
        new SceneObject("eye").Add<Camera>();
        new SceneObject("sun").Add<Light>();
        var moving = new List<Transform>();
        // The cubes form a grid of six columns and five rows. For i = 7 the place is x = 1 - 2.5 =
        // -1.5 and y = 1 - 2 = -1.
        for (int i = 0; i < 30; i++) {
            var cube = new SceneObject().Add<MeshRenderer>();
            cube.Transform.Position = new(i % 6 - 2.5f, i / 6 - 2, 9);
            (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), new Material(Shader.Find("Standard")) { Queue = i % 2 == 0 ? 2000 : 3000 });
            moving.Add(cube.Transform);
        }
        void Frames(int count) {
            for (int i = 0; i < count; i++) {
                // Moving each cube a little makes its transform change in every frame, so the
                // measured frames can't rest on unchanged positions.
                foreach (var t in moving) t.LocalPosition += new System.Numerics.Vector3(0, 0, 0.001f);
                App.RunFrames(1);
            }
        }
        // These frames stay outside the measurement, so that what is made once or grows at the
        // start doesn't count.
        Frames(70);
        Assert.Equal(0, LeastAllocated(() => Frames(20)));
    }

    [Fact]
    public void A_red_cube_stands_before_the_camera() {
        new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        var cube = new SceneObject("cube").Add<MeshRenderer>();
        cube.Transform.Position = new(0, 0, 4);
        cube.Mesh = Asset.BuiltIn<Mesh>("Cube");
        cube.Material = new Material(Shader.Find("Unlit/Colour"));
        cube.Material.SetColour("_Color", new Colour(1, 0, 0, 1));
        var picture = Picture();
        Assert.True(picture.GetPixel(160, 120).R > 0.9f);
    }

    [Fact]
    public void A_small_picture_fills_the_window_with_crisp_edges_and_no_rim() {
        var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        (eye.Clear, eye.Background) = (CameraClear.Colour, new Colour(0.2f, 0.2f, 0.2f, 1));
        var cube = new SceneObject("cube").Add<MeshRenderer>();
        cube.Transform.Position = new(0, 0, 4);
        (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), new Material(Shader.Find("Unlit/Colour")));
        cube.Material.SetColour("_Color", new Colour(0.8f, 0.8f, 0.8f, 1));
        float before = RenderPipeline.Current.Scale;
        RenderPipeline.Current.Scale = 0.5f;
        var row = Row(Picture());
        // The pipeline outlives this picture, so its scale is put back before the checks, which
        // may throw.
        RenderPipeline.Current.Scale = before;

        static float[] Row(Texture2D picture) => [.. Enumerable.Range(0, 320).Select(x => picture.GetPixel(x, 120).R)];
        // The scene has only the reds 0.2 and 0.8. A filter that sharpens too much would overshoot
        // them beside an edge and leave this range.
        Assert.All(row, static r => Assert.InRange(r, 0.19f, 0.81f));
        Assert.InRange(row.Count(static r => r > 0.79f), 50, 270);
        // The row crosses two edges of the cube, so about three blended pixels are allowed for
        // each.
        Assert.InRange(row.Count(static r => r is > 0.21f and < 0.79f), 0, 6);
    }

    /// <summary>Lowest row first, with all of the 16 bits.</summary>
    [Fact]
    public void Heights_keep_their_precision() {
        byte[] png = Convert.FromBase64String("iVBORw0KGgoAAAANSUhEUgAAAAIAAAACEAAAAAAHTY67AAAAEklEQVR42mP4/4+BnUHIRMgUABJYApIbArJFAAAAAElFTkSuQmCC");
        var (width, height, data) = Texture2D.DecodeHeights(png, out _)!.Value;
        Assert.Equal((2, 2), (width, height));
        // 0x1234 and 0x1235 differ only in their lowest bit, so a way through 8 bits would make
        // them equal.
        Assert.Equal([0x1234, 0x1235, 0xFFFE, 7], data);
        Assert.Null(Texture2D.DecodeHeights([1, 2, 3], out string fault));
        Assert.Equal("this is no PNG or JPEG", fault);
    }

    [Fact]
    public void What_only_the_gpu_has_can_be_fetched() {
        var heights = new Texture2D(2, 2, TextureFormat.R16);
        // Four pixels of 16 bits take exactly these eight bytes.
        heights.SetBytes([1, 2, 3, 4, 5, 6, 7, 8]);
        heights.Upload();
        var copy = Texture2D.OnGpu(2, 2, TextureFormat.R16);
        CommandList.Now.Copy(heights, copy);
        // A copy on the GPU alone doesn't make the pixels readable; FetchPixels has to bring them
        // over before GetBytes.
        Assert.False(copy.IsReadable);
        copy.FetchPixels();
        Assert.Equal([1, 2, 3, 4, 5, 6, 7, 8], copy.GetBytes());
    }
}
