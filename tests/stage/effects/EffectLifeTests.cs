/*
 * Checks how long effects live and what is left of them once they go back to the pool. A test
 * mostly builds a template with Template, draws a copy with Take, changes or registers it, and
 * moves time on with Run, which steps both the engine and the effect manager. An effect from Take
 * already has a number and counts in GetGfxCount; RegisterGfx then sets its lifetime and speed.
 * After Deactive or DeallocGfxHandle the next Take of that name can return the very same object,
 * so many tests take twice and look for traces of the first user.
 */
using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using GlobalEvent;
using ZkQS.Render;

namespace Stage.Tests.Effects;

public sealed class EffectLifeTests : EffectTest {
    /// <summary>
    /// Life is divided by speed: a life of 1 at speed 2 ends after 0.5 seconds. A life of 0 or NaN
    /// falls back to the effect's own length, 1 second of emission plus 1 second of particle life.
    /// A last value of -1 means that the effect must outlast four seconds, because speed 0 never
    /// uses its life up or because it isn't to end itself.
    /// </summary>
    [Theory]
    [InlineData(true, 1, 1, 1)]
    [InlineData(true, 1, 2, 0.5)]
    [InlineData(true, 0, 1, 2)]                         // its own length
    [InlineData(true, float.NaN, 1, 2)]
    [InlineData(true, 1, 0, -1)]                        // stands still for ever
    [InlineData(false, 1, 1, -1)]
    public void An_effect_ends_when_its_lifetime_is_over(bool endsItself, float life, float speed, float ends) {
        Template("spark");
        var gfx = Take("spark");
        int id = Manager.RegisterGfx(gfx, endsItself, life, speed);
        // For an end at 1 this runs 0.9 seconds and still finds the effect, then 0.3 more and
        // finds it gone.
        if (ends > 0) {
            Run(ends - 0.1f);
            Assert.Equal(gfx, Manager.FindGfxRegisterEntity(id));
            Run(0.3f);
        } else Run(4);
        Assert.Equal(ends > 0, Manager.FindGfxRegisterEntity(id) == null);
        Assert.Equal(ends <= 0, gfx.SceneObject.Active);
    }

    /// <summary>
    /// Numbers go on counting through Uninit and Init, so a script that kept an old one can't reach
    /// a newer effect by it.
    /// </summary>
    [Fact]
    public void Numbers_never_come_again() {
        Template("spark");
        int first = Take("spark").gfxHandleId;
        var second = Take("spark");
        Assert.Equal(first + 1, second.gfxHandleId);
        // Take has registered the effect already. Registering it again must keep its number and
        // not use up the next one, or the count of first + 2 below would be wrong.
        Assert.Equal(first + 1, Manager.RegisterGfx(second, true, 3, 1));
        Manager.Uninit();
        Assert.Equal((0, -1, false), (Manager.GetGfxCount(), second.gfxHandleId, second.SceneObject.Active));
        Manager.Init();
        Assert.Equal(first + 2, Take("spark").gfxHandleId);
        // Old, zero, negative and oversized numbers must be ignored. HideGfx takes an int, so
        // long.MaxValue arrives there as -1 when the cast is unchecked, which is the default in
        // C#.
        foreach (long gone in (long[])[first, 0, -1, long.MaxValue]) {
            Manager.ReStart(gone);
            Manager.HideGfx((int)gone, true);
            Manager.UnRegisterGfx(gone);
            Assert.Null(Manager.FindGfxRegisterEntity(gone));
        }
    }

