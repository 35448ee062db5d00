/*
 * Plays clips on parts through the public animator and checks the matrices that the shaders read,
 * the nodes that hang on bones, and how loading, failing and leaving behave. A test makes parts
 * with Files, which also decides when their data arrives, then runs frames and reads the pose with
 * Files.Drawn. The animation manager and its settings are shared instances, so tests that change
 * settings put them back in a finally block. At the end no lent memory may be outstanding.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.DOTSAnimation;

namespace Stage.Tests.Animation;

public sealed class AnimatorTests : EngineTest {
    /// <summary>
    /// Indices into the bone names of "arm.vskf". The hand stands before its parent, the arm, so a
    /// pose computed in plain index order would come out wrong.
    /// </summary>
    const int Hand = 0, Arm = 1;

    readonly Files files;

    /// <summary>
    /// Made in the constructor body, which runs after the base constructor. A field initializer
    /// would run before it, and Files already starts the animation manager.
    /// </summary>
    public AnimatorTests() => files = new();

    public override void Dispose() {
        files.Dispose();
        base.Dispose();
        // Checked last, when the manager and the engine have both been taken down and had their
        // chance to give memory back.
        Assert.Equal(0, files.Lent);
    }

    /// <summary>
    /// Freezes a part at a known time of a clip. Play comes first because the time is meant for the
    /// clip that begins.
    /// </summary>
    static void Hold(DOTSAnimator animator, string clip, float time) {
        animator.Play(clip);
        animator.SetTime(time);
        animator.Pause();
        App.RunFrames(2);
    }

    [Fact]
    public void Shaders_read_the_pose_of_the_clip_and_tools_follow_the_hand() {
        var tool = new SceneObject("Grip").Transform;
        var part = files.Part(nodes: new() { ["Grip"] = tool });
        Hold(part, "raise.vacf", 1);
        Assert.True(part.CheckLoaded("raise.vacf"));
        // "raise" turns the arm by 90 degrees in 2 seconds, so 1 second gives 45. The arm turns
        // about the origin, which leaves its matrix without a shift.
        var (place, degrees) = Files.Drawn(part, Arm);
        Assert.Equal(45, degrees, 0.01f);
        Assert.True(Vector3.Distance(default, place) < 1e-4f);
        Assert.Equal(45, Files.Drawn(part, Hand).Degrees, 0.01f);        // it turns with the arm, about the shoulder
        // The grip is 2 metres above the arm's origin; turned by 45 degrees that is (-2 sin 45, 2
        // cos 45), or -1.414 and 1.414.
        Assert.True(Vector3.Distance(new(-MathF.Sqrt(2), MathF.Sqrt(2), 0), tool.LocalPosition) < 1e-3f);

        part.InitAnimatorAsync("arm.vskf", null);       // again, as with each other mesh: it plays on
        App.RunFrames(1);
        Assert.Equal(45, Files.Drawn(part, Arm).Degrees, 0.01f);
        part.Play("wave.vacf");
        // Speed 0 keeps the time where it is set. In a clip of one second 1.5 wraps to 0.5, half
        // of 30 degrees.
        part.SetSpeed(0);
        part.SetTime(1.5f);                             // of the clip that begins, which takes a second
        App.RunFrames(2);
        Assert.Equal(15, Files.Drawn(part, Arm).Degrees, 0.01f);

        files.All["still.vacf"] = Files.Pose(60, "Arm");                // no length at all
        part.Play("still.vacf");
        App.RunFrames(2);
        Assert.Equal(60, Files.Drawn(part, Arm).Degrees, 0.01f);
    }

    [Fact]
    public void Parts_that_move_alike_take_over_a_pose_and_go_on_alone() {
        var tool = new SceneObject("Grip").Transform;
        DOTSAnimator body = files.Part(), coat = files.Part(nodes: new() { ["Grip"] = tool });
        // Moves the hand alone, so a coat playing it must not inherit the turned arm of the body.
        files.All["nod.vacf"] = Files.Clip(1, 30, "Hand");
        // Both parts get clip and time before a frame runs, so they are in the same state when the
        // poses are worked out.
        void HoldBoth(string ofBody, string ofCoat, float time) {
            foreach (var (part, clip) in new[] { (body, ofBody), (coat, ofCoat) }) {
                part.Play(clip);
                part.SetTime(time);
                part.Pause();
            }
            App.RunFrames(2);
        }
        HoldBoth("raise.vacf", "raise.vacf", 1);
        // Compared without tolerance: parts with the same skeleton, clip and time must get
        // identical numbers.
        Assert.Equal(Files.Drawn(body, Arm), Files.Drawn(coat, Arm));
        Assert.Equal(45, Files.Drawn(coat, Hand).Degrees, 0.01f);
        Assert.True(Vector3.Distance(new(-MathF.Sqrt(2), MathF.Sqrt(2), 0), tool.LocalPosition) < 1e-3f);

        HoldBoth("raise.vacf", "nod.vacf", 0.5f);       // its arm hangs again
        // At half a second the body's arm is at 22.5 degrees. The coat's hand is at 15, and its
        // arm must be back at 0 rather than keep the pose it shared before. The three differences
        // together must stay under 0.03.
        Assert.Equal((22.5f, 0, 15), (Files.Drawn(body, Arm).Degrees, Files.Drawn(coat, Arm).Degrees, Files.Drawn(coat, Hand).Degrees), (a, b) =>
            Math.Abs(a.Item1 - b.Item1) + Math.Abs(a.Item2 - b.Item2) + Math.Abs(a.Item3 - b.Item3) < 0.03f);
    }

    [Fact]
    public void Steps_that_are_timed_and_a_load_beside_them_leave_the_pose_as_it_is() {
        var part = files.Part();
        var settings = DOTSAnimationManagerSettings.Instance;
        // Turns on the timing that StepSeconds reports below. The extra matrix and job work runs
        // beside the real steps and must not alter their result.
        DOTSAnimationManager.Instance!.Updater.MeasuresSteps = true;
        (settings.EnableMatrixTest, settings.MainThreadMatrixCalculationRepeatCount) = (true, 1);
        (settings.TestJobParallelCount, settings.TestJobCalculationCount) = (100, 10);
        try { Hold(part, "raise.vacf", 1); } finally { settings.EnableMatrixTest = false; }
        Assert.Equal(45, Files.Drawn(part, Arm).Degrees, 0.01f);
        var (times, poses, bones) = DOTSAnimationManager.Instance.Updater.StepSeconds;
        Assert.True(times > 0 && poses > 0 && bones > 0);
    }

    [Fact]
    public void Parts_begin_together_and_who_comes_late_catches_up() {
        // From here on, data comes when Deliver is called; the three parts wait for their
        // skeletons.
        files.AreHere = false;
        DOTSAnimator body = files.Part(), coat = files.Part(), hat = files.Part("hat.vskf");
        body.AddChildAnimator(coat);
        body.AddChildAnimator(hat);
        files.Deliver("arm.vskf");
        body.Play("wave.vacf");                         // another one replaces it before it has come
        body.Play("raise.vacf");
        // The clip that was replaced arrives first. It must not count as the awaited one, so the
        // body is still not loaded.
        files.Deliver("wave.vacf");
        App.RunFrames(2);
        Assert.False(body.CheckLoaded(null));
        files.Deliver("raise.vacf");
        App.RunFrames(3);
        Assert.NotEqual(0, body.Proxy!.AnimationTime);
        // Exactly equal: body and coat got their clip in the same delivery and began in the same
        // frame. The missing hat holds neither of them up.
        Assert.Equal(body.Proxy.AnimationTime, coat.Proxy!.AnimationTime);
        Assert.False(body.CheckLoaded("raise.vacf"));   // without its hat it isn't whole
        // The hat gets the same bones under its own name. It joins late and must reach the body's
        // time, not begin at 0.
        files.All["hat.vskf"] = files.All["arm.vskf"];
        files.Deliver("hat.vskf");
        App.RunFrames(2);
        Assert.Equal(body.Proxy.AnimationTime, hat.Proxy!.AnimationTime, 1e-3f);
        Assert.True(body.CheckLoaded("raise.vacf"));
    }

    [Fact]
    public void Bad_files_leave_everybody_as_they_were() {
        var part = files.Part();
        Hold(part, "raise.vacf", 1);
        byte[] whole = files.All["wave.vacf"];
        files.All["other.vacf"] = Files.Clip(1, 30, "Wing");
        // A copy, because the next line writes into the array and "wave.vacf" has to stay whole.
        files.All["lies.vacf"] = [.. whole];
        BitConverter.TryWriteBytes(files.All["lies.vacf"].AsSpan(12), int.MaxValue);
        files.All["names.vacf"] = Files.WithEndlessText(whole, "Arm");
        // Cuts the file after 5, 66, 127 bytes and so on, so that it ends in many different places
        // of its layout.
        for (int length = 5; length < whole.Length; length += 61) files.All[$"cut{length}.vacf"] = whole[..length];
        // The query runs while the loop below goes through it, so that loop must not add to
        // files.All: a changed dictionary ends its enumeration with an exception.
        var cuts = files.All.Keys.Where(static n => n.StartsWith("cut", StringComparison.Ordinal));
        foreach (string name in cuts.Append("lies.vacf").Append("names.vacf").Append("missing.vacf")) {
            part.Play(name);
            App.RunFrames(1);
            Assert.Contains(Errors, e => e.Contains(name, StringComparison.Ordinal));
            Errors.Clear();
            // The old clip is still held at 1 second. A load that fails leaves the pose alone
            // instead of clearing it.
            Assert.Equal(45, Files.Drawn(part, Arm).Degrees, 0.01f);
            Assert.True(part.CheckLoaded(null));        // nobody is hidden for that
        }
        part.Play("other.vacf");                        // for another skeleton: it stands at rest
        App.RunFrames(2);
        Assert.Equal(0, Files.Drawn(part, Arm).Degrees, 0.01f);
        files.All["names.vskf"] = Files.WithEndlessText(files.All["arm.vskf"], "Hand");
        // The first name is a clip handed in as a skeleton, the second a skeleton with a broken
        // text.
        foreach (string name in new[] { "wave.vacf", "names.vskf" }) {
            bool? isThere = null;
            part.InitAnimatorAsync(name, found => isThere = found);
            // Assert.False also fails on null, so this proves that the callback has already run
            // when the call returns.
            Assert.False(isThere);
            int asked = 0;
            // Asks again from inside the answer, at most three times. If the second answer came at
            // once too, asked would be 3 right after the first call; 1 means it was put off.
            void Ask() => part.InitAnimatorAsync(name, found => { if (!found && ++asked < 3) Ask(); });
            Ask();
            Assert.Equal(1, asked);                     // whoever tries again at once is answered later
            App.RunFrames(2);
        }
        Errors.Clear();
    }

    [Fact]
    public void Nobody_waits_for_a_part_that_has_no_clip_to_come() {
        files.AreHere = false;
        DOTSAnimator body = files.Part(), coat = files.Part(), sword = files.Part(), hat = files.Part();
        foreach (var part in new[] { coat, sword, hat }) body.AddChildAnimator(part);
        // Body and coat now name each other as children; looking for who is still missing must not
        // go round for ever.
        coat.AddChildAnimator(body);                    // not in a ring
        files.Deliver("arm.vskf");
        body.Play("raise.vacf");
        coat.Play("missing.vacf");
        sword.Play("wave.vacf");
        hat.Play("wave.vacf");
        body.Pause();
        body.SetSpeed(1);                               // as if it had begun: it goes on
        files.Deliver("raise.vacf");
        // No such name is in files.All, so the request is answered with an empty view. The coat
        // then has no clip to come and must not hold the body back.
        files.Deliver("missing.vacf");                  // this one fails
        Assert.Contains("missing.vacf", TakeError(), StringComparison.Ordinal);
        App.RunFrames(1);
        Assert.False(body.CheckLoaded("raise.vacf"));
        // Sword and hat both wait for "wave.vacf". Taking the sword away still leaves the hat, so
        // the body goes on waiting until that one is disposed.
        body.RemoveChildAnimator(sword);
        App.RunFrames(1);
        Assert.False(body.CheckLoaded("raise.vacf"));
        hat.Dispose();
        Assert.Contains("missing.vacf", TakeError(), StringComparison.Ordinal);
        App.RunFrames(2);
        Assert.True(body.CheckLoaded("raise.vacf"));
        Assert.NotEqual(0, body.Proxy!.AnimationTime);
        // The sword, no longer a child, gets its clip on its own.
        files.Deliver("wave.vacf");
        App.RunFrames(1);
        Assert.True(sword.CheckLoaded("wave.vacf"));
    }

    [Fact]
    public unsafe void Who_was_let_go_can_come_back_at_once_and_after_all_has_ended() {
        var part = files.Part();
        var renderer = part.Proxy!.Renderer.MeshRenderer;
        // Sets a part up again, plays a clip and checks that the pose really moves over the next
        // frames.
        void Comes(string clip) {
            part.InitAnimatorAsync("arm.vskf", null);
            part.Play(clip);
            App.RunFrames(1);
            float before = Files.Drawn(part, Arm).Degrees;
            // A part that isn't seen may fall behind with its pose, so the renderer is marked as
            // seen before each frame.
            for (int i = 0; i < 3; i++) {
                *renderer.SeenAt = Time.Frame;          // as a view does
                App.RunFrames(1);
            }
            Assert.NotEqual(before, Files.Drawn(part, Arm).Degrees);
        }
        part.Play("raise.vacf");
        App.RunFrames(1);
        // No frame runs between Dispose and the new setup, so the part comes back while its
        // removal may still be under way.
        part.Dispose();
        Comes("raise.vacf");
        new SceneObject("another").Add<DOTSAnimationManager>();         // one is enough
        Comes("wave.vacf");

        // Ends the manager that the part belongs to and starts another, in which just the new part
        // is registered.
        DOTSAnimationManager.Instance!.Release();
        DOTSAnimationManager.Initialize();
        var other = files.Part();
        // Calls on a part whose manager is gone must do no harm: it gets no proxy and isn't
        // counted. Setting it up again inside Comes brings it into the new manager.
        part.SetTime(1);
        part.Play("raise.vacf");
        App.RunFrames(1);
        Assert.Null(part.Proxy);
        Assert.Equal(1, DOTSAnimationManager.Instance.Updater.UpdateCount);
        Comes("raise.vacf");
        part.Dispose();
        App.RunFrames(1);
        Assert.Same(other.Proxy, Assert.Single(DOTSAnimationManager.Instance.Updater.Proxies));
    }

    [Fact]
    public void Every_moment_is_told_while_somebody_wants_to_hear_of_them() {
        var settings = DOTSAnimationManagerSettings.Instance;
        var (part, told) = (files.Part(), new List<int>());
        // Throws on the first event; the error must be reported, and the other 69 must still be
        // told.
        part.Proxy!.EventCallback = (value, _) => {
            told.Add(value);
            if (value == 0) throw new InvalidOperationException("the first one");
        };
        // An event before the start of a clip is refused with an error and never told.
        part.Proxy.Controller.RegisterEvent(new() { NormalizeTime = -1 });
        Assert.Contains("before its start", TakeError(), StringComparison.Ordinal);
        // Each spans the whole clip, from the default start 0 to 1, so all 70 fall due in the
        // single frame below.
        for (int i = 0; i < 70; i++) part.Proxy.Controller.RegisterEvent(new() { NormalizeEndTime = 1, IsContinuousTrigger = true, Value1 = i });
        settings.EnableAnimationEvents = true;
        try {
            part.Play("raise.vacf");
            App.RunFrames(1);
        } finally { settings.EnableAnimationEvents = false; }
        Assert.Contains("the first one", TakeError(), StringComparison.Ordinal);
        Assert.Equal(Enumerable.Range(0, 70), told);
        // With the events switched off the clip plays on, but nothing more may be told.
        App.RunFrames(2);
        Assert.Equal(70, told.Count);
    }

    [Fact]
    public void Files_beside_the_program_are_there_at_once() {
        // A real folder beside the program, since with asynchronous loading off the data comes
        // from disk and not from Files.
        string root = Path.Combine(Folders.Shipped, "bones-of-a-test");
        void Put(string name, string as_) {
            Directory.CreateDirectory(Path.GetDirectoryName(Path.Combine(root, as_))!);
            File.WriteAllBytes(Path.Combine(root, as_), files.All[name]);
        }
        Put("arm.vskf", "arm.vskf");
        // Stored in the folder "man" but played as "man_raise.vacf", so finding the folder is up
        // to the loading code.
        Put("raise.vacf", "man/man_raise.vacf");
        DOTSAnimationManagerSettings.Instance.allowAsyncLoading = false;
        try {
            var part = new DOTSAnimator(new SceneObject("part").Add<MeshRenderer>(), "part");
            part.InitAnimatorAsync("arm.vskf", null, "Assets/Any/DOTSAnimationInfo/bones-of-a-test", "bones-of-a-test");
            Hold(part, "man_raise.vacf", 1);
            Assert.Equal(45, Files.Drawn(part, Arm).Degrees, 0.01f);
            // The steps upwards would lead out of the content folder; the name must be refused
            // with an error.
            part.Play("../../../man_raise.vacf");
            Assert.Contains("outside of the content", Errors[0], StringComparison.Ordinal);
            Errors.Clear();
        } finally {
            // The setting and the folder both outlive the test, so they are restored even when it
            // fails.
            DOTSAnimationManagerSettings.Instance.allowAsyncLoading = true;
            Directory.Delete(root, true);
        }
    }

    [Fact]
    public void Ten_thousand_come_at_once_and_leave_while_they_are_moved() {
        var all = Enumerable.Range(0, 10_000).Select(_ => files.Part()).ToList();
        foreach (var part in all) part.Play("wave.vacf");
        App.RunFrames(2);
        var manager = DOTSAnimationManager.Instance!;
        Assert.Equal(10_000, manager.Updater.UpdateCount);
        // Called outside of a frame so that jobs are under way while half of the parts are
        // disposed. Memory those jobs read must not vanish under them.
        manager.Updater.Update(0.1f);                   // its jobs run now
        for (int i = 0; i < all.Count; i += 2) all[i].Dispose();
        App.RunFrames(2);
        Assert.Equal(5000, manager.Updater.UpdateCount);
        // The even ones have left, so number 1 is a survivor and must still have its own matrices.
        Hold(all[1], "raise.vacf", 1);
        Assert.Equal(45, Files.Drawn(all[1], Arm).Degrees, 0.01f);
        // A frame with 5000 parts must not allocate managed memory.
        Assert.Equal(0, LeastAllocated(static () => App.RunFrames(1)));
    }

    [Fact]
    public void A_file_is_loaded_once_and_stays_for_a_while() {
        var loader = DOTSAnimationManager.Instance!.Loader;
        files.AreHere = false;
        var told = new List<DataFileHandle>();
        // Two requests for one name share a handle, and each counts as a use of its own.
        var (first, second) = (loader.LoadDataAsync("wave.vacf", told.Add), loader.LoadDataAsync("wave.vacf", told.Add));
        // Gives back one of the two uses while the file is still awaited. The load goes on, and
        // both callbacks are answered.
        loader.UnloadProxyData(first);                  // before it is there
        files.Deliver("wave.vacf");
        Assert.Equal([first, first], told);
        Assert.Same(first, second);
        // The last use ends here, yet an unforced Recycle keeps the file for a while, so it can be
        // asked for again without a load.
        loader.UnloadProxyData(second);
        loader.Recycle();
        Assert.True(loader.IsExisted("wave.vacf"));
        Assert.Same(first, loader.LoadDataAsync("wave.vacf", null));    // and lives again
        // Even a forced Recycle leaves it, because it is in use again; the next line still finds
        // one to remove.
        loader.Recycle(bForce: true);
        // The suffix matches regardless of case. The name is forgotten at once, but the clip's
        // memory stays until its user gives it back, which brings Lent to 0.
        Assert.Equal(1, loader.UnloadAndRecycleAllByPathSuffix(".VACF"));
        Assert.False(loader.IsExisted("wave.vacf"));
        Assert.True(first.Clip.IsValid);                // jobs may still read it
        loader.UnloadProxyData(first);
        Assert.Equal(0, files.Lent);
    }
}
