/*
 * Runs animation triggers inside a window and checks what is played, in which order, and what is
 * left after closing, reuse or destruction. The constructor builds an inactive window and replaces
 * the static hooks for sounds and events with ones that write names into a shared list. A test
 * adds its triggers, opens the window or plays a type by hand, lets frames pass and then takes the
 * list, which empties it. Dispose puts the three hooks back, since static state outlives the test.
 */
using Client.UI;
using Engine;
using Engine.Assets;
using Engine.Effects;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using UIAnimation;
using Vexmoor;

namespace Client.Tests;

public sealed class TriggerTests : EngineTest {
    readonly SceneObject window;
    /// <summary>
    /// Names of sounds and events in the order in which they were called.
    /// </summary>
    readonly List<string> heard = [];
    /// <summary>
    /// Field initializers run before the constructor body, so these three hold the hooks as they
    /// were before the recording ones replace them.
    /// </summary>
    readonly Action<string, bool> playSound = UIAnimationExternalDependency.PlaySound;
    readonly Action<string> stopSound = UIAnimationExternalDependency.StopSound;
    readonly Action<int, string, SceneObject?> postEvent = UIAnimationExternalDependency.PostAnimEvent;

    /// <summary>
    /// Runs once, before the first instance and its field initializers, so the hooks kept above are
    /// those in place after Init.
    /// </summary>
    static TriggerTests() => UIAnimationExtend.Init();

    public TriggerTests() {
        // Inactive at first, so that a test can finish its elements before opening the window sets
        // off their triggers.
        window = new("window") { Active = false };
        window.Add<Canvas>();
        UIAnimationExternalDependency.PlaySound = (name, _) => heard.Add(name);
        UIAnimationExternalDependency.StopSound = static _ => { };
        UIAnimationExternalDependency.PostAnimEvent = (_, name, _) => heard.Add(name);
        var settings = UIAnimationSettings.Instance;
        settings.isEventContain = settings.isEngineAnimContain = settings.isWwiseContain = settings.isIUIAnimContain = settings.isSpineContain = true;
    }

    public override void Dispose() {
        UIAnimationExternalDependency.PlaySound = playSound;
        UIAnimationExternalDependency.StopSound = stopSound;
        UIAnimationExternalDependency.PostAnimEvent = postEvent;
        base.Dispose();
    }

    static UIAnimTrigger_Audio Sound(string name, float delay = 0) => new() { wiseEventName = name, delay = delay };
    static UIAnimTrigger_EventPoint Event(string name, double time = 0) => new() { name = name, time = time };

    /// <summary>
    /// Puts a new element with these triggers under the window. While the window is closed, nothing
    /// in it starts by being enabled.
    /// </summary>
    UIAnimationCommonTrigger Add(params UIAnimTrigger[] triggers) {
        var common = new SceneObject("element", window.Transform).Add<UIAnimationCommonTrigger>();
        common.TriggerList.AddRange(triggers);
        return common;
    }

    /// <summary>
    /// Empties the list as well, so each check sees only what was heard since the one before.
    /// </summary>
    string TakeHeard() {
        string all = string.Join(" ", heard);
        heard.Clear();
        return all;
    }

