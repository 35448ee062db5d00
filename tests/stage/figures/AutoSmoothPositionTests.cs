/*
 * Checks smoothed movement: one mover, the manager that steps it and the walk that feeds it
 * points. The constructor lets a second go by before the mover exists, so time does not start at
 * zero. Pass runs frames and steps the manager after each, while RunFrames alone lets time go by
 * without a step, and some tests need that difference.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Stage;

public sealed class AutoSmoothPositionTests : EngineTest {
    static AutoSmoothPositionManager Manager => AutoSmoothPositionManager.Instance;

    readonly AutoSmoothPosition mover;

    public AutoSmoothPositionTests() {
        App.RunFrames(1, 1);
        mover = new SceneObject("Mover").Add<AutoSmoothPosition>();
        App.RunFrames(1, 0.01f);
    }

    void Pass(float seconds) {
        int frames = (int)MathF.Ceiling(seconds / 0.1f);                    // a longer frame is cut
        for (int i = 0; i < frames; i++) {
            App.RunFrames(1, seconds / frames);
            Manager.LateUpdate();
        }
    }

    void At(float x) => Assert.Equal(x, mover.Transform.Position.X, 1e-3f);

    [Fact]
    public void It_arrives_in_time_and_a_new_target_costs_no_frame() {
        mover.Set(5, 0, 0, 0);
        At(5);
        Assert.False(mover.NeedsTick);
        mover.Set(7, 0, 0, 1);
        Pass(0.5f);
        At(6);
        App.RunFrames(1, 0.02f);
        mover.Set(10, 0, 0, 0.98f);                     // the window begins at the last step
        Pass(0.04f);
        // 0.02 seconds had gone by unstepped when the target was set, so the window is 0.02 + 0.98
        // = 1 second long and 0.06 of it is over.
        At(6 + 4 * 0.06f);
        mover.ApplyDelta(1, 0, 0, 1);
        mover.ApplyDelta(1, 0, 0, 1);
        Pass(2);
        // Deltas add to the target and not to the place reached so far: 10 + 1 + 1.
        At(12);
        Assert.False(mover.IsSmoothing);
        mover.StartWalkMode(-50, 0, 0, 0, 0, 0, 2, 0.4f);
        Pass(1.2f);
        At(6);
        // Disabling drops the walk, so the mover neither goes on in the meantime nor catches up
        // when it is enabled again.
        mover.Enabled = false;
        Pass(3);
        At(6);
        mover.Enabled = true;
        mover.Get(out float x, out _, out _);
        Assert.Equal(6, x, 1e-3f);
    }

    [Fact]
    public void Who_comes_out_of_a_pool_goes_on_from_his_new_place() {
        var copy = mover.SceneObject.CopyForReuse();
        Serve(5);
        copy.Active = false;
        copy.Renew();
        copy.Active = true;
        Serve(9);

        // The delta must count from the place just given. A target left from the first use would
        // show in the second, which has to end at 10.
        void Serve(float x) {
            copy.Transform.Position = new(x, 0, 0);
            Pass(0.1f);
            copy.Get<AutoSmoothPosition>()!.ApplyDelta(1, 0, 0, 0);
            Assert.Equal(x + 1, copy.Transform.Position.X);
        }
    }

    [Fact]
    public void A_walk_asks_for_its_next_point_twice_in_each_smoothing() {
        var walk = new WalkMode();
        walk.Start(default, new(10, 0, 0), 2, 0.2f);
        int asked = 0;
        for (float last = -1; walk.isValid; ) {
            App.RunFrames(1, 0.05f);
            walk.TickPosition(mover);
            mover.Get(out float x, out _, out _);
            // The manager is not stepped here, so Get changes only when the walk sets a new point.
            // Points come every 0.1 seconds, half the smoothing of 0.2, which makes 20 in 2
            // seconds.
            if (x != last) asked++;
            last = x;
        }
        Assert.InRange(asked, 20, 21);
        mover.Get(out float end, out _, out _);
        Assert.Equal(10, end);
    }

    sealed class Steps(Action onTick) : ITickable {
        public int Left = 1, Done;
        public bool NeedsTick => Left > 0;
        public void Tick() { Done++; Left--; onTick(); }
        public void OnRemovedFromManager() { }
    }

    [Fact]
    public void Who_leaves_in_the_middle_of_a_frame_takes_nobodys_turn() {
        Steps first = new(() => { }), gone = new(() => { }), last = null!;
        // Declared before it is assigned because its own action refers to it. It is registered
        // after gone and yet must run before it, as gone gets no tick; first must still have its
        // turn after both are removed.
        last = new(() => { Manager.Unregister(last); Manager.Unregister(gone); });
        foreach (var item in (Steps[])[first, gone, last]) Manager.Register(item);
        mover.Set(1, 0, 0, 1);
        mover.SceneObject.Destroy();
        Pass(0.1f);
        Pass(0.1f);
        Assert.Equal((1, 0, 1), (first.Done, gone.Done, last.Done));
    }
}
