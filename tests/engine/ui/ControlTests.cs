/*
 * Works the controls the way a user does: a Hand moves, presses, releases and turns the wheel over
 * one canvas, and the tests compare values, tints, positions and the calls that listeners got. Add
 * builds a control on an Image at a known place, while Make takes a built-in template. The scroll
 * tests start from NewScroll, whose view is a square of 100. The cell lists draw on Cells, which
 * hands out and takes back cells and lets a test step in while one is filled, and Shown writes
 * what is in view as text to compare.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public class ControlTests : EngineTest {
    readonly Canvas canvas;
    readonly Hand hand;

    public ControlTests() => (canvas, hand) = (new SceneObject("canvas").Add<Canvas>(), new());

    /// <summary>
    /// Each control gets an Image on its object, which gives it a rectangle and a picture to tint;
    /// when T is Image, that one is returned and nothing is added. The lower left corner lies at x
    /// and y, counted from the parent's.
    /// </summary>
    T Add<T>(float x, float y, float width, float height, Transform? parent = null) where T : Component, new() {
        var image = new SceneObject(typeof(T).Name, parent ?? canvas.Transform).Add<Image>();
        image.Rect.SetAnchors(Vector2.Zero, Vector2.Zero);
        (image.Rect.Pivot, image.Rect.AnchoredPosition, image.Rect.Size) = (Vector2.Zero, new(x, y), new(width, height));
        return image as T ?? image.SceneObject.Add<T>();
    }

    [Fact]
    public void A_button_shows_its_state_at_once_and_takes_its_buttons() {
        var button = Add<Button>(0, 0, 50, 50);
        int clicks = 0;
        button.Clicked.Add(() => clicks++);
        var image = button.SceneObject.Get<Image>()!;
        var words = Add<Image>(0, 0, 9, 9, button.Transform);
        var inner = Add<Button>(0, 0, 0, 0, button.Transform);          // its parts are its own
        inner.DisabledTint = Colour.White;
        var bright = Add<Image>(0, 0, 0, 0, inner.Transform);
        hand.Move(10, 10);
        Assert.Equal(button.HighlightedTint, image.Tint);
        hand.Press();
        Assert.Equal((button.PressedTint, button.SceneObject), (image.Tint, Pointer.Selected));
        hand.Release();
        // The third argument names the button; 2 is not taken until TakesRight is set, so only the
        // release before it has counted.
        hand.Click(10, 10, 2);
        Assert.Equal(1, clicks);
        button.TakesRight = true;
        hand.Click(10, 10, 2);
        Assert.Equal(2, clicks);

        var group = canvas.SceneObject.Add<UIGroup>();
        group.Interactable = false;
        Assert.Equal((button.DisabledTint, false), (image.Tint, button.CanInteract));
        // The disabled tint halves the alpha of the plain image below the button, while bright
        // belongs to the inner button, whose disabled tint is white.
        Assert.Equal((0.5f, 1f), (words.Tint.A, bright.Tint.A));
        hand.Click(10, 10);
        Assert.Equal(2, clicks);
        group.DestroyNow();
        Assert.Equal(Colour.White, words.Tint);
        // The pointer has stayed on the button through all this, so it goes back to highlighted
        // and not to its normal look.
        Assert.Equal(button.HighlightedTint, image.Tint);
        (button.SceneObject.Active, button.SceneObject.Active) = (false, true);         // a panel that is shown anew under the pointer
        Assert.Equal(button.HighlightedTint, image.Tint);
        button.Clicked.Clear();
        hand.Click(10, 10);
        Assert.Equal(2, clicks);
    }

    sealed class Padlocked : Button {
        /// <summary>
        /// Changes the tree while the group is still disabling the controls: the one named 1
        /// destroys itself, the others put a new object beside themselves.
        /// </summary>
        protected override void Show(ControlState state) {
            base.Show(state);
            if (state != ControlState.Disabled) return;
            if (Name == "1") SceneObject.DestroyNow(); else _ = new SceneObject("padlock", Transform.Parent);
        }
    }

    [Fact]
    public void Controls_may_change_the_tree_while_a_group_disables_them() {
        var buttons = Enumerable.Range(0, 4).Select(i => Add<Padlocked>(i * 50, 0, 40, 40)).ToList();
        var images = buttons.ConvertAll(static b => b.SceneObject.Get<Image>()!);
        for (int i = 0; i < 4; i++) buttons[i].Name = i.ToString();
        canvas.SceneObject.Add<UIGroup>().Interactable = false;
        Assert.False(buttons[1].Alive());
        foreach (int i in new[] { 0, 2, 3 }) Assert.Equal(buttons[i].DisabledTint, images[i].Tint);
    }

    [Fact]
    public void One_toggle_of_a_group_is_on() {
        var group = canvas.SceneObject.Add<ToggleGroup>();
        var told = new List<string>();
        var toggles = new Toggle[3];
        for (int i = 0; i < 3; i++) {
            // A copy for each round, because the lambda would otherwise see the loop variable's
            // last value.
            int number = i;
            toggles[i] = Add<Toggle>(i * 50, 0, 40, 40);
            (toggles[i].Mark, toggles[i].Group) = (Add<Image>(0, 0, 10, 10, toggles[i].Transform), group);
            toggles[i].Changed.Add(on => told.Add($"{number} {on}"));
        }
        hand.Click(10, 10);
        hand.Click(60, 10);
        hand.Click(60, 10);
        // The old toggle is told off before the new one is told on. The third click hits the
        // toggle that is on and changes nothing while the group does not allow none.
        Assert.Equal("0 True, 0 False, 1 True", string.Join(", ", told));
        Assert.Equal((false, true), (toggles[0].Mark!.Enabled, toggles[1].Mark!.Enabled));
        group.AllowsNone = true;
        hand.Click(60, 10);
        Assert.DoesNotContain(toggles, t => t.IsOn);
    }

    /// <summary>
    /// The slider covers 100 to 300 by 100 to 200 and the pointer is at (150, 110): 50 / 200 is
    /// 0.25 from the left and leaves 0.75 from the right, and from the top it is 90 / 100.
    /// </summary>
    [Theory]
    [InlineData(SlideDirection.LeftToRight, 0.25f)]
    [InlineData(SlideDirection.RightToLeft, 0.75f)]
    [InlineData(SlideDirection.TopToBottom, 0.9f)]
    public void A_slider_follows_the_pointer(SlideDirection direction, float expected) {
        var slider = Add<Slider>(100, 100, 200, 100);
        slider.Direction = direction;
        slider.Handle = Add<Image>(0, 0, 20, 20, slider.Transform).Rect;
        slider.Handle.Pivot = new(0.5f);
        var told = new List<float>();
        slider.Changed.Add(told.Add);
        hand.Move(150, 110);
        hand.Press();
        Assert.Equal(expected, slider.Value, 1e-4);
        Assert.True(slider.Handle.Contains(direction == SlideDirection.TopToBottom ? new(105, 110) : new(150, 105)));
        hand.Move(400, 0);
        Assert.Equal(direction == SlideDirection.RightToLeft ? 0 : 1, slider.Value);
        // Writing the same value tells nobody. 2 is held to 1, which is news only from right to
        // left, where the pointer had brought the value to 0; hence three calls there and two
        // elsewhere.
        slider.Value = slider.Value;
        slider.Value = 2;
        Assert.Equal(direction == SlideDirection.RightToLeft ? 3 : 2, told.Count);
    }

    /// <summary>
    /// T must stand on the template's topmost object. Only anchors, pivot and position are set, so
    /// the size is left to the template.
    /// </summary>
    T Make<T>(string template, float x, float y) where T : Component {
        var o = Asset.BuiltIn<ObjectTemplate>("UI/" + template)!.Instantiate(canvas.Transform);
        var rect = (UIRect)o.Transform;
        rect.SetAnchors(Vector2.Zero, Vector2.Zero);
        (rect.Pivot, rect.AnchoredPosition) = (Vector2.Zero, new(x, y));
        return o.Get<T>()!;
    }

    /// <summary>
    /// The JSON below names this type and its methods, so a new name has to be written there too.
    /// </summary>
    public sealed class LoginPanel : Component {
        public readonly List<string> Told = [];
        public void Submit() => Told.Add("submit");
        public void Choose(bool on) => Told.Add($"choose {on}");
        public void Say(string text) => Told.Add(text);
    }

    [Fact]
    public void Content_says_who_is_told() {
        var template = Asset.Parse<ObjectTemplate>("""
            { "id": "login", "name": "Login", "components": [ { "type": "LoginPanel" } ], "children": [
                { "name": "Ok", "components": [
                    { "type": "UIRect", "anchoredPosition": [0, -80], "sizeDelta": [240, 64] }, { "type": "Image" },
                    { "type": "Button", "clicked": { "calls": [ { "target": "#login", "method": "Submit" }, { "target": "#login", "method": "Say", "argument": "hello" } ] } } ] },
                { "name": "Keep", "components": [ { "type": "Toggle", "isOn": true, "changed": { "calls": [ { "target": "#login", "method": "Choose" } ] } } ] } ] }
            """);
        var panel = template.Instantiate(canvas.Transform);
        var told = panel.Get<LoginPanel>()!.Told;
        var button = panel.GetBelow<Button>()!;
        button.Clicked.Add(() => told.Add("code"));
        hand.Click(Screen.Width / 2, Screen.Height / 2 - 80);
        panel.GetBelow<Toggle>()!.IsOn = false;
        // The calls from the content come first, in their order, then the listener added by code.
        // The toggle passes its new value to Choose, also when code and not a click changes it.
        Assert.Equal(["submit", "hello", "code", "choose False"], told);

        var copy = panel.Copy(canvas.Transform);        // listeners of code stay with the first one
        // In the copy #login means the copy itself, so its words go to its own list and the first
        // one stays at four.
        copy.GetBelow<Button>()!.Clicked.Raise();
        Assert.Equal(["submit", "hello"], copy.Get<LoginPanel>()!.Told);
        Assert.Equal(4, told.Count);
        // Clear takes away the listeners of code only: the two calls of the content are still
        // raised, from 4 to 6.
        button.Clicked.Clear();
        button.Clicked.Raise();
        Assert.Equal(6, told.Count);
    }

    [Fact]
    public void Built_in_controls_work_as_they_are() {
        var told = new List<string>();
        // Log messages go into the same list as the click, so a single one would make the
        // comparison at the end fail.
        Log.Written += (text, _, _) => told.Add(text);
        Button button = Make<Button>("Button", 0, 0);
        Toggle toggle = Make<Toggle>("Toggle", 0, 100);
        Slider slider = Make<Slider>("Slider", 0, 200), progress = Make<Slider>("ProgressBar", 0, 300);
        var bar = Make<ScrollBar>("ScrollBar", 500, 0);
        Make<InputField>("InputField", 0, 400);
        var scroll = Make<ScrollView>("ScrollView", 600, 0);
        button.Clicked.Add(() => told.Add("button"));
        for (int i = 0; i < 10; i++) Asset.BuiltIn<ObjectTemplate>("UI/Button")!.Instantiate(scroll.Content);
        App.RunFrames(1);
        Assert.Equal(516, scroll.Content!.Size.Y);
        hand.Click(100, 20);
        hand.Click(100, 110);
        hand.Click(120, 220);
        hand.Click(120, 308);
        hand.Click(508, 20);
        Assert.Equal(["button"], told);
        Assert.Equal((true, 0.5f, 0, 0), (toggle.IsOn, slider.Value, progress.Value, bar.Value));
    }

    [Fact]
    public void A_drop_down_lies_over_everything_until_something_is_chosen() {
        var down = Make<DropDown>("DropDown", 100, 300);
        down.SetOptions(["First", "Second", "Third"]);
        var over = Make<Button>("Button", 100, 230);
        int clicks = 0;
        over.Clicked.Add(() => clicks++);
        // A high order for the canvas itself, so that the open list has to lie above even that.
        canvas.SortingOrder = 30010;
        var told = new List<int>();
        down.Changed.Add(told.Add);
        App.RunFrames(1);
        hand.Click(150, 320);
        hand.Click(150, 240);                           // the second line, over the button
        Assert.Equal(("Second", 0), (down.Caption!.Text, clicks));
        hand.Click(150, 320);
        // Outside the list: it closes and chooses nothing, and the next click reaches the button
        // that the list had covered.
        hand.Click(800, 320);
        hand.Click(150, 250);
        Assert.Equal(1, clicks);
        ((UIRect)down.Transform).AnchoredPosition = new(100, 0);
        hand.Click(150, 20);
        hand.Click(150, 80);                            // there is no room below
        // The third line was chosen, index 2, which a single option no longer has; the choice
        // falls to 0 and that is told.
        down.SetOptions(["Only"]);
        Assert.Equal([1, 2, 0], told);
        Assert.Equal("Only", down.Caption.Text);
    }

    /// <summary>
    /// The view covers 100 to 200 both ways. Its pivot and the content's anchors and pivot are all
    /// the upper left corner, so the content's local y is 0 at the start and grows by as much as
    /// has been scrolled.
    /// </summary>
    ScrollView NewScroll<T>(float width, float height) where T : ScrollView, new() {
        var scroll = Add<T>(100, 100, 100, 100);
        scroll.Content = Add<Image>(0, 0, width, height, scroll.Transform).Rect;
        scroll.Content.SetAnchors(Vector2.UnitY, Vector2.UnitY);
        scroll.Content.Pivot = Vector2.UnitY;
        (scroll.Content.Size, scroll.Content.AnchoredPosition, ((UIRect)scroll.Transform).Pivot) = (new(width, height), default, Vector2.UnitY);
        ((UIRect)scroll.Transform).AnchoredPosition = new(100, 200);
        return scroll;
    }

    [Theory]
    [InlineData(false, false), InlineData(true, false), InlineData(false, true), InlineData(true, true)]
    public void It_scrolls_to_the_end_of_rows_that_have_only_now_come(bool hadRows, bool isHidden) {
        var scroll = NewScroll<ScrollView>(100, 0);
        scroll.Content!.SceneObject.Add<LineLayout>().Vertical = true;
        scroll.Content.SceneObject.Add<SizeFitter>().Height = FitMode.Preferred;
        void Bring(int rows) {
            for (int i = 0; i < rows; i++) Add<Image>(0, 0, 100, 50, scroll.Content).SceneObject.Add<LayoutElement>().MinSize = new(100, 50);
        }
        if (hadRows) { Bring(4); App.RunFrames(1); }
        scroll.SceneObject.Active = !isHidden;
        Bring(6);
        // Written before a frame has laid out the new rows, so the wish for the end has to last
        // until their height is known. Six rows of 50 make 300, less the view of 100 is 200; with
        // the four earlier ones it is 400.
        scroll.Position = default;
        if (isHidden) App.RunFrames(1);
        scroll.SceneObject.Active = true;
        App.RunFrames(1);
        Assert.Equal((0, hadRows ? 400 : 200), (scroll.Position.Y, scroll.Content.LocalPosition.Y));
    }

    [Fact]
    public void A_scroll_view_is_dragged_flung_and_springs_back() {
        var scroll = NewScroll<ScrollView>(100, 1000);
        var sides = new List<ScrollSide>();
        scroll.PulledPast.Add(sides.Add);
        var moves = 0;
        scroll.Moved.Add(_ => moves++);
        hand.Move(150, 110);
        hand.Press();
        hand.Move(150, 130);                            // here the drag begins
        hand.Move(150, 180, 5);
        Assert.True(scroll.IsDragging);
        // The first 20 pixels are spent on recognising the drag; from 130 to 180 the content
        // follows by 50, in five steps and with five calls of Moved.
        Assert.Equal(new Vector3(0, 50, 0), scroll.Content!.LocalPosition);
        Assert.Equal(5, moves);
        hand.Release();
        App.RunFrames(2);
        float flung = scroll.Content.LocalPosition.Y;
        Assert.True(flung > 55 && scroll.Velocity.Y > 200, $"{flung} {scroll.Velocity}");
        App.RunFrames(300);
        Assert.Equal((0, true), (scroll.Velocity.Y, scroll.Content.LocalPosition.Y > 150));

        scroll.Position = new(0, 1);
        Assert.Equal(0, scroll.Content.LocalPosition.Y);
        hand.Move(150, 190);
        hand.Press();
        hand.Move(150, 170);
        hand.Move(150, 110, 6);
        Assert.Equal(-30, scroll.Content.LocalPosition.Y, 1e-3);        // half of the way past the start
        hand.Release();
        App.RunFrames(120);
        Assert.Equal(0, scroll.Content.LocalPosition.Y);
        // One call on passing the start and one on coming back, however many frames lie between.
        Assert.Equal([ScrollSide.Up, ScrollSide.None], sides);

        moves = 0;
        scroll.Content.LocalPosition = new(0, 450, 0);  // whoever writes it
        App.RunFrames(2);
        // 900 of the 1000 can be scrolled, so 450 is the middle. Moved is told once though two
        // frames pass, since only one brings a change.
        Assert.Equal((0.5f, 1), (scroll.Position.Y, moves));
        scroll.Velocity = new(0, 5000);
        App.RunFrames(5);
        scroll.Enabled = false;
        float y = scroll.Content.LocalPosition.Y;
        App.RunFrames(5);
        Assert.Equal(y, scroll.Content.LocalPosition.Y);
    }

    [Fact]
    public void A_list_in_a_row_takes_only_drags_along_itself() {
        ScrollView row = NewScroll<ScrollView>(500, 100), list = Add<ScrollView>(0, 0, 100, 100, row.Content);
        list.Content = Add<Image>(0, -400, 100, 500, list.Transform).Rect;
        (row.Vertical, row.Inertia, list.Horizontal, list.Inertia) = (false, false, false, false);
        // The first move decides who gets the drag, by its longer side. From there to three times
        // the way are two more of it, so (-20, 5) moves the row by -40 and the list not at all;
        // without inertia nothing is added.
        Vector2 Drag(Vector2 way) {
            Vector2 before = new(row.Content!.LocalPosition.X, list.Content.LocalPosition.Y);
            hand.Move(150, 150);
            hand.Press();
            hand.Move(150 + way.X, 150 + way.Y);
            Assert.Equal((MathF.Abs(way.X) > MathF.Abs(way.Y), !(MathF.Abs(way.X) > MathF.Abs(way.Y))), (row.IsDragging, list.IsDragging));
            hand.Move(150 + way.X * 3, 150 + way.Y * 3);
            var moved = new Vector2(row.Content.LocalPosition.X, list.Content.LocalPosition.Y) - before;
            hand.Release();
            return moved;
        }
        Assert.Equal(new(-40, 0), Drag(new(-20, 5)));
        Assert.Equal(new(0, 40), Drag(new(-5, 20)));
        row.Enabled = false;                            // nobody else wants it
        hand.Move(150, 150);
        hand.Press();
        hand.Move(130, 150);
        Assert.True(list.IsDragging);
    }

    [Fact]
    public void Wheel_and_scroll_bar_move_a_scroll_view() {
        var scroll = NewScroll<ScrollView>(100, 400);
        var bar = Add<ScrollBar>(0, 100, 20, 100);
        (bar.Direction, bar.Handle, scroll.VerticalBar) = (SlideDirection.BottomToTop, Add<Image>(0, 0, 20, 10, bar.Transform).Rect, bar);
        App.RunFrames(1);
        // 100 of 400 are in view, which gives the handle a quarter. One notch of the wheel then
        // goes 90 of the 300 that can be scrolled, so the value falls from 1 to 0.7.
        Assert.Equal((0.25f, 1), (bar.HandleSize, bar.Value));
        hand.Move(150, 150);
        hand.Turn(-1);
        Assert.True(scroll.IsWheelScrolling);
        App.RunFrames(40);
        Assert.Equal((90, 0.7f), (scroll.Content!.LocalPosition.Y, bar.Value),
            (a, b) => MathF.Abs(a.Item1 - b.Item1) < 0.01f && MathF.Abs(a.Item2 - b.Item2) < 0.01f);
        for (int i = 0; i < 9; i++) hand.Turn(-1);
        App.RunFrames(60);
        Assert.Equal(300, scroll.Content.LocalPosition.Y, 1e-2);
        Assert.Equal(ScrollSide.None, ScrollSide.None);

        hand.Move(10, 110);                             // on the handle
        hand.Press();
        // The handle takes 25 of 100 and stands at the bottom, so 75 upward is its whole way and
        // brings the start back.
        hand.Move(10, 185);
        Assert.True(scroll.IsBarDragging);
        Assert.Equal(0, scroll.Content.LocalPosition.Y, 1e-2);
        hand.Release();
        scroll.Content.Size = new(100, 200);
        App.RunFrames(1);
        Assert.Equal(0.5f, bar.HandleSize);
        scroll.Content.Size = new(100, 90000);
        App.RunFrames(1);
        // 100 of 90000 would leave a handle of about 0.1 units; it is held at 0.4 of the bar.
        Assert.Equal(0.4f, bar.Handle!.AnchorMax.Y - bar.Handle.AnchorMin.Y, 1e-3);          // a hand still finds it
    }

    /// <summary>
    /// Hands out cells of the given heights and keeps the returned ones for use again. Those leave
    /// Take still switched off, so the list has to switch them on itself; Shown skips a cell that
    /// is off.
    /// </summary>
    sealed class Cells(ControlTests test, Func<int, float> height) : ICellSource {
        public readonly Stack<SceneObject> Free = new();
        public int Made;
        /// <summary>
        /// Runs last in Fill, in the midst of the list's own work, so that a test can change the
        /// list there or throw.
        /// </summary>
        public Action<int>? Filling;
        public SceneObject? Take(int index) {
            if (Free.TryPop(out var o)) return o;
            Made++;
            return test.Add<Image>(0, 0, 100, 10).SceneObject;
        }
        public void Return(Transform cell) { cell.SceneObject.Active = false; Free.Push(cell.SceneObject); }
        public void Fill(Transform cell, int index) { cell.Name = index.ToString(); ((UIRect)cell).Size = new(100, height(index)); Filling?.Invoke(index); }
    }

    /// <summary>
    /// Writes name@distance for the active cells, from the top down. The distance runs from the
    /// upper edge of the view to that of the cell, so a cell that is partly scrolled out there has
    /// a negative one.
    /// </summary>
    static string Shown(ScrollView scroll) {
        var cells = new List<(float Top, string Name)>();
        for (int i = 0; i < scroll.Content!.ChildCount; i++)
            if (scroll.Content.Child(i) is UIRect { SceneObject.Active: true } r)
                cells.Add((MathF.Round(scroll.Content.LocalPosition.Y + r.LocalPosition.Y + r.Area.YMax, 1), r.Name));
        // Subtracting from 0 instead of negating keeps a cell at the edge from being written as
        // -0.
        return string.Join(' ', cells.OrderByDescending(c => c.Top).Select(c => $"{c.Name}@{0 - c.Top}"));
    }

    [Fact]
    public void A_list_takes_only_the_cells_in_view() {
        var list = (CellScrollView)NewScroll<CellScrollView>(100, 0);
        list.Horizontal = false;
        var source = new Cells(this, _ => 40);
        var borders = new List<string>();
        list.OnBorder(() => borders.Add("top"), () => borders.Add("bottom"), () => borders.Add("centre"));
        (list.Source, list.Count) = (source, 10000);
        list.FillFromStart();
        Assert.Equal("0@0 1@40 2@80", Shown(list));
        Assert.Equal(400000, list.Content!.Size.Y);
        // 400000 less the view of 100, halved, is 199950. Item 4998 begins at 199920, thus 30
        // above the edge.
        list.Position = new(0, 0.5f);
        Assert.Equal("4998@-30 4999@10 5000@50 5001@90", Shown(list));
        list.Position = new(0, 0);
        Assert.Equal("9997@-20 9998@20 9999@60", Shown(list));
        Assert.Equal("top centre bottom", string.Join(' ', borders));
        // At most four cells of 40 reach into 100, so four must do for 10000 items.
        Assert.Equal(4, source.Made);

        list.ScrollWithin(9000, 0.5f);
        App.RunFrames(31);
        Assert.StartsWith("9000@0 ", Shown(list));
        // Ten items are 400 units, which take 0.4 seconds at 1000 a second. After 20 frames the
        // list is under way, after 30 it has arrived.
        list.ScrollTo(9010, 1000);
        App.RunFrames(20);
        Assert.StartsWith("9008@", Shown(list));
        App.RunFrames(10);
        Assert.StartsWith("9010@0 ", Shown(list));

        list.FillFromEnd();
        Assert.Equal("9997@-20 9998@20 9999@60", Shown(list));
        list.Count = 2;
        list.Refresh();
        // Two items fill only 80 of 100, so the list comes back from its far place to the start.
        App.RunFrames(60);
        Assert.Equal("0@0 1@40", Shown(list));
        list.ClearCells();
        Assert.Equal("", Shown(list));
    }

    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    public void A_way_to_an_item_ends_there_whatever_the_lengths_of_the_cells(int framesPerSecond) {
        var list = (CellScrollView)NewScroll<CellScrollView>(100, 0);
        list.Horizontal = false;
        var random = new Random(framesPerSecond);
        var heights = Enumerable.Range(0, 200).Select(_ => 20f + 12 * random.Next(4)).ToArray();
        (list.Source, list.Count) = (new Cells(this, i => heights[i]), 200);
        list.FillFromStart();
        for (int time = 0; time < 100; time++) {
            list.ScrollWithin(random.Next(200), 0.001f);
            App.RunFrames(2);
            // Below 150 at least 49 items follow, 980 units or more, so the target can stand at
            // the top. The last item cannot: it ends at the lower edge and begins at 100 less its
            // height.
            int to = random.Next(3) switch { 0 => 0, 1 => 199, _ => random.Next(150) };
            if (random.Next(2) == 0) list.ScrollWithin(to, 0.3f); else list.ScrollTo(to, 30000);
            // One second or two, longer than the 0.3 seconds of one way and than the other, which
            // covers 200 items of at most 56 in under 0.4.
            App.RunFrames(60, 1f / framesPerSecond);
            string shown = Shown(list);
            if (to == 199) Assert.EndsWith($" 199@{100 - heights[199]}", shown); else Assert.StartsWith($"{to}@0 ", shown);
        }
    }

    [Fact]
    public void A_list_that_gets_earlier_items_under_the_finger_goes_on_from_where_it_was() {
        var list = (CellScrollView)NewScroll<CellScrollView>(100, 0);
        list.Horizontal = false;
        (list.Source, list.Count) = (new Cells(this, static _ => 40), 20);
        list.FillFromStart(5);
        int told = 0;
        list.OnBorder(() => {
            // Acts the first time only. The twenty new items come before the old ones, so old item
            // 0 is now 20, and a duration of 0 takes the list there at once.
            if (told++ > 0) return;
            list.Count = 40;
            list.Refresh();
            list.ScrollWithin(20, 0);
        }, null, null);
        hand.Move(150, 110);
        hand.Press();
        hand.Move(150, 100);
        float y = 100;
        while (told == 0) hand.Move(150, y -= 10);
        Assert.StartsWith("20@0 ", Shown(list));
        // The finger has not been lifted, and 30 further down move item 20 from 0 to 30, so 19,
        // which is 40 long, begins at -10.
        hand.Move(150, y - 30);
        Assert.StartsWith("19@-10 20@30 ", Shown(list));
    }

    /// <summary>
    /// The end of the text chooses what happens and where. The content is 800 long, so filled from
    /// the end the view starts at 700, within item 17, which begins at 680.
    /// </summary>
    [Theory]
    [InlineData("the start fills it from the start", "0@0 1@40 2@80", "top")]
    [InlineData("the start fills it from the end", "17@-20 18@20 19@60", "top bottom")]
    [InlineData("a cell fills it from another item", "10@0 11@40 12@80", "centre")]
    [InlineData("a cell always fills it anew", "0@0 1@40 2@80", "top top top top top top top")]
    [InlineData("a cell makes it shorter", "0@0 1@40", "top")]
    [InlineData("a cell empties it", "", "")]
    [InlineData("a cell fails", "0@0 1@40 2@80", "top")]
    [InlineData("the cells are destroyed", "0@0 1@40 2@80", "top")]
    [InlineData("a place that is no number", "0@0 1@40 2@80", "top")]
    public void A_list_bears_whatever_happens_in_the_middle_of_it(string what, string expected, string told) {
        var list = (CellScrollView)NewScroll<CellScrollView>(100, 0);
        list.Horizontal = false;
        var source = new Cells(this, static _ => 40);
        var borders = new List<string>();
        (list.Source, list.Count) = (source, 20);
        list.OnBorder(() => {
            borders.Add("top");
            if (what.EndsWith("from the start")) list.FillFromStart(); else if (what.EndsWith("from the end")) list.FillFromEnd();
        }, () => borders.Add("bottom"), () => borders.Add("centre"));
        source.Filling = i => {
            if (what.EndsWith("always fills it anew")) list.FillFromStart();
            // Item 1 is the second cell, so the change comes while the list is half filled.
            if (i != 1) return;
            if (what.EndsWith("another item")) list.FillFromStart(10);
            if (what.EndsWith("shorter")) { list.Count = 2; list.Refresh(); }
            if (what.EndsWith("empties it")) list.ClearCells();
            if (what.EndsWith("fails")) throw new InvalidOperationException("no picture");
        };
        list.FillFromStart();
        if (what.EndsWith("destroyed")) {
            for (int i = list.Content!.ChildCount - 1; i >= 0; i--) list.Content.Child(i).SceneObject.DestroyNow();
            list.Refresh();
        }
        if (what.EndsWith("no number")) (list.Position, list.Velocity) = (new(float.NaN), new(float.NaN));
        if (what.EndsWith("empties it")) { Assert.Equal("", Shown(list)); return; }
        App.RunFrames(5);
        Assert.Equal((expected, told), (Shown(list), string.Join(' ', borders)));
        // The exception is reported and does not stop the filling: all three cells are shown.
        if (what.EndsWith("fails")) Assert.Contains("no picture", TakeError());
        Assert.InRange(source.Made, 2, 8);
    }

    [Fact]
    public void Cells_of_different_sizes_never_jump() {
        var list = (CellScrollView)NewScroll<CellScrollView>(100, 0);
        list.Horizontal = false;
        float Height(int i) => 20 + i * 37 % 50;
        (list.Source, list.Count) = (new Cells(this, Height), 300);
        list.FillFromEnd();
        var random = new Random(5);
        string? last = null;
        float lastTop = 0;
        for (int step = 0; step < 2000; step++) {
            // From -60 to 29, so on the whole towards the start, from the end where the list was
            // filled; after step 1000 it goes the other way.
            float way = random.Next(-60, 30);
            if (step > 1000) way = -way;
            list.Velocity = default;
            hand.Move(150, 150);
            // The second cell in view is followed, as the first may soon be gone. One notch is 90
            // units, so a turn by -way / 90 must shift the cell by just way.
            var before = Shown(list).Split(' ')[1].Split('@');
            (last, lastTop) = (before[0], float.Parse(before[1]));
            hand.Turn(-way / 90);
            App.RunFrames(30);
            var after = Shown(list).Split(' ').Select(c => c.Split('@')).FirstOrDefault(c => c[0] == last);
            // Not checked at either end, where the list stops short, nor when the cell has left
            // the view.
            if (after != null && list.Position.Y is > 0.001f and < 0.999f) Assert.Equal(lastTop - way, float.Parse(after[1]), 0.25);
            if (step == 100 || step == 1900) Assert.InRange(list.Content!.ChildCount, 3, 9);
            if (step % 400 == 399) list.Position = new(0, step % 800 == 399 ? 1 : 0);
        }
        list.Position = new(0, 1);
        Assert.StartsWith("0@0 ", Shown(list));
    }

    [Theory]
    [InlineData("fills all anew")]
    [InlineData("changes their number")]
    [InlineData("destroys all")]
    [InlineData("moves to no number")]
    [InlineData("fails")]
    public void A_carousel_bears_a_call_that_fills_a_cell_and(string what) {
        var carousel = Add<Carousel>(100, 100, 500, 100);
        carousel.CellTemplate = new SceneObject("cell") { Active = false };
        carousel.CellTemplate.Add<Image>();
        carousel.CellInterval = 0.25f;
        int filled = 0;
        carousel.CellFilled = (cell, i) => {
            cell.Name = i.ToString();
            if (what.StartsWith("fills")) carousel.Refresh();
            // Refresh is called from every fill, the rest just once, at the first fill of item 1.
            if (i != 1 || filled++ > 0) return;
            if (what.StartsWith("changes")) carousel.Count = 2;
            if (what.StartsWith("destroys")) carousel.ClearCells();
            if (what.StartsWith("moves")) carousel.Position = float.NaN;
            if (what.StartsWith("fails")) throw new InvalidOperationException("no picture");
        };
        carousel.Count = 5;
        App.RunFrames(3);
        carousel.Position = 1;
        App.RunFrames(1);
        var shown = carousel.Cells.Where(static c => c.SceneObject.Active).OrderBy(static c => c.Position.X).Select(static c => c.Name);
        // With 0.25 between cells and item 1 in the middle, items 0 to 3 stand at 0.25, 0.5, 0.75
        // and 1, so the fourth is just in view.
        Assert.Equal(what.StartsWith("changes") ? "0 1" : "0 1 2 3", string.Join(' ', shown));
        if (what == "fails") Assert.Contains("no picture", TakeError());
    }

    sealed class Cell : Component, ICarouselCell {
        /// <summary>
        /// Where the carousel last put the cell across its width; 0.5 is the middle.
        /// </summary>
        public float At;
        public void OnPosition(float position) => At = position;
    }

    [Fact]
    public void A_carousel_snaps_to_an_item() {
        var carousel = Add<Carousel>(100, 100, 500, 100);
        carousel.CellTemplate = new SceneObject("cell") { Active = false };
        carousel.CellTemplate.Add<Cell>();
        var told = new List<string>();
        carousel.CellMade = (_, n) => told.Add($"made {n}");
        carousel.CellFilled = (_, i) => told.Add($"item {i}");
        carousel.Selected.Add(i => told.Add($"selected {i}"));
        carousel.Count = 5;
        // The seven cells are made before the first is filled, and only the three that are in view
        // at the start get an item.
        Assert.Equal("made 1, made 2, made 3, made 4, made 5, made 6, made 7, item 0, item 1, item 2", string.Join(", ", told));
        told.Clear();
        hand.Move(350, 150);
        hand.Press();
        hand.Move(335, 150);
        hand.Move(185, 150, 10);
        // The drag begins at 335, and the 150 pixels from there are one and a half items, so an
        // item takes 100.
        Assert.Equal(1.5f, carousel.Position, 1e-3);
        hand.Release();
        App.RunFrames(30);
        Assert.Equal(3, carousel.Position);             // thrown a little further
        Assert.Contains("selected 3", told);
        Assert.Equal(0.5f,
            carousel.Cells.Select(c => c.SceneObject.Get<Cell>()!).Where(c => c.SceneObject.Active).Select(c => c.At).MinBy(at => MathF.Abs(at - 0.5f)), 1e-4);
        // The second call comes before a frame has run and takes the place of the first.
        carousel.ScrollTo(5);
        carousel.ScrollTo(0);
        App.RunFrames(30);
        Assert.Equal(0, carousel.Position);
        carousel.ClearCells();
        App.RunFrames(1);
        Assert.Equal(0, carousel.Transform.ChildCount);
    }
}
