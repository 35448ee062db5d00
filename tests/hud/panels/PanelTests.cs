/*
 * Runs the panel managers on a PanelStage and checks the quads they draw and the taps they report.
 * Begin starts the managers and lets the files arrive; Add places a sign, and PanelStage.Frame has
 * to run before changes show in the vertices. Each quad has four vertices, and a sign with the
 * word Fish has seven quads: plate, picture, four letters and button. The tests find the parts by
 * that order, from the front for plate and picture and from the back for the button.
 */
using System.Numerics;
using Client.Hud;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using HUDUber;

namespace Hud.Tests;

public sealed class PanelTests : EngineTest {
    readonly PanelStage stage;
    /// <summary>
    /// Filled by the callback that Begin hands over, so it stays empty in tests that start the
    /// managers without one.
    /// </summary>
    readonly List<(int Id, int Node)> taps = [];

    /// <summary>
    /// The base constructor runs first, so the engine is there before the stage makes its objects.
    /// The window has the size of the canvas, so one pixel is one unit.
    /// </summary>
    public PanelTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 1000, Height = 1000 }) => stage = new();

    static MeshUIJobManager Jobs => PanelStage.Jobs;

    public override void Dispose() {
        // The stage still needs the engine to take its managers down, so it goes first.
        stage.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// A test that changes the stage's files has to do so before this, since they are loaded here.
    /// </summary>
    void Begin() {
        MeshUIUtils.InitMeshuiMgr((id, node) => taps.Add((id, node)));
        stage.Arrive();
        Assert.True(MeshUIUtils.IsReady());
    }

    /// <summary>
    /// Gives the id of the new sign, or -1 if there is none to be had.
    /// </summary>
    static int Add(float x = 0, float y = 0, float z = 10) => MeshUIUtils.AddMeshUI(PanelStage.At(x, y, z), PanelStage.Sign);

    [Fact]
    public void A_sign_follows_grows_with_its_words_and_is_tapped() {
        Begin();
        var place = PanelStage.At(0, 0, 10);
        int id = MeshUIUtils.AddMeshUI(place, PanelStage.Sign);
        PanelStage.Frame(2);
        // Plate, picture, four letters and button; the row only arranges and draws nothing.
        Assert.Equal(4 * (1 + 1 + 4 + 1), Jobs.Vertices.Length);
        // Vertices 0 and 2 are opposite corners of a quad, here of the plate.
        float width = Jobs.Vertices[2].X - Jobs.Vertices[0].X;
        var words = MeshUIUtils.GetRectWH(id, 4);
        // Picture and button, two gaps of 5, the padding of 20 and the words.
        Assert.Equal(30 + 30 + 2 * 5 + 20 + words.X, width, 0.01f);

        MeshUIUtils.SetText(id, 4, "Fresh fish");
        place.Position = new(2, 0, 10);                 // a fifth of the way to the edge
        PanelStage.Frame(2);
        // Plate, picture and button, and nine letters, as the space has no quad.
        Assert.Equal(4 * (3 + 9), Jobs.Vertices.Length);
        Assert.Equal(width - words.X + MeshUIUtils.GetRectWH(id, 4).X, Jobs.Vertices[2].X - Jobs.Vertices[0].X, 0.01f);
        // The plate begins at the place itself: 2 / 10 of the 500 units from the middle to the
        // edge.
        Assert.Equal(100, Jobs.Vertices[0].X, 0.01f);

        // The third corner of the last quad is the button's far corner: one unit less lies on it,
        // two more lie beside it. Vertices count from the middle of the canvas and taps from the
        // corner of the window, hence the 500.
        var button = Jobs.Vertices[^2];
        Assert.True(PanelStage.Manager.OnClick(new(500 + button.X - 1, 500 + button.Y - 1, 0)));
        Assert.False(PanelStage.Manager.OnClick(new(500 + button.X + 2, 500 + button.Y - 1, 0)));
        // The tap that missed has left nothing here.
        Assert.Equal([(id, 5)], taps);
        App.Device = DeviceProfile.Phone;               // a finger needn't meet it, but means what is seen beside it
        Assert.True(PanelStage.Manager.OnClick(new(500 + button.X + 10, 500 + button.Y - 1, 0)));
        Assert.False(PanelStage.Manager.OnClick(new(500 + button.X + 35, 500 + button.Y - 1, 0)));
        App.Device = DeviceProfile.Desktop;
        MeshUIUtils.MeshUIManagerInst!.DispatchClickFun = static (_, _) => throw new InvalidOperationException("a fault of the game");
        // A handler that throws doesn't undo the hit: the tap still counts, and the fault is only
        // reported.
        Assert.True(PanelStage.Manager.OnClick(new(500 + button.X - 1, 500 + button.Y - 1, 0)));
        Assert.Contains("a fault of the game", TakeError());
        MeshUIUtils.SetMeshCanvasRectVisible(false);
        Assert.False(PanelStage.Manager.OnClick(new(500 + button.X - 1, 500 + button.Y - 1, 0)));
    }

    [Fact]
    public void A_button_is_tapped_wherever_it_is_seen() {
        Begin();
        int id = Add();
        PanelStage.Frame(2);
        // The list is indexed by the node's number, so 5 is the button.
        var button = (HUDUber.Image)PanelStage.Manager.GetPanel(id)!.m_kNodeList[5];
        (button.m_iHorizontalPadding, button.m_iVerticalPadding, button.m_bIgnorePadding) = (30, 30, true);
        MeshUIUtils.SetRectWH(id, 5, 40, 40);
        PanelStage.Frame(2);
        var corners = Jobs.Vertices[^4..].ToArray();
        // A width of 40 and a padding of 30 are drawn as 70, although the padding is to be
        // ignored; taps have to go by what is drawn.
        Assert.Equal(70, corners.Max(static v => v.X) - corners.Min(static v => v.X), 0.01f);
        foreach (var corner in corners) {
            // A twentieth of the way to the middle, which is 1.75 units on a side of 70: just
            // inside each corner. The middle is halfway between two opposite corners.
            var inside = Vector3.Lerp(corner, (corners[0] + corners[2]) / 2, 0.05f);
            Assert.True(PanelStage.Manager.OnClick(new(500 + inside.X, 500 + inside.Y, 0)));
        }
    }

    [Fact]
    public void There_are_five_hundred_and_what_comes_back_is_used_again() {
        Assert.Equal(-1, Add());                        // nothing has started
        Begin();
        Assert.Equal(-1, MeshUIUtils.AddMeshUI(null, PanelStage.Sign));
        // Ids are handed out from 0 upwards, and the 501st panel gets -1.
        Assert.Equal(Enumerable.Range(0, 500), Enumerable.Range(0, 500).Select(_ => Add()));
        Assert.Equal(-1, Add());
        PanelStage.Frame(2);
        // Every sign must give at least its seven quads, 500 * 7, within the room there is for
        // sprites.
        Assert.InRange(Jobs.Vertices.Length, 4 * 3500, 4 * MeshUIJobManager.MaxSpriteCount);
        MeshUIUtils.RemoveMeshUI(7);
        MeshUIUtils.RemoveMeshUI(3);
        // Ids come back in the order they were given up, 7 before 3, and then all are taken again.
        Assert.Equal((7, 3, -1), (Add(), Add(), Add()));

        MeshUIUtils.UnInitMeshuiMgr();                  // and from the beginning, with all that is loaded
        Assert.False(MeshUIUtils.IsReady());            // whoever asks before the next start would get none
        MeshUIUtils.InitMeshuiMgr(null);
        // True without another Arrive: what was loaded before is still held.
        Assert.True(MeshUIUtils.IsReady());
        Assert.True(Add() >= 0);
        PanelStage.Frame(2);
        // Only the new sign is drawn, and none of the 500 from before.
        Assert.Equal(4 * 7, Jobs.Vertices.Length);
    }

    [Fact]
    public void Nearer_panels_lie_above_and_priority_decides_before_that() {
        Begin();
        int[] ids = [Add(z: 8), Add(z: 30), Add(z: 15)];
        // Lists the ids in the order the panels are drawn, from the lowest to the topmost, passing
        // over the first few if others come before the three.
        string Order(int others = 0) {
            PanelStage.Frame(3);
            return string.Join(' ', Jobs.GetPanelDataIdxArray()[others..(others + 3)].ToArray().Select(i => Jobs.GetPanelData(i).m_iMeshUIID));
        }
        // Depths of 30, 15 and 8: the farthest is drawn first and lies below.
        Assert.Equal($"{ids[1]} {ids[2]} {ids[0]}", Order());
        MeshUIUtils.SetPanelPriority(ids[0], 20);
        // A larger number goes to the front of the list, so the nearest panel now lies below the
        // other two.
        Assert.Equal($"{ids[0]} {ids[1]} {ids[2]}", Order());
        MeshUIUtils.SetPanelPriority(ids[0], 0);
        // A place that is no number mustn't upset the order of the rest. This panel takes the
        // first slot, which Order(1) passes over, and it adds no vertices.
        Add(x: float.NaN);
        Assert.Equal($"{ids[1]} {ids[2]} {ids[0]}", Order(1));
        Assert.Equal(3 * 4 * 7, Jobs.Vertices.Length);
    }

    [Fact]
    public void What_cannot_be_seen_is_not_drawn_and_fades_show() {
        Begin();
        int id = Add();
        // One is behind the eye. The next is 12 to the side at a depth of 10, where the view ends
        // at 10.
        Add(z: -10);
        Add(x: 12);
        PanelStage.Frame(2);
        Assert.Equal(4 * 7, Jobs.Vertices.Length);
        MeshUIUtils.SetPanelTransparency(id, 0.25f);
        MeshUIUtils.SetColor(id, 3, 1, 0, 0, 1);
        PanelStage.Frame();
        // Vertex 4 is the first of the picture, after the four of the plate. Its own alpha of 1 is
        // multiplied by the panel's 0.25.
        Assert.Equal(new Colour(1, 0, 0, 0.25f), Jobs.Colours[4]);
        Assert.False(IsTapped());
        MeshUIUtils.SetPanelTransparency(id, 1);
        // No frame has run since the change, so a tap goes by the panel's present transparency and
        // not by what was last drawn.
        Assert.True(IsTapped());
        // Bit n stands for node n. Bits 0, 1 and 3 are set, so the row, number 2, is off as well.
        MeshUIUtils.SetActiveMask(id, 0b001011);        // without words and button
        PanelStage.Frame(2);
        Assert.Equal(4, Jobs.Vertices.Length);          // the picture lies in the row, which has gone too
        MeshUIUtils.SetActiveMask(id, 0);
        PanelStage.Frame(2);
        Assert.Equal(0, Jobs.Vertices.Length);

        // Only of use while the button is the last quad drawn.
        bool IsTapped() {
            var button = Jobs.Vertices[^2];
            return PanelStage.Manager.OnClick(new(500 + button.X - 1, 500 + button.Y - 1, 0));
        }
    }

    /// <summary>
    /// The scale falls evenly from 1.5 at no distance to 0.5 at 50, so 25 gives 1. The panel's own
    /// scale is multiplied in before the limits apply: 3 is cut to 1.5, and 0.1 is raised to 0.5.
    /// </summary>
    [Theory]
    [InlineData(0, 1, 1.5f), InlineData(50, 1, 0.5f), InlineData(25, 1, 1), InlineData(25, 3, 1.5f), InlineData(25, 0.1f, 0.5f)]
    public void Panels_shrink_with_their_distance(float distance, float scale, float expected) {
        MeshUIUtils.InitMeshuiMgr(null);
        MeshUIUtils.SetHud3DDistConfig(0.5f, 1.5f, 50);
        Assert.Equal(expected, PanelStage.Manager.ScaleAt(new(), distance, scale), 0.001f);
    }

    [Fact]
    public void Borders_keep_their_width_until_they_meet() {
        Begin();
        int id = Add();
        var image = MeshUIUtils.MeshUIManagerInst!.GetNode(id, 3)!;
        // Borders of 20 on the left and right, which together are wider than the 30 of the
        // picture.
        image.SetImage(PanelStage.Picture("bordered", 80, new(20, 0, 20, 0)), "bordered");
        PanelStage.Frame(2);
        Assert.Equal(4 * 8, Jobs.Vertices.Length);      // no middle: it is 30 wide
        // Both borders shrink alike to half of the 30. The picture now has two quads, which makes
        // eight in all.
        Assert.Equal(15, Jobs.Vertices[6].X - Jobs.Vertices[4].X, 0.01f);
        MeshUIUtils.SetRectWH(id, 3, 100, 30);
        PanelStage.Frame(2);
        // With 100 to fill, the borders have their full 20 and the middle takes the other 60. The
        // three parts begin at vertices 4, 8 and 12.
        Assert.Equal([20, 60, 20], new[] { 4, 8, 12 }.Select(v => MathF.Round(Jobs.Vertices[v + 2].X - Jobs.Vertices[v].X)));
    }

    [Fact]
    public void Long_words_wrap_or_shrink() {
        Begin();
        int id = Add();
        var text = (Text)MeshUIUtils.MeshUIManagerInst!.GetNode(id, 4)!;
        (text.m_iMaxWidth, text.m_bAutoScale) = (60, true);
        text.SetText("Much longer than that");
        // Shrinking keeps one line: the width stops at the 60 allowed, and the height stays that
        // of the rect.
        Assert.Equal((60f, 20f), (text.m_kRect.Width, text.m_kRect.Height));
        PanelStage.Frame(2);
        float Lowest() => Jobs.Vertices[8..^4].ToArray().Min(static v => v.Y);
        float line = Lowest();
        (text.m_bAutoScale, text.m_bAutoSize) = (false, true);
        text.SetText("Much longer than that!");
        Assert.Equal(60, text.m_kRect.Width);
        // Wrapping keeps the width and grows downwards instead, to more than two lines of 20.
        Assert.InRange(text.m_kRect.Height, 45, 120);
        MeshUIUtils.SetText(id, 4, "");
        Assert.Equal(default, text.m_kRect.Size);
    }

    [Fact]
    public void Animations_play_once_go_on_with_the_next_and_end() {
        static AnimData Row(string name, AnimPlayType type, string next, params string[] pictures) => new() {
            animName = name, playType = type, nextAnimName = next,
            spriteList = [.. pictures.Select(static p => PanelStage.Picture(p))]
        };
        // One that plays once and leads to a loop, the loop, and one without pictures.
        stage.Files["meshuianimconfig.asset"] = new MeshUIAnimConfig { animGroupList = [
            Row("open", AnimPlayType.Once, "wave", "a", "b"), Row("wave", AnimPlayType.Loop, "", "c", "a"), Row("none", AnimPlayType.Loop, "") ] };
        Begin();
        int id = Add();
        PanelStage.Frame(2);
        // Lets the given time pass and returns the first texture coordinate of the picture, or the
        // default when no more than the plate is drawn.
        Vector4 Shown(float seconds) {
            App.RunFrames(1, seconds);
            PanelStage.Frame(2);
            return Jobs.Uvs.Length > 4 ? Jobs.Uvs[4] : default;
        }
        var before = Shown(0.01f);
        MeshUIUtils.PlayAnim(id, 3, "none");
        MeshUIUtils.PlayAnim(id, 3, "nobody has it");
        // An animation without pictures or with an unknown name leaves the picture as it was.
        Assert.Equal(before, Shown(0.01f));
        MeshUIUtils.PlayAnim(id, 3, "open");
        // Each picture lasts a twelfth of a second: a and b are the two of "open", and c is
        // already the first of "wave".
        Vector4 a = Shown(0.01f), b = Shown(1 / 12f), c = Shown(1 / 12f);
        Assert.Equal(MeshUIManager.MAX_NORMAL_ATLAS_NUM, a.Z);
        Assert.Equal(3, new[] { a, b, c }.Distinct().Count());
        Assert.Equal((a, c), (Shown(1 / 12f), Shown(1 / 12f)));         // the name has one place, and the loop begins anew
        MeshUIUtils.StopAnim(id, 3, false);
        // Without the flag the loop may finish its round: after c it still shows a, and only then
        // does the picture vanish.
        Assert.Equal(a, Shown(1 / 12f));
        int quads = Jobs.Vertices.Length;
        Shown(1 / 12f);
        Assert.Equal(quads - 4, Jobs.Vertices.Length);
        MeshUIUtils.PlayAnim(id, 3, "wave");
        Assert.Equal(c, Shown(0.01f));
        MeshUIUtils.StopAnim(id, 3, true);
        Shown(0.01f);
        // With the flag the picture is gone at once, in the middle of the round.
        Assert.Equal(quads - 4, Jobs.Vertices.Length);
    }

    [Fact]
    public void A_line_in_the_world_has_a_plate_and_a_shadow() {
        var line = new SceneObject("Line").Add<FontMesh>();
        line.SceneObject.Add<MeshRenderer>();
        (line.m_kFont, line.m_iFontSize, line.m_kEffectDistance, line.m_kStrText) = ((HUD.Font.BaseFont)stage.Files["sdf font.asset"], 20, new(2, 1), "abc");
        App.RunFrames(1);
        var places = line.m_kMesh!.Positions;
        // 16 quads of 4 vertices and 6 indices: one for the plate, and five for each of the three
        // letters, of which the last is the letter itself.
        Assert.Equal((64, 96), (places.Length, line.m_kMesh.IndexCount(0)));
        // The plate reaches 5 beyond the text on either side.
        Assert.Equal(line.m_kTextBounds.Extents.X + 5, (places[1].X - places[0].X) / 2, 0.01f);
        // The first copy of a letter against the letter itself, which is among the last 12
        // vertices: moved by the effect distance, with y turned downwards.
        Assert.Equal(new(2, -1, 0), places[4] - places[^12]);
        Assert.Equal(0, LeastAllocated(line.RefreshText));
        line.m_kStrText = "";
        App.RunFrames(1);
        // Without text the plate goes too.
        Assert.Equal(0, line.m_kMesh.VertexCount);
    }

    [Fact]
    public void Panels_make_room_for_the_interface() {
        Begin();
        Add();
        PanelStage.Frame(2);
        var canvas = new SceneObject("Interface").Add<Canvas>();
        var map = new SceneObject("Map", canvas.Transform).Add<Engine.UI.Image>();
        map.Rect.Size = new(100);
        HUD_Helper.HUDKeepFree(map.Rect);
        // Half a second of frames, so that a sign that fades or returns has finished. The kept
        // areas are brought up to date before each panel frame, which has to respect them. A sign
        // that has given way has a width of 0.
        float Width() {
            for (int i = 0; i < 30; i++) {
                App.RunFrames(1, 1 / 60f);
                HUD_DisplayMgr.singleton.Kept.Update(new(1000));
                PanelStage.Frame();
            }
            return Jobs.Vertices[2].X - Jobs.Vertices[0].X;
        }
        Assert.Equal(0, Width());
        // Moves the map aside in steps of 20 until the sign is back, which leaves it close to the
        // sign.
        for (int right = 0; right < 400 && Width() == 0; right += 20) map.Rect.AnchoredPosition = new(right, 0);
        Assert.True(Width() > 50);
        App.Device = DeviceProfile.Phone;               // a finger would hit both
        // The same place that was far enough for a mouse is too near for a finger.
        Assert.Equal(0, Width());
        map.SceneObject.Active = false;
        Assert.True(Width() > 50);
    }

    [Fact]
    public void Of_two_panels_at_one_place_the_nearer_one_is_seen_and_tapped() {
        Begin();
        int far = Add(z: 12), near = Add(z: 8);
        var display = HUD_DisplayMgr.singleton;
        // Room compares the panels as they were just laid out, so it is updated after the panel
        // frame, and its verdict shows in the next one.
        void Frame() {
            App.RunFrames(1, 1 / 60f);
            PanelStage.Frame();
            display.Room.Update(DrawView.Of(stage.Eye, new(1000)), stage.Eye, display.Kept);
        }
        // The id leads to the panel, and the panel to the slot that holds its drawing data.
        float Shown(int id) => Jobs.GetPanelData(PanelStage.Manager.GetPanel(id)!.m_iPanelDataIdx).alpha;
        for (int i = 0; i < 30; i++) Frame();
        Assert.Equal((0f, 1f), (Shown(far), Shown(near)));
        // The nearer panel is drawn last, so the last quad is its button.
        Assert.True(PanelStage.Manager.OnClick(new(500 + Jobs.Vertices[^2].X - 1, 500 + Jobs.Vertices[^2].Y - 1, 0)));
        Assert.Equal([(near, 5)], taps);

        MeshUIUtils.RemoveMeshUI(far);                  // nothing hides what comes elsewhere
        int next = Add(x: 5);
        for (int i = 0; i < 30; i++) {
            Frame();
            // A newcomer that nothing covers has to be there in full from its first frame, without
            // fading in.
            Assert.Equal(1, Shown(next));
        }
        // The display is a singleton, so its room would outlast this test.
        display.Room.Dispose();
    }

    [Fact]
    public void A_row_that_its_template_switches_off_stays_off_until_it_is_switched_on() {
        ((SceneObject)stage.Files["sign"]).GetAllBelow<HUDPrefabScriptLayout>(includeInactive: true)[0].m_kLayout.m_bActive = false;
        Begin();
        int id = Add();
        PanelStage.Frame(2);
        // Only the plate: what lies in the row is off with it.
        Assert.Equal(4, Jobs.Vertices.Length);
        MeshUIUtils.SetActive(id, 2, true);
        PanelStage.Frame(2);
        Assert.Equal(4 * 7, Jobs.Vertices.Length);
    }

    [Fact]
    public void A_template_with_wrong_numbers_is_left_out() {
        ((MeshUIConfig)stage.Files["meshuiconfig.asset"]).prefabs.Add(new() { index = 2, path = "wrong" });
        // A panel without a single numbered node.
        stage.Files["wrong"] = new SceneObject("Wrong").Add<HUDPrefabScriptPanel>().SceneObject;
        // The wrong template is reported, but the managers still become ready and the good one can
        // be used.
        Begin();
        Assert.Contains("The nodes of wrong must be numbered", TakeError());
        Assert.Equal(-1, MeshUIUtils.AddMeshUI(PanelStage.At(0, 0, 10), 2));
        Assert.Equal("Can't Find Template 2", TakeError());
        Assert.True(Add() >= 0);
    }

    [Fact]
    public void Start_again_after_a_fault() {
        var config = stage.Files["meshuiconfig.asset"];
        stage.Files.Remove("meshuiconfig.asset");
        MeshUIUtils.InitMeshuiMgr(null);
        stage.Arrive();
        // The missing file was answered with null, which ends the start in Failed. It has to be
        // taken down before it can be tried again.
        Assert.Equal(MeshUIManager.InitState.Failed, PanelStage.Manager.GetInitState());
        Assert.Contains("Config load failed", TakeError());
        MeshUIUtils.UnInitMeshuiMgr();
        stage.Files["meshuiconfig.asset"] = config;
        Begin();
    }
}
