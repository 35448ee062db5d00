using Client.Game;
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
        App.RunFrames(100);
        foreach (string name in (ReadOnlySpan<string>)["Queries", "Crowd", "Base", "Queries"]) {
            Open(name);
            Assert.True(App.RunUntil(() => Scene.Active.Name.EndsWith(name, StringComparison.OrdinalIgnoreCase)));
            App.RunFrames(100);
            Assert.Null(Scene.FindObject("Hero"));
            Assert.False(GameMain.Instance!.IsShown);
        }
        Open("Code");
        // It says the code that has come.
        Assert.True(App.RunUntil(() => Scene.Find<Showcase.Caption>()?.Text.Contains("dance", StringComparison.Ordinal) == true));
        Open("<b>The game 游戏</b>");
        Assert.True(App.RunUntil(() => run.Errors.Count > 0 || GameMain.Instance!.IsShown));
        App.RunFrames(100);
        Assert.Empty(run.Errors);
    }

    static void Open(string name) {
        SimulatedInput.Press(Key.F1);
        App.RunFrames(1);
        SimulatedInput.Release(Key.F1);
        App.RunFrames(30);
        var label = Scene.FindAll<Label>().Find(l => l.Text == name);
        Assert.NotNull(label);
        var at = label.Transform.ToWorld(new(label.Rect.Area.Centre, 0));
        SimulatedInput.Click(at.X, at.Y);
        App.RunFrames(3);
    }
}
