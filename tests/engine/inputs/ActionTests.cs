/*
 * Checks how input actions turn key presses into started, performed and cancelled events, and how
 * their bindings are replaced, written and read as text. New makes an enabled action whose events
 * add lines to said. After does one step, runs frames of 0.05 seconds and returns the lines
 * through Take, which empties the list. An assertion on After therefore names what was told since
 * the last Take, in the order of telling.
 */
using Engine.Assets;
using Engine.Inputs;

namespace Engine.Tests;

public sealed class ActionTests : EngineTest {
    readonly List<string> said = [];

    InputAction New(string name, string binding, Interaction interaction = Interaction.None) {
        var action = new InputAction(name, binding) { Interaction = interaction, Enabled = true };
        action.Started += e => said.Add(name + " started");
        action.Performed += e => said.Add(name + " performed");
        action.Cancelled += e => said.Add(name + " cancelled");
        return action;
    }

    string Take() {
        string all = string.Join(", ", said);
        said.Clear();
        return all;
    }

    string After(int frames, Action step) {
        step();
        App.RunFrames(frames, 0.05f);
        return Take();
    }

    static void Press(Key key) => SimulatedInput.Press(key);
    static void Release(Key key) => SimulatedInput.Release(key);

    /// <summary>
    /// "+3" presses the key and then runs 3 frames, 0.15 seconds. In "+2 -9 +2 -1" the double tap
    /// is cancelled during the 0.45 seconds after the first release. The second press starts a new
    /// one, and its release alone tells nothing, hence the empty last entry.
    /// </summary>
    [Theory]
    // Presses (+) and releases (-), each followed by frames of 0.05 seconds.
    [InlineData(Interaction.None, "+3 -1", "started, performed; cancelled")]
    [InlineData(Interaction.Release, "+3 -1", "started; performed")]
    [InlineData(Interaction.PressAndRelease, "+3 -1", "started, performed; performed")]
    [InlineData(Interaction.Tap, "+3 -1", "started; performed")]
    [InlineData(Interaction.Tap, "+9 -1", "started, cancelled; ")]
    [InlineData(Interaction.DoubleTap, "+2 -2 +2 -1", "started; ; ; performed")]
    [InlineData(Interaction.DoubleTap, "+2 -9 +2 -1", "started; cancelled; started; ")]
    [InlineData(Interaction.DoubleTap, "+2 -2 +9 -1", "started; ; cancelled; ")]
    [InlineData(Interaction.SlowTap, "+12 -1", "started; performed")]
    [InlineData(Interaction.SlowTap, "+3 -1", "started; cancelled")]
    [InlineData(Interaction.Hold, "+12 -1", "started, performed; cancelled")]
    [InlineData(Interaction.Hold, "+3 -9", "started; cancelled")]
    public void Interactions(Interaction interaction, string steps, string expected) {
        New("", "<Keyboard>/a", interaction);
        void Turn(char way) { if (way == '+') Press(Key.A); else Release(Key.A); }
        // The action's name is empty, so its lines begin with a space: all spaces are removed and
        // one is put back after each comma. Select is lazy, so the steps are played one by one
        // while Join asks for them.
        var told = steps.Split(' ').Select(s => After(int.Parse(s[1..]), () => Turn(s[0])).Replace(" ", "").Replace(",", ", "));
        Assert.Equal(expected, string.Join("; ", told));
    }

    [Fact]
    public void The_longest_binding_wins() {
        New("plain", "<Keyboard>/a");
        var far = New("long", "/Keyboard/CTRL+<Keyboard>/a");
        New("any", "<Keyboard>/anyKey");
        Assert.Equal("any started, any performed", After(1, () => Press(Key.LeftCtrl)));
        // The binding on A alone stays silent while the longer one with Ctrl takes the key. The
        // one on any key is already down, but a further press cancels and starts it again.
        Assert.Equal("long started, long performed, any cancelled, any started, any performed", After(1, () => Press(Key.A)));
        // A is still held, but letting go of Ctrl does not hand it over to the shorter binding.
        // That needs a new press.
        Assert.Equal("long cancelled", After(1, () => Release(Key.LeftCtrl)));
        After(1, () => Release(Key.A));
        Assert.Equal("plain started, plain performed, any started, any performed", After(1, () => Press(Key.A)));
        After(1, () => Release(Key.A));
        // A disabled action claims no key, so the shorter binding starts even with Ctrl held.
        far.Enabled = false;
        After(1, () => Press(Key.RightCtrl));
        Assert.StartsWith("plain started", After(1, () => Press(Key.A)));
    }

    [Fact]
    public void Several_bindings_hold_one_action() {
        var walk = New("walk", "<Keyboard>/w");
        walk.Bindings = ["<Keyboard>/w", "<Keyboard>/up"];
        Assert.Equal("W | Up", walk.DisplayText);
        // Both keys go down in one frame and start the action once. It ends with the last of them,
        // so releasing W tells nothing.
        Assert.Equal("walk started, walk performed", After(1, () => { Press(Key.W); Press(Key.Up); }));
        Assert.True(walk.Triggered);
        Assert.Equal("", After(1, () => Release(Key.W)));
        Assert.True(walk is { IsDown: true, InProgress: true, Triggered: false });
        Assert.Equal("walk cancelled", After(1, () => Release(Key.Up)));
    }

