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
