/*
 * Checks the layers that make up an effect: particles, lines, flicker, meshes, words and decals.
 * Tests either take an effect from a template and go through its RD_Gfx, or build one layer on a
 * bare object and call Init, Active, Play and Deactive themselves. They then read the renderer,
 * emitter, light or material that the layer works on. Much of it is about changes that must not
 * pile up and must be undone when the effect ends.
 */
using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Stage.Tests.Effects;

public sealed class EffectLayerTests : EffectTest {
    /// <summary>Its texture may repeat.</summary>
    [Fact]
    public void Only_the_offset_of_baked_particles_turns() {
        var material = new Material(null);
        material.SetVector("_MainTex_ST", new(3, 2, 0.25f, 0));
        var layer = new SceneObject("Ring").Add<RD_GfxLayer_Particle_Baked>();
        var shown = new SceneObject("Shown", layer.Transform).Add<MeshRenderer>();
        shown.Material = material;
        // The second angle replaces the first: 450 alone gives -1.5 in the next test too. Tiling
        // and the x offset must survive, and the result is read from the values of the renderer,
        // not from the material it was given.
        foreach (int angle in (int[])[90, 450]) layer.ChangeAngle(angle);
        Assert.Equal(new(3, 2, 0.25f, -1.5f), shown.Values.GetVector("_MainTex_ST"));
    }

    [Fact]
    public void Particles_get_a_material_of_their_own_only_while_something_of_it_is_changed() {
        Template("spark");
        var gfx = Take("spark");
        var layer = (RD_GfxLayer_Particle)gfx.m_kGfxLayers[0];
        var renderer = layer.RenderComp!;
        renderer.SortingOrder = 1203;
        var shared = renderer.Material;
        layer.ChangeAngle(450);
        var own = layer.kCustomMat!;
        Assert.Equal(-1.5f, own.GetVector("_MainTex_ST").W, 1e-4f);
        // With true the turn is added to the present offset: -1.5 becomes -3.
        layer.ChangeAngle(450, true);
        Assert.Equal(-3, own.GetVector("_MainTex_ST").W, 1e-4f);
        layer.SetFanRing(0, 2, 90);
        // The fan ring also changes the sorting order, from 1203 to 203. The layer has to remember
        // the old one, for it is expected back at the end.
        Assert.Equal((1f, 90f, 203), (own.GetFloat("_SectorInnerRadius"), own.GetFloat("_SectorAngle"), renderer.SortingOrder));
        (layer.m_bCtrlShaderParam, layer.m_kShaderParamList) = (true, [new() { eShaderKey = ShaderKey.MaskTex_Offset_Y, fMinValue = 0.2f, fMaxValue = 0.8f }]);
        // 1.5 lies above the range, so the value ends at fMaxValue. The y offset is the fourth
        // number of "_MaskTex_ST".
        gfx.SetParticleShaderParam((int)ShaderKey.MaskTex_Offset_Y, 1.5f);
        Assert.Equal(0.8f, own.GetVector("_MaskTex_ST").W, 1e-4f);
        gfx.SetParticleShaderParam(0, 1);
        Assert.Contains("无效Shader Key None", TakeError());
        layer.m_bUseColorPreset = layer.m_bUseOutlineColor = true;
        layer.m_kColorPool = [new(1, 0, 0), new(0, 1, 0)];
        layer.m_kOutlineColorPool = [new(0, 0, 1)];
        // 1 is already beyond the single outline colour, and 7 is beyond both pools. Neither may
        // throw or spoil the colours.
        foreach (int preset in (int[])[0, 1, 7]) gfx.ChangeColorPreset(preset);
        Assert.Equal((new Colour(0, 1, 0), new Colour(0, 0, 1)), (own.GetColour("_BaseColor"), own.GetColour("_DissolveColor")));
        // Ending the effect gives the renderer its shared material and order back and destroys the
        // layer's own material, which would otherwise be left over.
        gfx.Deactive();
        Assert.Equal((shared, 1203, false), (renderer.Material, renderer.SortingOrder, own.Alive()));
    }

