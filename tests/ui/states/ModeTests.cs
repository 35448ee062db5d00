/*
 * Checks that one call to the static UIModeSwitchManager reaches the registered units and sums up
 * their outcomes in a single result of status, target index and failure code. Units are either
 * real scene objects made by Group or the Unit adapter, which runs a delegate. The manager's state
 * is shared, so the constructor resets it before each test.
 */
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using static Client.UI.GameOperatingMode;
using static Client.UI.UISwitchApplyStatus;
using static Client.UI.UISwitchFailureCode;

namespace Client.Tests;

/// <summary>One call changes everything that looks otherwise on phones.</summary>
public sealed class ModeTests : EngineTest {
    sealed class Unit(Action<GameOperatingMode> apply) : IUIModeSwitchable {
        public void ApplyMode(GameOperatingMode mode) => apply(mode);
        public EngineObject[] GetUndoTargets() => [];
    }

    public ModeTests() => UIModeSwitchManager.ResetForEditor();

    /// <summary>
    /// Adds the graphic group before the mode group, so that it is already there when the mode
    /// group arrives. Without it the unit has nothing to switch, which is reported as
    /// MissingTarget.
    /// </summary>
    static UIModeSwitchGroup Group(bool hasGroup = true, params string[] names) {
        var o = new SceneObject("unit");
        if (hasGroup) o.Add<UIGraphicSwitchGroup>().stateNames = names;
        return o.Add<UIModeSwitchGroup>();
    }

    [Fact]
    public void Units_take_the_mode_and_say_what_became_of_it() {
        var whole = Group();
        Assert.Equal(new(Applied, 0, None), UIModeSwitchManager.SetModeWithResult(PCMode));
        var bare = Group(hasGroup: false);
        Assert.Equal(new(Failed, 0, MissingTarget), UIModeSwitchManager.SetModeWithResult(PCMode));
        // Mode 0 is turned down before it replaces anything: the next line still finds PCMode,
        // explicitly set.
        Assert.Equal(new(NotApplicable, 0, InvalidState), UIModeSwitchManager.SetModeWithResult(0));
        Assert.Equal((PCMode, true), (UIModeSwitchManager.CurrentMode, UIModeSwitchManager.IsModeExplicit));
        bare.SceneObject.Destroy();
        Group(names: "desk");
        App.RunFrames(1);
        // MobileMode is reported with index 1, while a group with the single name "desk" has only
        // index 0. The unit without a target is destroyed beforehand, so its MissingTarget cannot
        // be the failure seen here.
        Assert.Equal(new(Failed, 1, InvalidState), UIModeSwitchManager.SetModeWithResult(MobileMode));
    }

    [Fact]
    public void A_unit_that_fails_or_asks_for_a_mode_itself_harms_nobody() {
        var seen = new List<GameOperatingMode>();
        UISwitchApplyResult inner = default;
        UIModeSwitchManager.Register(new Unit(mode => { if (mode == PCMode) inner = UIModeSwitchManager.SetModeWithResult(MobileMode); }));
        // Registered ahead of the recording unit, so that the recorder gets PCMode only if the
        // exception is caught and the round goes on.
        UIModeSwitchManager.Register(new Unit(_ => throw new InvalidOperationException("broken")));
        UIModeSwitchManager.Register(new Unit(seen.Add));
        Assert.Equal(new(Failed, 0, UnexpectedException), UIModeSwitchManager.SetModeWithResult(PCMode));
        Assert.Equal((new(Deferred, 0, ReentrantConflict), MobileMode), (inner, UIModeSwitchManager.CurrentMode));
        // The list ends with PCMode although CurrentMode is already MobileMode: the deferred wish
        // has changed the current mode but has not been handed to this unit after PCMode.
        Assert.Equal([MobileMode, PCMode], seen);
    }

    /// <summary>
    /// The index tells which result survived, 1 for the first and 2 for the second. Together the
    /// rows rank Unverified below NotApplicable, then Unchanged, then Applied, with Failed and
    /// Deferred above Applied; on a tie the first stays.
    /// </summary>
    [Theory]
    [InlineData(Applied, Failed, 2)]
    [InlineData(Unchanged, Applied, 2)]
    [InlineData(Unchanged, NotApplicable, 1)]
    [InlineData(Unverified, NotApplicable, 2)]
    [InlineData(Deferred, Applied, 1)]
    [InlineData(Failed, Failed, 1)]
    public void What_says_more_stays(UISwitchApplyStatus first, UISwitchApplyStatus second, int index) =>
        Assert.Equal(index, new UISwitchApplyResult(first, 1, None).Combine(new(second, 2, None)).TargetIndex);
}
