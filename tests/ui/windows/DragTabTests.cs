/*
 * Checks a row that lays out draggable tabs: sharing its width, changing places under the mouse,
 * pulling tabs out and back in, and cleaning up when a drag is cut short. The constructor builds a
 * row of four tabs through generateFunc, and NewTab wires the callbacks that write into told.
 * Tests act through simulated mouse moves, then compare Order, the row's list, with Places, the
 * left edges of the tabs that are really its children. The two can differ, since a tab that was
 * pulled out stays in the list.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public class DragTabTests : EngineTest {
    readonly Canvas screen;
    readonly UIDynamicContainer row;
    /// <summary>
    /// Kept in order of creation, so tabs[i] is the one named i wherever the row has moved it.
    /// </summary>
    readonly List<UIDragTab> tabs = [];
    readonly List<string> told = [];

    public DragTabTests() {
        screen = Mouse.NewCanvas();
        row = new SceneObject("Row", screen.Transform).Add<UIDynamicContainer>();
        (row.m_kTargetCanvas, row.Expand, row.Spacing) = (screen, Axes.None, 10);
        (Area.Pivot, Area.Size, Area.Position) = (Vector2.UnitY, new(430, 50), new(100, 600, 0));
        // C# evaluates arguments from left to right, so the count is read before NewTab adds to
        // the list: the first tab is named 0 and gets index 0.
        row.generateFunc = () => row.SetChild(tabs.Count, NewTab());
        App.RunFrames(1);
        row.SetChildCount(4);
        App.RunFrames(1);
    }

    UIRect Area => (UIRect)row.Transform;

    SceneObject NewTab() {
        var rect = Mouse.Plate(screen.Transform, 0, 0, 50, 50, $"{tabs.Count}");
        var tab = rect.SceneObject.Add<UIDragTab>();
        tab.m_kInteractTransform = rect;
        rect.SceneObject.Add<UIDynamicItem>().interactBase = tab;
        // The row hands a width and height to this callback and the tab resizes itself. Without a
        // callback its size stays as it was.
        tab.onSizeLimitCallback = (width, height) => rect.Size = new(width, height);
        tab.onDraggingOut = () => told.Add("out");
        tab.onDraggingIn = () => told.Add("in");
        tab.onDragEndIn = () => told.Add("dropped in the row");
        tab.onDragEndOut = (x, y) => told.Add($"dropped at {x} {y}");
        tabs.Add(tab);
        return rect.SceneObject;
    }

    string Order() => string.Join("", row.GetAllComponents().Select(static t => t.Name));
    string Places() =>
        string.Join(" ", row.GetAllComponents().Where(t => t.Parent == row.Transform)
            .Select(static t => Math.Round(((UIRect)t).ToWorld(new(((UIRect)t).Area.Position, 0)).X)));

    [Fact]
    public void Items_share_the_row_and_change_places_under_the_hand() {
        // Four tabs share 430 less three gaps of 10, so they are 100 wide and begin 110 apart.
        Assert.Equal("100 210 320 430", Places());
        Mouse.Press(150, 575);
        Mouse.Pull(260, 575);
        App.RunFrames(1);
        Assert.Equal("1023", Order());
        // While it is held, tab 0 follows the hand, so just a range is asked of its left edge. The
        // others already stand in their new places.
        Assert.Matches("^100 (1[5-9]|2).* 320 430$", Places());
        Mouse.Release();
        Assert.Equal(("1023", "100 210 320 430", "dropped in the row"), (Order(), Places(), string.Join(", ", told)));
    }

    [Fact]
    public void Items_share_a_row_that_grows_with_its_window() {
        Area.Size = new(630, 50);
        // No refresh is asked for here; running frames must bring it about. The width becomes (630
        // - 30) / 4 = 150, a step of 160.
        Assert.True(App.RunUntil(() => Places() == "100 260 420 580"), Places());
    }

    [Fact]
    public void A_tab_is_pulled_out_and_back_in() {
        Mouse.Drag(150, 575, 640, 360);
        // Tab 0 now hangs on the screen, yet the list still has it, moved to the end; Places
        // counts the three that remain.
        Assert.Equal(("1230", screen.Transform, 3), (Order(), tabs[0].Transform.Parent, Places().Split(' ').Length));
        Assert.Equal("out", told[0]);
        Assert.StartsWith("dropped at ", told[1]);
        // No canvas may stay behind on the tab after the drag. One that it had before is another
        // matter, as the test with its own canvas shows.
        Assert.Null(tabs[0].SceneObject.Get<Canvas>());
        Mouse.Drag(tabs[0].Transform.Position.X + 5, tabs[0].Transform.Position.Y - 5, 110, 575);
        Assert.Equal(("0123", "100 210 320 430"), (Order(), Places()));
        Assert.Equal(["in", "dropped in the row"], told[2..]);
    }

    [Fact]
    public void Whoever_comes_back_stands_where_the_list_has_it() {
        string Seen() => string.Join("", Enumerable.Range(0, row.Transform.ChildCount).Select(i => row.Transform.Child(i).Name));
        // Sends tabs 0, 1 and 3 to x = 1000, 3000 and 7000, far outside the row. Their places in
        // the list stay as they were.
        foreach (int away in (int[])[0, 1, 3]) tabs[away].SetPosOutOfContainer(2000 * away + 1000, 3000);
        row.RefreshLayoutImmediate();
        Assert.Equal(("0123", "2"), (Order(), Seen()));
        var last = tabs[3].Transform;
        Mouse.Drag(last.Position.X + 5, last.Position.Y - 5, 105, 575);         // to the left of the one that stayed
        Assert.Equal(("0132", "32"), (Order(), Seen()));
        // The two still away return to their places in the list, not to the end of the children.
        row.RecoverAll();
        Assert.Equal("0132", Seen());
    }

    [Fact]
    public void Nothing_stays_held_when_a_tab_is_hidden_or_its_window_goes() {
        var own = tabs[0].SceneObject.Add<Canvas>();
        Mouse.Press(150, 575);
        Mouse.Pull(260, 575);
        // Forbidding the drag in the middle of one ends it at once. The tab goes back to its slot
        // by the next frame, and the canvas it owned is still there.
        tabs[0].SetCanDrag(false);
        Assert.False(tabs[0].m_bIsDragging);
        App.RunFrames(1);
        Assert.Equal(("100 210 320 430", own), (Places(), tabs[0].SceneObject.Get<Canvas>()));
        Mouse.Release();
        Mouse.Press(370, 575);
        Mouse.Pull(380, 300);
        row.SceneObject.DestroyNow();
        Mouse.Pull(500, 200);
        Mouse.Release();
        Assert.False(tabs[2].m_bIsDragging);
    }

    [Fact]
    public void An_error_in_a_size_callback_costs_that_item_alone() {
        tabs[1].onSizeLimitCallback = (_, _) => throw new InvalidOperationException("script");
        Area.Size = new(530, 50);
        row.RefreshLayoutImmediate();
        Assert.Contains("script", TakeError());
        tabs[1].onSizeLimitCallback = null;
        row.RefreshLayoutImmediate();
        // The row gives (530 - 30) / 4 = 125. Tab 1 keeps the 100 it got from the first layout,
        // since its callback first threw and then was gone.
        Assert.Equal([125, 100, 125, 125], row.GetAllComponents().Select(static t => ((UIRect)t).Size.X));
    }
}
