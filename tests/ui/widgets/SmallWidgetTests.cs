/*
 * Tries out small widgets on one canvas with simulated clicks, drags and direct calls. The tests
 * build what they need from plates, act on it, and compare states, pixels or the strings gathered
 * in told. Two of them deal with reuse: they copy a template with CopyForReuse, use the copy, then
 * deactivate, Renew and activate it, and expect it to behave like new. The numbers rest on plates
 * being placed by their centre in screen coordinates.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using Script.Utility;

namespace Client.Tests;

/// <summary>Tabs, buttons that rest, pictures to scratch off, elements to place: under a mouse.</summary>
public sealed class SmallWidgetTests : EngineTest {
    readonly Canvas screen;
    readonly List<string> told = [];

    public SmallWidgetTests() => screen = Mouse.NewCanvas();

    [Fact]
    public void One_tab_of_a_group_is_chosen_and_locked_ones_stay_locked() {
        var group = Mouse.Plate(screen.Transform, 400, 300, 300, 60).SceneObject.Add<UI_TabGroup>();
        var tabs = Enumerable.Range(1, 3).Select(i => {
            var tab = Mouse.Plate(group.Transform, 300 + i * 60, 300, 50, 50).SceneObject.Add<UI_Tab>();
            tab.m_ullIdentifyID = (ulong)i;
            tab.m_kImageStateList.Add(new() { m_kTargetImage = tab.SceneObject.Get<Image>() });
            return tab;
        }).ToArray();
        tabs[2].SetTabSelect(UI_Tab.TabState.TS_INVALID);
        group.SetTabSelect(1);
        // The argument is an identify ID, not a position: 2 is tabs[1]. Choosing it puts the tab
        // with ID 1 back to normal, and the locked tab with ID 3 is left as it is.
        group.SetTabSelect(2);
        Assert.Equal([UI_Tab.TabState.TS_NORMAL, UI_Tab.TabState.TS_SELECT, UI_Tab.TabState.TS_INVALID], tabs.Select(t => t.m_TabState));
        // Untinted defaults of the state list: normal 0.5, selected 1, locked 0.
        Assert.Equal([0.5f, 1, 0], tabs.Select(t => t.SceneObject.Get<Image>()!.Colour.R));
        // Unlike a selection, a reset also unlocks.
        group.ResetTab();
        Assert.All(tabs, t => Assert.Equal(UI_Tab.TabState.TS_NORMAL, t.m_TabState));
    }

    /// <summary>
    /// Stands for a script that is still running: HasEnded stays false, so its listeners can't be
    /// dropped on the ground that their owner is over. Heard counts calls that reach it.
    /// </summary>
    sealed class Script : ICanEnd {
        public bool HasEnded => false;
        public int Heard;
        public void Hear() => Heard++;
        public void HearLink(float x, float y, string link, string text) => Heard++;
    }

    [Fact]
    public void Nothing_that_a_panel_has_shown_or_called_is_left_for_its_next_user() {
        var template = Mouse.Plate(screen.Transform, 400, 300, 80, 80).SceneObject;
        template.Add<UI_Tab>().m_kImageStateList.Add(new() { m_kTargetImage = template.Get<Image>() });
        template.Add<UISwitchGroup>().ObjectList.Add(new("choice", template.Transform));
        template.Add<UISequence>().AutoPlay = true;
        template.Add<UIDragTrigger>();
        template.Add<Slider>();
        template.Add<PointerTrigger>();
        template.Add<UIGraphicSwitchEvent>().target = template;
        template.Add<UITransparent>().m_bgImage = Mouse.Plate(template.Transform, 400, 300, 80, 80);
        new SceneObject("words", template.Transform).Add<Label>();
        var panel = template.CopyForReuse();
        // AutoPlay needs a frame before the sequence counts as playing.
        App.RunFrames(1);
        var (tab, image, group, film, target) =
            (panel.Get<UI_Tab>()!, panel.Get<Image>()!, panel.Get<UISwitchGroup>()!, panel.Get<UISequence>()!, panel.Get<UIDragTrigger>()!);
        Assert.True(film.IsPlaying);
        tab.SetTabSelect(UI_Tab.TabState.TS_INVALID);
        image.OverrideSprite = new(new Texture2D(4, 4));
        // The list holds one object, at index 0, so index 1 is past its end.
        group.SwitchByIndex(1);
        film.Pause();
        target.onPointerEnter = new Script().Hear;
        target.onPointerExit = () => told.Add("own");
        // One listener of the panel's own and one of a script share this delegate; after Renew
        // only the own one may remain. onPointerEnter has a script's alone and must become null.
        target.onPointerExit += new Script().Hear;
        var (script, glass) = (new Script(), panel.Get<UITransparent>()!);
        SliderExtensions.SetOnPointerDown(panel.Get<Slider>(), script.Hear);
        UI_Utils.AddLinkRightClickListener(panel.GetBelow<Label>(), script.HearLink);
        glass.m_bIsEnable = true;
        glass.Refresh();
        // Copied while glass has one generated child under its background. Switching the copy off
        // must remove the copied child and leave the original's in place.
        var copy = panel.Copy().Get<UITransparent>()!;
        copy.m_bIsEnable = false;
        copy.Refresh();
        Assert.Equal((1, 0), (glass.m_bgImage!.ChildCount, copy.m_bgImage!.ChildCount));

        panel.Active = false;
        // Runs while the panel is inactive; the activation and the frame after it let the sequence
        // start by itself again.
        panel.Renew();
        panel.Active = true;
        App.RunFrames(1);
        Assert.Equal((UI_Tab.TabState.TS_NORMAL, 0.5f, null), (tab.m_TabState, image.Colour.R, image.OverrideSprite));
        Assert.Equal((int.MinValue, true, true), (group.GetCurrentIndex(), group.ObjectList[0]!.Active, film.IsPlaying));
        Assert.Contains(panel.Get<UIGraphicSwitchEvent>()!.entry, panel.Get<PointerTrigger>()!.Entries);
        // Raises what is left in the trigger: the panel's own entry has survived, but the script's
        // slider listener must not be heard.
        foreach (var entry in panel.Get<PointerTrigger>()!.Entries) entry.Event.Raise(new());
        Assert.Equal((0, 0, null), (script.Heard, glass.m_bgImage.ChildCount, panel.GetBelow<Label>()!.LinkRightClicked));
        Assert.Null(target.onPointerEnter);
        Assert.Single(target.onPointerExit!.GetInvocationList());
    }

    [Fact]
    public void A_button_rests_after_a_click_and_others_keep_it_locked() {
        var button = Mouse.Plate(screen.Transform, 400, 300, 80, 80).SceneObject.Add<Button>();
        var rest = button.SceneObject.Add<CDButtoner>();
        rest.cooldownTime = 0.2f;
        button.Clicked.Add(() => told.Add("click"));
        Mouse.Click(400, 300);
        // Falls into the rest of 0.2 that the first click started, so it isn't counted.
        Mouse.Click(400, 300);
        Assert.Equal((1, true, false), (told.Count, rest.isCooldown, button.CanInteract));
        button.SceneObject.Active = false;              // its end is forgotten with it
        button.SceneObject.Active = true;
        Assert.True(button.CanInteract);
        Mouse.Click(400, 300);
        Assert.Equal(2, told.Count);
        // Capped at 60 frames, so a rest that never ends fails the test instead of hanging it.
        for (int i = 0; i < 60 && rest.isCooldown; i++) App.RunFrames(1);
        Assert.True(button.CanInteract);
        Mouse.Click(400, 300);
        // Locked by somebody else during the rest. Neither the end of the rest nor switching the
        // object off may unlock it.
        button.Interactable = false;                    // sold out
        for (int i = 0; i < 60 && rest.isCooldown; i++) App.RunFrames(1);
        Assert.False(button.CanInteract);
        button.SceneObject.Active = false;
        Assert.False(button.Interactable);
    }

    [Fact]
    public void A_picture_is_scratched_off_and_its_source_stays_whole() {
        var source = new Texture2D(100, 100);
        source.Pixels.Span.Fill(255);
        var picture = new SceneObject("picture", screen.Transform).Add<RawImage>();
        (picture.Texture, picture.Rect.Size, picture.Rect.Position) = (source, new(100), new(400, 300, 0));
        var eraser = picture.SceneObject.Add<EraseHandler>();
        (eraser.onEraseBegin, eraser.onEraseEnd) = (() => told.Add("begin"), () => told.Add("end"));
        eraser.RegisterImage(picture);
        // Registering twice must not take the working copy for the source; Unregister below still
        // has to give the source back.
        eraser.RegisterImage(picture);
        var own = (Texture2D)picture.Texture!;
        // The picture covers x 350 to 450 and y 250 to 350, so this stroke runs through pixels 10
        // to 90 of row 50. Row 95 stays opaque.
        Mouse.Drag(360, 300, 440, 300);
        Assert.Equal((0f, 0f, 1f, 1f), (own.GetPixel(10, 50).A, own.GetPixel(90, 50).A, own.GetPixel(50, 95).A, source.GetPixel(50, 50).A));
        Assert.Equal("begin", string.Join(" ", told));
        // Strokes along rows 80 and 20. With them the end is told, and row 99 has to be clear as
        // well, though no stroke ran along it.
        Mouse.Drag(360, 330, 440, 330);
        Mouse.Drag(360, 270, 440, 270);
        Assert.Equal((0f, true), (own.GetPixel(50, 99).A, told.Contains("end")));
        eraser.ResetAll();
        Assert.Equal(1, own.GetPixel(50, 50).A);
        eraser.UnregisterImage(picture);
        Assert.Equal(source, picture.Texture);
    }

    [Fact]
    public void What_a_player_has_done_in_a_panel_is_undone_for_the_next_one() {
        var template = Mouse.Plate(screen.Transform, 400, 300, 100, 100).SceneObject;
        var pictures = new[] { "own", "given" }.Select(name => new SceneObject(name, template.Transform).Add<RawImage>()).ToArray();
        foreach (var picture in pictures) (picture.Texture, picture.Rect.Size) = (new Texture2D(100, 100), new(100));
        foreach (var picture in pictures) ((Texture2D)picture.Texture!).Pixels.Span.Fill(255);
        // One picture belongs to the template's own list; the other is registered anew by each
        // user in the loop.
        template.Add<EraseHandler>().imageList.Add(pictures[0]);
        template.Add<UISwipeZone>();
        new SceneObject("row", template.Transform).Add<UIDynamicContainer>();
        template.Add<UIDynamicInteractBase>();
        var panel = template.CopyForReuse();
        // The copy takes the template's place at 400, 300, and the template is switched off so
        // that it doesn't lie under the same pointer.
        panel.Transform.SetParent(screen.Transform, keepWorldPose: false);
        template.Active = false;
        var (row, tab, shown) = (panel.GetBelow<UIDynamicContainer>()!, panel.Get<UIDynamicInteractBase>()!, panel.GetAllBelow<RawImage>());
        var ways = new List<float>();
        // Two users in turn go through the same steps, and the second must find one item in the
        // row, opaque pictures and a tab that can be activated again.
        for (int i = 0; i < 2; i++) {
            panel.Get<UISwipeZone>()!.onSwipeEvent += (x, _) => ways.Add(x);
            panel.Get<EraseHandler>()!.RegisterImage(shown[1]);
            tab.onActivate = () => told.Add("active");
            tab.ActivateComponent();
            row.SetChild(0, new("item"));
            Assert.Equal((1, i + 1), (row.GetComponentCount(), told.Count));
            foreach (var picture in shown) Assert.Equal(1, ((Texture2D)picture.Texture!).GetPixel(50, 50).A);
            Mouse.Drag(390, 300, 410, 300);
            foreach (var picture in shown) Assert.Equal(0, ((Texture2D)picture.Texture!).GetPixel(50, 50).A);
            panel.Get<UISwipeZone>()!.RemoveAllListeners();
            panel.Active = false;
            panel.Renew();
            panel.Active = true;
            App.RunFrames(1);
        }
        // Both rounds record equally many swipes, so the middle entry is the first of the second
        // round. It equals the very first if no distance was carried over.
        Assert.Equal(ways[0], ways[ways.Count / 2]);
    }

    [Fact]
    public void A_sticker_is_moved_turned_and_sized() {
        var sticker = Mouse.Plate(screen.Transform, 400, 300, 100, 100).SceneObject.Add<UIPositionDrag>();
        var handle = Mouse.Plate(screen.Transform, 500, 300, 20, 20).SceneObject.Add<UIRotationScaleDrag>();
        sticker.InitFromTransform();
        sticker.onDragEnd = () => told.Add("end");
        handle.BindTarget(sticker);
        Mouse.Drag(410, 310, 430, 350);
        // Moved by the way of the pointer, 20 and 40, and not centred on it: the press was 10 off
        // the centre and stays so.
        Assert.Equal((new Vector2(420, 340), 1), (Mouse.PlaceOf(sticker), told.Count));
        Mouse.Press(500, 300);
        var way = new Vector2(500, 300) - new Vector2(420, 340);
        // Seen from the sticker the handle starts at (80, -40). Turned by a quarter and doubled
        // that is (80, 160), so the pull ends at (500, 500).
        Mouse.Pull(420 - way.Y * 2, 340 + way.X * 2);    // a quarter round, twice as far away
        Mouse.Release();
        Assert.Equal((90, 2), (MathF.Round(sticker.GetRotation()), MathF.Round(sticker.GetScale())));
        Mouse.Press(420, 340);
        Mouse.Pull(440, 340);
        sticker.SetCanDrag(false);
        Assert.Equal(2, told.Count);
        Mouse.Release();
        // Releasing after dragging was forbidden must not tell of another end.
        Assert.Equal(2, told.Count);
        sticker.SetScale(0.02f);
        // Scales below 0.1 are raised to it.
        Assert.Equal(0.1f, sticker.GetScale());
    }

    /// <summary>
    /// A sweep may cross 360: from 300 over 90 it reaches 30, so 330 and 20 hit and 100 misses. A
    /// sweep of 400 covers the full circle, where wrapping it to 40 would lose 200.
    /// </summary>
    [Theory]
    [InlineData(300, 90, 330, true)]
    [InlineData(300, 90, 20, true)]
    [InlineData(300, 90, 100, false)]
    [InlineData(0, 400, 200, true)]
    public void A_sector_is_hit_between_its_angles(float start, float sweep, float at, bool isHit) {
        var sector = new SceneObject("sector", screen.Transform).Add<UISectorRaycastGraphic>();
        (sector.Rect.Size, sector.Rect.Position, sector.startAngle, sector.angle, sector.innerRadius) = (new(200), new(400, 300, 0), start, sweep, 20);
        var (sin, cos) = MathF.SinCos(at * MathF.PI / 180);
        App.RunFrames(1);
        Assert.Equal(isHit, Pointer.Cast(new(400 + cos * 60, 300 + sin * 60)).Count > 0);
        // A distance of 10 lies inside the inner radius of 20 and misses at whatever angle; the 60
        // above lies between 20 and the outer 100.
        Assert.Empty(Pointer.Cast(new(400 + cos * 10, 300 + sin * 10)));
    }

    /// <summary>
    /// Runs with and without a button under the starting point, since a press on a child must still
    /// swipe the zone.
    /// </summary>
    [Theory]
    [InlineData(false), InlineData(true)]
    public void A_swipe_tells_of_whole_steps_within_its_limits(bool beginsOnButton) {
        var zone = Mouse.Plate(screen.Transform, 500, 300, 900, 100).SceneObject.Add<UISwipeZone>();
        if (beginsOnButton) Mouse.Plate(zone.Transform, 100, 300, 50, 50).SceneObject.Add<Button>();
        (zone.swipeXMultiple, zone.limitLeft, zone.leftLimit) = (100, true, -50);
        zone.onSwipeXMultiple += steps => told.Add($"{steps}");
        Mouse.Press(100, 300);
        // Measured from 100 these are 150, 160, 299, 301 and -40. In steps of 100 they round to 2,
        // 2, 3, 3 and 0, and only a change is told. The last one is still within the left limit of
        // -50.
        foreach (float x in (float[])[250, 260, 399, 401, 60]) Mouse.Move(x, 300);
        Assert.Equal(["2", "3", "0"], told);
        Mouse.Release();
    }

    [Fact]
    public void A_guide_leaves_a_hole_that_can_be_clicked() {
        var button = Mouse.Plate(screen.Transform, 400, 300, 80, 40).SceneObject.Add<Button>();
        var cover = new SceneObject("cover", screen.Transform).Add<Image>();
        cover.Rect.Fill();
        var guide = cover.SceneObject.Add<GuideMaskRaycastFilter>();
        button.Clicked.Add(() => told.Add("button"));
        guide.m_kPointerClickEvent = _ => told.Add("cover");
        // True lets the cover catch the pointer. Over the button it gives false, so the click
        // falls through the cover.
        guide.m_kRaycastLocationValidEvent = (point, camera) => !guide.IsRectangleContainsScreenPoint(button.SceneObject.Get<Image>()!.Rect, point, camera);
        foreach (var (x, y) in (ReadOnlySpan<(float, float)>)[(400, 300), (100, 100)]) Mouse.Click(x, y);
        // Without its callbacks the guide lets clicks through to the button.
        guide.Clear();
        Mouse.Click(400, 300);
        // A callback that throws must not block the screen: the error is logged and the click
        // still reaches the button.
        guide.m_kRaycastLocationValidEvent = static (_, _) => throw new InvalidOperationException("torn");
        Mouse.Click(400, 300);
        Assert.Equal(["button", "cover", "button", "button"], told);
        Assert.All(Errors, static e => Assert.Contains("torn", e));
        Errors.Clear();
    }

    [Fact]
    public void A_wheel_can_be_lit_before_it_is_opened() {
        var plate = Mouse.Plate(screen.Transform, 400, 300, 80, 80).SceneObject;
        var material = plate.Get<Image>()!.Material = new(Shader.Find("UI/Default"));
        plate.Active = false;
        // Of these four, the repeated 1 and the 12, which is beyond the 8 segments, are left out,
        // so two count. They are set while the object is inactive and must be in the material once
        // it is active.
        plate.Add<UIWheelHighlight>().SetHighlightSegments([1, 1, 12, 3]);
        plate.Active = true;
        Assert.Equal((2, 8), (material.GetFloat("_MultiHighlightCount"), material.GetFloat("_SegmentCount")));
    }

    [Fact]
    public void An_element_for_phones_comes_back_as_its_author_had_it() {
        // The mode is shared static state, so it is reset before this test relies on it.
        UIModeSwitchManager.ResetForEditor();
        UIModeSwitchManager.SetMode(GameOperatingMode.PCMode);
        var rect = Mouse.Plate(screen.Transform, 123, 45, 67, 89);
        var content = rect.SceneObject.Add<UISmallCanvasContent>();
        // The layout as authored, taken before the mobile mode changes anything.
        var before = (rect.AnchorMin, rect.SizeDelta, rect.AnchoredPosition, rect.LocalScale);
        UIModeSwitchManager.SetMode(GameOperatingMode.MobileMode);
        content.ApplyMode(GameOperatingMode.MobileMode);
        Assert.Equal(new Vector2(0.1f), rect.AnchorMin);
        // Suspending puts the authored layout back, and a mode applied meanwhile is only put off.
        var pause = content.SuspendDriving();
        Assert.Equal(before, (rect.AnchorMin, rect.SizeDelta, rect.AnchoredPosition, rect.LocalScale));
        Assert.Equal(UISwitchApplyStatus.Deferred, content.ApplyModeWithResult(GameOperatingMode.MobileMode).Status);
        pause.Dispose();
        // Disposing twice has to be harmless. The layout is driven again afterwards, which the
        // mobile scale of 1.25 shows.
        pause.Dispose();
        Assert.Equal(1.25f, rect.LocalScale.X);
        Assert.Equal(UISwitchApplyStatus.Applied, content.ApplyModeWithResult(GameOperatingMode.PCMode).Status);
        // The same mode a second time finds nothing to do.
        Assert.Equal(UISwitchApplyStatus.Unchanged, content.ApplyModeWithResult(GameOperatingMode.PCMode).Status);
        Assert.Equal(before, (rect.AnchorMin, rect.SizeDelta, rect.AnchoredPosition, rect.LocalScale));
    }
}