    [Fact]
    public void A_window_opens_with_movement_and_sound_each_after_its_delay() {
        var element = new SceneObject("page", window.Transform);
        var fade = element.Add<UIAnimatorAlpha>();
        (fade.InitAlpha, fade.length) = (0, 0.4f);
        var opening = new UIAnimTrigger {
            uiTotalCommanderList = [new() { uiTotalCommander = element.Add<UIAnimatorTotalCommander>(), delay = 0.1f }],
            audioList = [Sound("late", 0.25f), Sound("now")],
            eventPointList = [Event("end", 0.35)]
        };
        Add(opening).IsResetAnim = true;
        // The late sound ends last: 0.25 s of delay and 1 s for itself. The fade is over at 0.5 s
        // and the event comes at 0.35 s.
        Assert.Equal(1.25f, opening.length);            // a sound counts as a second

        window.Active = true;
        // What has no delay is heard during activation itself, before any frame, and the reset has
        // already set the fade to its start.
        Assert.Equal(("now", 0f), (TakeHeard(), element.Get<UIGroup>()!.Alpha));
        // After 0.3 s the sound at 0.25 s has come and the event at 0.35 s has not. The fade began
        // at 0.1 s and is about halfway, with a wide range left for its ease.
        App.RunFrames(6, 0.05f);
        Assert.Equal("late", TakeHeard());
        Assert.InRange(element.Get<UIGroup>()!.Alpha, 0.3f, 0.9f);
        window.Active = false;                          // closed in its own opening
        App.RunFrames(10, 0.05f);
        Assert.Equal("", TakeHeard());
        // The second opening starts from the beginning, so what the first had not reached is now
        // heard once and in order of delay.
        window.Active = true;
        App.RunFrames(15, 0.05f);
        Assert.Equal(("now late end", 1f), (TakeHeard(), element.Get<UIGroup>()!.Alpha));
        window.Active = false;
        window.Active = true;
        window.DestroyNow();
        App.RunFrames(10, 0.05f);
        Assert.Equal("now", TakeHeard());               // a window that is gone stays silent

        // Played by hand on an object that was never active. Destroying it must still cancel the
        // delayed sound and event.
        var never = new SceneObject("never open") { Active = false }.Add<UIAnimationCommonTrigger>();
        never.TriggerList.Add(new() { audioList = [Sound("late", 0.2f)], eventPointList = [Event("later", 0.2)] });
        never.PlayEnableAnims();
        never.SceneObject.DestroyNow();
        App.RunFrames(10, 0.05f);
        Assert.Equal("", TakeHeard());
    }

    [Fact]
    public void Nothing_that_one_user_of_an_element_has_set_off_reaches_the_next_one() {
        var template = Add(new UIAnimTrigger {
            triggerType = CommonTriggerType.OnClick, audioList = [Sound("late", 0.2f)], fxObjectList = [new() { fxObject = new SceneObject("sparks") }]
        }).SceneObject;
        var element = template.CopyForReuse();
        var common = element.Get<UIAnimationCommonTrigger>()!;
        // The second round shows that the first left nothing behind: the effect's child object is
        // gone after Renew, and the sound due at 0.2 s is not heard in the 0.5 s that follow.
        for (int user = 0; user < 2; user++) {
            common.PlayAll(CommonTriggerType.OnClick);
            Assert.True(element.Transform.Child(0).SceneObject.Active);
            element.Active = false;
            element.Renew();
            element.Active = true;
            Assert.Equal(0, element.Transform.ChildCount);
            App.RunFrames(10, 0.05f);
            Assert.Equal("", TakeHeard());
        }
    }

    [Fact]
    public void In_the_game_its_sounds_are_events_of_the_banks() {
        Log.Written += (text, _, _) => heard.Add(text);
        GS_Debug.m_bShowLog = true;
        // Calls the hook kept from before the recording one, while the log's text is led into the
        // same list. The message is looked for within it, as other lines may be written too.
        playSound("Play_Open", true);
        GS_Debug.m_bShowLog = false;
        stopSound("Play_Open");
        Assert.Contains("Post Event : Play_Open", TakeHeard());
    }

    [Fact]
    public void What_an_event_asks_for_last_holds() {
        // Declared before the hook because the hook refers to it; it gets its value before any
        // event can arrive.
        UIAnimationCommonTrigger? common = null;
        int rounds = 0;
        UIAnimationExternalDependency.PostAnimEvent = (_, name, _) => {
            heard.Add(name);
            switch (name) {
                // Plays its own type again the first time only. The second "again" matches no case
                // and lets its round go on.
                case "again" when rounds++ < 1: common!.PlayAll(CommonTriggerType.Custom1); break;
                case "for ever": common!.PlayAll(CommonTriggerType.Custom2); break;
                case "other": common!.PlayAll(CommonTriggerType.OnClick); break;
                case "close": window.Active = false; break;
            }
        };
        common = Add(
            new() { triggerType = CommonTriggerType.Custom1, eventPointList = [Event("again"), Event("after"), Event("later", 0.1)] },
            new() { triggerType = CommonTriggerType.Custom2, eventPointList = [Event("for ever")] },
            new() { triggerType = CommonTriggerType.Custom3, eventPointList = [Event("other"), Event("third")] },
            new() { triggerType = CommonTriggerType.OnClick, eventPointList = [Event("click")] },
            new() { triggerType = CommonTriggerType.Custom3, eventPointList = [Event("fourth")] },
            new() { triggerType = CommonTriggerType.Custom4, eventPointList = [Event("close")] },
            new() { triggerType = CommonTriggerType.Custom4, eventPointList = [Event("on a closed window")] });
        window.Active = true;
        common.PlayAll(CommonTriggerType.Custom1);
        App.RunFrames(5, 0.05f);
        // The inner round replaces the outer one. "After" and "later" are therefore heard once,
        // from the inner round, and the rest of the outer round is dropped.
        Assert.Equal("again again after later", TakeHeard());
        common.PlayAll(CommonTriggerType.Custom2);
        // An event that restarts itself without end must be stopped with an error instead of
        // overflowing the stack. How often it was heard until then is not checked.
        Assert.Contains("again and again", TakeError());
        TakeHeard();
        common.PlayAll(CommonTriggerType.Custom3);
        // Playing another type doesn't replace this round: the click is heard in the middle, then
        // the rest of the first trigger and the second trigger of the same type.
        Assert.Equal("other click third fourth", TakeHeard());
        common.PlayAll(CommonTriggerType.Custom4);
        // The first trigger closes the window, so the second one of that type must no longer play.
        Assert.Equal("close", TakeHeard());
    }

