/*
 * Tries out what sits on or beside scroll views: components that follow the size of their content,
 * lists that scroll in step, cells filled by callbacks, a stack of notices, a news strip, sliding
 * text and carousels. A test builds a small scene with Mouse.Plate or ScrollRig, sets up the
 * component, runs frames so that layout and movement take effect, and compares positions, sizes or
 * recorded callbacks with numbers that follow from the sizes it chose. Values that need a frame
 * are often read through a local function that runs one first.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using UIAnimation;

namespace Client.Tests;

/// <summary>What stands beside lists and in them: sizes that follow, lists that go together, cells of scripts, notices, texts that slide.</summary>
public sealed class SmallListTests : EngineTest {
    readonly List<string> told = [];

    [Fact]
    public void A_scroll_view_wants_to_be_as_large_as_its_content_within_limits_that_can_grow() {
        var screen = Mouse.NewCanvas();
        UIRect content = Mouse.Plate(screen.Transform, 100, 100, 80, 300), extra = Mouse.Plate(screen.Transform, 100, 100, 10, 50);
        // Closed until limits and content are set, so the follower opens with its setup complete.
        var view = new SceneObject("view", screen.Transform) { Active = false };
        var follower = view.Add<UIAdaptionScrollRect>();
        (follower.MinHeight, follower.MaxHeight, follower.scrollContent) = (100, 250, content);
        follower.transMaxHeight.Add(extra);
        extra.SceneObject.Active = false;
        view.Active = true;
        float Wanted() { App.RunFrames(1); return view.Get<LayoutElement>()!.PreferredSize.Y; }
        // Content of 300 is cut to the maximum of 250. The 50 of extra count only while it is
        // active, and then raise the maximum to 300. Content of 40 is later lifted to the minimum
        // of 100, or to 150 once extra counts for that limit too.
        Assert.Equal(250, Wanted());
        extra.SceneObject.Active = true;
        Assert.Equal(300, Wanted());
        content.Size = new(80, 40);
        Assert.Equal(100, Wanted());
        follower.transMinHeight.Add(extra);
        Assert.Equal(150, Wanted());
        extra.SceneObject.Active = false;
        Assert.Equal((100, default), (Wanted(), view.Get<LayoutElement>()!.MinSize));
    }

    [Fact]
    public void Views_follow_their_content_for_their_next_user_too() {
        var template = new SceneObject("view", Mouse.NewCanvas().Transform) { Active = false };
        var content = Mouse.Plate(template.Transform, 0, 0, 300, 300);
        template.Add<LayoutElement>();
        // Content of 300 by 300 exceeds all three limits, so each result is a limit: one component
        // sets the view's own width to 200, the other asks for 150 by 250 through the
        // LayoutElement.
        var (wide, wished) = (template.Add<UIAdaptionScrollRectWidth>(), template.Add<UIAdaptionScrollRect>());
        (wide.MaxWidth, wide.scrollContent, wished.MaxWidth, wished.MaxHeight, wished.scrollContent) = (200, content, 150, 250, content);
        var view = template.CopyForReuse();
        for (int user = 0; user < 2; user++) {
            view.Active = true;
            App.RunFrames(2);
            Assert.Equal((200, new(150, 250)), (((UIRect)view.Transform).Size.X, view.Get<LayoutElement>()!.PreferredSize));
            view.Active = false;
            // Stands between the two users of the same copy. The second round fails if the first
            // leaves anything behind that changes the sizes.
            view.Renew();
        }
    }

    [Fact]
    public void Lists_side_by_side_scroll_together() {
        ScrollRig first = new(), second = new();
        LoopList[] lists = [first.Add<LoopList>(), second.Add<LoopList>()];
        foreach (var list in lists) list.SetItemNum(20);
        App.RunFrames(1);
        var helper = new SceneObject().Add<LoopListScrollHelper>();
        helper.additionalLists.AddRange(lists);
        helper.InitializeScrollSync();
        second.Scroll.Position = new(0, 0.25f);
        App.RunFrames(2);
        Assert.Equal(0.25f, first.Scroll.Position.Y, 0.001f);
        helper.SyncAllToPosition(new(0, -3));
        // -3 lies below the lowest position, so both lists must stop at 0; the sum checks the two
        // at once.
        Assert.Equal(0, first.Scroll.Position.Y + second.Scroll.Position.Y, 0.001f);
        helper.RemoveListFromSync(lists[0]);
        second.Scroll.Position = Vector2.UnitY;
        App.RunFrames(2);
        Assert.Equal(0, first.Scroll.Position.Y, 0.001f);
    }

    [Fact]
    public void Scripts_fill_copies_of_a_cell() {
        var list = new SceneObject("list", Mouse.NewCanvas().Transform).Add<CellScrollView>();
        var view = (UIRect)list.Transform;
        view.Size = new(300, 400);
        list.Content = new SceneObject("content", view).Add<UIRect>();
        list.Content.SetAnchors(Vector2.UnitY, Vector2.One);
        (list.Content.Pivot, list.Content.AnchoredPosition, list.Horizontal) = (Vector2.UnitY, default, false);
        var cells = list.SceneObject.Add<LoopScrollRectLua>();
        var shown = new Dictionary<int, int>();
        cells.UpdateLoopChildCallBack = (child, item) => shown[child] = item;
        cells.SetChild(Mouse.Plate(view, 0, 0, 300, 50).SceneObject);
        cells.RefillFromStart(1000);
        App.RunFrames(2);
        // A height of 400 holds eight cells of 50; up to four more may be kept ready beyond the
        // edges.
        Assert.InRange(shown.Count, 8, 12);
        // It does not matter which child shows which item, but together they must show the items
        // from 0 on without a gap or a repeat.
        Assert.Equal(Enumerable.Range(0, shown.Count), shown.Values.Order());
        cells.RefillFromEnd(1000);
        App.RunFrames(2);
        Assert.Equal(999, shown.Values.Max());
        cells.Clear();
        shown.Clear();
        cells.Refresh(3);
        App.RunFrames(2);
        Assert.Equal([0, 1, 2], shown.Values.Order());
        cells.ClearCells();                             // its window opens again before there are others
        shown.Clear();
        list.SceneObject.Active = false;
        App.RunFrames(1);
        list.SceneObject.Active = true;
        App.RunFrames(2);
        Assert.Empty(shown);
        cells.Clear();
        foreach (var old in view.SceneObject.GetAllBelow<Image>(includeInactive: true)) old.SceneObject.Destroy();
        shown.Clear();
        cells.SetChild(Mouse.Plate(view, 0, 0, 300, 50).SceneObject);    // another template, as the first one is gone
        cells.RefillFromStart(1000);
        App.RunFrames(2);
        Assert.InRange(shown.Count, 8, 12);
    }

    [Fact]
    public void An_arrow_shows_as_long_as_there_is_more_below() {
        var rig = new ScrollRig();
        var list = rig.View.SceneObject.Add<LoopListScrollRect>();
        // The list does its own scrolling, so the rig's ScrollView goes and the list takes over
        // its viewport and content.
        rig.Scroll.Destroy();
        (list.Viewport, list.Content, list.Horizontal) = ((UIRect)rig.Content.Parent!, rig.Content, false);
        rig.Content.SceneObject.Add<LineLayout>().Vertical = true;
        rig.Content.SceneObject.Add<SizeFitter>().Height = FitMode.Preferred;
        UIRect[] rows = [.. Enumerable.Range(0, 9).Select(_ => Mouse.Plate(rig.Content, 0, 0, 300, 100.1f))];
        list.SetBottomArrow(new("arrow"));
        App.RunFrames(1);
        list.RefreshContentLayout();
        bool Shows(float position) {
            list.Position = new(0, position);
            App.RunFrames(2);
            return list.m_BottomArrow!.Active;
        }
        // The rows come to 900.9 in a view of 400, which leaves about 501 to scroll. Position 1 is
        // the top and 0 the end; at 0.1 some 50 units are still below, so the arrow stays.
        Assert.Equal((true, true, false), (Shows(1), Shows(0.1f), Shows(0)));
        rows[4].SceneObject.Active = false;             // kept for later
        App.RunFrames(1);
        Assert.Equal((true, false), (Shows(0.1f), Shows(0)));
        rig.View.Size = new(300, 600);
        App.RunFrames(1);
        Assert.Equal((true, false), (Shows(0.1f), Shows(0)));
    }

    [Fact]
    public void A_carousel_made_by_a_script_takes_its_cell_when_it_comes() {
        var view = Mouse.Plate(Mouse.NewCanvas().Transform, 400, 300, 500, 100).SceneObject;
        view.Add<Carousel>();
        var ring = view.Add<AnimationScrollView>();
        var filled = new HashSet<int>();
        ring.SetRenderWidegtFunc(item => filled.Add(item));
        // The count comes before the template, when there is nothing to copy yet. The items must
        // appear once cellPrefab is set.
        ring.SetItemNum(5);
        ring.cellPrefab = Mouse.Plate(ring.Transform, 0, 0, 80, 80).SceneObject;
        App.RunFrames(1);
        Assert.True(filled.IsSupersetOf([0, 1, 2]));

        var selected = new List<int>();                 // the same card again, after it was emptied
        ring.SetSelectionChanged(selected.Add);
        for (int i = 0; i < 2; i++) {
            ring.SelectCell(3);
            App.RunFrames(40);
            ring.SetItemNum(0);
            // Emptying drops the selection without telling the listener, so the next SelectCell(3)
            // counts as a change again.
            Assert.Equal(-1, ring.SelectedIndex);
            ring.SetItemNum(5);
        }
        ring.SelectCell(3);
        ring.Clear();                                   // the next one listens
        ring.SetSelectionChanged(selected.Add);
        ring.SelectCell(3);
        // Two come from the loop, one from before Clear and one from after it. A listener that
        // outlived Clear could add a fifth.
        Assert.Equal([3, 3, 3, 3], selected);

        ring.ClearChilds();                             // its window opens again before there are others
        (view.Active, view.Active) = (false, true);
        App.RunFrames(1);
        Assert.Equal(1, view.Transform.ChildCount);     // the template
    }

    [Fact]
    public void Notices_leave_one_after_the_other_and_the_rest_close_up() {
        var stack = Mouse.Plate(Mouse.NewCanvas().Transform, 400, 300, 200, 400).SceneObject.Add<UIAnimationLayout>();
        (stack.spacing, stack.playTime) = (5, 0.1f);
        UIRect[] notices = [.. Enumerable.Range(0, 3).Select(i => Mouse.Plate(stack.Transform, 0, 0, 200, 40))];
        // Gives the top edges, half a height of 20 above the centres, and leaves out notices that
        // are no longer in the stack.
        float[] Tops() { App.RunFrames(1); return [.. notices.Where(n => n.Parent == stack.Transform).Select(static n => n.AnchoredPosition.Y + 20)]; }
        Assert.Equal([0, -45, -90], Tops());
        // A new sibling index alone must not move anything. The places stay 45 apart, 40 for a
        // notice and 5 for the gap.
        notices[2].SiblingIndex = 0;
        Assert.Equal([0, -45, -90], Tops());
        stack.Play(() => told.Add("first"));
        stack.Play(() => told.Add("second"));
        // The first callback runs within Play itself; the second has to wait for its turn.
        Assert.Equal(["first"], told);
        App.RunFrames(12);
        Assert.Equal(["first", "second"], told);
        Assert.Equal([0], Tops());
        stack.ResetAnim();
        Assert.Equal([-45, -90, 0], Tops());
    }

    [Fact]
    public void News_that_wait_keep_their_distance_when_the_window_gets_wider() {
        Screen.SetSize(600, 400);
        var strip = new SceneObject("news", Mouse.NewCanvas().Transform).Add<UIAutoScroll>();
        var news = new List<UIRect>();
        (strip.moveSpeed, strip.padding) = (300, 30);
        strip.generateFunc = () => {
            strip.AddChild();
            news.Add(Mouse.Plate(strip.Transform, 0, 0, 100, 20));
            strip.SetChild(news.Count - 1, news[^1].SceneObject);
        };
        for (int i = 0; i < 5; i++) strip.AddOneData();
        for (int frame = 0; frame < 240; frame++) {
            if (frame == 60) Screen.SetSize(1000, 400);
            App.RunFrames(1, 1 / 60f);
            // Half the screen plus half an item, 50, is the limit, so only news with some part on
            // the screen are compared. It is 350 at first and 550 once the screen is wider.
            var seen = news.Select(static one => one.AnchoredPosition.X).Where(static x => Math.Abs(x) < Screen.Width / 2 + 50).ToList();
            for (int i = 1; i < seen.Count; i++) Assert.True(seen[i] - seen[i - 1] >= 100 + strip.padding);
        }
    }

    [Fact]
    public void A_text_that_is_too_long_slides_to_its_end_and_begins_again() {
        var area = Mouse.Plate(Mouse.NewCanvas().Transform, 400, 300, 200, 40);
        var text = Mouse.Plate(area, 400, 300, 300, 40).SceneObject.Add<UIScrollText>();
        (text.m_ScrollArea, text.m_ScrollSpeed, text.m_BeforeScrollWaitTime, text.m_AfterScrollWaitTime) = (area, 600, 0.1f, 0.1f);
        float At() => ((UIRect)text.Transform).AnchoredPosition.X;
        text.OnSizeChanged();
        // Positions are those of centres. Text of 300 in an area of 200 has its left edge on the
        // area's at (300 - 200) / 2 = 50, and its right edge on the area's at -50.
        Assert.Equal(50, At());
        App.RunFrames(20);
        Assert.InRange(At(), -60, -50);
        App.RunFrames(8);
        Assert.Equal(50, At());
        ((UIRect)text.Transform).Size = new(100, 40);
        App.RunFrames(20);
        // Text of 100 fits into 200, so it lies at the left, at (100 - 200) / 2 = -50, and no
        // longer slides.
        Assert.Equal(-50, At());
        area.Size = new(60, 40);                        // a narrower window
        App.RunFrames(2);
        // Now 100 stands in 60 and is too long again: it begins at (100 - 60) / 2 = 20 and slides
        // towards -20.
        Assert.Equal(20, At());
        App.RunFrames(12);
        Assert.InRange(At(), -30, -20);
    }

    [Fact]
    public void A_carousel_that_closes_in_the_middle_of_a_drag_stands_at_an_item() {
        var screen = Mouse.NewCanvas();
        var view = Mouse.Plate(screen.Transform, 400, 300, 500, 100).SceneObject;
        var carousel = view.Add<Carousel>();
        carousel.CellTemplate = Mouse.Plate(screen.Transform, 0, 0, 50, 50).SceneObject;
        carousel.Count = 10;
        carousel.ScrollTo(4, 0);
        Mouse.Press(400, 300);
        Mouse.Pull(350, 300);
        view.Active = false;
        // Stopping between two items would leave a fraction in Position, which then differs from
        // SelectedItem. Both 4 and 5 are accepted, as the drag was cut off and not let go.
        Assert.Equal((carousel.SelectedItem, true), (carousel.Position, carousel.Position is 4 or 5));
        Mouse.Release();
    }
}