    /// <summary>
    /// The follower keeps to the effect's life and not to plain seconds: a life of 2 at speed 2
    /// lasts 1 second, so nothing may be there at 0.9.
    /// </summary>
    [Theory]
    [InlineData(1, 1.9, 2.1)]
    [InlineData(2, 0.9, 1.1)]
    public void Another_effect_follows_once_shortly_before_the_end(float speed, float before, float after) {
        Template("end");
        var template = Template("blow");
        (template.m_kDeactiveGfxName, template.m_fEndGfxDuration) = ("end", 5);
        var gfx = Take("blow");
        gfx.Transform.Position = new(3, 1, 0);
        Manager.RegisterGfx(gfx, true, 2, speed);
        Run(before);
        Assert.Null(Scene.FindObject("end(Clone)"));
        Run(after - before);
        // It comes where the first one was, though that has been given back and stands elsewhere.
        gfx.Transform.Position = default;
        Run(0.2f);
        Assert.Equal(new Vector3(3, 1, 0), Scene.FindObject("end(Clone)")!.Transform.Position);
        // The one still counted is the follower; the first effect has left the manager.
        Assert.Equal(1, Manager.GetGfxCount());
    }

    /// <summary>
    /// With m_bDelayDeactive set, UnRegisterGfx only starts the end. The effect moves to a new
    /// number, so the old one is useless at once, and it stays active for m_fDelayDuration. That is
    /// 0.5 seconds here, so after 0.7 it must be over.
    /// </summary>
    [Fact]
    public void An_end_in_two_steps_has_a_new_number_and_leaves_nothing_behind_when_the_pool_takes_it() {
        var template = Template("tower");
        (template.m_bDelayDeactive, template.m_fDelayDuration) = (true, 0.5f);
        var gfx = Take("tower");
        int id = gfx.gfxHandleId;
        Manager.UnRegisterGfx(id);
        Assert.NotEqual(id, gfx.gfxHandleId);
        Assert.Equal(RD_Gfx.GfxState.GS_ACTIVE, gfx.State);
        Run(0.7f);
        Assert.Equal((RD_Gfx.GfxState.GS_INACTIVE, 0), (gfx.State, Manager.GetGfxCount()));

        // This time the pool takes the effect back within that half second. The pending end must
        // be dropped with it, or it would stop the effect of the next user, which is why that one
        // is run for a full second.
        gfx = Take("tower");
        Manager.UnRegisterGfx(gfx.gfxHandleId);
        RD_Utils.DeallocGfxHandle(gfx.m_kResHandle);
        Assert.Equal(0, Manager.GetGfxCount());
        var next = Take("tower");                       // the same object, for somebody else
        Assert.Equal(gfx, next);
        Run(1);
        Assert.Equal(RD_Gfx.GfxState.GS_ACTIVE, next.State);
        // Deactive doesn't wait for the delay: the count is 0 without a frame in between.
        next.Deactive();
        Assert.Equal(0, Manager.GetGfxCount());
    }

    /// <summary>
    /// The pool hands out used objects, so what a user altered must be set back to the state of the
    /// template. The template has layer 3 so that a restored layer can be told from a plain 0 and
    /// from the user's 5.
    /// </summary>
    [Fact]
    public void What_its_user_changed_is_gone_for_the_next_one() {
        Template("spark").SceneObject.Layer = 3;
        var gfx = Take("spark");
        // Fetched before the effect is given back, so the checks below look at the very layer that
        // the first user altered.
        var layer = gfx.m_kGfxLayers[0];
        layer.m_eGfxShowgroup = GfxShowgroup.MySelf;
        gfx.SetVisible(false, 5);
        gfx.SetGroup(1);
        gfx.ChangeColor(new(1, 0, 0));
        gfx.SetSimulateSpeed(0);
        gfx.Transform.LocalScale = new(7);
        gfx.OnlyFollowPos(new SceneObject("Other").Transform, default);
        Manager.HideGfx(gfx.gfxHandleId, true);
        RD_Utils.DeallocGfxHandle(gfx.m_kResHandle);
        // The checks that follow only mean something if the pool returns the same object.
        Assert.Equal(gfx, Take("spark"));
        Assert.Equal((3, true, true), (gfx.SceneObject.Layer, layer.SceneObject.Active, gfx.SceneObject.Active));
        Assert.Equal((1f, Vector3.One), (layer.SceneObject.Get<ParticleEmitter>()!.Speed, gfx.Transform.LocalScale));
        Assert.False(gfx.m_bOnlyFollowPos);
        Assert.Null(layer.kCustomMat);
    }

