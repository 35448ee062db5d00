/*
 * Presses simulated keys and checks which named actions InputSystemManager reports, how bindings
 * are captured, swapped, stored and reloaded, and what hint text they give. The constructor builds
 * the action maps, loads them and lets Hear listen to the actions. Hear writes "+name" at a start,
 * "-name" at a normal end and "xname" at a blocked one into heard. Press plays keys and returns
 * that log as one string, and Capture wraps Press in a key capture. Captured bindings work only
 * after ApplyChangeKeyBinding, whose returned text can later be given to SwitchActionMap.
 */
using Client.UI;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using Vexmoor.InputSystem;

namespace Client.Tests;

public sealed class InputSystemTests : EngineTest {
    readonly InputSystemManager manager;
    readonly List<string> heard = [];

    public InputSystemTests() {
        var actions = new InputActions();
        Map("TQ5", ("Jump", "<Keyboard>/space"), ("Bag", "<Keyboard>/i"), ("Map", "<Keyboard>/ctrl+<Keyboard>/m"));
        // Dash and Turn share the Q key, so pressing it tells which of the two maps is on.
        Map("TQ5_Fashion", ("Dash", "<Keyboard>/q"));
        Map("TQ5_OldSchool", ("Turn", "<Keyboard>/q"));
        Map("TQ5_Fixed", ("Menu", "<Keyboard>/escape"));
        Map("TQ5_Pad", ("Jump", "<Gamepad>/south"));
        manager = new SceneObject().Add<InputSystemManager>();
        (manager.defaultSetting, manager.keyDisplayMappingAsset) = (actions, new());
        // The setting must be assigned before loading, and the names are asked for only
        // afterwards, so that the loaded actions get their listeners.
        manager.LoadInputActionAsset();
        foreach (string name in manager.GetAllActionName()) Hear(name);

        void Map(string name, params (string Name, string Keys)[] all) =>
            actions.Maps.Add(new() { Name = name, Actions = [.. all.Select(static a => new InputAction(a.Name, a.Keys))] });
    }

    void Hear(string name) {
        manager.AddInputAction(name, InputEventType.Start, isBlocked => heard.Add("+" + name));
        manager.AddInputAction(name, InputEventType.Canceled, isBlocked => heard.Add((isBlocked ? "x" : "-") + name));
    }

    /// <summary>
    /// Keys go down one per frame in the given order and come up in the same order, so modifiers
    /// named first are also released first. Three keys take six frames. The log is cleared at the
    /// start and holds only what these keys caused.
    /// </summary>
    string Press(params Key[] keys) {
        heard.Clear();
        foreach (var key in keys) { SimulatedInput.Press(key); App.RunFrames(1); }
        foreach (var key in keys) { SimulatedInput.Release(key); App.RunFrames(1); }
        return string.Join(' ', heard);
    }

    (string? Text, int Code, string? Other) Capture(string action, params Key[] keys) {
        (string?, int, string?) result = ("none", -1, null);
        // The starting value ("none", -1, null) matches no expected answer, so a callback that
        // does not run during the press fails the test.
        manager.StartKeyCapture(action, (text, code, other) => result = (text, code, other));
        Press(keys);
        return result;
    }

    [Fact]
    public void The_player_binds_keys_anew_and_they_come_back_with_the_text() {
        manager.StartChangeKeyBinding();
        // The text has a fixed order and no left or right: Ctrl was pressed first, yet Shift
        // stands first, and the left Ctrl works later although the right one was captured.
        Assert.Equal(("Shift+Ctrl+A", 0, null), Capture("Jump", Key.RightCtrl, Key.LeftShift, Key.A));
        Assert.Equal("+Jump -Jump", Press(Key.Space));                      // not before it is applied
        manager.ApplyChangeKeyBinding();
        Assert.Equal("+Jump -Jump", Press(Key.LeftShift, Key.LeftCtrl, Key.A));
        Assert.Equal("", Press(Key.Space));

        // Code 4 means that the keys belong to another action, which is named; the capture is then
        // not taken over.
        Assert.Equal(("I", 4, "Bag"), Capture("Jump", Key.I));
        Assert.Equal(("Ctrl+M", 4, "Map"), Capture("Jump", Key.RightCtrl, Key.M));
        manager.SwapKeyPairs("Jump", "Bag");
        string kept = manager.ApplyChangeKeyBinding();
        Assert.Equal("+Jump -Jump", Press(Key.I));
        Assert.Equal("Shift+Ctrl+A", manager.GetKeyCodeName("Bag"));
        manager.StopChangeKeyBinding();

        // Empty text brings back the default keys, which shows that the next switch takes Jump's
        // key from the kept text alone.
        manager.SwitchActionMap(false, "");
        Assert.Equal("+Bag -Bag", Press(Key.I));
        manager.SwitchActionMap(false, kept);
        Assert.Equal("+Jump -Jump", Press(Key.I));
    }

