/*
 * Checks how a figure plays named animation states: what follows when one ends, who hears of it,
 * and what happens while clips are still loading or are replaced. The wardrobe stands in for the
 * asset files: Files holds serialized data, Things makes clips and prefabs, and Step lets time
 * pass and loads arrive. A test changes these, asks the figure to play or override, steps, and
 * reads layer 0 or the length of a state. What is put into the wardrobe has to be there before the
 * figure asks for it. The last tests dress other kinds of figures in the same way.
 */
using Client.Base;
using Client.Content;
using Client.Stage;
using Engine;
using Engine.Motion;
using Engine.Scenes;
using Engine.Tests;
using MemoryPack;
using Vexmoor.DOTSAnimation;

namespace Stage.Tests.Figures;

public sealed class PlaybackTests : EngineTest {
    readonly Wardrobe wardrobe;
    readonly RD_Visible_UniversalAnimator figure;

    public PlaybackTests() {
        wardrobe = new();
        // Bow and Nod name the same clip file, which the test about shared clips relies on.
        wardrobe.Files["human.bytes"] = Wardrobe.States(
            ("Idle", "idle.anim", 1), ("Bow", "bow.anim", 0.5f), ("Jump", "jump.anim", 0.5f), ("Nod", "bow.anim", 0.5f));
        wardrobe.Things["bow.anim"] = wardrobe.Things["jump.anim"] = static () => Wardrobe.Clip(0.5f);
        // With 2 seconds instead of 0.5, the length alone tells whether this clip has replaced a
        // state's own one.
        wardrobe.Things["deep-bow.anim"] = static () => Wardrobe.Clip(2);
        figure = wardrobe.Dress();
    }