    /// <summary>
    /// Both rounds begin with the same checks. The first shows the state of a new copy; the second
    /// shows that a parent scaled by 3 and turned by 90 degrees, a full dissolve and a clear sprite
    /// colour have left nothing behind.
    /// </summary>
    [Fact]
    public void Where_it_hung_and_how_it_dissolved_is_gone_too() {
        var template = Template("spark");
        var sprite = new SceneObject("Sign", template.Transform).Add<SpriteRenderer>();
        template.m_kDissolveList = [template.SceneObject.GetBelow<ParticleRenderer>(true)!];
        var parent = new SceneObject("Turned") { Transform = { LocalScale = new(3), EulerAngles = new(0, 90, 0) } }.Transform;
        for (int i = 0; i < 2; i++) {
            var gfx = Take("spark");
            // The variable held the template's sprite until now; the one to be coloured belongs to
            // the copy.
            sprite = gfx.SceneObject.GetBelow<SpriteRenderer>()!;
            var material = gfx.m_kDissolveList[0].Material!;
            Assert.Equal((Vector3.One, Colour.White, 0f), (gfx.Transform.LocalScale, sprite.Colour, material.GetFloat("_DissolveStrength")));
            Assert.Equal(1, gfx.Transform.Forward.Z, 1e-4f);
            gfx.SetParent(parent, false);
            RD_Utils.SetDissolveStrengthValue(gfx, 1);
            RD_Utils.ChangeSpriteGfxColor(gfx.gfxHandleId, Colour.Clear, true);
            // The material is read through the renderer again, so the check also holds if
            // dissolving puts another material in its place.
            Assert.Equal((Colour.Clear, 1f), (sprite.Colour, gfx.m_kDissolveList[0].Material!.GetFloat("_DissolveStrength")));
            gfx.Deactive();
        }
    }

    /// <summary>
    /// These parts make something of their own: points of a trail, a mesh, a value in a material.
    /// Giving the effect back must not lose it, so the same checks run for two users in turn.
    /// </summary>
    [Fact]
    public void What_its_parts_made_at_their_start_is_there_for_the_next_one_too() {
        var template = Template("house");
        SceneObject smoke = new("Smoke", template.Transform), sign = new("Sign", template.Transform), wall = new("Wall", template.Transform);
        smoke.Add<LineRenderer>();
        smoke.Add<RD_SmokeTrail>();
        sign.Add<MeshRenderer>();
        sign.Add<RD_SimpleAtlasRender>().m_kShader = Shader.Find("Standard");
        wall.Add<MeshRenderer>().Material = new(Shader.Find("Standard"));
        var dissolve = wall.Add<RD_MapDissolve>();
        (dissolve.target, dissolve.dissovleValue) = (wall.Transform, 0.5f);
        // The second round stands at x = 100, where the last point of the trail must lie between
        // 90 and 110. Points kept from the first round at 0 would fail.
        for (int at = 0; at < 200; at += 100) {
            var gfx = Take("house");
            gfx.Transform.Position = new(at, 0, 0);
            Run(1);
            var line = gfx.SceneObject.GetBelow<LineRenderer>()!;
            Assert.InRange(line.GetPoint(line.PointCount - 1).X, at - 10, at + 10);
            Assert.True(gfx.SceneObject.GetBelow<RD_SimpleAtlasRender>()!.SceneObject.Get<MeshRenderer>()!.Mesh.Alive());
            Assert.Equal(0.5f, gfx.SceneObject.GetBelow<RD_MapDissolve>()!.SceneObject.Get<MeshRenderer>()!.Material!.GetFloat("_DissolveValue"));
            gfx.Deactive();
        }
    }

