/*
 * Lets a second player meet Mira on one server process. Jonas is a bare TownWorld that the tests
 * move by calling Update, while Mira has the whole game or an example from the documentation. What
 * he does is looked up in her scene and her Lua, and what she does in his events.
 * WorldServer.Player is shared by both, so it is set to Jonas before his town is made and to Mira
 * before her game starts. Where both must move on, the waits run her frames and his Update
 * together.
 */
using System.Numerics;
using System.Text;
using Client.Bay;
using Client.Net;
using Client.Scripts;
using Client.Showcase;
using Client.Stage;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tests;

public sealed class NeighbourTests : IDisposable {
    readonly GateProcess server = new("fisher 0 0 0 0 0");

    public void Dispose() => server.Dispose();

    /// <summary>Somebody stands where she arrives. She sees by name who it is, what he wears, and the door that he opens; and stands beside him.</summary>
    [Fact]
    public void The_game_shows_the_others_as_they_are() {
        using var run = new Run();
        // The "<" has to be gone when his name is shown, as "Jonas b>", so that it can't begin a
        // tag in her label.
        WorldServer.Player = "Jonas <b>";
        var jonas = new TownWorld("");
        // The look is free text from another player. A top by that name must cause no error in her
        // game, which the check at the end looks for.
        jonas.Look = "hat=cap_red skin=dark top=../secret";
        WorldServer.Player = "Mira";
        run.Start();
        // Runs her frames and tells in each that he stands at the same place, with 0.02 s for him.
        bool Until(Func<bool> so) => App.RunUntil(() => {
            jonas.Update(0.02f, 2, 1.35f, -9, 0, 0);
            return so();
        });
        // His plate is looked up anew for each question, 1 m above the height that he tells.
        static object? Ask(string what) =>
            LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(
                $"local plate, hero = require('bay.plates').at(2, 2.35, -9), require('bay.hero') return {what}")?[0];
        Assert.True(Until(static () => Ask("plate and plate.called") is "Jonas b>"), "nobody is there by his name");
        static Vector3 Hero() => Scene.FindObject("Hero")!.Transform.Position;
        // He stands just where she arrives, so she has to be moved aside.
        Assert.True(Until(static () => Vector3.Distance(Hero(), new(2, 1.35f, -9)) > 0.6f), $"she stands in him, at {Hero()}");
        jonas.Swing(1, true);
        var door = Scene.FindTagged("Door")[0].Transform;
        float closed = door.LocalEulerAngles.Y;
        // Compared with the angle before, so the door may open to either side.
        Assert.True(Until(() => MathF.Abs(door.LocalEulerAngles.Y - closed) > 50), "the door stays closed");
        Assert.True(Until(static () => Scene.FindAll<RD_VisibleBase>().Any(static one =>
            one.Transform.Position.X is > 1.9f and < 2.1f && one.SceneObject.Name.Contains("dark"))),
            "he has another skin");

        // On stairs his game tells the height of the next step, until he stands.
        const string Jonas = "(function() for _, at in ipairs(require('bay.hero').others) do if at.body.isPlayer then return at.body end end end)()";
        // He tells 1.55 while walking, 0.2 more than before. A negative lift means that his figure
        // is drawn lower than that.
        Assert.True(App.RunUntil(() => {
            jonas.Update(0.02f, 2, 1.55f, -9, 0, 1);
            return Ask($"{Jonas}.lift < -0.1") is true;
        }), "he climbs in the air");
        // Once he stands, the height that he tells holds again, and the figure is back at about
        // 1.35.
        Assert.True(Until(static () => Ask($"{Jonas}.goal.townY < 1.4 and not {Jonas}.isMoving") is true), "he never stands");
        Assert.InRange(Convert.ToSingle(Ask($"{Jonas}.figure.transform.position.y")), 1.3f, 1.4f);
        jonas.Close();
        run.End();
        Assert.DoesNotContain(run.Errors, static error => !error.Contains("worker group"));            // two games in one process share these
    }

    /// <summary>The scene that makers find in the documentation: she sees who is there, where and with what, and is heard.</summary>
    [Fact]
    public void Players_meet_in_a_scene_of_ones_own() {
        using var run = new Run();
        WorldServer.Player = "Jonas";
        var jonas = new TownWorld("") { Look = "7 shells", Called = "Captain <Jonas" };
        Label words = Begin(run, "meet");
        Neighbour? mira = null;
        // Others come, too; only the one who is called "hero" is remembered.
        jonas.Came += one => mira = one.Who == "hero" ? one : mira;
        void Until(Func<bool> so, string what) => Assert.True(App.RunUntil(() => {
            jonas.Update(0.02f, 2, 0, -7, 0, 0);
            // An error in her scripts ends the wait at once, and the message then shows the error
            // instead of a time that ran out.
            return so() || run.Errors.Count > 0;
        }) && run.Errors.Count == 0, $"{what}: {words.Text} {string.Join("\n", run.Errors)}");
        Until(() => words.Text.Contains("0 shells   Captain Jonas: 7 shells"), "she sees him and what he has");
        SimulatedInput.Press(Key.E);
        SimulatedInput.Press(Key.W);
        Until(() => mira is { Look: "1 shells", Z: > -6 }, "he sees what she has found, and where she goes");
        // A key that stays down goes down only once, so T is let go for a frame and pressed anew
        // until she is heard.
        Until(() => {
            SimulatedInput.Release(Key.T);
            App.RunFrames(1);
            SimulatedInput.Press(Key.T);
            return words.Text.Contains("Mira: Good evening!");
        }, "all hear her");
        server.Say("home jonas");
        Until(() => !words.Text.Contains("Jonas:"), "she sees that he has gone");
        jonas.Close();
    }

