using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Videos;

namespace Engine.Tests;

public sealed class VideoPictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 320, Height = 160 }) {
    [Theory]
    [InlineData(1, 0)]
    [InlineData(0.5f, 0.735f)]                          // half of the light of the white behind it
    public void A_film_covers_a_camera_in_its_own_shape(float alpha, float behind) {
        var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        (eye.Clear, eye.Background) = (CameraClear.Colour, Colour.White);
        var square = new Texture2D(2, 2);
        square.SetPixels([.. Enumerable.Repeat(new Colour(1, 0, 0, 1), 4)]);
        square.Upload();
        var display = eye.SceneObject.Add<VideoDisplay>();
        (display.Before, display.Alpha) = (square, alpha);
        App.RunFrames(1);
        var picture = Texture2D.CopyOf(RenderTexture.Screen);
        var middle = picture.GetPixel(160, 80);
        Assert.Equal(1, middle.R, 0.02f);
        Assert.Equal(behind, middle.G, 0.02f);
        foreach (int x in (int[])[40, 280]) Assert.Equal(behind, picture.GetPixel(x, 80).R, 0.02f);
    }

    [Fact]
    public void A_film_that_nobody_sees_costs_no_pictures_and_is_up_to_date_when_somebody_looks() {
        if (!VideoPlayer.Available) return;
        var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        var wall = new SceneObject("wall") { Transform = { Position = new(0, 0, -5) } }.Add<MeshRenderer>();
        (wall.Mesh, wall.Material) = (Asset.BuiltIn<Mesh>("Cube"), new Material(Shader.Find("Unlit/Colour")));
        var player = wall.SceneObject.Add<VideoPlayer>();
        wall.SceneObject.Add<VideoDisplay>();
        string path = Path.Combine(TemporaryFolder, "film.avi");
        File.WriteAllBytes(path, VideoTests.Film(60));
        player.Open(path);
        float Light() => ((Texture2D)player.Shown!).GetPixel(3, 19).R;
        Assert.True(App.RunUntil(() => player.Shown.Alive()));
        App.RunFrames(3);
        float first = Light();
        Assert.True(App.RunUntil(() => player.Time > 2));
        Assert.Equal(first, Light());
        eye.Transform.EulerAngles = new(0, 180, 0);
        App.RunFrames(1);
        Assert.True(Light() > first + 0.05f, $"{first} {Light()}");
    }
}
