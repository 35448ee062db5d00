/*
 * Checks how rows, columns, grids and fitters place and size their children. New makes a group
 * with its rectangle and Child hangs plain rectangles into it; running a frame or calling
 * LayoutNow lays them out, and Place reads the result from the upper left corner. Text, Restless
 * and Adder are parts that make the layout work harder: a height that depends on the width, a size
 * that never settles, and children that arrive late in the frame. Other tests count how often
 * parts are asked, to keep unneeded work out.
 */
using System.Numerics;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public class LayoutTests : EngineTest {
    /// <summary>Wants to be so wide, and as high as its area demands; counts how often it is asked.</summary>
    sealed class Text : Component, ILayoutInput {
        public float Wanted = 100;
        public int Asked;
        float height;
        /// <summary>
        /// The height can be known only once the width is set, so the widths must be laid out
        /// before axis 1 is measured. A width of 50 gives 1000 / 50 = 20.
        /// </summary>
        public void Measure(int axis) { Asked++; if (axis == 1) height = 1000 / ((UIRect)Transform).Size.X; }
        public float MinSize(int axis) => axis == 0 ? 10 : 0;
        public float PreferredSize(int axis) => axis == 0 ? Wanted : height;
        public float FlexibleSize(int axis) => 0;
    }

    static UIRect Child(UIRect parent, float width = 20, float height = 10) {
        var rect = new SceneObject("child " + parent.ChildCount, parent).Add<UIRect>();
        rect.Size = new(width, height);
        return rect;
    }

    /// <summary>
    /// Not every T brings a rectangle of its own, so one is added where it is missing. The pivot is
    /// the upper left corner, which therefore stays put when the size changes.
    /// </summary>
    static T New<T>(float width, float height, UIRect? parent = null) where T : Component, new() {
        var group = new SceneObject(typeof(T).Name, parent).Add<T>();
        var rect = group.Transform as UIRect ?? group.SceneObject.Add<UIRect>();
        (rect.Pivot, rect.Size) = (Vector2.UnitY, new(width, height));
        return group;
    }

    // Left, top, width and height, from the upper left corner of the parent.
    static (float, float, float, float) Place(UIRect r) {
        // Position plus area gives the lower left corner from the parent's pivot; taking off the
        // parent's area makes it count from the parent's corner. Then y is turned over: in a row
        // 50 high, a child 10 high at 20 from the bottom is 50 - 20 - 10 = 20 from the top.
        var corner = new Vector2(r.LocalPosition.X, r.LocalPosition.Y) + r.Area.Position - ((UIRect)r.Parent!).Area.Position;
        return (corner.X, ((UIRect)r.Parent!).Size.Y - corner.Y - r.Size.Y, r.Size.X, r.Size.Y);
    }

    /// <summary>
    /// The row is 200 wide with 10 kept free at the left and 30 between children. From the left
    /// they stand at 10 and 10 + 20 + 30 = 60; from the right their 70 begin at 130. Expand shares
    /// 200 - 10 - 30 = 160 into places of 80, where children of 20 are centred (10 + 30 = 40)
    /// unless ControlSize lets them fill the place.
    /// </summary>
    [Theory]
    [InlineData(Align.MiddleLeft, Axes.None, Axes.None, false, "(10, 20, 20, 10) (60, 20, 20, 10)")]
    [InlineData(Align.LowerRight, Axes.None, Axes.None, false, "(130, 40, 20, 10) (180, 40, 20, 10)")]
    [InlineData(Align.UpperLeft, Axes.None, Axes.None, true, "(60, 0, 20, 10) (10, 0, 20, 10)")]
    [InlineData(Align.UpperCentre, Axes.None, Axes.Width, false, "(40, 0, 20, 10) (150, 0, 20, 10)")]
    [InlineData(Align.UpperLeft, Axes.Both, Axes.Both, false, "(10, 0, 80, 50) (120, 0, 80, 50)")]
    public void A_row_places_its_children(Align align, Axes control, Axes expand, bool reversed, string places) {
        var row = New<LineLayout>(200, 50);
        (row.Spacing, row.ChildAlign, row.ControlSize, row.Expand, row.Reversed, row.Padding.Left) = (30, align, control, expand, reversed, 10);
        var (a, b) = (Child((UIRect)row.Transform), Child((UIRect)row.Transform));
        App.RunFrames(1);
        Assert.Equal(places, $"{Place(a)} {Place(b)}");
    }

    [Fact]
    public void What_came_while_a_panel_was_closed_has_its_place_when_it_opens() {
        var page = new SceneObject("page").Add<Canvas>();
        var column = New<LineLayout>(200, 100, (UIRect)page.Transform);
        (column.Vertical, column.Expand) = (true, Axes.None);
        page.SceneObject.Active = false;                // before it was ever laid out
        App.RunFrames(2);
        // Stands outside the page, so its copies are the first children the closed column gets.
        var template = New<Label>(20, 10);
        UIRect Row() => (UIRect)template.SceneObject.Copy(column.Transform).Transform;
        var (first, second) = (Row(), Row());
        App.RunFrames(2);
        page.SceneObject.Active = true;
        // One frame after opening has to be enough, for a second one would show a panel with its
        // rows in a heap.
        App.RunFrames(1);
        Assert.Equal(((0, 0, 20, 10), (0, 10, 20, 10)), (Place(first), Place(second)));
    }

    [Fact]
    public void A_text_that_changed_while_its_panel_was_closed_has_its_room_when_it_opens() {
        var page = new SceneObject("page").Add<Canvas>();
        // Wide enough at 600 for the label to get its full preferred width.
        var row = New<LineLayout>(600, 50, (UIRect)page.Transform);
        (row.ControlSize, row.Expand) = (Axes.Width, Axes.None);
        var text = Child((UIRect)row.Transform).SceneObject.Add<Label>();
        text.Text = "No";
        App.RunFrames(1);
        page.SceneObject.Active = false;
        // Changed while nothing lays the page out, so the new width must be found on opening, not
        // the one kept from "No".
        text.Text = "Nobody has seen it";
        App.RunFrames(1);
        page.SceneObject.Active = true;
        App.RunFrames(1);
        Assert.Equal(text.Measure(text.Text).X, text.Rect.Size.X, 0.1f);
    }

    [Fact]
    public void Room_goes_to_minimum_then_preferred_then_shares() {
        var row = New<LineLayout>(100, 10);
        (row.ControlSize, row.Expand) = (Axes.Width, Axes.None);
        var rect = (UIRect)row.Transform;
        var a = Child(rect).SceneObject.Add<LayoutElement>();
        var b = Child(rect).SceneObject.Add<LayoutElement>();
        var ignored = Child(rect).SceneObject.Add<LayoutElement>();
        (a.MinSize, a.PreferredSize) = (new(20, -1), new(60, -1));
        (b.MinSize, b.PreferredSize, b.FlexibleSize) = (new(40, -1), new(80, -1), new(2, -1));
        ignored.IgnoreLayout = true;
        (float, float) Widths(float width) {
            rect.Size = new(width, 10);
            App.RunFrames(1);
            return (((UIRect)a.Transform).Size.X, ((UIRect)b.Transform).Size.X);
        }
        // The minimums of 20 and 40 are kept even though 50 is too little for both.
        Assert.Equal((20, 40), Widths(50));
        // 40 of the 80 between all minimums and all preferred sizes are there, so each gets half
        // of its own way: 20 + 20 and 40 + 20.
        Assert.Equal((40, 60), Widths(100));
        // Past the preferred 60 and 80 there are 60 left, which go to "b", the one with a share.
        Assert.Equal((60, 140), Widths(200));
        // Now the 60 are split 1 to 2, so 20 and 40 are added.
        a.FlexibleSize = new(1, -1);
        Assert.Equal((80, 120), Widths(200));
        // An inactive child takes no room, and "b" gets the whole row. The ignored one has kept
        // its 20 throughout.
        a.SceneObject.Active = false;
        Assert.Equal(200, Widths(200).Item2);
        Assert.Equal(20, ((UIRect)ignored.Transform).Size.X);
    }

    [Fact]
    public void Heights_follow_from_widths_through_any_depth() {
        var page = New<LineLayout>(100, 5);
        (page.Vertical, page.ControlSize, page.Expand) = (true, Axes.Both, Axes.Width);
        var fitter = page.SceneObject.Add<SizeFitter>();
        fitter.Height = FitMode.Preferred;
        var inner = New<LineLayout>(1, 1, (UIRect)page.Transform);
        (inner.ControlSize, inner.Expand) = (Axes.Both, Axes.Width);
        // Two texts share 100, so each is 50 wide and 20 high. The one below has the full 100 and
        // is 10 high, which makes 30 for the page.
        for (int i = 0; i < 2; i++) Child((UIRect)inner.Transform).SceneObject.Add<Text>();
        Child((UIRect)page.Transform).SceneObject.Add<Text>();
        App.RunFrames(1);
        Assert.Equal(new Vector2(100, 30), ((UIRect)page.Transform).Size);
        Assert.Equal((50, 0, 50, 20), Place((UIRect)inner.Transform.Child(1)));

        ((UIRect)page.Transform).Size = new(200, 5);
        ((UIRect)page.Transform).LayoutNow();
        // At double width the texts need 10 and 5. LayoutNow gives the result at once, without a
        // frame.
        Assert.Equal(new Vector2(200, 15), ((UIRect)page.Transform).Size);
        fitter.MaxSize = new(0, 12);
        App.RunFrames(1);
        Assert.Equal(12, ((UIRect)page.Transform).Size.Y);
    }

    /// <summary>
    /// Cells of 20 with gaps of 5 fit three times into 80 (70 wide, four would need 95). Centring
    /// moves the last two by (70 - 45) / 2 = 12.5. Two columns and three rows make a block of 45 by
    /// 40, which at the lower right starts at (35, 60). A single row runs past the edge, and
    /// without a limit the count of 2 has no effect.
    /// </summary>
    [Theory]
    [InlineData(GridLimit.None, 2, Align.UpperLeft, false, "(0, 0) (25, 0) (50, 0) (0, 15) (25, 15)")]
    [InlineData(GridLimit.None, 2, Align.UpperLeft, true, "(0, 0) (25, 0) (50, 0) (12.5, 15) (37.5, 15)")]
    [InlineData(GridLimit.Columns, 2, Align.LowerRight, false, "(35, 60) (60, 60) (35, 75) (60, 75) (35, 90)")]
    [InlineData(GridLimit.Rows, 1, Align.UpperLeft, false, "(0, 0) (25, 0) (50, 0) (75, 0) (100, 0)")]
    public void A_grid_goes_row_by_row(GridLimit limit, int count, Align align, bool centred, string places) {
        var grid = New<GridLayout>(80, 100);
        (grid.CellSize, grid.Spacing, grid.Limit, grid.LimitCount, grid.ChildAlign, grid.CentreLastRow) = (new(20, 10), new(5), limit, count, align, centred);
        for (int i = 0; i < 5; i++) Child((UIRect)grid.Transform, 1, 1);
        App.RunFrames(1);
        var found = Enumerable.Range(0, 5).Select(i => Place((UIRect)grid.Transform.Child(i)));
        Assert.Equal(places, string.Join(' ', found.Select(p => $"({p.Item1}, {p.Item2})")));
    }

    [Fact]
    public void Only_the_marked_branch_is_asked() {
        var page = New<LineLayout>(100, 100);
        page.Vertical = true;
        var all = new List<Text>();
        for (int i = 0; i < 20; i++) {
            var row = New<LineLayout>(100, 10, (UIRect)page.Transform);
            row.ControlSize = Axes.Both;
            for (int k = 0; k < 5; k++) all.Add(Child((UIRect)row.Transform).SceneObject.Add<Text>());
        }
        App.RunFrames(2);
        // Counting starts after the layout has settled, so the quiet frame must ask nobody.
        foreach (var text in all) text.Asked = 0;
        App.RunFrames(1);
        Assert.Equal(0, all.Sum(t => t.Asked));
        // Setting the field tells the layout nothing, hence the mark. With five texts to a row
        // this is the third text of the third row.
        all[12].Wanted = 50;
        ((UIRect)all[12].Transform).MarkLayout();
        App.RunFrames(1);
        Assert.InRange(all[12].Asked, 2, 4);
        Assert.InRange(all.Sum(t => t.Asked), 2, 12);   // and its neighbours, whose widths may be others now
    }

    /// <summary>Wants to be another size each time.</summary>
    sealed class Restless : Component, ILayoutControl {
        public int Rounds;
        /// <summary>
        /// Grows and marks itself again each time, so no round is ever the last by itself.
        /// </summary>
        public void Arrange(int axis) { Rounds++; ((UIRect)Transform).Size += Vector2.One; ((UIRect)Transform).MarkLayout(); }
    }

    [Fact]
    public void A_layout_that_depends_on_itself_ends_with_one_line_in_the_log() {
        var lines = new List<string>();
        Log.Written += (text, _, kind) => { if (kind == LogKind.Warning) lines.Add(text); };
        var restless = New<Restless>(10, 10);
        App.RunFrames(1);
        // The frame gives up after 20 calls, and the mark left by the last one does not start it
        // again in the next frames.
        Assert.Equal(20, restless.Rounds);
        App.RunFrames(2);
        Assert.Equal(20, restless.Rounds);
        ((UIRect)restless.Transform).MarkLayout();
        App.RunFrames(1);
        // It was marked once more from outside, and there is still a single warning.
        Assert.Contains("depends on itself", Assert.Single(lines));
    }

    sealed class Adder : Component {
        /// <summary>
        /// Two of four frames in a row are even, so the test below gets two children.
        /// </summary>
        protected override void OnLateUpdate() { if (Time.Frame % 2 == 0) Child((UIRect)Transform, 30, 10); }
    }

    [Fact]
    public void What_the_late_updates_change_is_laid_out_in_the_same_frame() {
        var row = New<LineLayout>(300, 10);
        row.Expand = Axes.None;
        int arranged = 0;
        row.Arranged.Add(() => arranged++);
        row.SceneObject.Add<Adder>();
        // If the last of these frames is an even one, its child came after the updates and has its
        // place only when layout runs later still.
        App.RunFrames(4);
        Assert.Equal((30, 0, 30, 10), Place((UIRect)row.Transform.Child(1)));
        Assert.InRange(arranged, 2, 4);
        // The child that was second moves up to the start of the row.
        row.Transform.Child(0).SceneObject.DestroyNow();
        App.RunFrames(1);
        Assert.Equal(0, Place((UIRect)row.Transform.Child(0)).Item1);
    }
}
