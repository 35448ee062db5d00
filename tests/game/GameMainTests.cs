/*
 * Runs the main component without a window on Lua scripts that each test writes itself. Script has
 * to come before Start, because it stores launch.lua and points the script context at it, while
 * Start wakes the component and runs the first frame. The tests then drive frames, system reports,
 * restarts and quitting, and read back Lua globals, log lines and errors. After RestartGame they
 * run a frame before they look at the new scripts. A few tests at the end of the chain need no
 * running game, such as those for ordered steps and counted lists.
 */
using System.Text;
using Client.Base;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using GlobalEvent;

namespace Client.Tests;

/// <summary>The main component with real managers, and scripts out of a folder.</summary>
public sealed class GameMainTests : GameTest {
    /// <summary>
    /// A second call replaces launch.lua for the next restart, which is how a test mends a broken
    /// script. A context that can't be set up fails the test here, with its own error text.
    /// </summary>
    static void Script(string text) {
        string folder = Path.Combine(Shipped, "Recovery");
        ScriptPayloads.Write(folder, Product.Identifier, [("launch.lua", Encoding.UTF8.GetBytes(text))]);
        Assert.True(RecoveryLuaRuntimeContext.TryInitialize(new RecoveryFileContentReader(folder), out string? error), error);
    }

    /// <summary>
    /// The object stays inactive until both fields are set, so the component finds them when it
    /// wakes. The testScene value arrives in the scripts as the argument of Launch.Init.
    /// </summary>
    static GameMain Start(bool testScene = false) {
        var root = new SceneObject("GameMain") { Active = false };
        var main = root.Add<GameMain>();
        (main.m_bEnableLog, main.m_bTestScence) = (true, testScene);
        root.Active = true;
        App.RunFrames(1);
        return main;
    }

    /// <summary>
    /// Asks the manager anew on each call, because a restart begins with fresh globals and a kept
    /// environment could be the old one.
    /// </summary>
    static T? Global<T>(string name) => LA_LuaManager.Instance.GetGlobalPath<T>(name);

    /// <summary>
    /// Each frame hook adds one letter to calls, so the string shows both how often and in which
    /// order they ran. The printed "scripts end" marks the end of one life of the scripts, and
    /// tests count these lines.
    /// </summary>
    const string Counting = """
        Launch, calls = {}, ""
        function Launch.Init(test) mode = tostring(test) end
        function GameMain.OnDestroy() print("scripts end") end
        function Update() calls = calls .. "u" end
        function LateUpdate() calls = calls .. "l" end
        function FinalUpdate() calls = calls .. "f" end
        function OnChangeLanguage() language = LanguageMain.GetCurrentLanguage() end
        function OnApplicationPause(paused) pause = paused end
        function OnApplicationFocus(focused) focus = focused end
        function OnApplicationLowMemory() low = true end
        """;

    [Fact]
    public void Scripts_run_with_the_frames_and_hear_of_the_system() {
        Script(Counting);
        var main = Start(testScene: true);
        Assert.True(main.IsReady);
        Assert.Equal("true", Global<string>("mode"));
        App.RunFrames(2);
        // Three frames, one of them run inside Start, each in the order Update, LateUpdate,
        // FinalUpdate.
        Assert.Equal("ulfulfulf", Global<string>("calls"));

        int told = 0;
        // Registered once, before the loop. That told reaches 2 in the second round shows that
        // host listeners outlive a restart of the scripts.
        GlobalEventManager.RegisterEvent(GlobalEventType.ChangeLanguage, _ => told++);
        for (int i = 0; i < 2; i++) {
            LanguageMain.SetLanguage("Korean");
            App.ReportPause(true);
            App.ReportFocus(false);
            App.ReportMemoryLow();
            // The name is given as "Korean" and the scripts read it in lower case.
            Assert.Equal(("korean", true, false, true), (Global<string>("language"), Global<bool>("pause"), Global<bool>("focus"), Global<bool>("low")));
            // Gestures are off while the game is paused or without focus, and come back once both
            // are undone.
            Assert.Equal((i + 1, false), (told, Gestures.Enabled));
            App.ReportPause(false);
            App.ReportFocus(true);
            Assert.True(Gestures.Enabled);
            if (i > 0) break;
            // All is looked up again in the new state, which keeps what the host has told about its classes.
            var translator = LA_LuaManager.Instance.GetLuaGlobalEnv()!.Translator;
            main.RestartGame(false);
            new SceneObject("another").Add<GameMain>();         // as if the main scene were loaded again
            App.RunFrames(1);
            // The restart passes no test flag, so tostring gives "nil". The new scripts miss
            // Update in the frame they start in, which leaves "lf".
            Assert.Equal(("nil", "lf"), (Global<string>("mode"), Global<string>("calls")));
            Assert.Same(translator, LA_LuaManager.Instance.GetLuaGlobalEnv()!.Translator);
            // One farewell for one restart: the second GameMain must not end the scripts another
            // time.
            Assert.Single(Lines, "scripts end");
        }
        // The language outlives this test in static state, so it is set back for those that
        // follow.
        LanguageMain.SetLanguage("english");
    }

