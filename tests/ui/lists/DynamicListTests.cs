/*
 * Drives a list that keeps a few cells for many rows, and compares the row each cell was last
 * filled with to the place where it stands. The constructor builds the scroll view, the row
 * template and the list, and the callback records every fill in a dictionary. Seen turns that
 * record into sorted pairs of row and height. Tests set data or scroll first and then run frames,
 * as the list does its work there.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

/// <summary>Rows of any size in a scroll view, with cells only for those that are seen.</summary>
public sealed class DynamicListTests : EngineTest {
    readonly ScrollRig rig;
    /// <summary>
    /// Keeps the last row of a cell even when the cell is out of use, so readers that want what is
    /// in view must go through Seen.
    /// </summary>
    readonly Dictionary<object, int> shown = [];
    readonly LuaDynamicScrollList list;

    public DynamicListTests() {
        rig = new();
        var template = Mouse.Plate(rig.Content, 100, 300, 100, 20).SceneObject.Add<LuaCustomUIItem>();
        template.item = (UIRect)template.Transform;
        // Anchor and pivot both at the upper left make AnchoredPosition.Y the distance below the
        // top of the content, counted negative.
        template.item.SetAnchors(Vector2.UnitY, Vector2.UnitY);
        (template.item.Pivot, template.item.AnchoredPosition) = (Vector2.UnitY, default);
        template.SceneObject.Active = false;
        list = rig.View.SceneObject.Add<LuaDynamicScrollList>();
        (list.m_ItemTemplate, list.m_Spacing, list.m_Padding) = (template, 2, new() { Top = 5, Bottom = 5 });
        list.SetCellByIndexCallback((row, cell) => shown[cell] = row);
    }

    /// <summary>
    /// Cells that are switched off are left out, as their row is an old one. Sorting by row makes
    /// the first and last entries the ends of what is shown.
    /// </summary>
    List<(int Row, float Y)> Seen() =>
        [.. shown.Where(s => ((Component)s.Key).SceneObject.Active)
            .Select(s => (s.Value, ((UIRect)((Component)s.Key).Transform).AnchoredPosition.Y)).Order()];

    [Fact]
    public void Cells_are_used_again_and_each_shows_its_row() {
        rig.Content.SceneObject.Add<LineLayout>();      // as scroll views have them that come out of the box
        rig.Content.SceneObject.Add<SizeFitter>().Height = FitMode.Preferred;
        // The argument is the last index and not the number: 99 gives the rows 0 to 99.
        list.SetData(99);
        App.RunFrames(2);
        // 100 rows of 20, 99 gaps of 2 and a padding of 5 at both ends: 2000 + 198 + 10 = 2208.
        Assert.Equal((100, 2208), (list.DataCount, rig.Content.Size.Y));
        Assert.Equal((0, -5), Seen()[0]);
        // A position of 1 is the top and 0 the end, so these jumps go both ways and leave no row
        // in common between most stops.
        foreach (float at in (float[])[0.5f, 0, 1, 0.31f]) {
            rig.Scroll.Position = new(0, at);
            App.RunFrames(1);
            // A row takes 20 + 2 below a padding of 5, so row 3 stands at -71.
            Assert.All(Seen(), seen => Assert.Equal(-5 - seen.Row * 22, seen.Y));
        }
        // Leaves room for a few cells beyond the rows that fit, but far fewer than the 100 rows.
        int most = (int)(rig.View.Size.Y / 22) + 4;
        Assert.InRange(shown.Count, 2, most);
        rig.Scroll.Position = Vector2.UnitY;
        int before = Seen().Count;
        rig.View.Size = new(300, 800);                  // its window is made higher
        App.RunFrames(2);
        // The 400 that are added hold 18 rows of 22, give or take one that is cut by the edge.
        Assert.Equal(before + 18, Seen().Count, 1f);
    }

    [Fact]
    public void Rows_can_be_as_wide_as_the_list() {
        var row = list.m_ItemTemplate!.RectTransform;
        row.SetAnchors(Vector2.UnitY, Vector2.One);
        // With anchors at both sides the width is the parent's less 10, so 300 gives 290.
        row.SizeDelta = new(-10, 20);
        // Takes the content's own width away, so the rows can only get theirs from the view.
        rig.Content.Size = default;
        list.SetData(99);
        foreach (float width in (float[])[300, 700, 200]) {
            rig.View.Size = new(width, 400);
            App.RunFrames(2);
            Assert.All(shown.Keys, cell => Assert.Equal(width - 10, ((DynamicListItem)cell).RectTransform.Size.X));
        }
    }

    [Fact]
    public void A_cell_that_scrolls_while_it_is_filled_waits_for_the_others() {
        bool isFirst = true;
        list.SetCellByIndexCallback((row, cell) => {
            shown[cell] = row;
            // The flag is cleared before the jump, so that fills set off by it do not jump again.
            if (isFirst) { isFirst = false; rig.Scroll.Position = new(0, 0); }
        });
        list.SetData(99);
        App.RunFrames(3);
        Assert.Equal(99, Seen()[^1].Row);
    }

    [Fact]
    public void A_cell_can_ask_for_fewer_rows_while_it_is_filled() {
        list.SetCellByIndexCallback((row, cell) => {
            shown[cell] = row;
            // Shrinks the list to the rows 0 and 1 while rows behind them are still being filled.
            if (row == 4) list.SetData(1);
        });
        list.SetData(99);
        App.RunFrames(3);
        Assert.Equal([0, 1], Seen().Select(static seen => seen.Row));
    }

    [Fact]
    public void Rows_can_come_and_be_scrolled_to_in_one_frame() {
        list.SetData(99);
        App.RunFrames(2);
        for (int i = 0; i < 50; i++) list.AddData<object>(i);
        rig.Scroll.Position = default;                  // the end of the rows of before
        App.RunFrames(1);
        rig.Scroll.Position = default;
        App.RunFrames(1);
        // 100 rows and 50 added ones end with row 149. The second jump is needed because the first
        // one went to the end of a content that had not grown yet.
        Assert.Equal(149, Seen()[^1].Row);
    }
}
