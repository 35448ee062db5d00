using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class PictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 320, Height = 240 }) {
    static Texture2D Picture() {
        App.RunFrames(1);
        return Texture2D.CopyOf(RenderTexture.Screen);
    }

    [Fact]
    public void A_steady_picture_allocates_nothing() {
        new SceneObject("eye").Add<Camera>();
        new SceneObject("sun").Add<Light>();
        var moving = new List<Transform>();
        for (int i = 0; i < 30; i++) {
            var cube = new SceneObject().Add<MeshRenderer>();
            cube.Transform.Position = new(i % 6 - 2.5f, i / 6 - 2, 9);
            (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), new Material(Shader.Find("Standard")) { Queue = i % 2 == 0 ? 2000 : 3000 });
            moving.Add(cube.Transform);
        }
        void Frames(int count) {
            for (int i = 0; i < count; i++) {
                foreach (var t in moving) t.LocalPosition += new System.Numerics.Vector3(0, 0, 0.001f);
                App.RunFrames(1);
            }
        }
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
}