    /// <summary>
    /// A script may hold on to an effect that it gave back. Its late Active and its lifetime of
    /// half a second must not pass to the next user, whose effect is still active after a full
    /// second and is the only one registered.
    /// </summary>
    [Fact]
    public void Who_begins_an_effect_that_was_given_back_does_no_harm_to_the_next_one() {
        Template("spark");
        var gfx = Take("spark");
        gfx.Deactive();
        gfx.Active();
        Manager.RegisterGfx(gfx, true, 0.5f, 1);
        Assert.Equal(gfx, Take("spark"));
        Run(1);
        Assert.Equal((RD_Gfx.GfxState.GS_ACTIVE, 1), (gfx.State, Manager.GetGfxCount()));
    }

    /// <summary>
    /// The first question comes before Init, while the object is inactive. Its answer must not be
    /// kept, for afterwards the length has to be 1 second of emission plus 1 second of particle
    /// life.
    /// </summary>
    [Fact]
    public void Its_length_is_that_of_its_particles_whoever_asked_before() {
        var gfx = Template("spark");
        gfx.GetDuration();
        gfx.SceneObject.Active = true;
        gfx.Init();
        gfx.Active();
        Assert.Equal(2, gfx.GetDuration());
    }

    /// <summary>
    /// The user moves the effect and hides its figure inside the callback, before any frame has
    /// run. Neither the move nor the rest of the delivery may switch the renderer on again.
    /// </summary>
    [Fact]
    public void What_a_user_hides_as_it_comes_stays_hidden_wherever_it_is_put() {
        var template = Template("horde");
        var figures = new SceneObject("Figures", template.Transform);
        var one = new SceneObject("One", figures.Transform).Add<MeshRenderer>();
        var layer = figures.Add<RD_GfxLayer_GPUSkinning>();
        (layer.m_kMeshRendererList, layer.m_kGPUAnimPlayerList) = ([one], [one.SceneObject.Add<Animator>()]);
        RD_Gfx? got = null;
        RD_Utils.AllocGfx("horde", (gfx, _) => {
            (got = gfx)!.Transform.Position = new(5, 0, 0);
            gfx!.HideGPUSkinningRender(0, 0);
        }, 3);
        Deliver();
        Assert.False(got!.SceneObject.GetBelow<MeshRenderer>(true)!.Enabled);
    }

    /// <summary>
    /// RunFrames moves the engine on by ten seconds without Manager.Update, so the manager has not
    /// seen that time when it is shut down. Were the gap charged to the next effect, its life of 1
    /// second would be over at the first step.
    /// </summary>
    [Fact]
    public void A_new_game_begins_without_what_the_last_one_left() {
        Template("end");
        Template("blow").m_kDeactiveGfxName = "end";
        Take("blow");
        App.RunFrames(100, 0.1f);
        Manager.Uninit();
        Manager.Init();
        var gfx = Take("blow");
        // Shutting down ends the first effect as well, but that end must not bring its follower
        // into the new game.
        Assert.Null(Scene.FindObject("end(Clone)", true));
        Manager.RegisterGfx(gfx, true, 1, 1);
        Run(0.5f);
        Assert.Equal(RD_Gfx.GfxState.GS_ACTIVE, gfx.State);     // those ten seconds aren't its own
    }

    /// <summary>
    /// A layer that fails in Init, to show that one bad part neither keeps the effect from its
    /// caller nor goes unreported.
    /// </summary>
    sealed class Broken : RD_GfxLayerBase { public override void Init() => throw new InvalidOperationException("Broken layer"); }

    [Fact]
    public void Whoever_waits_for_a_broken_effect_hears_of_it() {
        new SceneObject("Part", Template("broken").Transform).Add<Broken>();
        Assert.NotNull(Take("broken"));
        Assert.Contains("Broken layer", TakeError());
    }