    [Fact]
    public void A_script_that_fails_at_the_start_can_be_tried_again() {
        // The script fails halfway, after it has already switched something on in the host. The
        // restart below has to clear that flag too, or the second start would inherit it.
        Script("Launch = {} function Launch.Init() GameMain.Instance:OpenDotsAnimation(true) error('no lanterns') end");
        var main = Start();
        Assert.True(main.m_bEnableDOTS);
        Assert.Contains("no lanterns", TakeError());
        Assert.False(main.IsReady);
        App.RunFrames(3);
        Script(Counting);
        main.RestartGame(false);
        App.RunFrames(2);
        // The first script defined no OnDestroy, so ending it reports the missing function. That
        // message is expected and is taken out before the errors count.
        Errors.RemoveAll(static e => e.Contains("can not find function: OnDestroy"));
        Assert.Equal((true, false), (main.IsReady, main.m_bEnableDOTS));        // nothing is left of the first ones
        // Two frames ran since the restart and the first lacks its Update, so the text goes on
        // after "lf".
        Assert.StartsWith("lf", Global<string>("calls"));
    }

    [Fact]
    public void A_start_that_failed_goes_on_with_the_same_step() {
        string ran = "";
        bool hasLamp = false;
        var areas = new AreaSteps();
        areas.Add("bells", () => ran += "b");
        areas.Add("lamps", () => ran += hasLamp ? "l" : throw new InvalidOperationException("no lamp"));
        var start = new OrderedSteps(areas, "bells", "lamps");
        // The first run finishes "bells" and stops at "lamps". The second must begin at "lamps": a
        // result of "bbl" would mean that finished steps are repeated.
        Assert.Throws<InvalidOperationException>(start.RunOnce);
        hasLamp = true;
        start.RunOnce();
        Assert.Equal("bl", ran);
    }

    [Fact]
    public void An_error_before_the_game_is_shown_is_told() {
        Script(Counting);
        var main = Start();
        // The second round repeats the checks after a restart, when ready and shown must have
        // begun anew.
        for (int i = 0; i < 2; i++) {
            Assert.Equal((true, false), (main.IsReady, main.IsShown));
            Log.Exception(new LuaException("no lanterns"));             // while the first scene loads
            Assert.False(main.IsReady);
            // InitFinish marks the game as shown and makes it ready again. From here on a script
            // error is logged but no longer takes readiness away.
            GlobalEventManager.DispatchEvent(GlobalEventManager.GetReuseArg(GlobalEventType.InitFinish));
            Log.Exception(new LuaException("a bell is stuck"));
            Assert.Equal((true, true), (main.IsReady, main.IsShown));
            // This error comes from the old environment while the restart closes it. The check at
            // the top of the next round proves that it isn't held against the new scripts.
            LA_LuaManager.Instance.GetLuaGlobalEnv()!.Closing += static () => Log.Exception(new LuaException("the old bell fell"));
            main.RestartGame(false);
            App.RunFrames(1);
        }
        Errors.Clear();
    }

    [Fact]
    public void A_game_that_has_ended_hides_nothing_and_waits_for_nothing() {
        Script(Counting);
        var main = Start();
        Camera.AreHidden = true;                        // as behind the splash screen
        LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("Camera.areHidden = false");
        main.EndGame();
        // Cameras are static state, so a game that ends has to show them again, or whatever scene
        // follows would stay dark.
        Assert.False(Camera.AreHidden);
        App.RunFrames(1, 60);                           // somebody stays with the showcase that came
        Assert.DoesNotContain(Lines, static l => l.Contains("splash screen"));
    }

    [Fact]
    public void Quitting_ends_the_scripts_once() {
        Script(Counting);
        Start();
        App.Quit();
        App.RunFrames(1);
        Assert.False(App.IsStarted);
        // App.Quit and the shutdown behind it must together say farewell once, not twice.
        Assert.Single(Lines, "scripts end");
        Assert.Contains("卸载完成", Lines);
    }

    [Theory]
    [InlineData("return true", true)]
    [InlineData("", false)]                             // no answer is no
    [InlineData("return false", false)]
    [InlineData("error('not now')", true)]
    public void Scripts_are_asked_before_anything_ends(string answer, bool ends) {
        // The answer is pasted into a Lua listener that also counts how often it was asked.
        // Nothing and false both refuse; an error counts as consent, so a broken script can't keep
        // the program open.
        Script(Counting + $"\nApp.quitRequested:add(function() asked = (asked or 0) + 1 {answer} end)");
        var main = Start();
        main.RestartGame(false);                        // what listened before is gone
        App.RunFrames(1);
        App.Quit();
        App.RunFrames(1);
        Assert.Equal(!ends, App.IsStarted);
        // The restart accounts for one farewell in every case, and a quit that goes through adds
        // the second.
        Assert.Equal(ends ? 2 : 1, Lines.Count(static l => l == "scripts end"));
        if (answer.StartsWith("error")) Assert.Contains("not now", TakeError());
        if (ends) return;
        // One question for one quit: the listener of the scripts before the restart would have
        // made it two, had it stayed.
        Assert.Equal((true, 1), (main.IsReady, Global<int>("asked")));
        App.RunFrames(2);
        Assert.EndsWith("ulfulf", Global<string>("calls"));
    }