    [Fact]
    public void To_the_end_or_the_beginning_goes_everything_also_what_follows_a_trigger_that_hides_the_element() {
        var common = Add();
        var hide = common.SceneObject.Add<UIAnimatorSetEnable>();
        hide.length = 0.1f;
        var other = new SceneObject("other", window.Transform);
        var grow = other.Add<UIAnimatorScale>();
        (grow.InitialScale, grow.TargetScale) = (new(1), new(3));
        // The hiding trigger comes first in the list. A loop that stopped once its own element was
        // inactive would never reach the scaling one.
        common.TriggerList.AddRange(new[] { common.SceneObject, other }.Select(static o => new UIAnimTrigger {
            triggerType = CommonTriggerType.Custom1, uiTotalCommanderList = [new() { uiTotalCommander = o.Add<UIAnimatorTotalCommander>() }]
        }));
        window.Active = true;
        common.FinishAll(CommonTriggerType.Custom1);
        Assert.Equal(3, other.Transform.LocalScale.X);
        common.ResetAll(CommonTriggerType.Custom1);
        Assert.Equal(1, other.Transform.LocalScale.X);
    }

    [Fact]
    public void A_slider_moves_a_trigger_both_ways() {
        var common = Add(new UIAnimTrigger {
            triggerType = CommonTriggerType.Custom1, audioList = [Sound("sound", 1)],
            eventPointList = [Event("event", 1), Event("start")]
        });
        // Going forward, a moment is passed when it lies after the old time and not after the new
        // one; going back, when it lies after the new time and not after the old one. So 0.5 to 1
        // plays both, 1 to 0 plays the event, and "start" at 0 is heard only on the way to -1.
        // Sounds are silent on the way back.
        foreach (var (time, expected) in new[] { (0.5f, ""), (2, "sound event"), (3, ""), (0.5f, "event"), (1, "sound event"), (0, "event"), (-1, "start") }) {
            common.SimulateAll(CommonTriggerType.Custom1, time);
            Assert.Equal(expected, TakeHeard());
        }
    }

    [Fact]
    public void An_effect_that_comes_late_is_seen_while_a_slider_moves_it() {
        var load = UIAnimationExternalDependency.DynamicLoad;
        Action<SceneObject, int>? deliver = null;
        // Keeps the callback instead of loading, so the effect can be delivered after the slider
        // has begun to drive the trigger. Dispose doesn't restore this hook, so the test does it
        // at its end.
        UIAnimationExternalDependency.DynamicLoad = (_, callback, _) => deliver = callback;
        var common = Add(new UIAnimTrigger { fxObjectList = [new() { fxObject = new SceneObject("sparks") }] });
        window.Active = true;
        common.TriggerList[0].OnDriven(true, 1);
        var sparks = new SceneObject("sparks", common.Transform);
        deliver!(sparks, 1);
        Assert.True(sparks.Active);
        UIAnimationExternalDependency.DynamicLoad = load;
    }