    /// <summary>
    /// Code 1 is given for keys that cannot be captured, 2 for three modifiers held together and 3
    /// for a modifier without a main key.
    /// </summary>
    [Theory]
    [InlineData(1, Key.Escape)]
    [InlineData(1, Key.MouseLeft)]
    [InlineData(1, Key.PadEast)]
    [InlineData(2, Key.LeftShift, Key.LeftCtrl, Key.LeftAlt)]
    [InlineData(3, Key.LeftShift)]
    public void A_capture_can_fail_and_the_keys_work_again(int code, params Key[] keys) {
        manager.StartChangeKeyBinding();
        Assert.Equal((null, code, null), Capture("Jump", keys));
        // Nothing stops the capture here, so a failed one has to end by itself and leave the old
        // key working.
        Assert.Equal("+Jump -Jump", Press(Key.Space));
    }

    [Fact]
    public void Keys_can_be_taken_from_an_action_and_it_can_get_those_of_another() {
        // An empty path leaves the action without a key and with an empty hint.
        manager.SetBinding("Bag", "", null);
        Assert.Equal(("", ""), (Press(Key.I), manager.GetKeyCodeName("Bag")));
        manager.StartChangeKeyBinding();
        manager.SwapKeyPairs("Jump", "Bag");
        string kept = manager.ApplyChangeKeyBinding();
        Assert.Equal("+Bag -Bag", Press(Key.Space));
        // The kept text must also record that Jump has no key; if Jump fell back to its default,
        // Space would start both actions.
        manager.SwitchActionMap(false, kept);
        Assert.Equal("+Bag -Bag", Press(Key.Space));
    }

    [Fact]
    public void Who_listened_before_the_keys_had_another_manager_hears_nothing() {
        // Both managers use the same actions object, so listeners the first one left on it would
        // still be heard through the second.
        var actions = manager.defaultSetting;
        manager.SceneObject.DestroyNow();
        var next = new SceneObject().Add<InputSystemManager>();
        (next.defaultSetting, next.keyDisplayMappingAsset) = (actions, new());
        next.LoadInputActionAsset();
        Assert.Equal("", Press(Key.Escape));
    }

    [Theory]
    [InlineData("not even JSON")]
    [InlineData("""{"configs":null}""")]
    [InlineData("""{"configs":[null,{"actionName":"Fly","keyCode":"/Keyboard/f"},{"actionName":"Jump","keyCode":"/Thought/up","modifiers":null,"strength":3}]}""")]
    public void Keys_of_another_version_do_no_harm(string text) {
        // The last text mixes a null entry, an unknown action, an unknown device, null modifiers
        // and an extra field. Whatever cannot be used is passed over, and the default keys stay.
        manager.SwitchActionMap(true, text);
        Assert.Equal("+Jump -Jump", Press(Key.Space));
        Assert.Equal("+Dash -Dash", Press(Key.Q));
    }