    [Fact]
    public void An_error_in_one_hook_keeps_nobody_else_from_hearing() {
        // Later definitions replace those in Counting. The blank first line matters, since
        // Counting has no line break at its end and its last "end" would run into the next word.
        Script(Counting + """

            function OnApplicationFocus() error("focus") end
            function OnChangeLanguage() error("language") end
            function GameMain.OnDestroy() error("farewell") end
            """);
        var main = Start();
        // The game must count as shown first, because an error before that would make it not
        // ready.
        GlobalEventManager.DispatchEvent(GlobalEventManager.GetReuseArg(GlobalEventType.InitFinish));
        int told = 0;
        GlobalEventManager.RegisterEvent(GlobalEventType.ChangeLanguage, _ => told++);
        LanguageMain.SetLanguage("korean");
        LanguageMain.SetLanguage("english");
        App.ReportFocus(false);
        App.ReportFocus(true);
        Assert.Equal((2, true), (told, Gestures.Enabled));
        // The third word of each message is the text the script raised. Two changes of language
        // and two of focus give four errors in that order, so a failing hook is called again the
        // next time.
        Assert.Equal(["language", "language", "focus", "focus"], Errors.Select(static e => e.Split(' ')[2]));
        Errors.Clear();
        main.RestartGame(false);
        App.RunFrames(1);
        Assert.Contains("farewell", TakeError());
        // The farewell of the old scripts failed during the restart, and that must not make the
        // new ones unready.
        Assert.True(main.IsReady);                      // the new scripts have done nothing wrong
        App.Stop();
        Assert.Contains("farewell", TakeError());
    }

    [Fact]
    public void A_running_game_takes_no_new_memory() {
        Script("""
            local time = 0
            Launch = { Init = function() end }
            function Update(dt) time = time + dt end
            function LateUpdate() end
            function FixedUpdate() end
            """);
        Start();
        // These frames let everything that is made once come into being, so the measurement below
        // sees the steady state.
        App.RunFrames(60);
        Assert.Equal(0, LeastAllocated(static () => App.RunFrames(60)));
    }

    [Fact]
    public void Lists_of_names_keep_their_numbers() {
        Script(Counting + "\nGfxIndexMappingName = { 'glow', 5, 'rain' }");
        Start();
        List<string> states = [], effects = [];
        RD_RenderSetting.GetStateIndexMappingName!(states, effects, [], [], []);
        Assert.Empty(states);
        // Index 0 is filled with an empty text, so Lua's key 1 stays index 1. The number at key 2
        // is reported and left out, and "rain", key 3 in Lua, lands at index 2.
        Assert.Equal(["", "glow", "rain"], effects);
        // The script defines one of the name tables. The complaints about absent ones end in
        // "table is null" and are filtered out, so that just the one about the wrong value
        // remains.
        Assert.Equal("GfxIndexMappingName: value is not string, key:2, value:",
            Assert.Single(Errors, static e => !e.EndsWith("table is null", StringComparison.Ordinal)));
        Errors.Clear();
    }

    [Fact]
    public void Lists_run_in_every_first_second_and_third_frame() {
        string ran = "";
        var lists = new List<Action?> { () => ran += "a", () => ran += "b", () => ran += "c", null };
        for (int frame = 1; frame <= 6; frame++) {
            // The list at index i runs when the frame is divisible by i + 1: frame 4 runs a and b,
            // frame 6 runs a, b and c. The empty fourth entry is due in frame 4 and is passed
            // over.
            Tq5StartupProcess.RunCounted(lists, frame);
            ran += " ";
        }
        Assert.Equal("a ab ac ab a abc ", ran);
    }

    [Fact]
    public void Events_have_arguments_that_are_used_again() {
        Script(Counting);
        Start();
        // Ids 1 to 7 each have a kept argument that carries its own id; 8 has none and gives null.
        for (int id = 1; id <= 7; id++) Assert.Equal(id, GlobalEventManager.GetReuseArg(id)!.EventType);
        Assert.Null(GlobalEventManager.GetReuseArg(8));
        var request = new GlobalEventArg_CommonRequest { RequestType = 3 };
        // Arguments are used again, so Init has to wipe what the last user left: the 3 set before
        // becomes 0.
        request.Init("text");
        var effect = new GlobalEventArg_PostEffectRequest();
        effect.Init(3, true);
        Assert.Equal((0, 3, true), (request.RequestType, effect.PostEffectType, effect.IsEnable));
    }
}
