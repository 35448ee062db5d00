using System.Numerics;
using Client.Scripts;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tests;

/// <summary>The windows of the game: where they open, and what a pad can do in them.</summary>
public sealed class WindowTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void They_lie_on_no_other_one_and_a_pad_buys_and_goes_back() {
        run.Start();
        Do("require('bay.menu').onStart()");
        foreach (var (width, height) in new[] { (1280, 720), (540, 540) }) {
            Screen.SetSize(width, height);
            foreach (string name in new[] { "bag", "tasks", "shop", "almanac", "bag" }) {
                Do($"require('bay.{name}').open()");
                App.RunFrames(30);
                var boxes = Scene.FindAll<UIWindow>().ConvertAll(static window => BoxOf((UIRect)window.Transform));
                Assert.NotEmpty(boxes);
                if (boxes.Count == 1 && width > height) {
                    App.RunFrames(60);
                    var hero = Camera.Main!.WorldToScreen(Scene.FindObject("Hero")!.Transform.Position + Vector3.UnitY);
                    Assert.True(hero.X > 0 && hero.X < width && !boxes[0].Contains(hero.AsVector2()), $"{name} hides her, who stands at {hero}");
                }
                Assert.All(boxes, box => Assert.True(box.X >= 0 && box.Y >= 0 && box.XMax <= width && box.YMax <= height, $"{name} lies outside, at {box}"));
                for (int i = 1; i < boxes.Count; i++)
                    for (int k = 0; k < i; k++) Assert.False(Meet(boxes[i], boxes[k]), $"with {name}, {boxes[i]} lies on {boxes[k]}");
            }
            Do("require('bay.windows').close()");
        }

        Do("require('bay.shop').open()");
        App.RunFrames(30);
        int coins = Coins;
        Press(Key.PadDown);
        Press(Key.PadDown);
        Press(Key.PadSouth);
        Assert.Equal(coins - 2, Coins);                 // the second thing
        Press(Key.PadEast);
        Assert.Empty(Scene.FindAll<UIWindow>());
        run.End();
        Assert.Empty(run.Errors);
    }

    static int Coins => Convert.ToInt32(LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("return require('bay.bag').count 'Coin'")![0]);

    static Rect BoxOf(UIRect rect) {
        var corners = new Vector3[4];
        rect.GetCorners(corners);
        return Rect.Between(corners[0].X, corners[0].Y, corners[2].X, corners[2].Y);
    }

    static bool Meet(Rect a, Rect b) => a.X < b.XMax && b.X < a.XMax && a.Y < b.YMax && b.Y < a.YMax;

    static void Press(Key key) {
        SimulatedInput.Press(key);
        App.RunFrames(2);
        SimulatedInput.Release(key);
        App.RunFrames(8);
    }

    static void Do(string line) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(line);
}