    /// <summary>
    /// The picture is switched by events, so a switch on needs its switch off, also when the effect
    /// is destroyed with its parent and nobody calls Deactive.
    /// </summary>
    [Fact]
    public void What_it_does_to_the_whole_picture_ends_also_when_it_goes_with_its_owner() {
        List<(int, bool)> asked = [];
        GlobalEventManager.Init(10);
        // The type of event 4 and its number in PostEffectRequestEventID must be known before the
        // first Take, since the request goes out as the effect begins.
        GlobalEventManager.SetTypeMapping(new() { [4] = typeof(GlobalEventArg_PostEffectRequest) });
        RD_RenderSetting.PostEffectRequestEventID = 4;
        GlobalEventManager.RegisterEvent(4, arg => {
            var request = (GlobalEventArg_PostEffectRequest)arg!;
            asked.Add((request.PostEffectType, request.IsEnable));
        });
        // The event manager is global, so it is shut down in the finally block even when a check
        // fails.
        try {
            Template("faint").m_kPostEffectType = PostEffectType.Gray;
            Take("faint").Deactive();
            Assert.Equal([(13, true), (13, false)], asked);
            var owner = new SceneObject("Owner");
            Take("faint").SetParent(owner.Transform);
            owner.DestroyNow();
            Assert.Equal([(13, true), (13, false), (13, true), (13, false)], asked);

            var lut = new Material(null);               // two of them share it
            // Made inactive so that m_kLutMat is set before the controller begins.
            var look = new SceneObject("Look") { Active = false }.Add<RD_RenderEffectController>();
            look.m_kLutMat = lut;
            look.SceneObject.Active = true;
            GlobalEventManager.RegisterEvent(4, arg => {
                var request = (GlobalEventArg_PostEffectRequest)arg!;
                Manager.SwitchPostEffect(request.PostEffectType, request.IsEnable);
            });
            // Both effects want the same picture. The value stays at -100 when the first one ends,
            // because the second still needs it, and goes back to 0 with the second.
            RD_Gfx first = Take("faint"), second = Take("faint");
            first.Deactive();
            Assert.Equal(-100, look.LutInUse!.GetVector("_HueSatConP").Y);
            second.Deactive();
            Assert.Equal(0, look.LutInUse.GetVector("_HueSatConP").Y);
        } finally { GlobalEventManager.UnInit(); }
    }

    /// <summary>
    /// DepthReaders counts those who need the depth picture. A decal that is active and is then
    /// made visible counts once, not twice, and one that is hidden and then destroyed is taken off
    /// once: 2, then 1, then 0.
    /// </summary>
    [Fact]
    public void Pictures_have_their_depth_as_long_as_a_decal_is_seen() {
        var (ring, other) = (new SceneObject("Ring") { Active = false }, new SceneObject("Other") { Active = false });
        var decal = ring.Add<RD_Gfx>();
        decal.IsDecal = other.Add<RD_Gfx>().IsDecal = true;
        ring.Active = other.Active = true;
        decal.SetVisible(true, 0);
        Assert.Equal(2, RenderPipeline.DepthReaders);
        decal.SetVisible(false, 0);
        ring.DestroyNow();
        Assert.Equal(1, RenderPipeline.DepthReaders);
        other.DestroyNow();
        Assert.Equal(0, RenderPipeline.DepthReaders);
    }

