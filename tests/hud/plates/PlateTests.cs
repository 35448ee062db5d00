/*
 * Drives the plates over people's heads (names, titles, icons, bars, bubbles, signs and emoji)
 * through the static calls of HUD_Helper and checks the quads and numbers that come out. A test
 * lets the data come with stage.Arrive, puts somebody up with stage.Show, calls HUD_Helper, and
 * lets frames pass with stage.Frame or stage.Settle before it reads anything. What is drawn is
 * read from the text and picture helpers of Display, and how far a plate is seen from its
 * component's Shown. Most expected numbers follow from a picture 1000 units high seen at 90
 * degrees: a metre at depth d is 500 / d units, so 50 at depth 10 and 25 at depth 20.
 * Display.Room.Signs, the name distance and the player are shared beyond a single call, so tests
 * that fill them empty them again.
 */
using System.Numerics;
using Client.Base;
using Client.Hud;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Hud.Tests;

public sealed class PlateTests : EngineTest {
    readonly PlateStage stage;

    /// <summary>
    /// The stage starts without data, so that a test can also act before they come; the others call
    /// stage.Arrive first.
    /// </summary>
    public PlateTests() => stage = new(hasData: false);

    HUD_DisplayMgr Display => stage.Display;

    public override void Dispose() {
        // The stage was built after the base class, so it is taken down before it.
        stage.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// Each quad has four vertices, so quad n begins at vertex 4 * n. Its first vertex is the lower
    /// left one: "Mira" in the middle gives (-20, -10). Rounding to two decimals lets tests compare
    /// for equality despite the projection's float errors.
    /// </summary>
    static Vector2 Corner(HUDBaseHelper helper, int quad = 0) => new(MathF.Round(helper.Vertices[4 * quad].X, 2), MathF.Round(helper.Vertices[4 * quad].Y, 2));

    /// <summary>
    /// Calls made before the data come must be kept and not lost: nothing is drawn at first, and a
    /// click finds nothing, yet after Arrive all three texts are there without a second call.
    /// </summary>
    [Fact]
    public void What_is_shown_before_the_data_have_come_appears_with_them() {
        int id = stage.Show(PlateStage.At(0, 0, 10), "Mira");
        HUD_Helper.HUDSetBubbleText(id, "Hello", 0);
        HUD_Helper.HUDSetStallDisplayText(id, "Fish", "sign", "sign", null);
        Assert.False(HUD_Helper.HUDTryClick(default));
        stage.Settle();
        Assert.Equal(0, Display.m_kTextHelper.Count);
        stage.Arrive();
        stage.Settle();
        Assert.Equal((4, 5, 4), (Display.m_kTextHelper.QuadCount, Display.m_kBubbleTextHelper.QuadCount, Display.m_kStallTextHelper.QuadCount));

        // The plates outlive the helpers. Nobody calls Show again, yet the new helpers get the
        // same 4 and 5 letters, and the mesh has six indices, two triangles, for each of the
        // name's four quads.
        Display.Uninit();                               // and again, with new helpers
        Display.Init();
        stage.Arrive();
        stage.Settle();
        Assert.Equal((4, 5), (Display.m_kTextHelper.QuadCount, Display.m_kBubbleTextHelper.QuadCount));
        Assert.Equal(6 * 4, Display.m_kNameHUDMesh!.m_kMeshGraphic!.mesh!.IndexCount(0));
    }

    /// <summary>
    /// The bubble hangs on the head's own transform and the name on the place given to Show, so
    /// destroying the head takes only the bubble away. Once the eye is gone as well, the mesh must
    /// draw no index at all.
    /// </summary>
    [Fact]
    public void Without_a_head_there_is_no_bubble_and_without_an_eye_nothing() {
        stage.Arrive();
        var head = PlateStage.At(0, 0, 10);
        int id = stage.Show(PlateStage.At(0, 0, 10), "Mira");
        HUD_Helper.HUDSetHeadHudTransform(id, head);
        HUD_Helper.HUDSetBubbleText(id, "Hello", 0);
        stage.Settle();
        Assert.Equal((4, 5), (Display.m_kTextHelper.QuadCount, Display.m_kBubbleTextHelper.QuadCount));
        head.SceneObject.DestroyNow();
        stage.Frame();
        Assert.Equal((4, 0), (Display.m_kTextHelper.QuadCount, Display.m_kBubbleTextHelper.QuadCount));
        stage.Eye.SceneObject.DestroyNow();             // as between two scenes
        stage.Frame();
        Assert.Equal(0, Display.m_kNameHUDMesh!.m_kMeshGraphic!.mesh!.IndexCount(0));
    }

    [Fact]
    public void Whoever_goes_before_the_data_come_leaves_nothing_and_an_eye_in_a_head_sees_no_giants() {
        // The place is destroyed while the plate still waits for the data, so their coming must
        // not bring back its name or its bubble.
        var gone = PlateStage.At(0, 0, 10);
        HUD_Helper.HUDSetBubbleText(stage.Show(gone, "Gone"), "Hello", 0);
        gone.SceneObject.DestroyNow();
        stage.Arrive();
        stage.Settle();
        Assert.Equal((0, 0), (Display.m_kTextHelper.Count, Display.m_kBubbleTextHelper.Count));

        // Eight plates at depths from 0 to 0.7 metres. A perspective size is divided by the depth,
        // which is zero for the first one, so the check is that no corner lies farther than 100
        // units from the middle.
        for (int i = 0; i < 8; i++) HUD_Helper.HUDSetIsSelected(stage.Show(PlateStage.At(0, 0, i * 0.1f), "near"), true, 0, 0, 0);
        stage.Settle();
        foreach (var corner in Display.m_kTextHelper.Vertices[..(4 * Display.m_kTextHelper.QuadCount)]) Assert.InRange(corner.Length(), 0, 100);
    }

    /// <summary>
    /// A letter is 10 units wide, so "Mira" reaches from -20 to 20. At (1, 2, 10) the place is seen
    /// at (50, 100), which puts the first corner at (30, 90). The title "ab" starts at 30 too,
    /// since two letters would reach only to 40 if they were as wide as the name's; the lines are
    /// compared by their first corners only.
    /// </summary>
    [Fact]
    public void Names_stand_in_the_middle_and_follow() {
        stage.Arrive();
        var place = PlateStage.At(0, 0, 10);
        int id = stage.Show(place, "Mira");
        stage.Settle();
        Assert.Equal(new(-20, -10), Corner(Display.m_kTextHelper));
        HUD_Helper.HUDSetTitle(id, "ab");               // a second line, below
        place.Position = new(1, 2, 10);
        stage.Frame();
        Assert.Equal((new Vector2(30, 90), new Vector2(30, 67)), (Corner(Display.m_kTextHelper), Corner(Display.m_kTitleTextHelper)));
        // Behind the eye a projection still gives a point, mirrored, so the plate has to be
        // dropped by its depth and not by where it falls.
        place.Position = new(0, 0, -10);                // behind the eye
        stage.Frame();
        Assert.Equal(0, Display.m_kTextHelper.QuadCount);
    }

    /// <summary>
    /// Each case counts quads: the first name has 26 letters besides its spaces and is cut at 20
    /// quads, signs that the font lacks still take one quad each, a fish of two UTF-16 units is one
    /// quad and not two, and an empty name draws nothing.
    /// </summary>
    [Theory]
    [InlineData("Somebody whose name never ends", 20)]
    [InlineData("김철수", 3)]                           // boxes
    [InlineData("🐟", 1)]
    [InlineData("", 0)]
    public void Awkward_names_show_what_they_can(string name, int letters) {
        stage.Arrive();
        stage.Show(PlateStage.At(0, 0, 10), name);
        stage.Settle();
        Assert.Equal(letters, Display.m_kTextHelper.QuadCount);
    }

    [Fact]
    public void Words_may_run_down_letter_by_letter() {
        stage.Arrive();
        // A text area 11 units wide holds one letter of 10, so every letter of "Fish" gets a line
        // of its own. All four must still be drawn; a wrap that found no room and gave up would
        // lose some.
        HUD_JumpWordMgr.singleton.m_kTextConfig["BubbleText.asset"] =
            Asset.Parse<MTextConfigData>("""{ "type": "MTextConfigData", "textArea": [11, 0], "autoLineWarpping": true }""");
        HUD_Helper.HUDSetBubbleText(stage.Show(PlateStage.At(0, 0, 10), "Shop"), "Fish", 0);
        stage.Settle();
        Assert.Equal(4, Display.m_kBubbleTextHelper.QuadCount);
    }

    [Fact]
    public void Cells_close_up_when_somebody_goes() {
        stage.Arrive();
        // The three stand at -200, 0 and 200 on the canvas, and "abc" starts 15 to the left of its
        // middle, so the names begin at -215, -15 and 185.
        var places = new[] { PlateStage.At(-4, 0, 10), PlateStage.At(0, 0, 10), PlateStage.At(4, 0, 10) };
        int[] ids = [.. places.Select(place => stage.Show(place, "abc"))];
        stage.Settle();
        HUD_Helper.ReleaseHUDComponent(ids[1]);
        stage.Frame();
        Assert.Equal(6, Display.m_kTextHelper.QuadCount);
        // Six quads are left, and quad 3 is the first letter of the second remaining name. Which
        // name comes first is not part of the rule, hence the sorting; that the -15 is gone and no
        // gap is left is what counts.
        Assert.Equal([-215, 185], new[] { Corner(Display.m_kTextHelper).X, Corner(Display.m_kTextHelper, 3).X }.Order());
        // Here the object goes without a release call. Its letters must vanish in the next frame
        // all the same.
        places[0].SceneObject.DestroyNow();             // without a word
        stage.Frame();
        Assert.Equal(3, Display.m_kTextHelper.QuadCount);
        stage.Settle();
        // Messages that begin so are expected after such a loss, and any other fails the test.
        // They are cleared once they have been checked.
        Assert.All(Errors, static e => Assert.StartsWith("对象被删除 ", e));
        Errors.Clear();
    }

    [Fact]
    public void Nothing_stays_for_the_next_owner() {
        stage.Arrive();
        var place = PlateStage.At(0, 0, 10);
        int taps = 0, id = stage.Show(place, "Lin", ERoleType.NormalNpc);
        // Fills as many parts of the plate as it can, a shop sign with an action, selection, bars
        // and a bubble, so that whatever a release forgets would turn up at the next owner.
        HUD_Helper.ShowNpcShopHUD(id, "Tea", "sign", () => taps++);
        HUD_Helper.HUDSetIsSelected(id, true, 100, 100, 0);
        HUD_Helper.HUDSetBubble(id, 1);
        stage.Settle();
        Assert.True(HUD_Helper.HUDTryClick(stage.Eye.WorldToScreen(place.Position)));
        Assert.Equal(1, taps);
        HUD_Helper.ReleaseHUDComponent(id);
        // Twenty new plates make it certain that the freed number is given out again. The old
        // action must not answer a tap at the same place, and neither bars nor shop words may
        // remain, only the twenty names.
        for (int i = 0; i < 20; i++) stage.Show(place, "Henk", ERoleType.NormalNpc);       // one of them has its number
        stage.Settle();
        Assert.False(HUD_Helper.HUDTryClick(stage.Eye.WorldToScreen(place.Position)));
        Assert.Equal((0, 0, 20), (Display.m_kBarHelper.Count, Display.m_kNpcShopTextHelper.Count, Display.m_kTextHelper.Count));
    }

    [Fact]
    public void Whoever_has_his_name_at_a_place_of_the_screen_is_found() {
        stage.Arrive();
        var place = PlateStage.At(0, 0, 10);
        int id = stage.Show(place, "Agnes");
        stage.Settle();
        // The extent is left, bottom, right, top in canvas units around the place, as the checks
        // show: one unit inside the right upper corner finds the plate, one unit to the right of
        // it or below its bottom finds nobody, which is 0.
        var extent = HUD_Helper.GetRoleHUDComp(id)!.PlateExtent;
        // Turns canvas units into pixels: the picture is 1000 units high whatever its height in
        // pixels.
        Vector3 At(float x, float y) => stage.Eye.WorldToScreen(place.Position) + new Vector3(x, y, 0) * (stage.Eye.PixelHeight / 1000f);
        Assert.Equal(id, HUD_Helper.HUDFind(At(extent.Z - 1, extent.W - 1)));
        Assert.Equal(0, HUD_Helper.HUDFind(At(extent.Z + 1, extent.W - 1)));
        Assert.Equal(0, HUD_Helper.HUDFind(At(0, extent.Y - 1)));
    }

    [Fact]
    public void Signs_are_tapped_where_they_are_seen() {
        stage.Arrive();
        int taps = 0;
        var place = PlateStage.At(0, 0, 10);
        HUD_Helper.HUDSetStallDisplayText(stage.Show(place, "", ERoleType.Stall), "Fish", "sign", "sign", () => taps++);
        stage.Settle();
        float unit = stage.Eye.PixelHeight / 1000f;
        // The stall's sign has its middle 60 units above the place and reaches 50 units to each
        // side and 20 up and down.
        var middle = stage.Eye.WorldToScreen(place.Position) + new Vector3(0, 60 * unit, 0);
        (float X, float Y, bool IsHit)[] cases = [(0, 0, true), (50, 20, true), (-50, -20, true), (51, 0, false), (0, 21, false)];
        // The factor 0.9999 keeps the cases that lie right on the edge just inside, whatever the
        // float rounding, while 51 becomes 50.995 and stays outside. Three of the five hit, and
        // each hit runs the action once.
        foreach (var (x, y, isHit) in cases) Assert.Equal(isHit, HUD_Helper.HUDTryClick(middle + new Vector3(x, y, 0) * (unit * 0.9999f)));
        Assert.Equal(3, taps);
        // A tap counts only for what can be seen: not while the whole display is off, not while
        // the owner is inactive, and not when he is behind the eye. When both are active again the
        // same point answers, so nothing was thrown away in between.
        Display.GetUIHUDNode()!.SceneObject.Active = false;             // a film, or a photo
        Assert.False(HUD_Helper.HUDTryClick(middle));
        Display.GetUIHUDNode()!.SceneObject.Active = true;
        place.SceneObject.Active = false;               // who isn't there sells nothing
        Assert.False(HUD_Helper.HUDTryClick(middle));
        place.SceneObject.Active = true;
        Assert.True(HUD_Helper.HUDTryClick(middle));
        place.Position = new(0, 0, -10);
        Assert.False(HUD_Helper.HUDTryClick(middle));
    }

    /// <summary>
    /// The ground picture and its action must not depend on there being letters. Both signs have
    /// empty words, the shop not even a picture name, and each still has one quad that can be
    /// tapped.
    /// </summary>
    [Fact]
    public void A_sign_needs_no_words() {
        stage.Arrive();
        int taps = 0;
        Transform stall = PlateStage.At(-4, 0, 10), shop = PlateStage.At(4, 0, 10);
        // Gives the shop's frame a border of its own, so its sign has a size although there are no
        // words to measure.
        stage.Config.NpcShopNameFrameBorderOffset = new(60, 40);
        HUD_Helper.HUDSetStallDisplayText(stage.Show(stall, "", ERoleType.Stall), "", "sign", "sign", () => taps++);
        HUD_Helper.ShowNpcShopHUD(stage.Show(shop, "", ERoleType.NormalNpc), "", null, () => taps++);
        stage.Settle();
        Assert.Equal((1, 1), (Display.m_kStallBgHelper.QuadCount, Display.m_kNpcShopBgHelper.QuadCount));
        Assert.True(HUD_Helper.HUDTryClick(stage.Eye.WorldToScreen(stall.Position) + new Vector3(0, 60 * stage.Eye.PixelHeight / 1000f, 0)));
        Assert.True(HUD_Helper.HUDTryClick(stage.Eye.WorldToScreen(shop.Position)));
        Assert.Equal(2, taps);
    }

    [Fact]
    public void Icons_stand_beside_the_wider_line_and_need_no_name() {
        stage.Arrive();
        int id = stage.Show(PlateStage.At(0, 0, 10), "ab");
        HUD_Helper.HUDSetTitle(id, "a title of theirs");
        HUD_Helper.HUDChangeTitleIcon(id, "mark");
        HUD_Helper.HUDChangeNewbieIcon(id, "mark");
        stage.Settle();
        // The title has 17 letters and is 170 wide, which is more than the 20 of "ab", so the
        // icons go by its edges at -85 and 85. With a gap of 10 the right icon starts at 95, and
        // the left one, 20 wide, at -115.
        Assert.Equal((-115, 95), (Corner(Display.m_kRoleIconHelper).X, Corner(Display.m_kRoleIconHelper, 1).X));
        Assert.Equal(0, Display.m_kGuildIconHelper.QuadCount);          // nobody has given it one
        HUD_Helper.HUDChangeGuildIcon(id, "Guild1", "Guild1", Colour.White, Colour.White);
        // With both lines hidden there is nothing to stand beside, so the three icons close up
        // around the middle: three times 20 is 60, which starts at -30, -10 and 10.
        HUD_Helper.HUDShowNameLine(id, false);
        HUD_Helper.HUDShowTitleLine(id, false);
        stage.Settle();
        Assert.Equal((2, 2), (Display.m_kRoleIconHelper.QuadCount, Display.m_kGuildIconHelper.QuadCount));
        Assert.Equal((-30, -10, 10), (Corner(Display.m_kRoleIconHelper).X, Corner(Display.m_kGuildIconHelper).X, Corner(Display.m_kRoleIconHelper, 1).X));
    }

    /// <summary>
    /// Plates, bars and signs fade in, and a fade that ran on scaled time would stay at its start
    /// while Time.Scale is 0. The loop runs until name, bar and bubble have all reached 1.
    /// </summary>
    [Fact]
    public void While_time_stands_still_what_is_new_is_seen_all_the_same() {
        stage.Arrive();
        Time.Scale = 0;
        int id = stage.Show(PlateStage.At(0, 0, 10), "Mira");
        HUD_Helper.HUDSetShowHpBar(id, true);
        HUD_Helper.HUDSetBubbleText(id, "Look", 0);
        Assert.True(App.RunUntil(() => {
            stage.Frame();
            return HUD_Helper.GetRoleHUDComp(id) is { Shown: 1, BarsShown: 1 } one && one.Signs.Any(static sign => sign.Shown == 1);
        }));
    }

    [Theory]
    [InlineData(0, 100), InlineData(2, 20)]
    public void Near_the_eye_all_grows_as_far_as_it_may(float most, float expected) {
        // The limit is set before Arrive. A letter is 10 wide by default, so a limit of 2 holds it
        // at 20, whereas with 0 this one grows to 100.
        stage.Config.HUDMostScale = most;
        stage.Arrive();
        Display.SetHUDGlobalScale(1, 0);
        stage.Show(PlateStage.At(0, 0, 10), "a");
        stage.Settle();
        // Vertices 0 and 2 are opposite corners of the first quad, so their difference in X is the
        // width of the letter.
        Assert.Equal(expected, Display.m_kTextHelper.Vertices[2].X - Display.m_kTextHelper.Vertices[0].X, 0.01f);
    }

    [Fact]
    public void What_is_said_has_its_own_height_whether_the_name_is_shown_or_not() {
        (stage.Config.NamePlateExtraOffset, stage.Config.NpcDialogHeightOffset, stage.Config.NpcDialogTextHeightOffset) = (60, 128, 114);
        stage.Arrive();
        int id = stage.Show(PlateStage.At(0, 0, 10), "Mira");
        // Says the words anew each time, so that the height is worked out under the present state
        // of the name line and not kept from before.
        float Height(string words) {
            HUD_Helper.HUDSetBubbleText(id, words, 0);
            stage.Settle();
            return Corner(Display.m_kBubbleTextHelper).Y;
        }
        // This height is taken while the name is shown, and the second one below after it is
        // hidden. Both must be 124, or a bubble would jump when names are turned off.
        float named = Height("Hello");
        HUD_Helper.HUDShowNameLine(id, false);
        Assert.Equal((124, 124), (named, Height("Hello")));
    }

    /// <summary>
    /// Both kinds of component, a plate and an emoji, must leave the live list at once, while the
    /// meshes may keep their quads until the next frame.
    /// </summary>
    [Fact]
    public void What_ended_scripts_have_shown_goes() {
        stage.Arrive();
        var place = PlateStage.At(0, 0, 10);
        stage.Show(place, "Mira");
        HUD_Helper.ShowEmoji(place, "joy", 0);
        HUD_Helper.ForgetScripts();
        Assert.Empty(HUD_Helper.Live);
        stage.Frame();
        Assert.Equal((0, 0), (Display.m_kTextHelper.Count, Display.m_kEmojiHelper.Count));
    }

    [Fact]
    public void Bars_are_as_long_as_what_they_show() {
        stage.Arrive();
        int id = stage.Show(PlateStage.At(0, 0, 10), "");
        HUD_Helper.HUDSetShowHpBar(id, true);
        HUD_Helper.ChangeHUDNumberValue(id, 1, 0.35f);
        stage.Settle();
        Assert.Equal((2, new Vector2(-50, 28)), (Display.m_kBarHelper.QuadCount, Corner(Display.m_kBarHelper, 1)));
        // The bar has two quads, its ground and its filled part. Vertex 6 is the third corner of
        // the second one, its right edge: the bar begins at -50 and is 100 wide, so 0.35 ends at
        // -50 + 35 = -15.
        Assert.Equal(-15, Display.m_kBarHelper.Vertices[6].X, 0.01f);
        HUD_Helper.HUDUpdateRoleType(id, ERoleType.Boss);           // has no record of its own, and keeps the one there is
        // A plate that is a Boss from the beginning has no earlier record to keep, so it shows no
        // bar and the count stays at the two quads of the first plate.
        HUD_Helper.HUDSetShowHpBar(stage.Show(PlateStage.At(5, 0, 10), "", ERoleType.Boss), true);
        stage.Settle();
        Assert.Equal(2, Display.m_kBarHelper.QuadCount);
    }

    [Fact]
    public void Plates_leave_faces_and_each_other_free() {
        stage.Arrive();
        // At depth 20 a height of 0.1 metres is only 2.5 units, so "far" lies right over "near"
        // and gives way to it, while "beside" stands 200 units off and is free.
        int near = stage.Show(PlateStage.At(0, 0, 10), "near"), far = stage.Show(PlateStage.At(0, 0.1f, 20), "far");
        int beside = stage.Show(PlateStage.At(8, 0, 20), "beside");
        stage.Settle();
        float Shown(int id) => HUD_Helper.GetRoleHUDComp(id)!.Shown;
        Assert.Equal((1f, 0f, 1f), (Shown(near), Shown(far), Shown(beside)));
        foreach (int one in (ReadOnlySpan<int>)[near, far]) HUD_Helper.HUDSetShowHpBar(one, true);     // whoever fights a group sees all their bars
        stage.Settle();
        // Bars are not subject to this: both are drawn, with two quads each. The 10 letters are
        // "near" and "beside"; the three of "far" stay hidden.
        Assert.Equal((0f, 4, 10), (Shown(far), Display.m_kBarHelper.QuadCount, Display.m_kTextHelper.QuadCount));
        // Speaking outweighs being near, so now the farther one is shown and the nearer one gives
        // way.
        HUD_Helper.HUDSetBubbleText(far, "But I speak", 0);
        stage.Settle();
        Assert.Equal((0f, 1f), (Shown(near), Shown(far)));
    }

    [Fact]
    public void The_name_of_who_is_selected_lies_on_a_nearer_body_but_on_no_face() {
        stage.Arrive();
        stage.Show(PlateStage.At(0, 0, 5), "near");
        var behind = PlateStage.At(0, -3.2f, 20);       // seen at the chest of the other one
        int id = stage.Show(behind, "far");
        float Shown() { stage.Settle(); return HUD_Helper.GetRoleHUDComp(id)!.Shown; }
        Assert.Equal(0, Shown());
        // At -80 units, 3.2 metres down at depth 20, the name lies on the nearer one's body, and
        // selection is enough to show it. Raised by 1.6 metres it lies at -40, on the face, and
        // there even the selected one is hidden.
        HUD_Helper.HUDSetIsSelected(id, true, 0, 0, 0);
        Assert.Equal(1, Shown());
        behind.Position += new Vector3(0, 1.6f, 0);
        Assert.Equal(0, Shown());
    }

    [Fact]
    public void Only_who_stands_near_the_player_is_named_unless_he_speaks() {
        stage.Arrive();
        var player = PlateStage.At(0, 0, 10);
        LC_WorldManager.Instance.SetPlayer(player);
        HUD_Helper.HUDSetNameDistance(9);
        // From the player at (0, 0, 10) it is 5 metres to "near" and about 11.2 to "far", on
        // either side of the limit of 9. It is the player who counts and not the eye.
        int near = stage.Show(PlateStage.At(5, 0, 10), "near"), far = stage.Show(PlateStage.At(-5, 0, 20), "far");
        stage.Settle();
        (float, float) Shown() => (HUD_Helper.GetRoleHUDComp(near)!.Shown, HUD_Helper.GetRoleHUDComp(far)!.Shown);
        Assert.Equal((1f, 0f), Shown());
        HUD_Helper.HUDSetBubbleText(far, "Over here", 0);
        stage.Settle();
        Assert.Equal((1f, 1f), Shown());
        HUD_Helper.HUDClearBubbleTexts(far);
        // Now "near" is about 11.7 metres away and "far" 4, so they change places; the bubble was
        // cleared first, since it would have shown "far" regardless.
        player.Position = new(-5, 0, 16);
        stage.Settle();
        Assert.Equal((0f, 1f), Shown());
        // Distance and player are held outside this test's stage, so they are put back for whoever
        // runs next.
        HUD_Helper.HUDSetNameDistance(0);
        LC_WorldManager.Instance.ClearPlayer();
    }

    [Fact]
    public void What_is_said_takes_room_as_long_as_it_is_there() {
        stage.Arrive();
        int speaker = stage.Show(PlateStage.At(0, 0, 9), "");
        // An extent of all zeros means that the plate claims no room. The speaker has no name, so
        // only what he says can give him one.
        bool TakesRoom() => HUD_Helper.GetRoleHUDComp(speaker)!.Extent != default;
        (Action Say, Action End)[] cases = [
            (() => HUD_Helper.HUDSetBubble(speaker, 1), () => HUD_Helper.HUDSetBubble(speaker, 0)),
            (() => HUD_Helper.HUDSetBubbleText(speaker, "Hello", 0), () => HUD_Helper.HUDClearBubbleTexts(speaker)),
            (() => HUD_Helper.HUDSetSkillDisplayText(speaker, "Mends a net"), () => HUD_Helper.HUDSetSkillDisplayText(speaker, "")),
            (() => HUD_Helper.HUDSetStallDisplayText(speaker, "Fish", "sign", "sign", null),
                () => HUD_Helper.HUDSetStallDisplayText(speaker, "", "sign", "", null))
        ];
        // Each kind is ended before the next is begun, so an end that leaves something behind is
        // caught at its own case.
        foreach (var (say, end) in cases) {
            say();
            Assert.True(TakesRoom());
            end();
            Assert.False(TakesRoom());
        }
        HUD_Helper.HUDSetBubble(speaker, 1);            // a bubble that ends leaves alone what is said
        HUD_Helper.HUDSetBubbleText(speaker, "Hello", 0);
        HUD_Helper.HUDSetBubble(speaker, 0);
        Assert.True(TakesRoom());
    }

    [Fact]
    public void An_empty_bubble_is_there_until_somebody_ends_it_also_when_letters_move() {
        stage.Arrive();
        int speaker = stage.Show(PlateStage.At(0, 0, 9), "");
        bool HasBubble() {
            // Lays every text out again, as happens when the letters move in their texture. A
            // bubble without words has no letters to be laid out, and must not be taken for one
            // that has ended.
            HUD_Helper.LayOutAll();
            stage.Settle();
            return HUD_Helper.GetRoleHUDComp(speaker)!.Signs.Any(static sign => sign.IsThere);
        }
        HUD_Helper.HUDSetBubbleText(speaker, "Hello", 0);
        HUD_Helper.HUDSetBubbleText(speaker, "", 0);
        HUD_Helper.HUDSetBubble(speaker, 1);
        Assert.True(HasBubble());
        // Empty words end the empty bubble as well, although it was opened by the other call.
        HUD_Helper.HUDSetBubbleText(speaker, "", 0);
        Assert.False(HasBubble());
    }

    [Fact]
    public void After_a_change_of_scene_places_are_those_of_the_new_eye_and_effects_follow_their_marks() {
        stage.Arrive();
        var screen = new SceneObject("Screen").Add<Engine.Graphics.Camera>();
        Display.SetCameras(stage.Eye, screen);
        var before = Display.TransMainCameraToUICamera(new(1, 2, 10));
        Assert.NotEqual(new Vector3(1, 2, 10), before);
        var place = PlateStage.At(0, 0, 10);
        int id = stage.Show(place, "leader");
        HUD_Helper.HUDSetIsGvG(id, true);
        HUD_Helper.HUDSetCommanderOrMarkIcon(id, "mark", "shine");
        // The effect is a scene object of its own, so it is looked for by the start of its name,
        // among inactive ones too.
        var shine = Assert.Single(Scene.FindAll<Transform>(true), static one => one.Name.StartsWith("shine", StringComparison.Ordinal)).SceneObject;
        Assert.False(shine.Active);                     // it has no place yet
        void Frame() {
            stage.Settle();
            // The effect is placed in this late step, after the plates have moved. Without it the
            // effect would have no place and remain inactive.
            HUD_Helper.HUDPostLateUpdate();
        }
        Frame();
        Assert.True(shine.Active);
        place.Position = new(0, 0, -10);
        Frame();
        Assert.False(shine.Active);
        stage.Eye.SceneObject.DestroyNow();
        // Nobody calls SetCameras for the new eye: it has to be found by its tag. It has the same
        // angle and aspect, so the same point must come out as before.
        var next = new SceneObject("Next") { Tag = "MainCamera" }.Add<Engine.Graphics.Camera>();
        (next.FieldOfView, next.Aspect) = (90, 1);
        Assert.Equal(before, Display.TransMainCameraToUICamera(new(1, 2, 10)));
    }

    [Fact]
    public void Whoever_lives_again_has_the_bar_back_and_who_closes_a_stall_the_name() {
        stage.Arrive();
        int id = stage.Show(PlateStage.At(0, 0, 10), "foe", ERoleType.EnemyPlayer);
        HUD_Helper.HUDSetShowHpBar(id, true);
        HUD_Helper.HUDSetIsSelected(id, true, 0, 0, 0);
        (int Bars, int Letters) Shown() {
            stage.Settle();
            return (Display.m_kBarHelper.QuadCount, Display.m_kTextHelper.QuadCount);
        }
        // Kept whole, so that life after death is compared with exactly what was seen before and
        // not just with some bar.
        var alive = Shown();
        Assert.True(alive is { Bars: > 0, Letters: 3 });
        HUD_Helper.HUDSetDeath(id, true);
        Assert.Equal(0, Shown().Bars);
        HUD_Helper.HUDSetDeath(id, false);
        Assert.Equal(alive, Shown());
        HUD_Helper.HUDUpdateRoleType(id, ERoleType.Stall);
        Assert.Equal(0, Shown().Letters);
        HUD_Helper.HUDUpdateRoleType(id, ERoleType.Player);
        Assert.Equal(3, Shown().Letters);
    }

    /// <summary>
    /// The plate stands at depth 8, and the sign is 40 wide and 10 high around the given height, at
    /// depth 5 before it or 20 behind it. Height 0 is the name, -22 the face, -50 the chest and 100
    /// clear of him. A nearer sign over a face is only dimmed to 0.7, a farther one goes
    /// altogether.
    /// </summary>
    [Theory]
    [InlineData("somebody", 5, 0, 1, 0), InlineData("somebody", 20, 0, 0, 1)]       // over a name, the nearer one is seen
    [InlineData("", 5, -22, 0.7f, 1), InlineData("", 20, -22, 0, 1)]                // a face needs no name
    [InlineData("", 20, -50, 0, 1), InlineData("", 5, -50, 1, 1)]                   // nor does anything lie on the chest of somebody nearer
    [InlineData("", 20, 100, 1, 1)]
    public void Signs_and_plates_share_the_room(string name, float depth, float height, float ofSign, float ofPlate) {
        stage.Arrive();
        int id = stage.Show(PlateStage.At(0, 0, 8), name);
        var sign = new Sign();
        Display.Room.Signs.Add((sign, new(-20, height - 5, 20, height + 5), new(0, 0, depth), depth));
        stage.Settle();
        Assert.Equal((ofSign, ofPlate), (sign.Wanted, HUD_Helper.GetRoleHUDComp(id)!.Shown));
        // The list belongs to the shared room, so the sign is taken out again.
        Display.Room.Signs.Clear();
    }

    /// <summary>
    /// The least that takes part in the sharing of room. The room writes Wanted and reads Shown,
    /// and as Shown is Wanted itself this sign fades in no time, so a test sees the decision at
    /// once.
    /// </summary>
    sealed class Sign : IGivesWay {
        public float Wanted { get; set; } = 1;
        public float Shown => Wanted;
        public float Rest { get; set; }
        public bool IsBehindWall { get; set; }
        public CanvasWay Way { get; set; }
    }

    [Theory]
    [InlineData(60), InlineData(10)]                     // frames in a second
    public void Names_that_come_together_never_lie_over_each_other(int rate) {
        stage.Arrive();
        var walker = PlateStage.At(12, 0, 20);
        var (near, far) = (HUD_Helper.GetRoleHUDComp(stage.Show(PlateStage.At(0, 0, 10), "near"))!, HUD_Helper.GetRoleHUDComp(stage.Show(walker, "far"))!);
        stage.Settle();
        Assert.Equal((1f, 1f), (near.Shown, far.Shown));
        // The distance in metres at which the names are held to touch: the near name's reach to
        // the right and half of the far one's, divided by the 25 units that a metre has at depth
        // 20.
        float touch = (near.PlateExtent.Z + far.PlateExtent.Z / 2) / 25;                // 25 units are a metre there
        while (walker.Position.X > 0) {
            // He walks 4 metres a second, so a step is about 0.07 metres at 60 frames and 0.4, or
            // 10 units, at 10 frames. The far name must have faded out completely before the
            // touch, so its fading has to begin early enough for the slow rate too.
            walker.Position -= new Vector3(4f / rate, 0, 0);
            App.RunFrames(1, 1f / rate);
            stage.Frame();
            Assert.True(walker.Position.X > touch || far.Shown == 0, $"{far.Shown} is seen at {walker.Position.X}");
        }
        Assert.Equal(1, near.Shown);
    }

    /// <summary>What stands in one line from there has room elsewhere.</summary>
    [Theory]
    [InlineData(3, 60), InlineData(1.9f, 3)]             // metres that the eye goes at once, and frames in a second
    public void In_the_first_picture_from_elsewhere_no_names_lie_over_each_other(float aside, int rate) {
        stage.Arrive();
        var near = HUD_Helper.GetRoleHUDComp(stage.Show(PlateStage.At(0, 0, 10), "near"))!;
        var far = HUD_Helper.GetRoleHUDComp(stage.Show(PlateStage.At(aside, 0, 20), "far"))!;
        stage.Settle();
        Assert.Equal((1f, 1f), (near.Shown, far.Shown));
        // From the first eye they are seen apart, at 0 and 25 * aside. After the step the near one
        // is aside metres off at depth 10 and the far one twice that at depth 20, so both fall on
        // 50 * aside: 150 for 3 metres. The far name must be gone in this very frame, without a
        // fade.
        stage.Eye.Transform.Position -= new Vector3(aside, 0, 0);
        App.RunFrames(1, 1f / rate);
        stage.Frame();
        Assert.Equal((1f, 0f), (near.Shown, far.Shown));
    }

    [Fact]
    public void Nobody_is_named_through_a_wall_but_who_is_selected() {
        stage.Arrive();
        int id = stage.Show(PlateStage.At(0, 0, 10), "behind"), beside = stage.Show(PlateStage.At(8, 0, 10), "beside");
        var (behindWall, inTheOpen) = (PlateStage.At(0, 0, 10), PlateStage.At(8, 0, 10));
        int[] moods = [HUD_Helper.ShowEmoji(behindWall, "joy", 1), HUD_Helper.ShowEmoji(inTheOpen, "joy", 1)];
        var wall = PlateStage.At(0, 0, 5).SceneObject;
        (wall.Layer, wall.Add<BoxCollider>().Size) = (UT_Layer.ID_SCENEOBJECT & 31, new(4, 4, 1));       // without the game's names all are the last one
        // The wall's front is at depth 5 - 0.5 = 4.5 and reaches 2 metres to each side, and 2 *
        // 500 / 4.5 is about 222. The first sign lies wholly within that, the second from 150 to
        // 250 only in part, and the third is at depth 4, before the wall.
        var (hidden, halfHidden, nearer) = (new Sign(), new Sign(), new Sign());      // the wall reaches from -222 to 222 on the canvas
        // Dividing by 500 and multiplying by the depth takes a canvas point back into the world:
        // 200 at depth 20 is 8 metres.
        foreach (var (sign, x, depth) in (ReadOnlySpan<(Sign, float, float)>)[(hidden, 0, 20), (halfHidden, 200, 20), (nearer, -150, 4)])
            Display.Room.Signs.Add((sign, new(x - 50, 100, x + 50, 130), new(x * depth / 500, 100 * depth / 500, depth), depth));
        stage.Settle();
        float Shown(int who) => HUD_Helper.GetRoleHUDComp(who)!.Shown;
        Assert.Equal((1f, 1f), (Shown(id), hidden.Wanted));             // unless a game wishes so
        HUD_Helper.HUDShowOnlyWhole(true);
        stage.Settle();
        Assert.Equal((0f, 1f), (Shown(id), Shown(beside)));
        Assert.Equal((0f, 1f, 1f), (hidden.Wanted, halfHidden.Wanted, nearer.Wanted));
        // The live list need not be in the order of creation, so the emoji are sorted by their
        // place in moods before they are compared.
        Assert.Equal([0f, 1f], HUD_Helper.Live.OfType<RoleEmojiComponent>().OrderBy(one => Array.IndexOf(moods, one.Number)).Select(static one => one.Shown));
        Display.Room.Signs.Clear();
        // Selection overrides the wall. It is taken back before the wall goes, so that the last
        // check shows the effect of the missing wall alone.
        HUD_Helper.HUDSetIsSelected(id, true, 0, 0, 0);
        stage.Settle();
        Assert.Equal(1, Shown(id));
        HUD_Helper.HUDSetIsSelected(id, false, 0, 0, 0);
        wall.Destroy();
        stage.Settle();
        Assert.Equal(1, Shown(id));
    }

    [Fact]
    public void What_is_said_stays_in_the_picture() {
        stage.Arrive();
        // At depth 10 this is seen at (-495, 495), hard in the upper left corner of a picture that
        // ends at 500.
        int id = stage.Show(PlateStage.At(-9.9f, 9.9f, 10), "tall");
        HUD_Helper.HUDSetBubbleText(id, "I am too near for that", 0);
        stage.Settle();
        // No bar is shown, so all quads here are the ground of the bubble. Its left and upper
        // edges must lie at least 10 units inside the picture, and not so far in that the bubble
        // has lost its owner.
        var ground = Display.m_kBarHelper.Vertices[..(4 * Display.m_kBarHelper.QuadCount)].ToArray();
        Assert.InRange(ground.Max(static v => v.Y), 400, 490);
        Assert.InRange(ground.Min(static v => v.X), -490, -400);
    }

    [Fact]
    public void What_is_said_lies_on_no_button_and_on_nobody_who_talks() {
        stage.Arrive();
        // With 1000 pixels in height a pixel is one canvas unit, so the sizes of the interface can
        // be compared with the vertices directly.
        Screen.SetSize(1000, 1000);
        var button = new SceneObject("Interface").Add<Canvas>().SceneObject.Transform;
        var area = new SceneObject("Button", button).Add<Engine.UI.Image>().Rect;
        (area.Size, area.AnchoredPosition) = (new(300, 300), new(0, 250));           // up from a little below the words
        HUD_Helper.HUDKeepFree(area);
        int id = stage.Show(PlateStage.At(0, 2, 10), "");
        HUD_Helper.HUDSetBubbleText(id, "Mind the plank", 0);
        stage.Settle();
        var ground = Display.m_kBarHelper.Vertices[..4].ToArray();
        var (left, right, bottom, top) = (ground.Min(static v => v.X), ground.Max(static v => v.X), ground.Min(static v => v.Y), ground.Max(static v => v.Y));
        // Guards the checks below, which a bubble without any size could pass.
        Assert.True(right - left > 100);
        // The button covers -150 to 150 across and 100 to 400 upwards, and the speaker's place is
        // seen at (0, 100), right at its lower edge, so the words cannot stay above him. The next
        // check keeps them off his face, from 51 to 91.
        Assert.False(left < 150 && right > -150 && top > 100, $"it lies on the button, from {left}, {bottom} to {right}, {top}");
        Assert.False(left < 11 && right > -11 && top > 51 && bottom < 91, $"it lies on him, from {left}, {bottom} to {right}, {top}");
        var hint = new SceneObject("Hint", button).Add<Engine.UI.Image>().Rect;
        (hint.Size, hint.AnchoredPosition) = (new(100, 40), new(0, 120));
        HUD_Helper.HUDKeepFree(hint);
        // The hint reaches from 100 to 140 and so lies on the button. Moved down by 46 its top is
        // at 94, which is 6 below the button, although the hint is itself among the areas to be
        // kept free.
        Assert.Equal(new Vector2(0, -46), HUD_Helper.HUDWayOut(hint, default));
        HUD_Helper.HUDSetIsSelected(stage.Show(PlateStage.At(0, 2, 9), "beside"), true, 0, 0, 0);            // nobody's name wanders to somebody else
        stage.Settle();
        // The plate just made is found as id + 1, which holds only while numbers are given in
        // sequence. Its name lies on the button, and it hides rather than moves, even though it is
        // selected.
        Assert.Equal((default, 0f), (HUD_Helper.GetRoleHUDComp(id + 1)!.Shift, HUD_Helper.GetRoleHUDComp(id + 1)!.Shown));
    }

    [Fact]
    public void What_is_said_covers_nothing_that_is_to_be_seen() {
        stage.Arrive();
        Screen.SetSize(1000, 1000);
        int id = stage.Show(PlateStage.At(0, 2, 10), "");
        HUD_Helper.HUDSetBubbleText(id, "Mind the plank", 0);
        stage.Settle();
        var before = Words();
        // Puts the lantern at the middle of the words: half the sum of the edges, divided by 50
        // units a metre, is the sum over 100.
        var lantern = new Vector3((before.X + before.Z) / 100, (before.Y + before.W) / 100, 10);         // 50 units are a metre there
        HUD_Helper.HUDKeepSeen(lantern, 0.4f);
        stage.Settle();
        var after = Words();
        // The canvas has its zero in the middle and the screen in a corner, hence the 500. The two
        // range checks make sure that the words really were over the lantern before.
        var on = stage.Eye.WorldToScreen(lantern) - new Vector3(500, 500, 0);
        Assert.InRange(on.X, before.X, before.Z);
        Assert.InRange(on.Y, before.Y, before.W);
        // The radius of 0.4 metres is 20 units at this depth.
        Assert.False(after.X < on.X + 20 && after.Z > on.X - 20 && after.Y < on.Y + 20 && after.W > on.Y - 20, $"the words at {after} lie over {on}");
        // A radius of zero ends the wish, and the words must return to exactly where they were.
        HUD_Helper.HUDKeepSeen(default, 0);
        stage.Settle();
        Assert.Equal(before, Words());

        // The bounds of the ground quad as left, bottom, right, top, whatever the order of its
        // corners.
        Vector4 Words() {
            var ground = Display.m_kBarHelper.Vertices[..4].ToArray();
            return new(ground.Min(static v => v.X), ground.Min(static v => v.Y), ground.Max(static v => v.X), ground.Max(static v => v.Y));
        }
    }

    [Fact]
    public void A_small_picture_gives_way_to_the_name_of_somebody_else() {
        stage.Arrive();
        var head = PlateStage.At(0, 0, 10);
        int named = stage.Show(head, "somebody with a long name");
        stage.Settle();
        var name = HUD_Helper.GetRoleHUDComp(named)!.PlateExtent;         // 50 units are a metre there
        // The middle of the name, turned into metres, so that each emoji is at the height of the
        // letters.
        float height = (name.Y + name.W) / 100;
        int[] moods = [
            HUD_Helper.ShowEmoji(head, "joy", height),
            HUD_Helper.ShowEmoji(PlateStage.At(1, 0, 10), "joy", height), HUD_Helper.ShowEmoji(PlateStage.At(5, 0, 10), "joy", height)
        ];
        stage.Settle();
        var pictures = HUD_Helper.Live.OfType<RoleEmojiComponent>().OrderBy(one => Array.IndexOf(moods, one.Number));
        // The first belongs to the same head as the name and need not give way. The second is 50
        // units aside, still on the long name, and goes; the third, at 250, is clear of it.
        Assert.Equal([1f, 0f, 1f], pictures.Select(static one => one.Shown));
    }

    [Fact]
    public void A_small_picture_steps_over_a_sign_and_what_has_gone_waits_before_it_comes_back() {
        stage.Arrive();
        var head = PlateStage.At(0, 0, 10);
        HUD_Helper.ShowEmoji(head, "joy", 0);
        var picture = HUD_Helper.Live.OfType<RoleEmojiComponent>().Single();
        stage.Frame(isSlow: true);
        // The sign is put over where the picture is now, 50 units wider on each side and 5 higher.
        // So the picture comes free soonest by going up, and its shifted lower edge must end at
        // most 10 above the sign.
        var (sign, box) = (new Sign(), picture.Extent + new Vector4(-50, 5, 50, 5));
        Display.Room.Signs.Add((sign, box, new(0, 0, 5), 5));
        stage.Settle();
        Assert.Equal((1f, 1f), (sign.Wanted, picture.Shown));
        Assert.InRange(picture.Extent.Y + picture.Shift.Y, box.W, box.W + 10);

        // The same box at a smaller depth: of two signs in one place the nearer stays.
        var nearer = new Sign();
        Display.Room.Signs.Add((nearer, box, new(0, 0, 3), 3));
        stage.Settle();
        Assert.Equal((0f, 1f), (sign.Wanted, nearer.Wanted));
        Display.Room.Signs.RemoveAt(1);
        // The place is free at once, but the sign must still be hidden after three frames and come
        // back only later; otherwise it would flicker whenever something passes.
        for (int i = 0; i < 3; i++) stage.Frame();
        Assert.Equal(0, sign.Wanted);
        stage.Settle();
        Assert.Equal(1, sign.Wanted);
        Display.Room.Signs.Clear();
    }

    /// <summary>
    /// Forty to a row, and each row a metre nearer, so the nearest come last: down to depth 35 for
    /// 1025 people and 23 for 1500. Both numbers are above 1024, so seats are short, and the last
    /// 200 must have theirs.
    /// </summary>
    [Theory]
    [InlineData(1025), InlineData(1500)]
    public void In_an_even_crowd_whoever_stands_near_is_shown(int people) {
        stage.Arrive();
        var ids = Enumerable.Range(0, people).Select(i => stage.Show(PlateStage.At(i % 40 - 20, 0, 60 - i / 40), "x")).ToArray();
        stage.Settle();
        Assert.All(ids[^200..], static id => Assert.True(HUD_Helper.GetRoleHUDComp(id)!.HasSeat));
    }

    [Fact]
    public void Of_ten_thousand_the_nearest_are_shown_and_stay() {
        stage.Arrive();
        // A hundred to a row, two metres apart, from depth 3 to 201. Number 50 stands right before
        // the eye and the last one farthest away.
        var ids = Enumerable.Range(0, 10_000).Select(i => stage.Show(PlateStage.At(i % 100 - 50, 0, i / 100 * 2 + 3), "x")).ToArray();
        stage.Settle();
        bool[] Seats() => [.. ids.Select(static id => HUD_Helper.GetRoleHUDComp(id)!.HasSeat)];
        var seats = Seats();
        Assert.InRange(seats.Count(static has => has), 800, 1024);
        Assert.True(seats[50] && !seats[^1]);
        stage.Settle();
        // Nobody has moved, so sharing the seats out again must change nothing, or plates would
        // come and go in a still picture.
        Assert.Equal(seats, Seats());
        foreach (int id in ids[500..]) HUD_Helper.ReleaseHUDComponent(id);
        stage.Settle();
        // Five hundred are fewer than the seats, so now everybody has one, also those at the ends
        // of the rows who had to wait.
        Assert.All(ids[..500], static id => Assert.True(HUD_Helper.GetRoleHUDComp(id)!.HasSeat));
    }

    [Fact]
    public void Emoji_play_and_end() {
        stage.Arrive();
        int id = HUD_Helper.ShowEmoji(PlateStage.At(0, 0, 10), "joy", 1);
        stage.Settle();
        // A height of 1 metre is 50 units here, and the picture is 20 wide with its middle there,
        // so its first corner is at (-10, 40).
        Assert.Equal((1, new Vector2(-10, 40)), (Display.m_kEmojiHelper.QuadCount, Corner(Display.m_kEmojiHelper)));
        HUD_Helper.ReleaseHUDComponent(id);             // the wrong call
        // An emoji shares its numbers with the plates, but releasing it as a plate is refused with
        // this message, which TakeError fetches. StopEmoji then has to end it.
        Assert.Equal($"HUD {id} is not a plate", TakeError());
        HUD_Helper.StopEmoji(id);
        stage.Frame();
        Assert.Equal(0, Display.m_kEmojiHelper.Count);
    }

    [Fact]
    public void Quiet_frames_make_no_garbage() {
        stage.Arrive();
        for (int i = 0; i < 50; i++) stage.Show(PlateStage.At(i - 25, 0, 30), "somebody");
        // The first frames may allocate while texts are laid out and buffers grow. Only what
        // follows is measured, and ten frames with fifty plates that stand close together must
        // allocate nothing.
        stage.Settle();
        Assert.Equal(0, LeastAllocated(() => { for (int i = 0; i < 10; i++) stage.Frame(); }));
    }
}
