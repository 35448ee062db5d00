/*
 * The tests start the game through a Run, drive it with scripts, simulated keys and clicks, and
 * then read the scene to see what came of it. Do and Ask talk to the game's scripts, while App
 * runs frames until a condition holds, so that layout and fading have settled before anything is
 * measured. BoxOf, Meet and AlphaOf turn scene objects into the numbers that are compared. Each
 * test calls End before it looks at the errors the run has gathered.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using static Client.Tests.TownScripts;

namespace Client.Tests;

/// <summary>The windows of the game: where they open, and what a pad can do in them.</summary>
public sealed class WindowTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void They_lie_on_no_other_one_and_a_pad_buys_and_goes_back() {
        run.Start();
        Do("menu.onStart()");
        // The second size is square, so the hero check below, which asks for width > height, runs
        // only at 1280 by 720.
        foreach (var (width, height) in new[] { (1280, 720), (540, 540) }) {
            Screen.SetSize(width, height);
            // Nothing is closed between two names, so each window opens with whatever the earlier
            // ones left. The bag comes twice: first on its own, then after the others.
            foreach (string name in new[] { "bag", "tasks", "shop", "almanac", "bag" }) {
                Do($"require('bay.{name}').open()");
                SoonRests();
                var boxes = Scene.FindAll<UIWindow>().ConvertAll(static window => BoxOf((UIRect)window.Transform));
                Assert.NotEmpty(boxes);
                if (boxes.Count == 1 && width > height) {
                    var hero = Camera.Main!.WorldToScreen(Scene.FindObject("Hero")!.Transform.Position + Vector3.UnitY);
                    Assert.True(hero.X > 0 && hero.X < width && !boxes[0].Contains(hero.AsVector2()), $"{name} hides her, who stands at {hero}");
                }
                Assert.All(boxes, box => Assert.True(box.X >= 0 && box.Y >= 0 && box.XMax <= width && box.YMax <= height, $"{name} lies outside, at {box}"));
                // Takes each pair once: three windows give (1, 0), (2, 0) and (2, 1).
                for (int i = 1; i < boxes.Count; i++)
                    for (int k = 0; k < i; k++) Assert.False(Meet(boxes[i], boxes[k]), $"with {name}, {boxes[i]} lies on {boxes[k]}");
            }
            Do("windows.close()");
        }

        Do("shop.open()");
        // Rows fade in, so the keys wait until at least two are fully opaque; the second one is
        // bought.
        Assert.True(App.RunUntil(static () => Scene.FindAll<LoopListCell>().Count(static row => AlphaOf(row.Transform) == 1) > 1), "there is nothing to buy");
        int coins = Coins;
        Press(Key.PadDown);
        Press(Key.PadDown);
        Press(Key.PadSouth);
        Assert.True(App.RunUntil(() => Coins == coins - 2), $"she has {Coins} coins, and had {coins}");           // the second thing
        Press(Key.PadEast);
        Assert.True(App.RunUntil(static () => Scene.FindAll<UIWindow>().Count == 0), "it stays open");
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>It was closed while its rows came in, and opens with other things, longer and shorter, in another order.</summary>
    [Fact]
    public void Each_row_of_a_list_shows_its_own_thing_where_it_belongs_and_its_button_means_that() {
        run.Start();
        Do("""
            require("bay.menu").onStart()
            local ui, rows = require "bay.ui", require "bay.rows"
            things, pressed, room = {}, "", ui.plate(ui.canvas("Things", 90).transform, 40, 40, 560, 600)
            list = rows.new(room.transform, function(row, number)
                row.name.text, row.text.text = things[number], ("so many words "):rep(things[number]:byte() * 7 % 20)
            end, function(number) pressed = things[number] end)
            function open(names)
                things = {}
                for name in names:gmatch "." do things[#things + 1] = name end
                room.sceneObject.active = true
                list.open(#things)
            end
            function close()
                list.list.sceneObject:get(ScrollView).position = { 0, 0 }
                room.sceneObject.active = false
            end
            """);
        // These rounds close the list after 2, 3, 0 and 0 frames (26, 3, 20 and 8 names, modulo
        // 4), which leaves rows half shown for the next opening.
        foreach (string names in new[] { "ABCDEFGHIJKLMNOPQRSTUVWXYZ", "CJF", "ZYXWVUTSRQPONMLKJIHG", "JCMFABHD" }) {
            Do($"open '{names}'");
            App.RunFrames(names.Length % 4);
            Do("close()");
        }
        foreach (string names in new[] { "GHIJKLMNOPQ", "ZYXWVUTSR", "TB", "BTSRA" }) {
            Do($"open '{names}'");
            CheckRows(names);
            Do("close()");
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>
    /// Checks the open list twice: after one frame no row may be nearly invisible, and after more
    /// than one unit of game time each must be opaque, in order and wired to its own name.
    /// </summary>
    static void CheckRows(string names) {
        App.RunFrames(1);
        Assert.All(Scene.FindAll<LoopListCell>(), static row => Assert.True(AlphaOf(row.Transform) > 0.2f, "it opens empty"));
        double start = Time.Game;
        Assert.True(App.RunUntil(() => Time.Game - start > 1));
        var view = BoxOf(Scene.Find<LoopList>()!.SceneObject.Get<ScrollView>()!.Viewport!);
        var rows = Scene.FindAll<LoopListCell>().ConvertAll(static row => (Box: BoxOf((UIRect)row.Transform), Row: row.Transform));
        // Y grows upwards, so the highest top edge comes first. FindAll promises no order that the
        // name check could lean on.
        rows.Sort(static (a, b) => b.Box.YMax.CompareTo(a.Box.YMax));
        Assert.Equal(names[..rows.Count], string.Concat(rows.Select(static row => row.Row.Find("Name")!.SceneObject.Get<Label>()!.Text)));
        Assert.Equal(view.YMax, rows[0].Box.YMax, 1f);
        // The list may have fewer rows than names, but then the last one must reach below the
        // view's lower edge.
        Assert.True(rows.Count == names.Length || rows[^1].Box.Y < view.Y, $"{rows.Count} rows of {names} don't fill the list");
        for (int i = 0; i < rows.Count; i++) {
            Assert.True(i == 0 || rows[i].Box.YMax < rows[i - 1].Box.Y, $"{names[i]} lies on the one before");
            Assert.Equal(1, AlphaOf(rows[i].Row));
            var button = BoxOf((UIRect)rows[i].Row.Find("Button")!).Centre;
            // A button whose centre is outside the view can't be hit by a click there, so it is
            // passed over.
            if (!view.Contains(button)) continue;
            SimulatedInput.Click(button.X, button.Y);
            App.RunFrames(3);
            Assert.True(Is($"pressed == '{names[i]}'"), $"the button of {names[i]} at {button} in {view} does something else");
        }
    }

    /// <summary>
    /// A row without a UIGroup counts as opaque.
    /// </summary>
    static float AlphaOf(Transform row) => row.SceneObject.Get<UIGroup>()?.Alpha ?? 1;

    static int Coins => Convert.ToInt32(Ask("bag.count 'Coin'")[0]);

    static Rect BoxOf(UIRect rect) {
        // Corners 0 and 2 lie diagonally opposite, so these two are enough to span the box.
        var corners = new Vector3[4];
        rect.GetCorners(corners);
        return Rect.Between(corners[0].X, corners[0].Y, corners[2].X, corners[2].Y);
    }

    /// <summary>
    /// The comparisons are strict, so boxes that share only an edge don't meet: 0 to 10 and 10 to
    /// 20 fail at 10 &lt; 10.
    /// </summary>
    static bool Meet(Rect a, Rect b) => a.X < b.XMax && b.X < a.XMax && a.Y < b.YMax && b.Y < a.YMax;
}