    [Fact]
    public void A_puppet_looks_as_before_when_the_last_of_its_tints_has_ended() {
        var puppet = new SceneObject("puppet", window.Transform).Add<PuppetGraphic>();
        UIAnimationSpineMaterial Tint(Colour colour) {
            // Both ends have the same colour, so the tint doesn't depend on how far it has run.
            var tint = puppet.SceneObject.Add<UIAnimationSpineMaterial>();
            (tint.m_pkSkeletonGraphic, tint.m_kTintColorFrom, tint.m_kTintColorTo) = (puppet, colour, colour);
            return tint;
        }
        window.Active = true;
        UIAnimationSpineMaterial red = Tint(new(1, 0, 0, 1)), blue = Tint(new(0, 0, 1, 1));
        // Without a PuppetDisplay the colour is read from the material. The end of the round adds
        // a display if there was none, so the next round reads the colour there.
        for (int round = 0; round < 2; round++) {
            var display = puppet.SceneObject.Get<PuppetDisplay>();
            red.Play(true);
            App.RunFrames(1, 0.05f);
            blue.Play(true);
            App.RunFrames(1, 0.05f);
            // Red started first and ends first. Blue must stay, and only its own end may bring
            // back the empty material and white.
            red.Stop();
            App.RunFrames(1, 0.05f);
            Assert.Equal(new(0, 0, 1, 1), display?.Colour ?? puppet.Material!.GetColour("_Color"));
            blue.Stop();
            Assert.Equal((null, Colour.White), (puppet.Material, display?.Colour ?? Colour.White));
            if (display == null) puppet.SceneObject.Add<PuppetDisplay>();
        }
    }

    [Fact]
    public void A_puppet_goes_on_with_what_it_did_before_its_sequence() {
        // The swap at 0.1 s is the only key and gives the animation its length of 0.1 s.
        static PuppetAnimation Animation(string name) => new() { Name = name, Swaps = [new() { Time = 0.1f, Part = "arm" }] };
        var puppet = new SceneObject("puppet", window.Transform).Add<PuppetGraphic>();
        puppet.Puppet = new() {
            Bones = [new() { Name = "body" }],
            Parts = [new() { Name = "arm", Bone = "body" }],
            Animations = [Animation("rest"), Animation("jump"), Animation("wave")]
        };
        puppet.Animation = "rest";
        var jumps = puppet.SceneObject.Add<UIAnimationPlaySpineSequence>();
        (jumps.m_pkSkeletonGraphic, jumps.m_tSequenceItems) = (puppet, [new() { kAnimName = "jump", iRepeatCount = 2 }, new() { kAnimName = "unknown" }]);
        var common = Add(new UIAnimTrigger {
            triggerType = CommonTriggerType.Custom1,
            uiTotalCommanderList = [new() { uiTotalCommander = puppet.SceneObject.Add<UIAnimatorTotalCommander>() }]
        });
        window.Active = true;
        // The second round starts from another animation, which shows that each play remembers
        // anew what was running before it.
        foreach (string before in new[] { "rest", "wave" }) {
            puppet.Play(0, before, true);
            common.PlayAll(CommonTriggerType.Custom1);
            App.RunFrames(2, 0.05f);
            Assert.Equal(("jump", 0.2f), (puppet.GetEntry(0)?.Animation, jumps.length));
            App.RunFrames(8, 0.05f);
            Assert.Null(puppet.GetEntry(0));
            common.ResetAll(CommonTriggerType.Custom1);
            Assert.Equal(before, puppet.GetEntry(0)?.Animation);
        }
        var quality = UIAnimationExternalDependency.GetEffectQualityLevel;
        UIAnimationExternalDependency.GetEffectQualityLevel = static () => UIAnimationExternalDependency.EffectQualityLevel.High;
        common.TriggerList.Add(new() { triggerType = CommonTriggerType.Custom2,
            skeletonList = [new() { skeletonObject = puppet.SceneObject, animationName = "wave" }] });
        var idle = puppet.Play(0, "rest", true)!;
        App.RunFrames(1, 0.05f);
        // Resetting what never played clears the track but must not rewind the animation found
        // there, so idle keeps its 0.05 s.
        common.ResetAll(CommonTriggerType.Custom2);     // which has never played
        Assert.Equal((0.05, null), (Math.Round(idle.Time, 3), puppet.GetEntry(0)));
        common.PlayAll(CommonTriggerType.Custom2);
        var wave = puppet.GetEntry(0)!;
        App.RunFrames(1, 0.05f);
        // This time the trigger's own animation is running, so it goes back to time 0 before the
        // track is cleared.
        common.ResetAll(CommonTriggerType.Custom2);
        Assert.Equal((0, null), (wave.Time, puppet.GetEntry(0)));
        UIAnimationExternalDependency.GetEffectQualityLevel = quality;

        jumps.m_tSequenceItems[0].iRepeatCount = int.MaxValue;          // as somebody writes who means "for ever"
        common.PlayAll(CommonTriggerType.Custom1);
        // One second is ten lengths of the jump, and it must still be playing. So large a count
        // can't be worked off as one queued entry per repeat.
        App.RunFrames(20, 0.05f);
        Assert.Equal("jump", puppet.GetEntry(0)?.Animation);
    }