    /// <summary>
    /// The counts must follow the object as it is switched off and on and come back to 0 at the
    /// end. One count too many would keep a picture that nobody reads, and one too few would take
    /// it from a reader.
    /// </summary>
    [Theory]
    [InlineData("_USE_SOFTPARTICLE", 1, 0)]
    [InlineData("_USE_SCREENTEX", 1, 1)]
    [InlineData("ANOTHER", 0, 0)]
    public void Pictures_are_kept_for_materials_that_read_them(string keyword, int depth, int colour) {
        var template = Template("mist");
        var material = new Material(null);
        material.SetKeyword(keyword, true);
        // Set on the template, so the copy has the keyword from its beginning.
        template.SceneObject.GetBelow<Renderer>(true)!.Material = material;
        var gfx = Take("mist");
        Assert.Equal((depth, colour), (RenderPipeline.DepthReaders, RenderPipeline.ColourReaders));
        gfx.SceneObject.Active = false;                 // hidden for want of room
        Assert.Equal((0, 0), (RenderPipeline.DepthReaders, RenderPipeline.ColourReaders));
        gfx.SceneObject.Active = true;
        Assert.Equal((depth, colour), (RenderPipeline.DepthReaders, RenderPipeline.ColourReaders));
        gfx.SceneObject.Active = false;
        gfx.ChangeVisible(true);                        // its owner is seen again, and it still isn't
        Assert.Equal((0, 0), (RenderPipeline.DepthReaders, RenderPipeline.ColourReaders));
        gfx.SceneObject.Active = true;
        gfx.Deactive();
        Assert.Equal((0, 0), (RenderPipeline.DepthReaders, RenderPipeline.ColourReaders));
    }

    /// <summary>
    /// Life runs on during a pause, and Active doesn't start it anew: 0.5 + 0.2 + 0.5 makes 1.2
    /// seconds, more than the life of 1. Counted from Active only 0.5 would have passed, and the
    /// effect would still be there.
    /// </summary>
    [Fact]
    public void A_paused_effect_still_ends_in_time_also_when_it_is_begun_anew() {
        Template("spark");
        var gfx = Take("spark");
        Manager.RegisterGfx(gfx, true, 1, 1);
        Run(0.5f);
        gfx.Pause();
        Run(0.2f);
        gfx.Active();
        Assert.Equal(RD_Gfx.GfxState.GS_ACTIVE, gfx.State);
        Run(0.5f);
        Assert.Equal(0, Manager.GetGfxCount());
    }

    /// <summary>
    /// Handing over is spread out: the first delivery must bring something, but no more than 250 of
    /// the 1000.
    /// </summary>
    [Fact]
    public void A_thousand_at_once_come_over_several_frames_and_go_with_their_owner() {
        Template("spark");
        var owner = new SceneObject("Owner");
        int came = 0;
        for (int i = 0; i < 1000; i++) RD_Utils.AllocGfx("spark", (gfx, _) => { came++; gfx!.SetParent(owner.Transform); }, 3);
        Deliver();
        Assert.InRange(came, 1, 250);
        // Two seconds are 40 more deliveries, so an average of 25 in each is enough to bring them
        // all.
        Run(2);
        Assert.Equal((1000, 1000), (came, Manager.GetGfxCount()));
        owner.DestroyNow();
        Run(0.1f);
        // The effects were destroyed with their parent and not given back, so manager and pool
        // have to notice it themselves and drop them.
        Assert.Equal((0, 0), (Manager.GetGfxCount(), Pool.Counts.All));
        // A name with this ending gets no entry in the configuration and must be found by the name
        // alone.
        Template("own.prefab");
        Assert.NotNull(Take("own.prefab"));
    }

    /// <summary>
    /// Four requests go out: one for a missing file, which returns 0, one for a name without an
    /// entry, which returns a negative handle, and two that are called off before anything is
    /// delivered.
    /// </summary>
    [Fact]
    public void Requests_that_fail_or_are_called_off_end_well() {
        Template("spark");
        List<RD_Gfx?> got = [];
        Assert.Equal(0, RD_Utils.AllocGfx("nothing.prefab", (gfx, _) => got.Add(gfx), 3));
        Assert.All(Errors, static error => Assert.Contains("nothing.prefab", error));
        Errors.Clear();
        long missing = RD_Utils.AllocGfxHandle("missing", (gfx, _) => got.Add(gfx)), off = RD_Utils.AllocGfxHandle("missing", (gfx, _) => got.Add(null));
        RD_Utils.DeallocGfxHandle(off);
        RD_Utils.DeallocGfxHandle(RD_Utils.AllocGfx("spark", (gfx, _) => got.Add(gfx), 3));
        Assert.True(missing < 0);
        Run(0.1f);
        // Two calls with null are due from the four requests, so no user gets an effect and not
        // every request calls back.
        Assert.Equal([null, null], got);
        Assert.Equal(0, Manager.GetGfxCount());
    }

