/*
 * Checks the rain and snow controllers by the global shader values they write and the objects they
 * take hold of. Most tests give frames a fixed length, so that counting frames measures the
 * weather's time. Rain takes over the light beside it and has to return it unchanged; snow gathers
 * and melts by the second and sends its flakes along with the main camera.
 */
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Stage.Environment;

public sealed class WeatherTests : EngineTest {
    static readonly ShaderValues values = ShaderValues.Global;

    [Fact]
    public void Rain_borrows_its_light_once_and_gives_it_back() {
        // Not handed to the controller anywhere: the name is the link, and it must be found
        // although it is inactive.
        var water = new SceneObject("RainWater") { Active = false };
        var at = new SceneObject("Rain");
        var light = at.Add<Light>();
        (light.Intensity, light.Colour) = (0.7f, Colour.White);
        var rain = at.Add<RD_RainFlashController>();
        (rain.minInterval, rain.maxInterval) = (0.5f, 0.5f);
        rain.Enabled = false;
        rain.EnableRain = true;                                         // while it is off
        Assert.Equal(0.7f, light.Intensity);
        rain.Enabled = true;
        Assert.Equal((0, 1, true), (light.Intensity, values.GetInt("_isRain"), water.Active));
        float brightest = 0;
        int shadows = 0;
        // 160 frames of 0.01 seconds leave room for several waits of 0.5. The flag is summed, so
        // shadows is the number of frames in which it was set.
        for (int i = 0; i < 160; i++) {
            App.RunFrames(1, 0.01f);
            brightest = Math.Max(brightest, light.Intensity);
            shadows += values.GetInt("_isRainShadow");
        }
        Assert.InRange(brightest, 3, 3.3f);
        Assert.InRange(shadows, 5, 60);
        rain.Enabled = false;
        Assert.Equal((0.7f, Colour.White, false), (light.Intensity, light.Colour, water.Active));
        Assert.Equal((0, 0), (values.GetInt("_isRain"), values.GetInt("_isRainShadow")));
        // EnableRain is still set, so the light is borrowed a second time; what comes back must be
        // 0.7 and not the 0 that rain puts there.
        rain.Enabled = true;
        rain.EnableRain = false;
        Assert.Equal((0.7f, 0), (light.Intensity, values.GetInt("_isRain")));
    }

    [Fact]
    public void Snow_settles_and_melts() {
        var snow = new SceneObject("Snow").Add<RD_SnowController>();
        App.RunFrames(1, 0.1f);
        snow.isSnow = true;
        App.RunFrames(20, 0.1f);
        // 20 frames of 0.1 seconds at 0.2 a second. Melting gets one frame more, so that rounding
        // leaves nothing over, and has to stop at exactly 0.
        Assert.Equal(0.4f, snow.snowGenerated, 0.001f);
        snow.isSnow = false;
        App.RunFrames(21, 0.1f);
        Assert.Equal((0, 0), (snow.snowGenerated, values.GetFloat("_SnowTransition")));
    }

    [Fact]
    public void Snow_stays_when_another_scene_joins_and_goes_when_one_takes_the_place() {
        var snow = new SceneObject("Snow") { Scene = Scene.Persistent }.Add<RD_SnowController>();
        App.RunFrames(1);
        // With a melting speed of 0, only the change of scene can take the cover away. The
        // controller lives in the persistent scene and so outlasts the replacement.
        foreach (var (mode, cover) in (ReadOnlySpan<(SceneMode, float)>)[(SceneMode.Add, 0.9f), (SceneMode.Replace, 0)]) {
            (snow.snowGenerated, snow.snowDecreaseSpeed) = (0.9f, 0);
            Scene.Load("Scenes/Empty", mode)!.Finish();
            App.RunFrames(1);
            Assert.Equal(cover, values.GetFloat("_SnowTransition"), 0.001f);
        }
    }

    /// <summary>It begins with the first flakes, but who travels comes into the middle of it.</summary>
    [Fact]
    public void The_air_is_full_of_snow_wherever_the_camera_jumps() {
        var eye = new SceneObject("Eye") { Tag = "MainCamera" };
        eye.Add<Camera>();
        var snow = new SceneObject("Snow").Add<RD_SnowController>();
        snow.snowEffect = Asset.Parse<ObjectTemplate>("""
            { "name": "Flakes", "components": [
                { "type": "ParticleEmitter", "worldSpace": true, "playOnEnable": false, "rate": 10, "lifetime": [8, 8] }
            ] }
            """);
        App.RunFrames(1, 0.1f);
        snow.isSnow = true;
        App.RunFrames(10, 0.1f);
        var flakes = eye.GetBelow<ParticleEmitter>()!;
        Assert.InRange(flakes.Count, 5, 15);
        eye.Transform.Position = new(300, 0, 0);
        App.RunFrames(10, 0.1f);
        // 10 flakes a second that live 8 seconds make 80 in full air. One more second of plain
        // emission would bring about 20, so this count shows that the air was filled at once.
        Assert.InRange(flakes.Count, 75, 85);
        Assert.True(flakes.IsPlaying);
    }
}
