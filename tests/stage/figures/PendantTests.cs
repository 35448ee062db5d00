/*
 * Checks a pendant that follows a bone of a figure, and its flight out and back. Numbers go to the
 * driver through one shared array: a test fills it and then calls the driver method that reads it,
 * so the order of these two matters. The constructor prepares figure, bone and driver, and Tick,
 * or the manager's LateUpdate, then moves the pendant. Dispose gives the driver back and clears
 * the static array reference.
 */
using System.Numerics;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Stage;

public sealed class PendantTests : EngineTest {
    sealed class Numbers : LuaArrAccess {
        public readonly double[] Values = new double[18];
        public override double GetDouble(int index) => Values[index];
        /// <summary>
        /// Writes from index 1, so slot 0 stays unused and up to 17 values fit. Slots beyond the
        /// given values keep what an earlier call left there.
        /// </summary>
        public void Set(params double[] values) => values.CopyTo(Values, 1);
    }

    readonly Numbers numbers = new();
    readonly PendantFollowDriver driver = PendantFollowDriver.Acquire();
    readonly Transform pendant;
    readonly SceneObject figure;
    readonly RD_VisibleBase visual;
    readonly int hand;

    public PendantTests() {
        PendantFollowDriver.SetShareValue(numbers);
        (pendant, figure) = (new SceneObject("Pendant").Transform, new("Figure"));
        visual = figure.Add<RD_VisibleBase>();
        visual.m_kBoneTransList = [new SceneObject("Hand", figure.Transform).Transform];
        (visual.m_bEnable2DSimulation, hand) = (false, RD_Utils.m_kBindIndexMappingNameList.Count);
        // The constructor took the list's Count just before this, so hand is the index of the name
        // added here.
        RD_Utils.m_kBindIndexMappingNameList.Add("Hand");
        visual.OnGetFromPool();
        visual.Init();
        numbers.Set(2, 8, 4, 10);
        driver.InitDriver();
        // Written only after InitDriver has had its four numbers, because both calls read the same
        // first slots.
        numbers.Set(0, 0, 0);
        driver.SetFollowSource(visual, hand);
        driver.Activate(pendant);
    }

    public override void Dispose() {
        driver.Release();
        PendantFollowDriver.SetShareValue(null);
        base.Dispose();
    }

    [Fact]
    public void It_follows_the_bone_faster_and_faster_and_jumps_when_left_behind() {
        figure.Transform.Position = new(1, 0, 0);
        driver.Tick(0.1f, 1);
        Assert.Equal(0.1f, pendant.Position.X, 1e-4f);  // speed 1 of the 3.35 that it wants
        figure.Transform.Position = new(9, 0, 0);
        driver.Tick(0.1f, 1.1);
        // The gap is now 9 - 0.1 = 8.9 and is closed in one tick, where the first tick moved just
        // 0.1.
        Assert.Equal(9, pendant.Position.X, 1e-4f);
        pendant.Forward = new(0.3f, 0, 1);
        driver.Tick(0.1f, 1.2);
        Assert.Equal(0.3f / MathF.Sqrt(1.09f), pendant.Forward.X, 1e-4f);       // near enough to where the figure looks
        // From here on the pendant loses its bone, then the whole figure, and then gets a target
        // that isn't a number. It must stay at 9 through all of it.
        figure.Transform.Child(0).SceneObject.Destroy();
        driver.Tick(0.1f, 1.3);
        figure.Destroy();
        driver.Tick(0.1f, 1.4);
        driver.SetManualTarget(float.NaN, 0, 0);
        driver.Tick(0.1f, 1.5);
        Assert.Equal(9, pendant.Position.X, 1e-4f);
    }

    [Fact]
    public void It_rests_once_the_scripts_have_ended_that_led_it() {
        figure.Transform.Position = new(9, 0, 0);
        AutoSmoothPositionManager.Instance.LateUpdate();
        Assert.Equal(9, pendant.Position.X, 1e-4f);
        // After this the manager no longer moves the pendant, so the figure's step to x 1 leaves
        // it at 9.
        AutoSmoothPositionManager.Instance.ForgetScripts();
        figure.Transform.Position = new(1, 0, 0);       // it serves somebody else
        AutoSmoothPositionManager.Instance.LateUpdate();
        Assert.Equal(9, pendant.Position.X, 1e-4f);
    }

    [Fact]
    public void It_flies_out_round_a_bend_and_back() {
        numbers.Set(0, 0, 0, 0, 0, 4, 0, Math.PI / 2, Math.PI, 1, 1, 0, 0, 0, 0, 3, 0);
        driver.StartPerform();
        // The delta is 0, so the flight goes by the absolute time, counted from the first tick at
        // 10. It is at x 4 just before 11.5 and comes straight back: x 2 at 12, done at 12.5.
        foreach (var (time, x, z) in new[] { (10, 0, 0), (10.5, 0f, 2f), (11.5 - 1e-4, 4f, 0f), (12, 2f, 0f) }) {
            driver.Tick(0, time);
            Assert.True(Vector3.Distance(pendant.Position, new(x, 0, z)) < 1e-2f, $"{time}: {pendant.Position}");
        }
        Assert.False(driver.IsPerformComplete());
        driver.Tick(0, 12.5);
        // The end of the flight isn't the end of the driver, which still wants ticks.
        Assert.True(driver.IsPerformComplete() && driver.NeedsTick);

        numbers.Set(0, 0, 0, 0, 0, 4, 0, 0, 0, 0, 0, 0.5, 0, 0, 2, 7, 1);
        // Clears the mark of the first flight before the second one starts.
        driver.ResetPerformComplete();
        driver.StartPerform();
        driver.Tick(0, 20);
        driver.Tick(0, 21);
        Assert.Equal(new(0, 0, 2), pendant.Position);
        driver.ClearFollowSource();                     // whoever waits for the end isn't left waiting
        Assert.True(driver.IsPerformComplete() && !driver.NeedsTick);
    }
}