    /// <summary>
    /// The first round leaves the mark on layer 9, and the second must find it on layer 0 with the
    /// same colour. The other way round, the check of the layer would prove nothing.
    /// </summary>
    [Fact]
    public void A_mark_for_a_skill_is_as_new_each_time() {
        var template = Template("fan");
        template.SceneObject.Add<SkillIndicatorCom>();
        new SceneObject("Ground", template.Transform).Add<MeshRenderer>().Material = new(null);
        template.Transform.Find("Ground")!.SceneObject.Add<RD_GfxLayer_Ext_Indicator>();
        var caster = new SceneObject("Caster").Transform;
        Colour Shown(int layer) {
            var fan = Take("fan");
            var mark = fan.SceneObject.Get<SkillIndicatorCom>()!;
            mark.Init(caster, default, 8, new(1), (int)SkillIndicatorCom.m_SelectorType.Fan, 0, SkillIndicatorCom.GfxRole.Bg, false, default);
            Assert.Equal(0, fan.SceneObject.Layer);
            mark.SetDefaultRenderLayer(layer);
            var colour = fan.Transform.Find("Ground")!.SceneObject.Get<MeshRenderer>()!.Values.GetColour("_Color");
            RD_Utils.DeallocGfxHandle(fan.m_kResHandle);
            Run(0.1f);
            return colour;
        }
        var first = Shown(9);
        // Without this, two colours that were never set would count as equal.
        Assert.NotEqual(default, first);
        Assert.Equal(first, Shown(0));
    }

    /// <summary>
    /// Frames of 0.05 seconds step over 0.12, from 0.10 to 0.15. The last step must therefore land
    /// on the end of the curve, at a scale of exactly 2, and switch the growing off.
    /// </summary>
    [Fact]
    public void What_grows_ends_at_its_full_size_however_long_frames_are() {
        Template("spark");
        var gfx = Take("spark");
        gfx.SetScaleCurveData(new(new(0, 0), new(1, 1)), new(2), 0.12f);
        Run(0.5f);
        Assert.Equal((new(2), false), (gfx.Transform.LocalScale, gfx.m_bStartScale));
    }

    /// <summary>
    /// Here a leads b and b leads c. Tying c to a, or a to itself, would close a circle, in which
    /// SetVisible and Deactive could go round without end.
    /// </summary>
    [Fact]
    public void Effects_that_belong_to_another_follow_it_but_never_in_a_circle() {
        Template("aura");
        var (a, b, c) = (Take("aura"), Take("aura"), Take("aura"));
        a.AddAttachedGfx(b, 0);
        b.AddAttachedGfx(c, 0);
        c.AddAttachedGfx(a, 0);
        a.AddAttachedGfx(a, 0);
        a.SetVisible(true, 9);
        Assert.Equal((9, 9), (b.SceneObject.Layer, c.SceneObject.Layer));
        // Giving c back must cut its tie to b. Otherwise stopping a would reach through b to the
        // object's new user, who has tied it to another effect.
        RD_Utils.DeallocGfxHandle(c.m_kResHandle);
        var other = Take("aura");                       // c again, for somebody else
        Assert.Equal(c, other);
        Take("aura").AddAttachedGfx(other, 0);
        a.Deactive();
        Assert.Equal((RD_Gfx.GfxState.GS_INACTIVE, RD_Gfx.GfxState.GS_ACTIVE), (b.State, other.State));
    }
}
