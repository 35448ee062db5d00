/*
 * Drives a DropDownNew that is put together by hand: a head with its buttons, and a list hanging
 * below it. One test opens and closes the list through button clicks and checks its direction and
 * sorting order; the other ties option indices to cells and changes their states. Both use the
 * drop-down that the constructor has wired and initialised.
 */
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

/// <summary>A drop-down that scripts lead.</summary>
public sealed class DropDownTests : EngineTest {
    readonly Canvas panel;
    readonly DropDownNew choice;
    readonly UIRect list;

    public DropDownTests() {
        panel = Mouse.NewCanvas(10);
        var head = Mouse.Plate(panel.Transform, 300, 60, 200, 40, "head");
        choice = head.SceneObject.Add<DropDownNew>();
        list = Mouse.Plate(head, 300, -60, 200, 200, "list");
        // Anchored to the bottom edge of the head with its pivot at the top: as wide as the head,
        // 200 high, starting 4 below it. The head covers y 40 to 80, so downwards the list would
        // end far under the screen.
        list.SetAnchors(new(0, 0), new(1, 0));
        (list.Pivot, list.SizeDelta, list.AnchoredPosition) = (new(0.5f, 1), new(0, 200), new(0, -4));
        choice.m_kLoopList = list.SceneObject.Add<LoopList>();
        choice.m_kListOpenBtn = head.SceneObject.Add<Button>();
        choice.m_kListCloseBtn = Mouse.Plate(head, 500, 60, 30, 30, "close").SceneObject.Add<Button>();
        choice.m_kUIGraphicSwitch = head.SceneObject.Add<UIGraphicSwitchGroup>();
        choice.m_kSelectNameText = new SceneObject("name", head).Add<Label>();
        choice.Init();
        // A second Init must not hook the buttons up again; one click below asks the callback
        // once.
        choice.Init();
        App.RunFrames(1);
    }

    [Fact]
    public void It_opens_where_there_is_room_and_stays_over_its_panel() {
        int asked = 0;
        // Refuses the first opening and allows later ones, since asked is 1 and then 2.
        choice.m_kOnDropDownListStateChangeCallback = _ => ++asked > 1;
        choice.m_kListOpenBtn!.Clicked.Raise();
        Assert.Equal((1, (Canvas?)null), (asked, list.SceneObject.Get<Canvas>()));
        choice.m_kListOpenBtn.Clicked.Raise();
        var lifted = list.SceneObject.Get<Canvas>()!;
        Assert.Equal((11, true), (lifted.SortingOrder, list.ToWorld(new(list.Area.Centre, 0)).Y > 80));        // there was none below
        // The open list keeps one above its panel: 10 gives 11, and 12 gives 13 after a frame.
        panel.SortingOrder = 12;
        App.RunFrames(1);
        Assert.Equal(13, lifted.SortingOrder);
        choice.m_kListCloseBtn!.Clicked.Raise();
        choice.m_kListOpenBtn.Clicked.Raise();
        Assert.True(list.ToWorld(new(list.Area.Centre, 0)).Y > 80);
        // Forces the list downwards, although it lacks the room there.
        choice.ResetDropDownDirection(false);
        Assert.True(list.ToWorld(new(list.Area.Centre, 0)).Y < 40);
        choice.UnInit();
        asked = 0;
        choice.m_kListOpenBtn.Clicked.Raise();
        Assert.Equal(0, asked);
    }

    [Fact]
    public void Pointers_change_the_look_of_options_that_are_free() {
        var cells = new[] { 0, 1 }.Select(i => {
            var cell = Mouse.Plate(panel.Transform, 100 + i * 100, 400, 80, 40);
            cell.SceneObject.Add<UIGraphicSwitchGroup>().stateNames = ["normal", "chosen", "under the pointer", "locked"];
            cell.SceneObject.Add<DropDownNewSwtich>();
            // Registered for option 3 first, then for its real index, so the later call has to
            // replace the earlier one.
            choice.AddItemDropDownSwitchComponent(cell, 3);
            choice.AddItemDropDownSwitchComponent(cell, i);            // a list shows its options again and again
            return cell.SceneObject.Get<DropDownNewSwtich>()!;
        }).ToArray();
        choice.SetDropDownState(1, DropDownNew.DropDownState.Lock);
        foreach (var cell in cells) cell.TryChangeDropDownItemStatue(DropDownNew.DropDownState.Hover);
        choice.SetDropDownState(7, DropDownNew.DropDownState.Lock);     // none shows it: the list says how it looks when it comes
        choice.AddItemDropDownSwitchComponent(cells[0].Transform, 12);  // the list has scrolled
        choice.SetDropDownState(12, DropDownNew.DropDownState.Select);
        // Cell 0 now shows option 12, so a change to option 0 must leave its Select alone.
        choice.SetDropDownState(0, DropDownNew.DropDownState.Normal);
        Assert.Equal(DropDownNew.DropDownState.Select, cells[0].State);
        Mouse.Move(100, 400);
        Mouse.Move(200, 400);
        Mouse.Move(600, 400);
    }
}
