/*
 * Plays the showcases through simulated keys and clicks while the whole game runs, and checks that
 * the game gives way to them and returns. Two further tests attach GameScripts themselves, to
 * check the order of script steps within a frame and the translation of a label. Lua is both the
 * means of control and the probe: globals and settings written by scripts are read back
 * afterwards.
 */
using Client.Game;
using Client.Scripts;
using Client.UI;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tests;

/// <summary>The list behind F1, over the game that runs.</summary>
public sealed class ShowcaseListTests {
    [Fact]
    public void A_showcase_takes_the_place_of_the_game_and_the_game_comes_back() {
        using var run = new Run();
        run.Start();
        ShowcaseList.Start("start");
        Do("require('bay.menu').onStart()");
        App.RunFrames(30);
        Press(Key.F1);
        App.RunFrames(3);
        Press(Key.Escape);
        App.RunFrames(3);
        Assert.False(ShowcaseList.IsOpen);
        Do("assert(not require('bay.windows').top(), 'the key that has closed the list opens the menu, too')");
        int scripts = 0;
        // Queries comes twice, so that a showcase is also opened again after others have run.
        foreach (string name in (ReadOnlySpan<string>)["Queries", "Crowd", "Base", "Queries"]) {
            Open(name);
            Assert.True(App.RunUntil(() => Scene.Active.Name.EndsWith(name, StringComparison.OrdinalIgnoreCase)));
            App.RunFrames(100);
            Assert.Null(Scene.FindObject("Hero"));
            Assert.False(GameMain.Instance!.IsShown);
            // A scene without a script environment has no Close to count, so it is left out of
            // scripts.
            if (LA_LuaManager.Instance.GetLuaGlobalEnv() == null) continue;
            scripts++;
            // Wraps the scene's own Close, if it has one: the new one adds 1 to a setting and then
            // calls the old. The count is kept in Settings because it has to outlast the scene's
            // scripts.
            Do("local own = Close function Close() Settings.setInt('closed', Settings.getInt('closed', 0) + 1) if own then own() end end");
        }
        Open("Code");
        // It says the code that has come.
        Assert.True(App.RunUntil(() => Scene.Find<Showcase.Caption>()?.Text.Contains("dance", StringComparison.Ordinal) == true));
        // Each counted scene must have been closed exactly once: with three of them, closed must
        // be 3.
        Assert.Equal((true, scripts), (scripts > 1, Settings.GetInt("closed", 0)));
        Press(Key.Escape);
        // An error also ends the wait, so that the check of run.Errors at the end names it instead
        // of a timeout here.
        Assert.True(App.RunUntil(() => run.Errors.Count > 0 || GameMain.Instance!.IsShown));
        Assert.True(App.RunUntil(static () => !Scene.FindAll<Label>().Exists(static l => l.Text == "Go ashore")), "she doesn't go on where she was");
        Open("<b>The game 游戏</b>");
        // The game must first be seen to go; otherwise the next wait could be met at once by the
        // one still shown.
        Assert.True(App.RunUntil(() => run.Errors.Count > 0 || !GameMain.Instance!.IsShown));
        Assert.True(App.RunUntil(() => run.Errors.Count > 0 || GameMain.Instance!.IsShown));
        Assert.Empty(run.Errors);
    }

    [Fact]
    public void Scripts_with_the_game_around_them_have_their_first_step_before_the_first_picture() {
        using var run = new Run();
        run.Start();
        // WasInTime takes the value of HasStepped at each LateUpdate, so after a single frame it
        // is true only if Update ran before it.
        Do("package.preload.first = function() function Update() HasStepped = true end function LateUpdate() WasInTime = HasStepped end end");
        new SceneObject("Scripts").Add<Showcase.GameScripts>().Module = "first";
        App.RunFrames(1);
        Do("assert(WasInTime)");
    }

    [Fact]
    public void A_label_of_a_scene_that_is_played_alone_reads_its_text_and_follows_the_language() {
        using var run = new Run();
        run.Open(AppMode.Headless);
        var words = new SceneObject("Words").Add<Label>();
        var translator = words.SceneObject.Add<LangTransUtils_TMP>();
        translator.CtrlByProgram = false;
        translator.ChangeLangeText("5");
        var scripts = new SceneObject("Scripts").Add<Showcase.GameScripts>();
        scripts.Module = "safely";                      // any that does nothing by itself
        // Do needs a script environment, so it has to wait until the scripts have begun.
        Assert.True(App.RunUntil(() => scripts.HaveBegun));
        Assert.Equal("", words.Text);
        // This CodeTrans appends the current language to the key, so key 5 reads 5english. Until
        // Decode is called the label stays empty.
        Do("Language = { CodeTrans = function(key) return key .. LanguageMain.GetCurrentLanguage() end } LanguageMain.Decode()");
        Assert.Equal("5english", words.Text);
        // The hook decodes again when the language changes, which turns the label into 5korean
        // without a further call from the test.
        Do("function OnChangeLanguage() LanguageMain.Decode() end LanguageMain.SetLanguage 'korean'");
        Assert.Equal("5korean", words.Text);
        Do("LanguageMain.SetLanguage 'english'");
        run.End();
    }

    static void Do(string line) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(line);

    /// <summary>
    /// The key is down for one frame; the release is only played out in the frames that the caller
    /// runs next.
    /// </summary>
    static void Press(Key key) {
        SimulatedInput.Press(key);
        App.RunFrames(1);
        SimulatedInput.Release(key);
    }

    /// <summary>
    /// Picks an entry by its exact text, tags included, and clicks the centre of its label.
    /// </summary>
    static void Open(string name) {
        Press(Key.F1);
        Label? label = null;
        Assert.True(App.RunUntil(() => (label = Scene.FindAll<Label>().Find(l => l.Text == name)) != null), $"{name} isn't on the list");
        App.RunFrames(3);                               // until all of it has its place
        var at = label!.Transform.ToWorld(new(label.Rect.Area.Centre, 0));
        SimulatedInput.Click(at.X, at.Y);
        App.RunFrames(3);
    }
}
