/*
 * Checks by pixels how a film covers the camera's picture, and when a player bothers to renew its
 * own. The first test needs no decoder, since a still texture stands in for the film. The others
 * let Play open a small film on a cube behind the camera's starting view and compare its
 * brightness over time. They return early where no decoder is available.
 */
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Videos;

namespace Engine.Tests;

public sealed class VideoPictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 320, Height = 160 }) {
    // Half of white's light is 0.5, which is stored in sRGB as 1.055 * 0.5^(1/2.4) - 0.055, about
    // 0.735.
    [Theory]
    [InlineData(1, 0)]
    [InlineData(0.5f, 0.735f)]                          // half of the light of the white behind it
    public void A_film_covers_a_camera_in_its_own_shape(float alpha, float behind) {
        var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        (eye.Clear, eye.Background) = (CameraClear.Colour, Colour.White);
        // A square in a picture of 320 by 160 keeps its shape as 160 by 160, from x = 80 to 240.
        // The pixels at 40 and 280 therefore lie in the dark bars beside it, through which the
        // white shows at half alpha.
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

    // Stands behind the camera.
    VideoPlayer Play() {
        var player = new SceneObject("wall") { Transform = { Position = new(0, 0, -5) } }.Add<VideoPlayer>();
        AddWall(player);
        player.SceneObject.Add<VideoDisplay>();
        string path = Path.Combine(TemporaryFolder, "film.avi");
        File.WriteAllBytes(path, VideoTests.Film(60));
        player.Open(path);
        // Opening returns before there is a picture, so this waits for the first one; Light would
        // otherwise have nothing to read.
        Assert.True(App.RunUntil(() => player.Shown.Alive()));
        return player;
    }

    static void AddWall(VideoPlayer player) {
        var wall = player.SceneObject.Add<MeshRenderer>();
        (wall.Mesh, wall.Material) = (Asset.BuiltIn<Mesh>("Cube"), new Material(Shader.Find("Unlit/Colour")));
    }

    // Row 19 is the film's top one, which is red. It rises from 120 of 255 in the first picture to
    // 200 in the one at two seconds, far more than the 0.05 the tests ask for.
    static float Light(VideoPlayer player) => ((Texture2D)player.Shown!).GetPixel(3, 19).R;

    [Fact]
    public void A_film_that_nobody_sees_costs_no_pictures_and_is_up_to_date_when_somebody_looks() {
        if (!VideoPlayer.Available) return;
        var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        var player = Play();
        App.RunFrames(3);
        float first = Light(player);
        Assert.True(App.RunUntil(() => player.Time > 2));
        // Time went on, yet the texture is the same: the pictures in between were not put into it.
        Assert.Equal(first, Light(player));
        eye.Transform.EulerAngles = new(0, 180, 0);
        // One frame must be enough, or the player would see an old picture flash up.
        App.RunFrames(1);
        Assert.True(Light(player) > first + 0.05f, $"{first} {Light(player)}");
    }

    [Fact]
    public void A_film_goes_on_when_another_renderer_takes_the_place_of_the_first() {
        if (!VideoPlayer.Available) return;
        new SceneObject("eye") { Tag = "MainCamera", Transform = { EulerAngles = new(0, 180, 0) } }.Add<Camera>();
        var player = Play();
        // The new renderer comes only after the first is gone, so a player that held on to the old
        // one would think itself unseen and its picture would stand still.
        player.SceneObject.Get<MeshRenderer>()!.DestroyNow();
        AddWall(player);
        App.RunFrames(4);
        float first = Light(player);
        Assert.True(App.RunUntil(() => player.Time > 2));
        Assert.True(Light(player) > first + 0.05f, $"{first} {Light(player)}");
    }
}