    [Fact]
    public void A_window_decides_what_plays_in_it() {
        var controller = window.Add<UIAnimationEnableController>();
        // Clicks are forbidden in this window, and Custom1 is played in addition by the
        // controller.
        controller.typeDisableController.Add(CommonTriggerType.OnClick);
        controller.typeExtraController.Add(CommonTriggerType.Custom1);
        var common = Add([.. new[] { CommonTriggerType.OnEnableOnce, CommonTriggerType.OnController, CommonTriggerType.Custom1, CommonTriggerType.OnClick }
            .Select(static type => new UIAnimTrigger { triggerType = type, eventPointList = [Event(type.ToString())] })]);
        common.IsControllerControl = true;
        window.Active = true;
        // Only this type is heard at once. The two that the controller plays need a few frames and
        // follow in the next check.
        Assert.Equal("OnEnableOnce", TakeHeard());
        App.RunFrames(3);
        Assert.Equal("OnController Custom1", TakeHeard());
        common.PlayAll(CommonTriggerType.OnClick);
        (common.SceneObject.Active, common.SceneObject.Active) = (false, true);
        // Neither the forbidden click nor showing the element again while its window stays open
        // may be heard.
        Assert.Equal("", TakeHeard());
        for (int i = 0; i < 2; i++) {
            (window.Active, window.Active) = (false, true);
            // Reopening the window allows the once-only type again. The controller's types are
            // missing because no frame runs before the next closing.
            Assert.Equal("OnEnableOnce", TakeHeard());
        }
        // Outside the window the controller no longer has a say, so the same click is heard.
        common.Transform.SetParent(null);
        App.RunFrames(1);
        common.PlayAll(CommonTriggerType.OnClick);
        Assert.Equal("OnClick", TakeHeard());
    }

    [Fact]
    public void Timers_call_once_in_a_later_frame() {
        // The first callback reads this variable when it runs, not when it is created. By then it
        // holds the number of the timer made after it, which is cancelled although due in the same
        // frame.
        int known = 0;
        void Call(int number) => heard.Add(number.ToString());
        var timers = TimerManager.Instance;
        timers.CreateTimer(0.2f, () => Call(3));
        timers.CreateTimer(0, () => {
            Call(1);
            timers.CancelTimer(known);
            // A timer made inside a callback waits for a later frame even with no delay, so 2 is
            // missing from the first check. The exception is reported and must not keep other
            // timers from running.
            timers.CreateTimer(0, () => Call(2));
            throw new InvalidOperationException("broken");
        });
        known = timers.CreateTimer(0, () => Call(9));
        // A timer without a callback must be accepted and pass without an error.
        timers.CreateTimer(0, null);
        Assert.Equal("", TakeHeard());
        App.RunFrames(1, 0.05f);
        Assert.Equal("1", TakeHeard());
        Assert.Contains("broken", TakeError());
        App.RunFrames(5, 0.05f);
        Assert.Equal("2 3", TakeHeard());
        // Cancelling a timer that is already gone must do nothing.
        timers.CancelTimer(known);
    }

