/*
 * Checks how the look of a place reaches the global shader values and the sun: colours, fog, grey,
 * blindness, areas, lamps and light depths. Look builds a controller beside the sun and gives it
 * the player, Area makes a region with its own look, and Pass runs short frames so that blends can
 * be caught half way. A newer look puts the earlier one out of action until it is destroyed, and
 * several tests depend on that order of coming and going.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using ZkQS;
using ZkQS.Render;
using Names = Client.Stage.RD_RenderEffectController.GlobalShaderKeyWords;

namespace Client.Tests.Stage.Environment;

public sealed class LookTests : EngineTest {
    static readonly ShaderValues values = ShaderValues.Global;
    readonly SceneObject place, player;

    public LookTests() => (place, player) = (new("Place"), new("Player"));

    /// <summary>
    /// The object is inactive while prepare runs, so the controller comes on with its fields set.
    /// Whatever a test changes afterwards reaches a look that is already running, which is a
    /// different case.
    /// </summary>
    RD_RenderEffectController Look(Action<RD_RenderEffectController>? prepare = null) {
        var at = new SceneObject("Look", place.Transform) { Active = false };
        var look = at.Add<RD_RenderEffectController>();
        look.player = player.Transform;
        prepare?.Invoke(look);
        at.Active = true;
        return look;
    }

    /// <summary>
    /// An area blends in over one second, which is ten frames of Pass. The default trigger of -1 is
    /// for areas that are only walked into.
    /// </summary>
    static RD_PostProcessArea Area(float x, Action<PostProcessAreaData> look, int trigger = -1) {
        var area = new SceneObject("Area") { Transform = { Position = new(x, 0, 0) } }.Add<RD_PostProcessArea>();
        (area.triggerIndex, area.data.transitionTime) = (trigger, 1);
        look(area.data);
        return area;
    }

    /// <summary>
    /// Rounds to whole frames of 0.1 seconds, so anything below 0.05 would run none.
    /// </summary>
    static void Pass(float seconds) => App.RunFrames((int)MathF.Round(seconds * 10), 0.1f);

    [Fact]
    public void The_last_look_counts_and_gives_its_place_back() {
        var sun = new SceneObject("Directional Light", place.Transform).Add<Light>();
        sun.Intensity = 2;
        var first = Look(l => l.sceneColor = new(0.5f, 0.5f, 0.5f));
        int flicker = RD_RenderEffectController.GetDirectionLightControlId();
        // Adds to the sun's own strength under the given id, 2 + 3 = 5. When the second look takes
        // over, this share must be withdrawn and leave 2.
        first.ModifyDirectionLightStrength(flicker, 3);
        Assert.Equal(5, sun.Intensity);
        var second = Look(l => l.enableFog = true);
        Assert.Equal((second, false, 2), (RD_RenderEffectController.Instance, first.Enabled, sun.Intensity));   // nobody's flicker stays in the sun
        Assert.True(values.HasKeyword("ENABLE_FOG"));
        second.SceneObject.DestroyNow();
        Pass(0.1f);
        Assert.Equal((first, true), (RD_RenderEffectController.Instance, first.Enabled));
        Assert.Equal(0.5f, values.GetColour(Names.SceneColor).R);
        first.SceneObject.DestroyNow();
        Assert.Null(RD_RenderEffectController.Instance);
        Assert.False(values.HasKeyword("ENABLE_FOG"));
    }

    [Fact]
    public void Materials_are_copied_anew_whenever_a_look_comes_and_grey_finds_its_colour_again() {
        var lut = new Material(null);
        lut.SetVector("_HueSatConP", new(0, 12, 0, 0));
        var look = Look(l => l.m_kLutMat = lut);
        for (int i = 0; i < 2; i++) {
            // Fetched again in each round, because switching the look off and on below replaces
            // the copy.
            var inUse = look.LutInUse!;
            Assert.True(inUse.Alive() && inUse != lut);
            // Grey is switched on twice in a row. If the second call took the present value for
            // the one to return to, it would remember -100 and switching off could not bring back
            // 12.
            foreach (bool on in (bool[])[true, true, false]) {
                look.PostEffectTypeSwitch((int)PostEffectType.Gray, on);
                Assert.Equal(on ? -100 : 12, inUse.GetVector("_HueSatConP").Y);
            }
            look.Enabled = false;
            look.Enabled = true;
        }
        Assert.Equal(12, lut.GetVector("_HueSatConP").Y);
    }

    /// <summary>Scripts tune what draws, and never the file.</summary>
    [Fact]
    public void The_materials_of_a_look_are_its_own_while_it_is_on() {
        var (glow, lut) = (new Material(null), new Material(null));
        var look = Look(l => (l.m_kPostEffectMat, l.m_kLutMat) = (glow, lut));
        // While the look is on, this member gives its copy and not the material it was set to, so
        // 3 reaches the drawing and glow keeps 0.
        look.m_kPostEffectMat!.SetFloat("_Strength", 3);
        Assert.Equal((3, 0), (look.PostEffectInUse!.GetFloat("_Strength"), glow.GetFloat("_Strength")));
        look.PostEffectTypeSwitch((int)PostEffectType.Bloom, false);
        look.PostEffectTypeSwitch((int)PostEffectType.RadialBlur, true);
        // This goes into the source material, so the copy made when the look returns starts with
        // bloom on. The switches thrown before must win over it: bloom 0, radial blur 1.
        glow.SetInt("BLOOM_ON", 1);
        var other = Look();
        Assert.Equal((glow, lut), (look.m_kPostEffectMat, look.m_kLutMat));
        other.SceneObject.DestroyNow();
        Assert.Equal((0, 1), (look.PostEffectInUse!.GetInt("BLOOM_ON"), look.PostEffectInUse.GetInt("RADIALBLUR_ON")));
    }

    [Fact]
    public void Areas_can_be_switched_while_somebody_stands_in_one() {
        var lut = new Material(null);
        lut.SetVector("_HueSatConP", new(0, 12, 0, 0));
        var look = Look(l => (l.m_kPostAreas, l.m_kLutMat) = ([Area(0, static d => d.sceneColor = new(0.25f, 0, 0))], lut));
        look.PostEffectTypeSwitch((int)PostEffectType.Gray, true);
        foreach (bool on in (bool[])[true, false, true]) {
            look.enablePostArea = on;
            // Longer than the one-second blend, so the colour has arrived: 0.25 from the area, 1
            // from the look itself. Grey has to hold through each change.
            Pass(1.5f);
            Assert.Equal(on ? 0.25f : 1, values.GetColour(Names.SceneColor).R);
            Assert.Equal(-100, look.LutInUse!.GetVector("_HueSatConP").Y);
        }
        look.enablePostArea = false;
        // A single frame leaves the blend under way when grey ends, and the look's own 12 must
        // still be found.
        Pass(0.1f);
        look.PostEffectTypeSwitch((int)PostEffectType.Gray, false);
        Assert.Equal(12, look.LutInUse!.GetVector("_HueSatConP").Y);
    }

    /// <summary>Whoever walks into a light for the first time, from outside or when another one has gone, gets its picture.</summary>
    [Fact]
    public void A_light_that_one_walks_into_throws_shade() {
        // A static hook that would outlive the test, hence the reset in finally.
        RD_RenderSetting.GetPlayerTr = () => player.Transform;
        try {
            var eye = new SceneObject("Depths").Add<Camera>();
            var depths = eye.SceneObject.Add<RD_LightDepthManager>();
            (depths.m_SelfCamera, depths.m_kLightShader) = (eye, Shader.Find("Unlit/Colour"));
            player.Transform.Position = new(-50, 0, 0);
            // Each light covers ten units from its X on, so the first reaches from 0 to 10 and the
            // second from 20 to 30. The rectangle is set before the object comes on.
            RD_VisibleLight Light(float x) {
                var at = new SceneObject("Light") { Active = false, Transform = { Position = new(x, 9, 0) } };
                at.Add<Camera>();
                var light = at.Add<RD_VisibleLight>();
                light.m_LightRect = new(x, -5, 10, 10);
                at.Active = true;
                return light;
            }
            var (near, far) = (Light(0), Light(20));
            Pass(0.2f);
            Assert.Equal(0, values.GetFloat("_OpenLDepth"));
            // 5 lies in the first rectangle and 25 in the second, so the depth camera has to stand
            // at X 0, then 20, then 0 again.
            foreach (float x in (float[])[5, 25, 5]) {
                player.Transform.Position = new(x, 0, 0);
                Pass(0.2f);
                Assert.Equal((true, x - 5), (values.GetFloat("_OpenLDepth") > 0, depths.Transform.Position.X));
            }
            depths.RefreshDepthData();                  // the sun has moved
            // Looked at after each frame, since a refresh that dropped the old picture before the
            // new one was there would show as a gap.
            for (int i = 0; i < 3; i++) {
                App.RunFrames(1);
                Assert.True(values.GetTexture("_LightDepthTex").Alive());
            }
            near.SceneObject.DestroyNow();
            Pass(0.2f);
            Assert.Equal(0, values.GetFloat("_OpenLDepth"));
            Assert.True(far.Alive());
        } finally { RD_RenderSetting.GetPlayerTr = null; }
    }

    [Fact]
    public void Grey_lies_over_every_look_and_leaves_the_colours_of_the_place() {
        var shader = Asset.Parse<Shader>(File.ReadAllText(Path.Combine(TerrainSelectionTests.Project(), "content/materials/lut.glsl")))!;
        Material Saturated(float much) { var lut = new Material(shader); lut.SetVector("_HueSatConP", new(0, much, 0, 0)); return lut; }
        var area = Area(100, d => d.m_kLutMat = Saturated(40));
        var look = Look(l => (l.enablePostArea, l.m_kPostAreas, l.m_kLutMat) = (true, [area], Saturated(12)));
        float now() => look.LutInUse!.GetVector("_HueSatConP").Y;
        look.PostEffectTypeSwitch((int)PostEffectType.Gray, true);
        look.sceneColor = new(1, 0.5f, 0.5f);                           // the hour goes on
        Pass(0.4f);
        Assert.Equal(-100, now());
        player.Transform.Position = new(100, 0, 0);
        Pass(0.6f);
        Assert.Equal(-100, now());
        look.PostEffectTypeSwitch((int)PostEffectType.Gray, false);
        // The blend from 12 to 40 went on beneath the grey, so a value on the way appears, such as
        // 26 at half time, and not one of the ends.
        Assert.InRange(now(), 13, 39);
        Pass(1);
        Assert.Equal(40, now());
    }

    [Fact]
    public void Grey_that_ends_under_another_look_doesnt_come_back_with_the_first() {
        var lut = new Material(null);
        lut.SetVector("_HueSatConP", new(0, 12, 0, 0));
        var first = Look(l => l.m_kLutMat = lut);
        first.PostEffectTypeSwitch((int)PostEffectType.Gray, true);
        var second = Look(l => l.m_kLutMat = lut);
        // Grey is shared between looks: ended through the second, it must be gone from the first
        // as well, which comes back with 12 and not -100.
        second.PostEffectTypeSwitch((int)PostEffectType.Gray, false);
        second.SceneObject.DestroyNow();
        Assert.Equal(12, first.LutInUse!.GetVector("_HueSatConP").Y);
    }

    [Fact]
    public void Grey_that_begins_and_ends_about_another_look_leaves_the_first_its_colours() {
        var lut = new Material(null);
        lut.SetVector("_HueSatConP", new(0, 12, 0, 0));
        var first = Look(l => l.m_kLutMat = lut);
        var second = Look(l => l.m_kLutMat = lut);
        second.PostEffectTypeSwitch((int)PostEffectType.Gray, true);
        second.SceneObject.DestroyNow();
        // The first look returns grey though it was not switched itself. Only its copy changes;
        // the source keeps the 12 that is needed when grey ends.
        Assert.Equal((-100, 12), (first.LutInUse!.GetVector("_HueSatConP").Y, lut.GetVector("_HueSatConP").Y));
        first.PostEffectTypeSwitch((int)PostEffectType.Gray, false);
        Assert.Equal(12, first.LutInUse.GetVector("_HueSatConP").Y);
    }

    [Fact]
    public void Quality_decides_on_shadows_and_wishes_of_the_player_on_fog() {
        var sun = new SceneObject("Directional Light", place.Transform).Add<Light>();
        var look = Look(l => l.enableFog = true);
        QS_QualitySystem.Instance.Init();
        try {
            // The look was there before Init, so it is switched off and on to start again with the
            // quality system running.
            look.Enabled = false;
            look.Enabled = true;
            var level = QS_QualitySystem.Instance.GetQSType<QS_RenderLevel>(0)!;
            level.PostEffect!.SetPostEffectFog(false);
            Assert.Equal(0, values.GetFloat(Names.FogEndDistance));
            level.PostEffect.SetPostEffectFog(true);
            Assert.Equal(300, values.GetFloat(Names.FogEndDistance));
            foreach (var (grade, shadows) in ((int, bool)[])[(4, true), (2, false)]) {
                QS_QualitySystem.Instance.SetDriverDetialLevel(grade);
                Assert.Equal(shadows, sun.Shadows);
            }
            look.SceneObject.DestroyNow();
            level.PostEffect.SetPostEffectFog(true);                    // with nobody there whose fog it is
            Assert.False(values.HasKeyword("ENABLE_FOG"));
        } finally { QS_QualitySystem.Instance.UnInit(); }
    }

    [Fact]
    public void Fog_ends_farther_when_the_camera_stands_back() {
        var look = Look(l => l.enableFog = true);
        new SceneObject("Eye") { Tag = "MainCamera", Transform = { Position = new(0, 0, 30) } }.Add<Camera>();
        Pass(0.1f);
        // The player is at the origin and the camera 30 away: (30 - 22.85) / 22.65 is about 0.316,
        // so the share is 0.658 and the fog ends near 197. By this formula the full 300 belongs to
        // a distance of 45.5.
        Assert.Equal(300 * (0.5f + 0.5f * (30 - 22.85f) / 22.65f), values.GetFloat(Names.FogEndDistance), 0.1f);
        look.SetBlindEnable(true);
        Pass(1);
        Assert.Equal(5, values.GetFloat(Names.BlindDistance), 0.01f);
        look.SetBlindEnable(false);
        // Blindness fades out, so the flag must stay 1 after the first frame and fall to 0 only
        // later.
        Pass(0.1f);
        Assert.Equal(1, values.GetInt(Names.BlindEnable));
        Pass(2);
        Assert.Equal(0, values.GetInt(Names.BlindEnable));
    }

    [Fact]
    public void Areas_blend_from_what_is_there_and_the_last_entered_counts() {
        var red = Area(0, d => d.sceneColor = new(1, 0, 0));
        var blue = Area(4, d => (d.sceneColor, d.enableFog, d.distanceFogGradient) = (new(0, 0, 1), true, new(new GradientKey(0, Colour.White))));
        var far = Area(1000, d => d.sceneColor = new(0, 1, 0), 7);
        // Red covers X -5 to 5 and blue -1 to 9, while far can be called up from anywhere by
        // trigger 7. The null must do no harm.
        var look = Look(l => (l.enablePostArea, l.transitionTime, l.m_kPostAreas, l.sceneColor) = (true, 1, [red, blue, null, far], Colour.Black));
        Colour now() => values.GetColour(Names.SceneColor);
        player.Transform.Position = new(-5, 0, 0);                      // the edge belongs to it
        Pass(0.6f);
        Assert.InRange(now().R, 0.1f, 0.7f);
        Pass(1);
        Assert.Equal(new(1, 0, 0), now());

        player.Transform.Position = new(2, 0, 0);                       // in both
        Pass(0.6f);
        Assert.True(values.HasKeyword("ENABLE_FOG") && now() is { R: > 0.1f, B: > 0.1f });
        Assert.InRange(RD_RenderEffectController.DistanceFogRampTex!.GetPixel(9, 0).A, 0.1f, 0.7f);      // the fog comes up out of nothing
        look.SetPostAreaTrigger(7, true);                               // in the middle of the blend
        Pass(0.2f);
        // Red and blue are both still in the mix, because the new blend starts from the colour
        // shown at that moment.
        Assert.True(now() is { R: > 0, B: > 0 });
        Pass(1.6f);
        Assert.Equal((new Colour(0, 1, 0), far, false), (now(), look.m_kCurPostArea, values.HasKeyword("ENABLE_FOG")));
        // The player still stands in both areas at X 2, so without the trigger the last one
        // entered counts again.
        look.SetPostAreaTrigger(7, false);
        Pass(1.6f);
        Assert.Equal((new Colour(0, 0, 1), blue), (now(), look.m_kCurPostArea));
        player.Transform.Position = new(1000, 0, 0);                    // after a ride nothing is left of where it began
        // 0.4 seconds are too short for the one-second blend, so the exact colour shows that a
        // long jump skips it.
        Pass(0.4f);
        Assert.Equal(new Colour(0, 1, 0), now());
        player.Transform.Position = new(2, 0, 0);
        Pass(0.4f);
        Assert.Equal(new Colour(0, 0, 1), now());
        blue.SceneObject.DestroyNow();
        red.SceneObject.DestroyNow();
        // With both areas gone and no player, the look blends back to its own black.
        look.player = null;
        Pass(1.6f);
        Assert.Equal(Colour.Black, now());
    }

    [Fact]
    public void The_nearest_lamps_are_sent_and_follow_the_player() {
        for (int i = 0; i < 12; i++) new SceneObject("Lamp") { Transform = { Position = new(i * 10, 0, 0) } }.Add<RD_FakerPointLight>().Intensity = i;
        var look = Look();
        float nearest() => values.GetVectors("_FakerLightPositionIntensity")[0].W;
        // Each lamp's intensity is its index, and W carries it, so this value tells which lamp
        // came first: 0 for a player at X 0, 11 at X 110.
        Assert.Equal((3, 0), (values.GetInt("_FakerLightCount"), nearest()));
        player.Transform.Position = new(110, 0, 0);
        Pass(0.2f);
        Assert.Equal(11, nearest());
        look.SetMaxFakePointLightCount(99);
        Pass(1);
        // 99 are asked for and 12 lamps exist, yet 8 is the most that is sent.
        Assert.Equal(8, values.GetInt("_FakerLightCount"));
        foreach (var lamp in RD_FakerPointLight.FakePointLights) lamp.m_kSmoothStepRange = new(0.2f, 0.8f);
        Pass(0.1f);
        Assert.Equal(0.8f, values.GetVectors("_FakerLightSmoothStepRange")[0].Y);
        foreach (var lamp in RD_FakerPointLight.FakePointLights.ToArray()) lamp.Enabled = false;
        Pass(0.1f);
        Assert.Equal((0, 0), (values.GetInt("_IsFakerLight"), values.GetInt("_FakerLightCount")));
    }
}