    [Fact]
    public void Switching_off_and_rebinding_cancel_and_held_keys_start_nothing() {
        var action = New("do", "<Keyboard>/e");
        After(1, () => Press(Key.E));
        action.Enabled = false;
        // Take is enough here, because disabling cancels at once without a frame in between.
        // Changing the bindings further down does the same.
        Assert.Equal("do cancelled", Take());
        Assert.False(action.IsDown);
        action.Enabled = true;
        // The held key counts as down, but only a fresh press starts the action again.
        Assert.True(action is { IsDown: true, InProgress: false });
        Assert.Equal("", After(1, () => Release(Key.E)));
        Assert.Equal("do started, do performed", After(1, () => Press(Key.E)));
        action.Bindings = ["<Keyboard>/q"];
        Assert.Equal("do cancelled", Take());
        Assert.Equal("do started, do performed", After(1, () => Press(Key.Q)));

        action.Interaction = Interaction.Release;       // losing the keyboard is no release
        // Two frames, because a key shows one change a frame: first the release, then the press.
        // What they tell is thrown away; Q only has to be held when the focus goes.
        After(2, () => { Release(Key.Q); Press(Key.Q); });
        Assert.Equal("do cancelled", After(1, () => App.ReportFocus(false)));

        action.Enabled = false;
        var first = New("first", "<Keyboard>/r");
        var second = New("second", "<Keyboard>/r");
        // Runs during the frame that handles R, after the handler from New has noted the start.
        // The second action is switched off before it could start, so it tells nothing at all.
        first.Started += _ => second.Enabled = false;
        Take();
        Assert.Equal("first started, first performed", After(1, () => Press(Key.R)));
    }

    [Fact]
    public void Actions_end_with_their_asset() {
        int jumps = 0;
        for (int i = 0; i < 2; i++) {
            var actions = Asset.Parse<InputActions>(
                """{ "type": "InputActions", "maps": [ { "name": "Play", "actions": [ { "name": "Jump", "bindings": ["<Keyboard>/space"] } ] } ] }""");
            actions.Enabled = true;
            actions.Maps[0].Actions[0].Performed += _ => jumps++;
            if (i == 0) actions.DestroyNow();
        }
        Press(Key.Space);
        App.RunFrames(1);
        // Both assets raise the same counter: 2 would mean that the destroyed one still listens, 0
        // that the living one went with it.
        Assert.Equal(1, jumps);
    }

    [Fact]
    public void An_unknown_key_never_fires_and_is_told_once() {
        var warnings = new List<string>();
        // Hooked before the action is made, so that a warning from its making is heard too.
        Log.Written += (text, _, kind) => { if (kind == LogKind.Warning) warnings.Add(text); };
        var action = New("jump", "<Keyboard>/hyper");
        Assert.Equal("", After(3, () => { Press(Key.Space); Press(Key.H); }));
        Assert.Contains("hyper", Assert.Single(warnings));
        Assert.Equal(("", "Ctrl+Shift+M"), (action.DisplayText, InputAction.DisplayTextOf("<Keyboard>/ctrl+<Keyboard>/shift+<Keyboard>/m")));
    }

    [Fact]
    public void The_players_keys_are_kept_as_text() {
        const string content = """
            { "type": "InputActions", "maps": [ { "name": "Walking", "actions": [
                { "name": "Forward", "bindings": ["<Keyboard>/w", "<Keyboard>/up"] },
                { "name": "Map", "bindings": ["<Keyboard>/ctrl+<Keyboard>/m"] },
                { "name": "Sprint", "interaction": "Hold", "seconds": 0.3, "bindings": ["<Keyboard>/shift"] } ] } ] }
            """;
        var controls = Asset.Parse<InputActions>(content);
        var walking = controls.Find("Walking")!;
        Assert.Equal((Interaction.Hold, 0.3f), (walking.Find("Sprint")!.Interaction, walking.Find("Sprint")!.Seconds));
        // Only bindings that differ from the asset's text are written, so untouched controls give
        // an empty list.
        Assert.Equal("""{"bindings":[]}""", controls.WriteOverrides());
        walking.Find("Map")!.Bindings = ["<Keyboard>/n"];
        string map = controls.WriteOverrides();
        Assert.Equal("""{"bindings":[{"action":"Walking/Map","id":"0","path":"<Keyboard>/n","interactions":"","processors":""}]}""", map);
        walking.Find("Forward")!.Bindings = [];
        string both = controls.WriteOverrides();

        var fresh = Asset.Parse<InputActions>(content);
        fresh.ReadOverrides(both);
        Assert.Equal(both, fresh.WriteOverrides());
        // The id is the place in the list, whatever the order in the text: 1 is named before 0,
        // yet "a" ends up first. Sprint has one binding of its own, so id 1 makes its list longer.
        fresh.ReadOverrides(
            """{"bindings":[{"action":"Walking/Sprint","id":"1","path":"b"},{"action":"Walking/Sprint","id":"0","path":"a"}]}""", dropOthers: false);
        Assert.Equal(["a", "b"], fresh.Find("Walking")!.Find("Sprint")!.Bindings);
        // Without dropOthers: false, overrides that the text does not name fall away. Forward and
        // Sprint get their own keys back, and only Map is written again.
        fresh.ReadOverrides(map);
        Assert.Equal(map, fresh.WriteOverrides());
        // Empty, broken or outdated text must neither throw nor change what is set. The last one
        // holds a null entry and an action that the asset does not have.
        foreach (string bad in (string[])["", "[", "null", """{"bindings":null}""", """{"bindings":[null,{"action":"Gone/For good"}]}"""])
            fresh.ReadOverrides(bad, dropOthers: false);
        Assert.Equal(map, fresh.WriteOverrides());
    }
}
