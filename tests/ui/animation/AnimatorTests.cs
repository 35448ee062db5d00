/*
 * Checks how UI animators move, fade, turn and recolour elements, by letting time pass and
 * comparing what then stands on the target. Time comes in two ways: Play starts an animator and
 * Run gives it frames of 0.1 s, while Animate, Finish and SimulateAll put it at a moment without a
 * frame. Mover builds the plain case, Add puts an animator on a new or a given element, and At
 * reads the place back. xUnit makes a new instance for each test case, so no case sees another's
 * canvas. An error thrown inside a frame has to be collected with TakeError.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using UIAnimation;

namespace Client.Tests;

public sealed class AnimatorTests : EngineTest {
    readonly Canvas canvas;

    public AnimatorTests() => canvas = new SceneObject("canvas").Add<Canvas>();

    /// <summary>
    /// Without a given object the animator gets a new one named "element", the name that the curve
    /// errors below end with. Pass an object when several animators have to share a target.
    /// </summary>
    T Add<T>(SceneObject? to = null) where T : UIAnimator, new() => (to ?? new SceneObject("element", canvas.Transform)).Add<T>();

    /// <summary>
    /// The way goes from x = 0 to x = 100, so with the default ease x is the percentage of the way:
    /// 0.15 s of a length of 1 s reads as 15.
    /// </summary>
    UIAnimatorMovement Mover(ELoopMode loop = ELoopMode.ONCE, float delay = 0, float length = 1, float interval = 0) {
        var mover = Add<UIAnimatorMovement>();
        (mover.TargetPosition, mover.LoopMode, mover.delay, mover.length, mover.interval) = (new(100, 0, 0), loop, delay, length, interval);
        return mover;
    }

    // A frame takes a tenth of a second.
    static void Run(int frames) => App.RunFrames(frames, 0.1f);

    /// <summary>
    /// Rounded to two digits, because frame times add up as floats. The target must still exist, so
    /// a test that destroys it has to look elsewhere.
    /// </summary>
    static float At(UIAnimator animator) => MathF.Round(animator.Target!.Transform.LocalPosition.X, 2);

    [Fact]
    public void A_picture_that_got_another_material_is_animated_on_with_that_one() {
        var image = new SceneObject("picture", canvas.Transform).Add<Image>();
        Material[] shared = [new(Shader.Find("Unlit/Colour")) { Name = "one" }, new(Shader.Find("Unlit/Colour")) { Name = "two" }];
        var glow = Add<UIAnimatorMaterialSetFloat>(image.SceneObject);
        (glow.PropertyName, glow.TargetValue) = ("_Cutoff", 0.75f);
        foreach (var material in shared) {
            image.Material = material;
            glow.Play(true);
            Run(8);
            // The image must end with a material that is not the shared one but still bears its
            // name. In the second round the same animator has to let go of the material it
            // animated in the first.
            Assert.Equal((0.75f, false), (image.Material!.GetFloat("_Cutoff"), image.Material == material));
            Assert.Contains(material.Name, image.Material.Name);
        }
    }

    [Fact]
    public void Runs_through_its_phases_and_carries_over_what_is_left_of_a_frame() {
        var once = Mover(delay: 0.25f);
        Assert.False(once.Enabled);
        List<(EState, EState)> seen = [];
        once.OnStateChanged = (_, from, to) => seen.Add((from, to));
        once.Play(true);
        Run(3);                                         // 0.05 s of the run are left over
        // The frame that ends the delay changes the state but not yet the place. The next one adds
        // its 0.1 s to the 0.05 s left over, hence 15.
        Assert.Equal((EState.PLAY, 0f), (once.State, At(once)));
        Run(1);
        Assert.Equal(15, At(once));
        Run(20);
        Assert.Equal((100, false, EState.STOP), (At(once), once.Enabled, once.State));
        Assert.Equal([(EState.STOP, EState.DELAY), (EState.DELAY, EState.PLAY), (EState.PLAY, EState.STOP)], seen);

        var back = Mover(ELoopMode.PINGPONG, length: 0.35f);
        back.Play(true);
        Run(4);
        // On the way back, 0.05 s of 0.35 s is a seventh, so 6/7 of 100 remains.
        Assert.Equal((EState.PINGPONG, MathF.Round(600 / 7f, 2)), (back.State, At(back)));      // 0.4 s: 0.05 s beyond the end
        // 0.05 s and 0.3 s make just the whole way back. Rounding may put this on either side of
        // the turn, so the check below asks for a range and no exact place.
        App.RunFrames(1, 0.3f);
        Run(1);
        Assert.True(back.IsPlaying() && At(back) is >= 0 and <= 100);

        var again = Mover(ELoopMode.LOOP, length: 0.25f);
        again.Play(true);
        Run(3);
        Assert.Equal((EState.INTERVAL, 100), (again.State, At(again)));
        Run(2);
        // 80 is 0.2 s of 0.25 s: both frames count for the new pass, but not the 0.05 s by which
        // the first one overran.
        Assert.Equal((EState.PLAY, 80), (again.State, At(again)));
    }

    [Fact]
    public void Can_be_interrupted_at_any_time() {
        var mover = Mover();
        List<EState> seen = [];
        mover.OnStateChanged = (_, _, to) => seen.Add(to);
        mover.Play(true);
        Run(5);
        mover.Play(true);                               // the first one ends properly
        // Playing a running animator reports STOP before it begins anew, and even a delay of 0
        // passes through DELAY.
        Assert.Equal([EState.DELAY, EState.PLAY, EState.STOP, EState.DELAY], seen);
        Assert.Equal(0, At(mover));
        Run(5);
        mover.Stop();
        // Stop leaves the mover where it is and tells no listener: the fifth entry is the PLAY of
        // the second run.
        Assert.Equal((50, false, 4 + 1), (At(mover), mover.IsPlaying(), seen.Count));
        // With false it starts without being put at its beginning, so it still stands at 50.
        mover.Play(false);
        Assert.Equal(50, At(mover));
        mover.Finish();
        Assert.Equal(100, At(mover));
        mover.ResetToInitialState(true);
        Assert.Equal(0, At(mover));
    }

    [Fact]
    public void Awkward_lengths_targets_and_listeners_do_no_harm() {
        var still = Mover(length: 0, delay: -3);
        still.Play(true);
        Run(3);
        // The negative delay reads back as 0, and with a length of 0 the frames leave it waiting
        // in DELAY at its start.
        Assert.Equal((EState.DELAY, 0f, 0f), (still.State, still.delay, At(still)));
        still.Animate(0f);
        Assert.Equal(100, At(still));                   // by time it is through at once
        still.Finish();
        Assert.Equal((EState.STOP, 100), (still.State, At(still)));

        var orphan = Mover(length: 0.2f);
        orphan.Target = new SceneObject("other", canvas.Transform);
        orphan.Play(true);
        // The target goes after Play, so the running animator has to notice by itself: it ends,
        // and does not move its own element instead.
        orphan.Target.DestroyNow();
        Run(5);
        Assert.Equal((null, EState.STOP, 0f), (orphan.Target, orphan.State, orphan.Transform.LocalPosition.X));

        var rude = Mover(length: 0.2f);
        rude.OnStateChanged = static (_, _, to) => { if (to == EState.PLAY) throw new InvalidOperationException("rude"); };
        rude.Play(true);
        Run(5);
        Assert.Contains("rude", TakeError());
        // The listener's exception is reported, yet the run still gets to its end.
        Assert.Equal((EState.STOP, 100), (rude.State, At(rude)));

        var again = Add<UIAnimatorMovementRelative>();  // begins anew when it hears of its end
        (again.RelativePosition, again.length, again.delay) = (new(-40, 0, 0), 0.2f, 0.2f);
        again.OnStateChanged = static (animator, _, to) => { if (to == EState.STOP) animator.Play(true); };
        again.Play(true);
        Run(5);
        // The first run ends after 0.4 s and its listener starts the next, so the fifth frame
        // falls into a delay again. -40 is the beginning here, as this kind ends where the element
        // stood.
        Assert.Equal((EState.DELAY, -40), (again.State, At(again)));
    }

    [Fact]
    public void Curves_come_from_keys_and_without_any_the_way_is_straight() {
        var mover = Mover();
        mover.InterpolateMode = EInterpolateMode.Curve;
        mover.ResetCurve();
        mover.Animate(0.25f);
        Assert.Equal(25, At(mover));

        // Both keys hold 2, so the curve is 2 all along. A position needs three such channels, one
        // an axis.
        static RodavadEzovCurveChannel Step(int version = 1) => new() {
            serializationVersion = version, keyframes = [new() { value = 2 }, new() { time = 1, value = 2 }]
        };
        mover.curveChannels = [Step(), Step()];
        Assert.Equal("RodavadEzov UI curve channel count mismatch: element", Assert.Throws<InvalidOperationException>(() => mover.Animate(0.25f)).Message);
        mover.curveChannels = [Step(), Step(), Step(2)];
        Assert.Equal("Unsupported RodavadEzov UI curve channel: element", Assert.Throws<InvalidOperationException>(() => mover.Animate(0.25f)).Message);
        // Called directly, Animate throws at the caller; in a frame the same error is reported and
        // ends the animator.
        mover.Play(false);
        Run(5);
        Assert.Contains("Unsupported", TakeError());    // once, and then it has ended
        Assert.False(mover.IsPlaying());
        mover.curveChannels = [Step(), Step(), Step()];
        mover.Animate(0.25f);
        // Twice the way of 100: a curve may lead beyond the target.
        Assert.Equal(200, At(mover));
    }

    /// <summary>
    /// Each row gives a time, the part of the way done and the last moment at which something
    /// changed. With a delay of 1, a length of 2 and an interval of 1, -1 means not begun. LOOP
    /// rests from 3 to 4, so 3.5 gives 1 and 3. PINGPONG turns at 3 without a rest, is back at 5
    /// and rests until 6, so 5.5 gives 0 and 5.
    /// </summary>
    [Theory]
    [InlineData(ELoopMode.ONCE, 0.5f, -1, 1), InlineData(ELoopMode.ONCE, 2, 0.5f, 2), InlineData(ELoopMode.ONCE, 9, 1, 3)]
    [InlineData(ELoopMode.LOOP, 3.5f, 1, 3), InlineData(ELoopMode.LOOP, 5, 0.5f, 5)]
    [InlineData(ELoopMode.PINGPONG, 4, 0.5f, 4), InlineData(ELoopMode.PINGPONG, 5.5f, 0, 5), InlineData(ELoopMode.PINGPONG, 7, 0.5f, 7)]
    public void Knows_any_moment(ELoopMode loop, float time, float way, float lastChange) {
        var mover = Mover(loop, delay: 1, length: 2, interval: 1);
        Assert.Equal((way, lastChange), (mover.GetInterpolationArg(time), mover.GetLastTime(time)));
    }

    [Fact]
    public void Every_ease_leads_to_the_end_of_every_length() {
        foreach (var mover in (UIAnimatorMovement[])[Mover(delay: 0.1f), Mover(delay: 4), Mover(ELoopMode.LOOP, 0.6f, interval: 1)])
            foreach (var ease in Enum.GetValues<EaseType>())
                for (int i = 1; i < 60; i++) {
                    (mover.EaseTypes, mover.length, mover.Transform.LocalPosition) = ([ease], i * 0.037f, default);
                    // For the loop, the third pass ends 3 lengths and 2 s after the delay, so half
                    // a second more lies in the interval that follows.
                    mover.Animate(mover.GetLastTime(mover.delay + 3 * mover.length + 2.5f));        // a rounding beyond it, now and then
                    Assert.Equal(100, mover.Transform.LocalPosition.X, 0.5f);
                }
    }

    [Fact]
    public void Several_of_a_kind_share_their_target() {
        var element = new SceneObject("element", canvas.Transform);
        UIAnimatorScale first = Add<UIAnimatorScale>(element), later = Add<UIAnimatorScale>(element);
        (first.InitialScale, first.TargetScale, first.length) = (new(2), new(3), 1);
        (later.InitialScale, later.TargetScale, later.length, later.delay) = (new(5), new(6), 1, 2);
        var all = element.Add<UIAnimatorTotalCommander>();
        float Scale() => element.Transform.LocalScale.X;
        all.PlayAll();
        Assert.Equal((2, 3f, true), (Scale(), all.GetAnimationLength(), all.IsPlaying));
        // At 1.5 s the first is through and the second still waits until 2 s, so the scale must
        // stay at 3 and not jump to 5.
        foreach (var (time, scale) in new[] { (-1f, 2f), (0.5f, 2.5f), (1.5f, 3), (2.5f, 5.5f), (9, 6) }) {
            all.SimulateAll(time);
            Assert.Equal(scale, Scale(), 3);
        }
        first.DestroyNow();
        all.FinishAll();
        Assert.Equal((6, false), (Scale(), all.IsPlaying));
    }

    [Fact]
    public void Each_kind_moves_what_it_names() {
        var element = new SceneObject("element", canvas.Transform);
        var image = element.Add<Image>();
        (image.Rect.Size, image.Rect.AnchoredPosition) = (new(10, 10), new(7, 3));

        var alpha = Add<UIAnimatorAlpha>(element);
        (alpha.InitAlpha, alpha.TargetAlpha) = (0, 1);
        alpha.Animate(0.25f);
        // The test adds no UIGroup itself; the alpha has to be found on one all the same.
        Assert.Equal(0.5f, element.Get<UIGroup>()!.Alpha);

        var colour = Add<UIAnimatorColor>(element);
        colour.TargetColor = Colour.White;
        colour.InterpolateMode = EInterpolateMode.IndependentEase;
        colour.EaseTypes = [EaseType.Linear, EaseType.InQuad, EaseType.InCubic, EaseType.Linear];
        colour.Animate(0.25f);
        // Half way, each channel follows its own ease: 0.5, its square 0.25, its cube 0.125, and
        // 0.5 again.
        Assert.Equal(new Colour(0.5f, 0.25f, 0.125f, 0.5f), image.Colour);

        var size = Add<UIAnimatorRectSize>(element);
        // With stretched anchors the size also depends on the parent, yet the target size must
        // come out as the real one.
        image.Rect.SetAnchors(Vector2.Zero, Vector2.One);
        size.TargetSize = new(50, 20);
        size.Finish();
        Assert.Equal(new Vector2(50, 20), image.Rect.Size);
        // Anchors and place are put back because the slides below count from (7, 3).
        image.Rect.SetAnchors(new(0.5f), new(0.5f));
        image.Rect.AnchoredPosition = new(7, 3);

        var turn = Add<UIAnimatorRotation>(element);
        turn.RotateTo(new(0, 0, 90));
        turn.Finish();
        Assert.Equal(90, element.Transform.LocalEulerAngles.Z, 3);

        // This one gets its own element, since it switches the object off and the shared one is
        // still needed.
        var enable = Add<UIAnimatorSetEnable>();
        enable.TargetEnable = 1;
        enable.Animate(0.4f);
        Assert.False(enable.SceneObject.Active);
        enable.Finish();
        Assert.True(enable.SceneObject.Active);

        var slide = Add<UIAnimatorMovementRelative>(element);
        slide.RelativePosition = new(-40, 0, 0);
        slide.ResetToInitialState(false);               // as triggers do first
        Assert.Equal(new Vector2(7, 3), image.Rect.AnchoredPosition);
        slide.Play(true);                               // comes in from the left, to where it stands
        Assert.Equal(new Vector2(-33, 3), image.Rect.AnchoredPosition);
        Run(2);
        slide.Stop();
        // Stopping a relative slide puts the element back in its place, unlike the plain mover,
        // which stays where it was.
        Assert.Equal(new Vector2(7, 3), image.Rect.AnchoredPosition);

        // Wherever somebody has put it since, also while it was hidden half way.
        (slide.length, image.Rect.AnchoredPosition) = (0.2f, new(300, 100));
        void Show() {
            slide.ResetToInitialState(true);
            slide.Play(true);
        }
        Show();
        Assert.Equal(new Vector2(260, 100), image.Rect.AnchoredPosition);
        Run(5);
        Assert.Equal(new Vector2(300, 100), image.Rect.AnchoredPosition);
        Show();
        Run(1);
        (element.Active, image.Rect.AnchoredPosition) = (false, new(0, 50));
        element.Active = true;
        Show();
        Run(5);
        // The place set while it was hidden counts as the new one, not the half-way place of the
        // broken slide.
        Assert.Equal(new Vector2(0, 50), image.Rect.AnchoredPosition);
        // One brings it in and another takes it away, again and again; also when that one begins sooner than the first has ended.
        var away = Add<UIAnimatorMovementRelative>(element);
        (away.RelativePosition, away.CurrentPosAsTarget, away.length) = (new(0, -70, 0), false, 0.2f);
        for (int time = 0; time < 3; time++) {
            Show();
            // In the first round the other begins after 0.1 s of 0.2 s. It must still count from
            // (0, 50), and so end at 50 - 70 = -20 with nothing left of the sideways shift.
            Run(time == 0 ? 1 : 5);
            away.Play(true);
            Run(5);
            Assert.Equal(new Vector2(0, -20), image.Rect.AnchoredPosition);
        }
        Show();
        Run(5);
        Assert.Equal(new Vector2(0, 50), image.Rect.AnchoredPosition);
        var lean = Add<UIAnimatorRotationRelative>(element);
        (lean.RelativeRotation, lean.length) = (new(0, 0, 20), 0.2f);
        foreach (float angle in (ReadOnlySpan<float>)[90, 30]) {
            element.Transform.LocalEulerAngles = new(0, 0, angle);
            lean.ResetToInitialState(false);
            lean.Play(true);
            Run(5);
            Assert.Equal(angle, element.Transform.LocalEulerAngles.Z, 0.01f);
        }

        UIRect from = new SceneObject("from", canvas.Transform).Add<UIRect>(), to = new SceneObject("to", canvas.Transform).Add<UIRect>();
        (from.AnchoredPosition, to.AnchoredPosition) = (new(-20, 0), new(20, 60));
        var between = Add<UIAnimatorMovementTransform>(element);
        (between.InitialTransform, between.TargetTransform) = (from, to);
        between.Animate(0.25f);
        Assert.Equal(new Vector2(0, 30), image.Rect.AnchoredPosition);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_bar_that_slides_away_comes_back_to_its_place_whatever_the_window_does(bool isAwayFirst) {
        var bar = new SceneObject("bar", canvas.Transform);
        var rect = bar.Add<UIRect>();
        rect.AnchoredPosition = new(0, 50);
        UIAnimatorMovementRelative back = Add<UIAnimatorMovementRelative>(bar), away = Add<UIAnimatorMovementRelative>(bar);
        (back.RelativePosition, back.length) = (new(0, -70, 0), 0.2f);
        (away.RelativePosition, away.CurrentPosAsTarget, away.length) = (new(0, -70, 0), false, 0.2f);
        for (int time = 0; time < 3; time++) {
            foreach (var one in isAwayFirst ? [away, back] : new[] { back, away, back }) {
                one.Play(true);
                Run(5);
                Assert.Equal(one == back ? 50 : -20, rect.AnchoredPosition.Y, 0.01f);
                // A tiny shift, as rounding may give, must not pass for a new place: after sliding
                // away, the bar would otherwise come back to -20. Nine of them add up to 0.0018,
                // well within the tolerance.
                rect.AnchoredPosition += new Vector2(0, 0.0002f);
            }
        }
    }

    [Fact]
    public void A_row_that_slides_in_ends_where_its_list_has_put_it_meanwhile() {
        var list = new SceneObject("list", canvas.Transform).Add<ScrollView>();
        list.Content = new SceneObject("content", list.Transform).Add<UIRect>();
        var row = new SceneObject("row", list.Content).Add<UIRect>();
        var slide = Add<UIAnimatorMovementRelative>(row.SceneObject);
        (slide.RelativePosition, slide.length) = (new(-40, 0, 0), 0.3f);
        foreach (float place in (ReadOnlySpan<float>)[0, -60, -660]) {
            row.AnchoredPosition = new(0, place);
            slide.Play(true);
            Run(1);
            row.AnchoredPosition = new(0, place - 20);  // another one before it is higher
            Run(5);
            Assert.Equal(new Vector2(0, place - 20), row.AnchoredPosition);
            row.AnchoredPosition = new(0, place - 60);
            // The slide is already over here, so Finish must leave the row where the list has put
            // it since.
            slide.Finish();
            Assert.Equal(new Vector2(0, place - 60), row.AnchoredPosition);
        }
    }

    [Fact]
    public void A_thousand_cost_no_memory_in_a_frame() {
        for (int i = 0; i < 1000; i++) {
            var mover = Mover(ELoopMode.PINGPONG, length: 3);
            mover.EaseTypes = [(EaseType)(i % 31)];
            mover.Play(true);
        }
        // Gets the start and the first change of state over before the measuring. With a length of
        // 3 s, all are then well inside their first pass.
        Run(3);
        Assert.Equal(0, LeastAllocated(static () => App.RunFrames(1, 0.01f)));
    }

    [Fact]
    public void Whoever_hears_that_one_has_ended_may_play_all_again() {
        var element = new SceneObject("element", canvas.Transform);
        var all = element.Add<UIAnimatorTotalCommander>();
        int plays = 0;
        for (int i = 0; i < 3; i++) {
            var one = Add<UIAnimatorScale>(element);
            one.length = 0.3f;
            one.OnStateChanged = (_, _, to) => {
                if (to != EState.STOP) return;
                plays++;
                // PlayAll also restarts those still running, which report STOP and so call this
                // again from within; that must not go on without end.
                all.PlayAll();
            };
        }
        element.Get<UIAnimatorScale>()!.Play(true);
        Assert.True(all.IsPlaying);                     // though nobody has asked for the others yet
        Run(50);
        Assert.True(all.IsPlaying);
        // 5 s hold about sixteen runs of 0.3 s. Fewer than 10 plays would mean that it died out,
        // more than 100 that the restarts set each other off.
        Assert.InRange(plays, 10, 100);
    }
}