    /// <summary>The one about a goal that players reach together: one has hung up seven bells, and the last is hers.</summary>
    [Fact]
    public void Players_reach_a_goal_together() {
        using var run = new Run();
        WorldServer.Player = "Jonas";
        var jonas = new TownWorld("");
        Label words = Begin(run, "bells");
        void Until(Func<bool> so, string what) => Assert.True(App.RunUntil(() => {
            // He stays far from the bells: they have to ring by what he swings, not by where he
            // is.
            jonas.Update(0.02f, 90, 0, 90, 0, 0);
            return so() || run.Errors.Count > 0;
        }) && run.Errors.Count == 0, $"{what}: {words.Text} {string.Join("\n", run.Errors)}");
        int arrivals = 0, hung = 0;
        jonas.Arrived += () => arrivals++;
        jonas.Swung += (_, _) => hung++;
        Until(() => arrivals > 0, "he is in");
        // The bells are doors 101 to 108. He opens the first seven and leaves 108 to her.
        for (int door = 101; door < 108; door++) jonas.Swing(door, true);
        // His own count is awaited as well, so that his seven are through before she hangs the
        // last.
        Until(() => hung == 7 && words.Text == "7 of 8 bells hang.", "she sees what he has done");
        SimulatedInput.Press(Key.E);
        Until(() => words.Text == "All bells hang. Listen!" && jonas.IsOpen(108), "both see the last one hang");
        jonas.Close();
    }

    /// <summary>Mira begins to play the example of that name.</summary>
    static Label Begin(Run run, string name) {
        string page = File.ReadAllText(Path.Combine(AppContext.BaseDirectory, "../../../../docs/making.md"));
        // Cuts the example out of the page, from the line with its name to the next fence. A name
        // that isn't there gives -1, and the range throws.
        string example = page[page.IndexOf($"-- scripts/making/{name}.lua", StringComparison.Ordinal)..].Split("```")[0];
        WorldServer.Player = "Mira";
        run.Open(AppMode.Headless, ("im_app_id", "1"));
        var words = new SceneObject("Words").Add<Label>();
        var scripts = new SceneObject("Scripts").Add<GameScripts>();
        scripts.Module = "safely";                      // any that does nothing by itself
        // The example runs in the Lua of the game, so that has to be up first.
        Assert.True(App.RunUntil(() => scripts.HaveBegun));
        LA_LuaManager.Instance.DoLuaHotFix(Encoding.UTF8.GetBytes(example));
        return words;
    }

    const string BoatHint = "Take the boat to the cove";

    /// <summary>The key that brings her back means nothing else meanwhile, no promise stands beside that, and the menu has its heading.</summary>
    [Fact]
    public void Whoever_was_sent_home_reads_just_that() {
        using var run = new Run();
        WorldServer.Player = "Mira";
        run.Start();
        // Only beside the boat does its hint show, which has to vanish later.
        TownScripts.Do("menu.onStart() local boat = Scene.findObject('Boat 1').transform.position hero.stand(2, 1.4, boat.z, 90)");
        TownScripts.Until("deeds.isKnown", "the town has let her in");
        Assert.True(App.RunUntil(static () => Find(BoatHint) != null && Find(" ms") != null), "she reads nothing of the boat, or of the line");
        server.Say("home mira");
        Assert.True(App.RunUntil(static () => Find("ended your visit") != null), "she doesn't read that she was sent home");
        App.RunFrames(70);                              // the line is looked at once a second
        // Neither the hint, whose key now means something else, nor a promise to come back by
        // itself may be read.
        Assert.Equal((null, null), (Find(BoatHint), Find("Back in a moment")));
        TownScripts.Do("menu.open()");
        App.RunFrames(2);
        // Y grows upwards: the lower edge of the message has to be above the upper edge of the
        // heading.
        Assert.True(PlateOf("ended your visit").Bottom > PlateOf("Lantern Bay").Top, "it lies over the menu");
        run.End();
    }

    /// <summary>
    /// Labels on hidden pages are found as well, so those that aren't active are left out.
    /// </summary>
    static Label? Find(string text) => Scene.FindAll<Label>().Find(label => label.SceneObject.ActiveInTree && label.Text.Contains(text));

    static (float Bottom, float Top) PlateOf(string text) {
        var corners = new Vector3[4];
        // The plate is the image on the parent of the label. Its corners 0 and 1 are the lower and
        // the upper one on the left.
        Find(text)!.Transform.Parent!.SceneObject.Get<Image>()!.Rect.GetCorners(corners);
        return (corners[0].Y, corners[1].Y);
    }
}