    /// <summary>
    /// These types play once per opening of the window. The reset would set the alpha to 0 each
    /// time the card is shown again, with no fade to follow, so the card must stay at 1.
    /// </summary>
    [Theory, InlineData(CommonTriggerType.OnStart), InlineData(CommonTriggerType.OnEnableOnce), InlineData(CommonTriggerType.OnController)]
    public void What_has_come_in_is_still_there_when_its_tab_is_shown_again(CommonTriggerType type) {
        window.Add<UIAnimationEnableController>();
        var card = Add();
        var fade = card.SceneObject.Add<UIAnimatorAlpha>();
        (fade.InitAlpha, fade.length, card.IsResetAnim, card.IsControllerControl) = (0, 0.2f, true, true);
        card.TriggerList.Add(new() {
            triggerType = type, uiTotalCommanderList = [new() { uiTotalCommander = card.SceneObject.Add<UIAnimatorTotalCommander>() }]
        });
        for (int opening = 0; opening < 2; opening++) {
            window.Active = true;
            // The first turn lets the fade of 0.2 s finish within 0.5 s; the other two show the
            // card again with the window still open.
            for (int turn = 0; turn < 3; turn++) {
                card.SceneObject.Active = true;
                App.RunFrames(10, 0.05f);
                Assert.Equal(1, card.SceneObject.Get<UIGroup>()!.Alpha);
                card.SceneObject.Active = false;
                App.RunFrames(1);
            }
            window.Active = false;
        }
    }

    [Theory, InlineData(CommonTriggerType.OnEnable), InlineData(CommonTriggerType.OnStart), InlineData(CommonTriggerType.OnClick)]
    public void A_motion_comes_to_its_end_and_sparks_fly_once_however_often_the_window_is_closed(CommonTriggerType type) {
        var card = new SceneObject("card", window.Transform);
        var common = Add(new UIAnimTrigger { triggerType = type });
        card.Transform.SetParent(common.Transform);
        var sparks = new SceneObject("sparks", common.Transform) { Active = false };
        sparks.Add<UIParticle>();
        var emitter = new SceneObject("drops", sparks.Transform).Add<ParticleEmitter>();
        (emitter.Loops, emitter.Duration, emitter.Lifetime) = (false, 0.2f, new(0.2f));
        // Rises 40 units in 0.4 s along a straight line, so 0.2 s gives the 20 checked below.
        var rise = Asset.Parse<MotionClip>("""{ "duration": 0.4, "straight": true, "curves": { "": { "position": [[0, 0, 0, 0], [0.4, 0, 40, 0]] } } }""");
        common.TriggerList[0].engineAnimationList.Add(new() { animation = card.Add<Animator>(), targetClip = rise });
        common.TriggerList[0].fxObjectList.Add(new() { fxObject = sparks });
        window.Active = true;
        common.PlayAll(type);
        App.RunFrames(2, 0.1f);
        Assert.Equal((20, true), (MathF.Round(card.Transform.LocalPosition.Y), emitter.IsPlaying));
        // The first closing falls into the middle of the motion and the sparks. On reopening only
        // OnEnable may start the sparks again, but the motion must reach 40 for each type, even
        // one that isn't played anew.
        for (int opening = 0; opening < 2; opening++) {
            window.Active = false;
            App.RunFrames(1);
            window.Active = true;
            App.RunFrames(1, 0.01f);
            Assert.Equal(type == CommonTriggerType.OnEnable, emitter.IsPlaying);
            App.RunFrames(6, 0.1f);
            Assert.Equal(40, card.Transform.LocalPosition.Y, 0.01f);
        }
    }

    [Fact]
    public void A_page_that_is_opened_later_has_its_effects_for_each_user() {
        SceneObject? told = null;
        UIAnimationExternalDependency.PostAnimEvent = (_, _, from) => told = from;
        var page = Add().SceneObject;
        var sparks = new SceneObject("sparks", page.Transform) { Active = false };
        page.Get<UIAnimationCommonTrigger>()!.TriggerList.Add(new() { fxObjectList = [new() { fxObject = sparks }], eventPointList = [Event("now")] });
        page.Active = false;
        // The copy is made while the page is closed, so the effect must be set up when the copied
        // page first opens and not only when the panel does.
        var panel = window.CopyForReuse(startInactive: true);
        page = panel.Transform.Child(0).SceneObject;
        for (int user = 0; user < 3; user++) {
            panel.Renew();
            panel.Active = true;
            // Cleared for each user, so that an event from the round before can't pass the check.
            told = null;
            page.Active = true;
            Assert.Equal((page, true), (told, page.Transform.Child(0).SceneObject.Active));
        }
    }
}
