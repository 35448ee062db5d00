/*
 * Drives a horizontal UIScrollSnap pager through a ScrollRig and checks where its pages come to
 * rest and what it reports. The constructor wires the callbacks: the change events and recoverFunc
 * write to one shared log, while renderFunc and recoverFunc fill and empty the pages array. A test
 * turns pages by call, finger or wheel, runs frames so that the movement can settle, then compares
 * the log, CurrentPage and the page's offset from the view. Setting up writes to the log too, so
 * Take empties it where only the next step is to be judged.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public class PagerTests : EngineTest {
    readonly ScrollRig rig;
    readonly UIScrollSnap pager;
    readonly List<string> calls = [];
    readonly SceneObject?[] pages = new SceneObject?[9];

    public PagerTests() {
        rig = new(vertical: false);
        pager = rig.Add<UIScrollSnap>();
        pager.transitionSpeed = 1000;
        pager.SetChangeStartEvent(page => calls.Add($"from {page}"));
        pager.SetChangeEndEvent(page => calls.Add($"at {page}"));
        pager.recoverFunc = page => {
            calls.Add($"free {page}");
            pages[page]!.Destroy();
            pages[page] = null;
        };
        pager.renderFunc = page => {
            // A page still in its slot is used again. A new object is made only when recoverFunc
            // has emptied the slot, so rendering a page twice leaves no second object behind.
            pages[page] ??= new SceneObject($"{page}");
            pager.AddChild(pages[page], page + 1);
            pager.Refresh(page);
            return page;
        };
    }

    /// <summary>
    /// 0 means that the page stands on the left edge of the view, whose pivot is its top left
    /// corner. In a view 300 wide the page after it gives 300.
    /// </summary>
    float PlaceOf(int page) => pages[page]!.Transform.Position.X - rig.View.Position.X;

    List<string> Take() {
        var taken = calls.ToList();
        calls.Clear();
        return taken;
    }

    [Fact]
    public void Pages_turn_by_call_and_by_hand_and_come_to_rest_once() {
        App.RunFrames(1);
        pager.SetItemNum(4);
        App.RunFrames(5);
        Take();
        pager.NextScreen();
        App.RunFrames(5);
        Assert.Equal(["from 0", "at 1"], Take());
        Assert.Equal((0, 300, 1), (MathF.Round(PlaceOf(1)), MathF.Round(PlaceOf(2)), pager.CurrentPage));
        // Four pages have the indices 0 to 3, so both requests lie just outside and must neither
        // move nor report anything.
        pager.GoToScreen(4);
        pager.GoToScreen(-1);
        App.RunFrames(2);
        Assert.Empty(Take());

        (pager.UseHardSwipe, rig.Scroll.Inertia) = (true, false);
        // A pull of -120 in a view of 300 turns to page 2, one of -90 is too short and falls back
        // to page 2, and 130 the other way returns to page 1.
        foreach (var (way, page) in new[] { (-120, 2), (-90, 2), (130, 1) }) {
            rig.Grip();
            rig.Pull(way, 0, 4);
            rig.LetGo(10);
            Assert.Equal((page, 0f), (pager.CurrentPage, MathF.Round(PlaceOf(page))));
            Assert.Equal($"at {page}", Take()[^1]);
        }
        rig.Grip();                                     // and ends exactly where it began
        rig.Pull(-50, 0);
        rig.Pull(50, 0);
        rig.LetGo(5);
        Assert.Equal(["from 1", "at 1"], Take());
    }

    [Fact]
    public void Pages_that_are_not_needed_go_back_once() {
        App.RunFrames(1);
        pager.SetItemNum(5);
        pager.ChangePage(4);
        App.RunFrames(5);
        Take();
        pager.SetItemNum(2);
        Assert.Equal(["free 2", "free 3", "free 4"], Take().Where(static call => call.StartsWith("free")));
        App.RunFrames(5);
        Assert.InRange(pager.CurrentPage, 0, 1);
        pager.SetItemNum(1);                            // one page alone has nowhere to go
        App.RunFrames(3);
        Assert.Equal(0, PlaceOf(0));
        pager.SetItemNum(0);
        App.RunFrames(2);
        Assert.Null(pager.CurrentPageObject());
        rig.View.Size = new(200, 400);
        pager.SetItemNum(3);
        App.RunFrames(5);
        pager.ChangePage(2);
        App.RunFrames(5);
        Assert.Equal((0f, new Vector2(200, 400)), (MathF.Round(PlaceOf(2)), ((UIRect)pages[2]!.Transform).Size));
    }

    [Fact]
    public void However_it_is_pulled_it_rests_exactly_on_a_page() {
        pager.transitionSpeed = 7.5f;
        App.RunFrames(1);
        pager.SetItemNum(2);
        pager.SetItemNum(4);                            // each page is reported while others are still to come
        App.RunFrames(20);
        foreach (int page in (int[])[0, 1, 3])
            foreach (int way in (int[])[45, -45, 200, -200, 500, -500])
                foreach (int frames in (int[])[1, 6]) {
                    pager.GoToScreen(page);
                    App.RunFrames(120);
                    rig.Grip();
                    rig.Pull(way, 0, frames);
                    rig.LetGo(240);
                    Assert.Equal(0, PlaceOf(pager.CurrentPage), 0.001f);
                }
    }

    [Fact]
    public void It_opens_at_the_page_that_was_asked_for_before() {
        pager.SetItemNum(5);
        pager.GoToScreen(3);
        for (int i = 0; i < 2; i++) {
            App.RunFrames(3);
            Assert.Equal((3, 0f, "at 3"), (pager.CurrentPage, MathF.Round(PlaceOf(3)), Take()[^1]));
            rig.View.SceneObject.Active = false;
            rig.View.SceneObject.Active = true;
            // Take has emptied the log, and reopening need not report again. This entry keeps [^1]
            // valid in the second round, while a wrong page reported later would still come last
            // and fail.
            calls.Add("at 3");
        }
    }

    [Fact]
    public void The_wheel_turns_whole_pages() {
        App.RunFrames(1);
        pager.SetItemNum(3);
        App.RunFrames(5);
        Take();
        // The third step meets the last page and stays there, and two steps in one event turn a
        // single page. Hence five events, but four reports below.
        foreach (var (steps, page) in new[] { (-1, 1), (-1, 2), (-1, 2), (2, 1), (1, 0) }) {
            rig.Scroll.OnPointerWheel(new() { Wheel = new(0, steps) });
            App.RunFrames(60);
            Assert.Equal((page, 0f), (pager.CurrentPage, MathF.Round(PlaceOf(page))));
        }
        Assert.Equal(["at 1", "at 2", "at 1", "at 0"], Take().Where(static call => call.StartsWith("at")));
    }
}