    /// <summary>
    /// The format fills in part texts as they are, while the version by type shortens them and
    /// drops the side, so "Right Control" becomes "Ctrl". For missing directions the format keeps
    /// the placeholder, as in {down}, and the other leaves them out. An unknown kind such as Chord
    /// joins its parts, by type with their names. Parameters like (x=1) are not part of the kind's
    /// name.
    /// </summary>
    [Theory]
    [InlineData("ButtonWithOneModifier(x=1)", "Control+M", "Ctrl+M", "modifier=Control", "button=M")]
    [InlineData("ButtonWithTwoModifiers", "Left Shift+Right Control+M", "Ctrl+Shift+M", "modifier1=Left Shift", "modifier2=Right Control", "button=M")]
    [InlineData("2DVector", "UP:W/DOWN:{down}/LEFT:A/RIGHT:{right}", "UP:W/LEFT:A", "left=A", "up=W")]
    [InlineData("Chord", "A+B", "one:A+two:B", "one=A", "two=B")]
    public void Several_keys_stand_in_one_text(string kind, string byFormat, string byKind, params string[] all) {
        var parts = all.Select(static part => part.Split('=')).ToDictionary(static part => part[0], static part => part[1]);
        string name = InputActionExtensions.GetCompositeNameFromPath(kind);
        Assert.Equal(byFormat, InputActionExtensions.FormatCompositeDisplayString(InputActionExtensions.GetDisplayFormatString(name), parts));
        Assert.Equal(byKind, InputActionExtensions.FormatCompositeDisplayStringByType(name, parts));
    }

    [Fact]
    public void Hints_have_the_names_of_the_game_for_keys_that_have_one() {
        // The mapping is written with <Keyboard> and the binding with /Keyboard; both forms must
        // lead to the same key.
        manager.KeyDisplayMappingAsset!.AddCustomMapping("<Keyboard>/m", "Em");
        manager.SetBinding("Map", "/Keyboard/m", ["/Keyboard/shift", "/Keyboard/ctrl"]);
        Assert.Equal("Shift+Ctrl+Em", manager.GetKeyCodeName("Map"));
    }

    [Fact]
    public void What_is_held_ends_when_the_keys_are_taken_away() {
        SimulatedInput.Press(Key.Space);
        App.RunFrames(1);
        App.ReportFocus(false);
        // This frame runs while the focus is away, so the held key is dropped before the focus
        // returns.
        App.RunFrames(1);
        App.ReportFocus(true);
        Assert.Equal("+Jump xJump", string.Join(' ', heard));               // nothing is clicked by it

        heard.Clear();
        SimulatedInput.Press(Key.I);
        App.RunFrames(1);
        manager.StartKeyCapture("Jump", null);
        // No frame runs after the capture starts, so the held action must be ended within that
        // call, and as blocked.
        Assert.Equal("+Bag xBag", string.Join(' ', heard));
        manager.StopKeyCapture();
    }

    [Fact]
    public void Hints_change_when_somebody_picks_up_a_pad() {
        string? hint = null;
        manager.AddKeyCodeChangeAction("Jump", text => hint = text);
        SimulatedInput.Press(Key.PadSouth);
        App.RunFrames(1);
        Assert.True(manager.GetInputKey("Jump"));
        SimulatedInput.Release(Key.PadSouth);
        App.RunFrames(1);
        Assert.Equal(("A", "+Jump -Jump"), (hint, string.Join(' ', heard)));
        Press(Key.I);
        Assert.Equal("Space", hint);
    }

    [Fact]
    public void A_key_presses_its_control_but_only_what_it_has_pressed_is_clicked() {
        var clicks = 0;
        var button = new SceneObject().Add<Button>();
        button.Clicked.Add(() => clicks++);
        var binder = button.SceneObject.Add<InputBinder>();
        (binder.m_button, binder.m_inputKey) = (button, "");
        binder.ChangeActionName("Bag");
        Press(Key.I);
        Assert.Equal(1, clicks);

        SimulatedInput.Press(Key.I);
        App.RunFrames(1);
        // Switching off and on makes the binder forget the press, so the release that follows
        // belongs to no press of its own and must not click.
        binder.Enabled = false;
        binder.Enabled = true;                          // the panel was closed and opened meanwhile
        SimulatedInput.Release(Key.I);
        App.RunFrames(1);
        Assert.Equal(1, clicks);
    }
}