    public override void Dispose() {
        wardrobe.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// The state on layer 0. It changes only when a play really begins, so a play still waiting for
    /// its clip isn't seen here.
    /// </summary>
    string Plays => figure.m_kLayers[0].m_kConfig.m_kStateName!;

    [Fact]
    public void Plays_that_ask_for_the_next_one_when_they_end_all_come() {
        var heard = new List<string>();
        // The callback asks for Jump while Bow is just ending. Jump must win over the return to
        // Idle, and its own callback must be heard later, not lost with the end of Bow.
        figure.PlayAnimationNew("Bow", true, onAnimFirstEnd: () => {
            heard.Add("Bow");
            figure.PlayAnimationNew("Jump", true, onAnimFirstEnd: () => heard.Add("Jump"));
        });
        wardrobe.Step(8);
        Assert.Equal(("Jump", "Bow"), (Plays, string.Join(' ', heard)));
        wardrobe.Step(8);
        Assert.Equal(("Idle", "Bow Jump"), (Plays, string.Join(' ', heard)));
    }

    [Fact]
    public void A_state_that_it_lacks_is_told_once_and_changes_nothing() {
        var told = new List<string>();
        Log.Written += Note;
        // Asked three times, but the log gets a single message, which names the closest state that
        // exists.
        for (int i = 0; i < 3; i++) figure.PlayAnimationNew("Bows", true);
        Log.Written -= Note;
        Assert.Equal("Idle", Plays);
        Assert.Contains("write \"Bow\"", Assert.Single(told));

        void Note(string text, string stack, LogKind kind) => told.Add(text);
    }

    [Fact]
    public void Who_waits_for_a_play_that_is_cut_short_hears_of_it_once() {
        int heard = 0;
        // Jump cuts Bow short, and the callback then asks for Nod from within that change. Jump
        // was asked for by the newer call and stays; the callback isn't heard a second time.
        figure.PlayAnimationNew("Bow", true, onAnimFirstEnd: () => { heard++; figure.PlayAnimationNew("Nod", true); });
        wardrobe.Step(3);
        figure.PlayAnimationNew("Jump", true);
        Assert.Equal((1, "Jump"), (heard, Plays));
        wardrobe.Step(12);
        Assert.Equal((1, "Idle"), (heard, Plays));
    }

    /// <summary>Also while the clip of his first play is on its way.</summary>
    [Theory]
    [InlineData(true, 0)]
    [InlineData(true, 3)]
    [InlineData(false, 0)]
    [InlineData(false, 3)]
    public void Whoever_begins_again_at_each_end_hears_of_a_newer_play_and_gives_way(bool byNumber, int frames) {
        // The numbers given to PlayAnimationNew are positions in this list: 1 is Bow and 2 is
        // Jump.
        RD_Utils.m_kStateIndexMappingName.AddRange(["Idle", "Bow", "Jump"]);
        int heard = 0;
        // Starts itself anew at each end, also when it is cut short. Without a rule that the newer
        // play wins, Jump would be replaced at once, or the two would call each other without end.
        void Bow() {
            heard++;
            if (byNumber) figure.PlayAnimationNew(1, true, onAnimFirstEnd: Bow);
            else figure.PlayAnimationNew("Bow", true, onAnimFirstEnd: Bow);
        }
        Bow();
        wardrobe.Step(frames);
        if (byNumber) figure.PlayAnimationNew(2, true);
        else figure.PlayAnimationNew("Jump", true);
        wardrobe.Step(3);
        Assert.Equal("Jump", Plays);
        // The first count is the test's own call, so more than 1 means that the cut play was told
        // of its end.
        Assert.True(heard > 1);
    }

    [Theory]
    [InlineData(float.NaN)]
    [InlineData(float.PositiveInfinity)]
    [InlineData(-1)]
    public void A_play_ends_whatever_speed_it_had_for_a_moment(float odd) {
        figure.PlayAnimationNew("Bow", true);
        wardrobe.Step(2);
        // Holds for a single step. A NaN or infinity that got into the layer's phase would stay
        // there after the speed is 1 again, and Bow would never end.
        figure.m_kLayers[0].SetSpeedMultiplier(odd);
        wardrobe.Step();
        figure.m_kLayers[0].SetSpeedMultiplier(1);
        wardrobe.Step(8);
        Assert.Equal("Idle", Plays);
    }

    [Fact]
    public void Two_states_can_share_a_clip_that_is_on_its_way() {
        figure.PlayAnimationNew("Bow", true);
        // Asked for while the first load of the shared clip is still running. Both states must get
        // a playable from it, not just the one that asked first or last.
        figure.PlayAnimationNew("Nod", true);
        wardrobe.Step(2);
        Assert.True(figure.HasPlayable("Bow") && figure.HasPlayable("Nod"));
    }

    [Fact]
    public void A_state_waits_for_its_other_clip_and_gets_its_own_one_back() {
        // The override is still loading when Bow is played, so Idle stays on until it has come.
        // Bow doesn't start with its own clip in the meantime.
        figure.OverrideAnimation("Bow", "deep-bow.anim");
        figure.PlayAnimationNew("Bow", false);
        Assert.Equal("Idle", Plays);
        wardrobe.Step(2);
        Assert.Equal(("Bow", 2), (Plays, figure.GetAnimationLength("Bow")));
        wardrobe.Step(8);
        figure.ResetOverrideAnimation("Bow");
        wardrobe.Step(2);
        Assert.Equal(0.5f, figure.GetAnimationLength("Bow"));
        // Checked beside the length, because the number could be right while the layer still plays
        // the long clip.
        Assert.Equal(0.5f, figure.m_kLayers[0].m_kConfig.m_kClipPlayable!.Clip!.Duration);
    }

    /// <summary>Its first play had the other clip.</summary>
    [Theory]
    [InlineData(true, 3)]
    [InlineData(true, 6)]                               // after the first end
    [InlineData(false, 8)]                              // it has ended, and holds its last picture
    public void A_play_goes_on_when_its_own_clip_comes_back(bool loops, int frames) {
        int heard = 0;
        wardrobe.Things["bow.anim"] = static () => Wardrobe.Clip(0.5f);
        // Both clips last 0.5 seconds, so a phase means the same moment in either.
        wardrobe.Things["other.anim"] = static () => Wardrobe.Clip(0.5f);
        figure.OverrideAnimation("Bow", "other.anim");
        // Lets the other clip arrive, so that the play below begins with it and not with the
        // state's own.
        wardrobe.Step(2);
        figure.PlayAnimationNew("Bow", true, loops, endState: null, onAnimFirstEnd: () => heard++);
        wardrobe.Step(frames);
        var (before, phase) = (heard, figure.m_kLayers[0].phase);
        figure.ResetOverrideAnimation("Bow");
        // Giving the clip back must neither tell an end nor move the phase, even before the own
        // clip has loaded.
        Assert.Equal((before, phase), (heard, figure.m_kLayers[0].phase));
        wardrobe.Step(12);
        // One call in all three cases: the exchange mustn't repeat a first end that was already
        // told, nor lose one still to come.
        Assert.Equal(1, heard);
        var clip = figure.m_kLayers[0].m_kConfig.m_kClipPlayable!;
        // A play that doesn't loop holds its last picture, so the new clip must stand still at 0.5
        // and not begin again.
        if (!loops) Assert.Equal((0, 0.5), (clip.Speed, Math.Round(clip.Time, 2)));
    }

    [Fact]
    public void From_one_other_clip_to_the_next_nobody_waits_for_the_first_one_of_all() {
        int own = 0;
        // Counts how often the state's own clip is made. It must stay 0, since going from one
        // override straight to another has no need of it.
        wardrobe.Things["bow.anim"] = () => { own++; return Wardrobe.Clip(0.5f); };
        wardrobe.Things["other.anim"] = wardrobe.Things["third.anim"] = static () => Wardrobe.Clip(3);
        figure.OverrideAnimation("Bow", "other.anim");
        wardrobe.Step(2);
        figure.PlayAnimationNew("Bow", true, true, endState: null);
        figure.OverrideAnimation("Bow", "third.anim");
        wardrobe.Step(3);
        Assert.Equal((0, 3f), (own, figure.m_kLayers[0].m_kConfig.m_kClipPlayable!.Clip!.Duration));
    }

    /// <summary>What is seen goes on with its new clip, and so does whatever has been played before.</summary>
    [Fact]
    public void With_other_data_come_other_clips() {
        // All new clips last 3 seconds, so the duration shows whether a clip comes from the new
        // data.
        wardrobe.Things["rest.anim"] = wardrobe.Things["nod.anim"] = static () => Wardrobe.Clip(3);
        wardrobe.Files["rider.bytes"] = Wardrobe.States(("Idle", "rest.anim", 3), ("Bow", "nod.anim", 3));
        // Played and ended before the data changes, so that Bow already has an old clip which
        // mustn't be used again.
        figure.PlayAnimationNew("Bow", true);
        wardrobe.Step(8);
        Assert.Equal("Idle", Plays);
        figure.LoadController("rider.bytes");
        var mixer = (MotionMixer)figure.AnimatorComponent!.Source!;
        // The sum of all weights in the mixer. It is 1 when the picture is complete: less would
        // show through to the rest pose, more would count a clip twice.
        float Seen() => Enumerable.Range(0, mixer.Count).Sum(mixer.GetWeight);
        Assert.Equal(1, Seen());                        // the old one, until the other has come
        foreach (string state in (string[])["Idle", "Bow"]) {
            figure.PlayAnimationNew(state, false);
            wardrobe.Step(2);
            Assert.Equal((state, 3, 1), (Plays, figure.m_kLayers[0].m_kConfig.m_kClipPlayable!.Clip!.Duration, Seen()));
        }
    }

    [Fact]
    public void Whoever_plays_a_clip_that_couldnt_come_tries_it_again() {
        // Null means that the load fails. One failed clip is asked for by an override and one by a
        // plain play, hence two errors.
        wardrobe.Things["bow.anim"] = wardrobe.Things["other.anim"] = static () => null;
        void Play() {
            figure.OverrideAnimation("Jump", "other.anim");
            figure.PlayAnimationNew("Bow", true, true, endState: null);
            wardrobe.Step(3);
        }
        Play();
        Assert.Equal(2, Errors.Count);
        Errors.Clear();
        wardrobe.Things["bow.anim"] = wardrobe.Things["other.anim"] = static () => Wardrobe.Clip(3);        // the connection is back
        // The very same calls as before. Neither the override path nor the play may take the
        // earlier failure as the final answer.
        Play();
        Assert.Equal((3, 3), (figure.m_kLayers[0].m_kConfig.m_kClipPlayable!.Clip!.Duration, figure.GetAnimationLength("Jump")));
    }

    [Fact]
    public void Of_other_clips_the_last_wish_counts_and_no_play_is_lost_on_the_way() {
        wardrobe.Things["late.anim"] = static () => Wardrobe.Clip(3);
        figure.OverrideAnimation("Nod", "late.anim");
        figure.PlayAnimationNew("Nod", true);
        Assert.Equal("Idle", Plays);
        // Nod was waiting for the late clip. With the override gone it starts at once, without a
        // further step.
        figure.ResetOverrideAnimation("Nod");
        Assert.Equal("Nod", Plays);
        figure.OverrideAnimation("Bow", "deep-bow.anim");
        wardrobe.Step(1);
        // Together with the request above, three loads are asked for in a row: deep-bow, jump,
        // deep-bow. The last one counts, so the length is 2 and not the 0.5 of jump.
        foreach (string clip in (string[])["jump.anim", "deep-bow.anim"]) figure.OverrideAnimation("Bow", clip);
        wardrobe.Step(2);
        Assert.Equal(2, figure.GetAnimationLength("Bow"));
    }

    [Fact]
    public void A_later_play_counts_while_one_waits_for_its_other_clip_but_not_what_follows_by_itself() {
        foreach (string clip in (string[])["late.anim", "later.anim"]) wardrobe.Things[clip] = static () => Wardrobe.Clip(2);
        figure.OverrideAnimation("Bow", "late.anim");
        figure.PlayAnimationNew("Bow", true);
        // Asked for after Bow, so it counts even when Bow's clip arrives during the steps.
        figure.PlayAnimationNew("Jump", true);
        wardrobe.Step(3);
        Assert.Equal("Jump", Plays);
        figure.OverrideAnimation("Bow", "later.anim");
        figure.PlayAnimationNew("Bow", true);
        // Three ticks of 0.2 make 0.6 seconds, which is enough to end the Jump of 0.5, while the
        // clip for Bow is still on its way. The change to Idle follows by itself and mustn't
        // cancel the waiting Bow.
        for (int i = 0; i < 3; i++) RD_Utils.TickAnimators(0.2f);
        Assert.Equal("Idle", Plays);
        wardrobe.Step(2);
        Assert.Equal("Bow", Plays);
    }

    [Fact]
    public void One_that_is_switched_off_stays_as_it_is_when_more_of_it_has_come() {
        figure.Deactivate();
        figure.RegisterAllAssetsLoadedCallback(null);
        wardrobe.Step(3);
        // The clips arrive while the figure is off, and that alone mustn't connect them to its
        // animator. Activate does it afterwards.
        Assert.Null(figure.AnimatorComponent!.Source);
        figure.Activate();
        Assert.NotNull(figure.AnimatorComponent!.Source);
    }

    /// <summary>The next one would have it.</summary>
    [Fact]
    public void One_that_is_given_back_keeps_nothing_of_what_those_do_who_hear_of_it() {
        wardrobe.Things["late.anim"] = static () => Wardrobe.Clip(1);
        // One callback waits for a load and the other for the end of Bow, and both change the
        // figure. Giving it back may call them, so their changes must be undone too or kept from
        // taking hold.
        figure.PreloadAnimationByPath("late.anim", () => figure.OverrideAnimation("Nod", "late.anim"));
        figure.PlayAnimationNew("Bow", true, onAnimFirstEnd: () => {
            figure.OverrideAnimation("Bow", "late.anim");
            figure.SetStoneEffect(true);
        });
        wardrobe.GiveBack(wardrobe.Handle);
        Assert.False(figure.HasLoadingOverrideState("Bow") || figure.HasLoadingOverrideState("Nod"));
        // The stone effect sits in the material, which the next user of the pooled figure would
        // get with it.
        Assert.Equal(0, figure.Renderer!.m_kMaterials[0].GetInt("_isStone"));
    }

    [Fact]
    public void Clips_keep_their_places_when_one_goes() {
        figure.OverrideAnimation("Bow", "deep-bow.anim");
        // On each Jump the long clip of Bow is taken away while others stay in the mixer. Nod and
        // the second Jump then run on what is left.
        foreach (string state in (string[])["Bow", "Jump", "Nod", "Jump"]) {
            figure.PlayAnimationNew(state, true);
            wardrobe.Step(2);
            if (state == "Jump") figure.ResetOverrideAnimation("Bow");
        }
        var mixer = (MotionMixer)figure.AnimatorComponent!.Source!;
        // The playable that the layer holds must still be one of the mixer's inputs, or the figure
        // would play something that nobody sees.
        Assert.Contains(figure.m_kLayers[0].m_kConfig.m_kClipPlayable, Enumerable.Range(0, mixer.Count).Select(mixer.Get));
    }

    [Fact]
    public void A_plain_figure_can_leave_its_states_to_a_controller() {
        var data = MemoryPackSerializer.Deserialize<RD_AnimationControllerData>(Wardrobe.States(("Idle", "", 1), ("Bow", "", 0.5f), ("Wave", "", 0.5f)))!;
        // With this off, the states are played by the Animator's own controller below instead of
        // by clips that the figure mixes itself.
        data.m_bUseClipPlayable = false;
        wardrobe.Files["crane.bytes"] = MemoryPackSerializer.Serialize(data);
        var controller = new MotionController {
            States = [new() { Name = "Idle", Clip = Wardrobe.Clip(1) }, new() { Name = "Bow", Clip = Wardrobe.Clip(0.5f) }, new() { Name = "Wave", Layer = 2 }],
        };
        wardrobe.Things["crane.prefab"] = () => {
            // Made inactive, so that the data paths and the animator are set before anything on it
            // runs.
            var crane = new SceneObject("crane") { Active = false }.Add<RD_Visible_Animator>();
            (crane.m_kControllerDataPath, crane.m_kAnimationStateAdditionalDataPath) = ("crane.bytes", "more.bytes");
            (crane.m_kAnimatorComponent = crane.SceneObject.Add<Animator>()).Controller = controller;
            return crane.SceneObject;
        };
        RD_Visible_Animator? crane = null;
        UT_PrefabPoolManager.Instance.AllocAsyncToSceneNode(UT_PrefabPoolManager.PrefabType.PT_MODEL, "crane.prefab", (node, _) => {
            (crane = node!.Get<RD_Visible_Animator>()!).LoadController();
            crane.Init();
            crane.RegisterAllAssetsLoadedCallback(null);
        });
        wardrobe.Step(3);
        int heard = 0;
        // Layers 0 and 2 play at the same time, and each tells its own end, so heard reaches 2.
        crane!.PlayAnimationNew("Bow", true, onAnimFirstEnd: () => heard++);
        crane.PlayLayerAnimation("Wave", 2, true, endState: null, onAnimFirstEnd: () => heard++);
        crane.OverrideAnimation("Bow", "deep-bow.anim");
        wardrobe.Step(3);
        string? On(int layer) => crane.m_kLayers[layer].m_kConfig.m_kStateName;
        // The length is already that of the override, although nobody's play has ended. The
        // running Bow still ends within the steps that follow.
        Assert.Equal((0, "Bow", "Wave", 2), (heard, On(0), On(2), crane.GetAnimationLength("Bow")));
        wardrobe.Step(5);
        Assert.Equal((2, "Idle"), (heard, On(0)));
    }

    [Fact]
    public void Jobs_play_other_clips_too_and_know_how_long_they_are() {
        using var files = new Animation.Files();
        // A length of -1 leaves it to the clip to say how long Work lasts.
        wardrobe.Files["human.bytes"] = Wardrobe.States(("Idle", "raise.anim", 2), ("Work", "raise.anim", -1));
        // The constructor has already dressed a figure from human.bytes, so the pool is updated
        // before the worker is dressed from the new content.
        RD_AnimationControllerDataPool.Instance.Update(true);
        wardrobe.Things["human.prefab"] = () => {
            var node = wardrobe.Figure("human", false);
            var visual = node.Get<RD_Visible_UniversalAnimator>()!;
            visual.m_bUseDOTS = true;
            visual.m_kRenderer!.m_kData!.DOTSSkeletonBytes = ["", "", "arm.vskf", "arm.vskf"];
            return node;
        };
        var worker = wardrobe.Dress();
        // Tells whether the skeleton has loaded a clip after some frames. Clips are asked for as
        // .anim and looked up here as .vacf.
        bool Shows(string clip) {                       // without another play
            wardrobe.Step(2);
            App.RunFrames(2);
            return worker.m_rootDOTS!.CheckLoaded(clip);
        }
        Assert.True(Shows("raise.vacf"));
        // The same override twice must count as one hold on the clip, because the single reset
        // below has to release it.
        for (int i = 0; i < 2; i++) worker.OverrideAnimation("Idle", "wave.anim");
        Assert.True(Shows("wave.vacf"));
        // The length of the wave clip, not the 2 that the data gives for Idle.
        Assert.Equal(1, worker.GetAnimationLength("Idle"));
        worker.ResetOverrideAnimation("Idle");
        Assert.True(Shows("raise.vacf"));
        DOTSAnimationManager.Instance!.OnResize();
        Assert.False(DOTSAnimationManager.Instance.IsResourceExisted("wave.vacf"));      // nobody holds it any more

        worker.PlayAnimationNew("Work", true);          // two seconds, which only the clip knows
        // Fifteen steps are still within the two seconds and Work goes on; eight more lead past
        // them.
        wardrobe.Step(15);
        Assert.Equal("Work", worker.m_kLayers[0].m_kConfig.m_kStateName);
        wardrobe.Step(8);
        Assert.Equal("Idle", worker.m_kLayers[0].m_kConfig.m_kStateName);
    }

    [Fact]
    public void An_effect_comes_at_its_second_and_goes_with_its_state() {
        UT_PrefabPoolManager.Instance.rdGfxConfig = new() {
            items = [new() { Key = "dust", LevelInfo = [new() { Level = GfxLevel.High, Name = "dust.prefab" }] }],
        };
        RD_Utils.LoadGfxConfig();
        // A static hook through which effects go back to the prefab pool. It is set to null again
        // at the end, so that later tests don't find it.
        RD_RenderSetting.DeallocByID = static (kind, id, destroy) =>
            UT_PrefabPoolManager.Instance.DeallocByID((UT_PrefabPoolManager.PrefabType)kind, id, destroy);
        wardrobe.Things["dust.prefab"] = static () => new SceneObject("dust") { Active = false }.Add<RD_Gfx>().SceneObject;
        // Starts at 0.05 seconds into the state and is bound to the figure. Being cleared at the
        // end of the animation is what makes it vanish with Bow.
        var dust = new RD_Animation_Event_AttachGFX {
            m_fTriggerStartTime = 0.05f, m_bClearWhenAnimationEnd = true,
            m_kAttachedConfig = new() { m_kGfxResName = "dust", m_uiAttachMode = (uint)RD_GfxAttachedConfig.AttachMode.AM_BIND },
        };
        wardrobe.Files["more.bytes"] = MemoryPackSerializer.Serialize(new RD_AnimationStateAdditionalDataMap {
            m_kMap = new() { ["Bow"] = new() { m_kGfxEventList = [dust] } },
        });
        // The additional data has just been replaced, so its pool is updated before the dancer is
        // dressed.
        RD_AnimationStateAdditionalDataPool.Instance.Update(true);
        var dancer = wardrobe.Dress();
        dancer.PlayAnimationNew("Bow", true);
        wardrobe.Step(1);
        // One step after the play the effect isn't there yet; three more bring it.
        Assert.Null(dancer.Transform.Find("dust"));
        wardrobe.Step(3);
        var seen = dancer.Transform.Find("dust")!.SceneObject;
        // The effect must follow its figure to the hidden layer and back to the figure's default
        // one.
        dancer.Hide();
        Assert.Equal(UT_Layer.ID_HIDE, seen.Layer);     // it would stay in the air
        dancer.Show();
        Assert.Equal(dancer.GetDefaultLayer(), seen.Layer);
        wardrobe.Step(8);
        Assert.Null(dancer.Transform.Find("dust"));
        RD_RenderSetting.DeallocByID = null;
    }

    [Fact]
    public void A_frame_allocates_nothing() {
        // Lets loading and first-time growth of lists pass, so that only the steady running of
        // Idle is measured.
        wardrobe.Step(20);
        Assert.Equal(0, LeastAllocated(() => wardrobe.Step(10)));
    }
}