    /// <summary>Layers draw by objects below them, and figures lie anywhere.</summary>
    [Fact]
    public void All_that_is_seen_of_an_effect_is_hidden_with_it() {
        var template = Template("stars");
        // The baked layer's renderer lies below it, and the bird lies beside its layer, known just
        // from a list. Setting the layer of the effect's own components would miss both.
        var baked = new SceneObject("Baked", template.Transform).Add<RD_GfxLayer_Particle_Baked>();
        var stars = new SceneObject("Shown", baked.Transform).Add<MeshRenderer>();
        var figures = new SceneObject("Figures", template.Transform).Add<RD_GfxLayer_GPUSkinning>();
        var bird = new SceneObject("Bird", template.Transform).Add<MeshRenderer>();
        figures.m_kMeshRendererList = [bird];
        template.SetVisible(false, 0);
        Assert.Equal((UT_Layer.ID_HIDE, UT_Layer.ID_HIDE), (stars.SceneObject.Layer, bird.SceneObject.Layer));
        template.SetRenderLayer_ForUI(5);
        Assert.Equal((5, 5), (stars.SceneObject.Layer, bird.SceneObject.Layer));
    }

    [Fact]
    public void Speeds_dont_pile_up() {
        Template("spark").SceneObject.GetBelow<ParticleEmitter>(true)!.Speed = 2;
        var gfx = Take("spark");
        var emitter = gfx.SceneObject.GetBelow<ParticleEmitter>()!;
        // Each speed is applied to the 2 of the template, not to the last result: 3 gives 6
        // although the speed before was 0, from which multiplying could not return.
        foreach (var (speed, shown) in new[] { (0.5f, 1f), (0f, 0f), (3f, 6f), (1f, 2f) }) {
            gfx.SetSimulateSpeed(speed);
            Assert.Equal(shown, emitter.Speed);
        }
    }

    static (RD_GfxLayer_Line Layer, LineRenderer Line) NewLine() {
        var line = new SceneObject("Beam").Add<LineRenderer>();
        line.Material = new(null);
        return (line.SceneObject.Add<RD_GfxLayer_Line>(), line);
    }

    [Theory]
    [InlineData(2, 11)]
    [InlineData(6.5, 16)]
    [InlineData(100, 21)]
    public void Arcs_have_more_points_the_longer_they_are(float length, int points) {
        var (layer, line) = NewLine();
        // There is no target, so the line ends at the fixed point. It is straight and has two
        // points until an arc is asked for.
        layer.SetLineData(new SceneObject("From").Transform, default, null, default, new(length, 0, 0), false);
        Assert.Equal(2, line.PointCount);
        Assert.Equal(length, line.GetPoint(1).X);
        layer.SetArcLineData(0.5f, 0.25f);
        App.RunFrames(1);
        Assert.Equal(points, line.PointCount);
        // The arc rises to an eighth of its length, half of the 0.25 given. Sixteen points have
        // none in the exact middle, so the highest lies a little lower and needs the tolerance.
        Assert.Equal(length / 8, Enumerable.Range(0, points).Max(i => line.GetPoint(i).Y), length / 100);
    }

    [Fact]
    public void Lines_follow_their_ends_and_tell_how_long_they_are() {
        var (layer, line) = NewLine();
        var (from, to) = (new SceneObject("From").Transform, new SceneObject("To").Transform);
        layer.m_bEnableDistanceColor = true;
        layer.SetLineData(from, default, to, default, new(0, 0, 9), true);
        // A move of 0.05 is too small to redraw the line, so 7.55 still shows 7.5. Red grows with
        // the length: none at 4, half at 7.5, full at 12.
        foreach (var (x, shown, red) in new[] { (7.5f, 7.5f, 0.5f), (7.55f, 7.5f, 0.5f), (12f, 12f, 1f), (4f, 4f, 0f) }) {
            to.Position = new(x, 0, 0);
            App.RunFrames(1);
            Assert.Equal((shown, red), (line.GetPoint(1).X, layer.kCustomMat!.GetColour("_Color").R));
        }
        layer.m_bInverseDistanceMode = true;
        // Inverse mode turns this round: a short line now has full red.
        to.Position = new(4.5f, 0, 0);
        App.RunFrames(1);
        Assert.Equal(1, layer.kCustomMat!.GetColour("_Color").R);
        // Without its target the line falls back to the fixed end given to SetLineData, which had
        // no effect while the target lived.
        to.SceneObject.DestroyNow();
        App.RunFrames(1);
        Assert.Equal(9, line.GetPoint(1).Z);
        // A line that follows can't do without its source: it reports an error with its name and
        // switches itself off. Active brings it back.
        from.SceneObject.DestroyNow();
        App.RunFrames(2);
        Assert.Contains("Beam", TakeError());
        Assert.False(layer.SceneObject.Active);
        layer.Active(0);
        Assert.True(layer.SceneObject.Active);
    }

    [Fact]
    public void A_line_that_doesnt_follow_stays_when_its_source_goes() {
        var (layer, line) = NewLine();
        var from = new SceneObject("From");
        layer.SetLineData(from.Transform, default, null, default, new(3, 0, 0), false);
        from.DestroyNow();
        // The arc is built after the source has gone, so the line must work from the start it has
        // kept.
        layer.SetArcLineData(0.5f, 0.5f);
        App.RunFrames(1);
        Assert.Equal((true, 3f), (layer.SceneObject.Active, line.GetPoint(line.PointCount - 1).X));
    }

    [Fact]
    public void Lightning_that_is_hidden_leaves_nothing_in_the_sun() {
        var place = new SceneObject("Place").Transform;
        var sun = new SceneObject("Directional Light", place).Add<Light>();
        new SceneObject("Look", place).Add<RD_RenderEffectController>();
        float before = sun.Intensity;
        var layer = new SceneObject("Flash").Add<RD_GfxLayer_Flicker>();
        // One key makes the curve 2 at all times, so the sun gains exactly 2 while the layer
        // plays.
        layer.m_kFlickerCurve = new(new CurveKey(0, 2));
        layer.Init();
        layer.Active(0);
        layer.Play(layer.m_fStarTime, false);
        Assert.Equal(before + 2, sun.Intensity);
        layer.SceneObject.Active = false;
        // A hidden layer must not add its light again, and Deactive must not take it away a second
        // time; that would leave the sun 2 too dark.
        layer.Play(layer.m_fStarTime, false);           // its effect goes on
        layer.Deactive();
        Assert.Equal(before, sun.Intensity);
    }

    [Fact]
    public void Meshes_are_built_by_numbers() {
        var layer = new SceneObject("Ring").Add<MeshRenderer>().SceneObject.Add<RD_GfxLayer_Mesh>();
        (layer.m_iMeshType, layer.m_afProgramMeshParameter, layer.m_aiSheetCountConfig) = (1, [1, 2, 3, 2], new(4, 2));
        layer.Init();
        var mesh = layer.SceneObject.Get<MeshRenderer>()!.Mesh!;
        // Eight vertices in two rows of four make three quads, and six indices for each give 18.
        // Init also changes the fourth parameter from 2 to 3.
        Assert.Equal((8, 18, 3f), (mesh.VertexCount, mesh.IndexCount(0), layer.m_afProgramMeshParameter[3]));
        // On a sheet of 4 x 2, picture 7 is in column 3 of row 1: it begins at 3/4 and 1/2 and
        // measures 1/4 by 1/2. Numbers wrap after 8, so 9 is 1.
        Assert.Equal(new Vector4(0.75f, 0.5f, 0.25f, 0.5f), layer.SheetRect(7));
        Assert.Equal(layer.SheetRect(1), layer.SheetRect(9));
    }

    [Fact]
    public void Words_fade_in_also_when_a_frame_is_long() {
        var layer = new SceneObject("Words").Add<Label>().SceneObject.Add<RD_GfxLayer_Text>();
        (layer.m_fStartFadeTime, layer.m_fDuration) = (0.5f, 2);
        layer.Init();
        layer.Active(0);
        float start = layer.m_fStarTime;
        // Alpha is (time - 0.5) / 2, held between 0 and 1: 1.5 seconds give 0.5. The step to 3
        // jumps over the end at 2.5, so the call that returns false must still set full alpha.
        foreach (var (after, alpha, goesOn) in new[] { (0.4f, 0f, true), (1.5f, 0.5f, true), (3f, 1f, false) }) {
            Assert.Equal(goesOn, layer.Play(start + after, false));
            Assert.Equal(alpha, layer.m_kTMP!.Colour.A, 1e-3f);
        }
    }

    [Fact]
    public void Decals_keep_their_height_below_a_stretched_parent() {
        var parent = new SceneObject("Parent").Transform;
        parent.LocalScale = new(1, 2, 1);
        var decal = new SceneObject("Decal", parent);
        decal.Add<MeshRenderer>().Material = new(null);
        var layer = decal.Add<RD_GfxLayer_Mesh>();
        decal.Add<RD_ParticleFixed>().m_bFixDecalHeight = true;
        App.RunFrames(1);
        // The parent doubles heights, so a local scale of 0.5 keeps the decal at 1, and the
        // material has to be told this resulting height.
        Assert.Equal(0.5f, decal.Transform.LocalScale.Y, 1e-3f);
        Assert.Equal(1, layer.kCustomMat!.GetVector("_IndicatorScale").Y, 1e-3f);
    }
}
