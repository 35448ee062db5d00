/*
 * Checks the map from the pool of objects to the drawn quads. Most of the work goes through a
 * MapStage: a test puts objects into its pool, sets the view and the player, calls Frame and reads
 * the icons or the vertices of the picture. A new picture can need a second frame, which is why
 * some helpers draw two. Expected places follow from 10.24 pixels a metre and a window of 212
 * units for 1,024 pixels.
 */
using System.Numerics;
using Client.Hud;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using Vexmoor.Base;

namespace Hud.Tests;

public sealed class MapTests : EngineTest {
    const int Friend = (int)MapObjType.NPC, Monster = (int)MapObjType.AOIMonster, Siege = (int)MapObjType.SiegeMecha;

    [Fact]
    public void Objects_keep_their_numbers_until_they_go() {
        var pool = new MapObjectPool();
        pool.Init();
        // A number of 0 asks the pool to choose one, and it counts down from the largest ulong.
        Assert.Equal((ulong.MaxValue, ulong.MaxValue - 1), (pool.AddObj(Friend, 0, 10, 20, null), pool.AddObj(Friend, 0, 0, 0, null)));
        Assert.Equal("map_img_player_team.png", pool.GetObjData(ulong.MaxValue)!.m_kSpriteName);
        pool.AddObj(Monster, 42, 0, 0, "first");
        pool.AddObj(Monster, 42, 5, 5, "second");
        Assert.Equal(("first", Vector2.Zero), (pool.GetObjData(42)!.m_kSpriteName, pool.GetObjData(42)!.WorldPos));
        // The exception leaves nothing behind, as the lookup of 99 shows.
        foreach (int type in new[] { -1, 24, Siege }) Assert.ThrowsAny<ArgumentException>(() => pool.AddObj(type, 99, 0, 0, null));
        Assert.Null(pool.GetObjData(99));
        // Bit n of the mask stands for type n; bit 40, of which the pool holds nothing, has no
        // effect.
        pool.DelObjByMaskType(1 << Monster | 1UL << 40);
        Assert.True(pool.GetObjData(42) == null && pool.GetObjData(ulong.MaxValue) != null);
        pool.Clear();
        // Clear removes the objects but does not start the numbers anew, so an old number does not
        // come to mean a new object.
        Assert.Equal(ulong.MaxValue - 2, pool.AddObj(Friend, 0, 0, 0, null));
        Assert.Equal(0ul, pool.GetTypeMask(64));
        Assert.Equal("MapObjType 64 exceeds 64-bit mask range", TakeError());
    }

    [Fact]
    public void An_icon_stays_where_the_object_was_last() {
        var pool = new MapObjectPool();
        pool.Init();
        var walker = new SceneObject("Walker").Transform;
        var data = pool.GetObjData(pool.AddObj(Friend, 0, walker, null))!;
        walker.Position = new(3, 1, 4);
        // The map is flat: X and Z of the world become X and Y here, and the height is dropped.
        Assert.Equal(new(3, 4), data.WorldPos);
        walker.SceneObject.DestroyNow();
        Assert.Equal(new(3, 4), data.WorldPos);

        CoreSetting.m_kPoolNode = new SceneObject("Pool").Transform;        // or went back there, and is somebody else by now
        (walker = new SceneObject("Passer").Transform).Position = new(5, 1, 6);
        data = pool.GetObjData(pool.AddObj(Friend, 0, walker, null))!;
        walker.SceneObject.Active = false;
        Assert.Equal(new(5, 6), data.WorldPos);
        walker.SetParent(CoreSetting.m_kPoolNode, false);
        // KeepPlaces runs while the walker is under the pool node. From then on its transform no
        // longer counts, so its next use, active and at the origin, leaves the icon at (5, 6).
        pool.KeepPlaces();
        (walker.SceneObject.Active, walker.Position) = (true, default);
        Assert.Equal(new(5, 6), data.WorldPos);
        CoreSetting.m_kPoolNode = null;

        using var stage = new MapStage();
        stage.View.SetActive(false);                    // also while no map is open
        var (one, other) = (new SceneObject("One").Transform, new SceneObject("Other").Transform);
        one.Position = new(7, 0, 0);
        ulong[] ids = [stage.Pool.AddObj(Friend, 0, one, null), stage.Pool.AddObj(Friend, 0, other, null)];
        one.SceneObject.DestroyNow();
        other.Position = new(8, 0, 0);
        // One was gone before any frame, so its 7 must have been kept by AddObj. The other moved
        // after that, and its 8 is kept by this frame, although the view is closed.
        stage.Frame();
        other.SceneObject.DestroyNow();
        Assert.Equal([7, 8], ids.Select(id => stage.Pool.GetObjData(id)!.WorldPos.X));

        var cart = new SceneObject("Cart");
        ulong rider = stage.Pool.AddObj(Friend, 0, new SceneObject("Rider", cart.Transform).Transform, null);
        cart.Destroy();                                 // it goes at the end of the frame, and its icon elsewhere before
        // A place set by hand wins over the transform, which still exists until the frame ends.
        stage.Pool.SetObjWorldPosition(rider, 9, 0);
        stage.Frame();
        Assert.Equal(9, stage.Pool.GetObjData(rider)!.WorldPos.X);
    }

    [Fact]
    public void A_picture_stays_until_the_next_one_has_come_and_icons_need_none() {
        using var stage = new MapStage();
        stage.Pool.AddObj(Friend, 0, 5, 5, "icon");
        (int, int) Shown(string picture) {
            stage.View.SetBg(picture, "");
            stage.Frame();
            stage.Frame();
            return (stage.View.Renderer!.BgMesh!.GetMeshVertexData().Vertices.Length / 4, stage.Icons.Length);
        }
        Assert.Equal((1, 1), Shown("picture.png"));
        // late.png has not come yet, so the one quad is still the old picture.
        Assert.Equal((1, 1), Shown("late.png"));
        stage.Bring!();
        Assert.Equal((1, 1), Shown("late.png"));
        // A failed load, unlike a pending one, takes the picture away, and the icon stays.
        Assert.Equal((0, 1), Shown("missing.png"));
        Assert.Equal("missing.png load sprite failed", TakeError());
    }

    [Fact]
    public void A_closed_map_fetches_what_it_will_show() {
        using var stage = new MapStage();
        stage.View.SetActive(false);
        stage.Pool.AddObj(Friend, 0, 5, 5, "icon");
        // Fetch starts the load and tells whether the picture is there already.
        Assert.False(stage.View.Fetch("late.png"));
        stage.Bring!();
        Assert.True(stage.View.Fetch("late.png"));
        stage.View.SetBg("late.png", "");
        stage.View.SetActive(true);
        // Redraws without a frame of the manager, so picture and icon have to be ready at this
        // moment.
        stage.View.ForceRedraw();
        Assert.Equal((4, 1), (stage.View.Renderer!.BgMesh!.GetMeshVertexData().Vertices.Length, stage.Icons.Length));
    }

    [Fact]
    public void A_picture_that_could_not_come_is_fetched_again_after_a_while() {
        using var stage = new MapStage();
        stage.View.Fetch("late.png");
        var first = stage.Bring;
        stage.Lose!();
        Assert.Equal("late.png load sprite failed", TakeError());
        stage.View.Fetch("late.png");
        Assert.Same(first, stage.Bring);                // not in every frame
        // 110 frames of 0.1 s make 11 s, which must outlast the pause after a failure.
        App.RunFrames(110, 0.1f);
        Assert.False(stage.View.Fetch("late.png"));
        Assert.NotSame(first, stage.Bring);
        stage.Bring!();
        Assert.True(stage.View.Fetch("late.png"));
    }

    [Fact]
    public void A_map_does_not_stand_still_for_a_picture_that_takes_long() {
        using var stage = new MapStage();
        stage.Pool.AddObj(Friend, 0, 5, 5, "icon");
        stage.Frame();
        stage.View.SetBg("late.png", "");
        float before = stage.Icons[0].X;
        // The player walks 3 m towards the icon at 5 m, so the icon must slide to the left while
        // the new picture is still missing.
        stage.Player.Position = new(3, 0, 0);
        for (int i = 0; i < 30; i++) stage.Frame();
        Assert.True(stage.Icons[0].X < before);
        stage.Bring!();
        stage.Frame();
        Assert.Equal(4, stage.View.Renderer!.BgMesh!.GetMeshVertexData().Vertices.Length);
    }

    [Fact]
    public void After_a_journey_the_old_place_is_gone_at_once() {
        using var stage = new MapStage();
        int Pictures() {
            stage.Frame();
            stage.Frame();
            return stage.View.Renderer!.BgMesh!.GetMeshVertexData().Vertices.Length / 4;
        }
        Assert.Equal(1, Pictures());
        stage.View.SetBg("late.png", "");
        stage.View.SetMapCameraInfo(new(300, 100, 0), Quaternion.Euler(90, 0, 0), Matrix4.Orthographic(-50, 50, -50, 50, 0.3f, 1000), 1024, 1024, 50, 1, 0);
        stage.Player.Position = new(300, 0, 0);
        // The camera has moved by 300 m and the old picture would show the wrong place, so it goes
        // before the new one has come. With an unchanged camera it would stay.
        Assert.Equal(0, Pictures());
        stage.Bring!();
        Assert.Equal(1, Pictures());
    }

    [Fact]
    public void Maps_outlive_a_new_start_of_the_HUD() {
        using var stage = new MapStage();
        var renderer = stage.View.Renderer;
        LC_HUDDisplayMgrProxy.Instance.Uninit();
        Assert.Same(stage.View, stage.Manager.GetMapView(MapStage.Number));
        Assert.Same(renderer, stage.View.Renderer);
        Assert.Null(stage.Manager.CreateMapView(MapStage.Number + 1).Renderer);         // what it would be drawn with has gone with the HUD
        // The stage disposes of Number alone, so the second view is removed here.
        stage.Manager.DestroyMapView(MapStage.Number + 1);
    }

    [Fact]
    public void A_view_that_scripts_end_or_prepare_themselves_is_drawn_all_the_same() {
        using var stage = new MapStage();
        stage.Pool.AddObj(Friend, 0, 5, 5, "icon");
        stage.View.Uninit();
        // Uninit leaves the view registered: the same number gives the same object, which SetUp
        // then fills anew.
        Assert.Same(stage.View, stage.Manager.CreateMapView(MapStage.Number));
        stage.SetUp();
        Assert.Single(stage.Icons);
        var renderer = stage.View.Renderer;
        stage.View.InitRenderer();
        Assert.Same(renderer, stage.View.Renderer);

        var (config, icons, pictures) = (stage.Manager.MapConfigData, stage.Manager.MapSpriteMeshMaterial, stage.Manager.MapBgMeshMaterial);
        stage.Manager.Uninit();
        var early = stage.Manager.CreateMapView(MapStage.Number);
        // This call comes before the resources do; the renderer must be there once InitResources
        // has run, without a second call.
        early.InitRenderer();
        stage.Manager.InitResources(config, icons, pictures);
        Assert.NotNull(early.Renderer?.SpriteMesh);
    }

    /// <summary>
    /// The result is the distance in units x 1,024 / 212. Row one has 102.4 units and is not pulled
    /// in to 91, as it does not pin. Row three has 10 m at zoom 2, which is 204.8, and less the
    /// offset of 30 is still beyond 91. Row four has 51.2 - 30 = 21.2 units, and 21.2 x 1,024 / 212
    /// = 102.4; if the zoom halved the offset, 36.2 units would remain.
    /// </summary>
    [Theory]
    [InlineData(false, 1, 10, 0, 0, 494.7f)]             // 10 m are 102.4 pixels of the picture, and 1,024 pixels lie in a window of 212 units
    [InlineData(true, 1, 40, 0, 0, 439.55f)]             // beyond the edge: 91 units from the middle
    [InlineData(true, 2, 10, 0, 30, 439.55f)]
    [InlineData(true, 0.5f, 10, 0, 30, 102.4f)]          // a zoom leaves the offset as it is
    public void A_small_map_follows_and_pins(bool pins, float zoom, float east, float north, float offset, float expected) {
        using var stage = new MapStage();
        // The player stands away from the origin and the object is placed relative to him, so the
        // result also proves that the map follows.
        stage.Player.Position = new(20, 0, -10);
        stage.View.SetFollowParam(0, offset, 0);
        stage.View.SetScale(zoom);
        ulong id = stage.Pool.AddObj(Friend, 0, 20 + east, -10 + north, "icon");
        stage.Pool.SetObjUltraVision(id, pins);
        stage.Frame();
        Assert.Equal(expected, Assert.Single(stage.Icons).X, 1f);
    }

    [Fact]
    public void Places_of_a_large_map_lead_back_into_the_world() {
        using var stage = new MapStage(MapViewType.BigMap);
        // 25 lies three quarters of the way from -50 to 50, and thus a quarter of 1,024 pixels, or
        // 256, from the middle. The screen point goes the way back: 384 / 1,024 x 100 - 50 =
        // -12.5.
        Assert.Equal(new(0.75f, 0.75f), Rounded(stage.View.WorldToMiniMapUV(new Vector2(25, 25))));
        Assert.Equal(new(256, 256), Rounded(stage.View.GetMapOffsetPos(new Vector2(25, 25))));
        var at = stage.View.ManualScreenToWorldPoint(512 + 256, 512 - 128, 10, 1);
        Assert.Equal((25, -12.5f), (at.X, at.Z), (a, b) => Math.Abs(a.Item1 - b.Item1) + Math.Abs(a.Item2 - b.Item2) < 0.01f);
        stage.Pool.AddObj(Friend, 0, 25, 25, "icon");
        stage.View.SetScale(1.5f, 1.5f);
        stage.View.SetCenterOffset(-53, 0);
        stage.Frame();
        // 256 pixels x 1.5 are 384. The offset of -53 is in window units, a quarter of 212, and so
        // moves X by -256 pixels to 128.
        Assert.Equal(new(128, 384), Rounded(Assert.Single(stage.Icons)));
    }

    [Fact]
    public void Filters_name_what_is_hidden_or_all_that_is_shown() {
        using var stage = new MapStage();
        ulong friend = stage.Pool.AddObj(Friend, 0, 1, 0, "icon");
        stage.Pool.AddObj(Monster, 0, 2, 0, "icon");
        int Count() { stage.Frame(); return stage.Icons.Length; }
        Assert.Equal(2, Count());
        stage.View.SetFilterMask(1 << Monster, true);
        // With true the mask lists what is shown, so the friend is hidden and the monster remains.
        Assert.False(stage.View.ShouldRender(MapObjType.NPC, friend));
        Assert.Equal(1, Count());
        stage.View.SetFilterMode((int)MapFilterMode.Whitelist);
        stage.View.ClearTypeFilter();
        // A whitelist that names nothing shows nothing; a number added to it lets that one object
        // through without its type.
        Assert.Equal(0, Count());
        stage.View.AddObjFilter(friend);
        Assert.Equal(1, Count());
    }

    [Fact]
    public void Of_ten_thousand_the_most_important_are_shown() {
        using var stage = new MapStage();
        // It stands at 30 m while the others lie within 9 m, so its place alone identifies it.
        stage.Pool.AddObj((int)MapObjType.Top, 0, 30, 0, "icon");
        for (int i = 0; i < 10_000; i++) stage.Pool.AddObj(Friend, 0, i % 10, 0, "icon");
        stage.View.SetScale(0.2f);
        stage.Frame();
        var icons = stage.Icons;
        Assert.InRange(icons.Length, 1000, 5000);
        // The last icon is the one in front. 30 m at zoom 0.2 are 61.44 units, which lies inside
        // the window.
        Assert.Equal(30 * 10.24f * 0.2f * 1024 / 212, icons[^1].X, 1f);
        stage.Frame();
        // Among objects of equal weight the same ones must be chosen again, in the same order, or
        // icons would flicker.
        Assert.Equal(icons, stage.Icons);
    }

    [Fact]
    public void An_element_finds_its_mesh_whenever_the_view_comes() {
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        var element = new SceneObject("Map", canvas.Transform).Add<CP_UIMiniMapRawMesh>();
        element.MapViewId = MapStage.Number;
        element.Rect.Size = new(212, 106);
        Assert.Empty(element.Mesh.Vertices);
        // The view comes, goes and comes again under one number, and the element must find the new
        // one each time.
        for (int i = 0; i < 2; i++) {
            using var stage = new MapStage();
            App.RunFrames(1);
            stage.Frame();
            Assert.Equal(4, element.Mesh.Vertices.Count);
            var corner = element.Mesh.Vertices[2].Position;         // the picture fills it, however few pixels it has
            Assert.Equal(new Vector3(106, 53, 0), new Vector3(MathF.Round(corner.X), MathF.Round(corner.Y), 0));
        }
        App.RunFrames(1);
        Assert.Empty(element.Mesh.Vertices);
    }

    [Fact]
    public void Cameras_are_read_out_of_a_script() {
        var info = new SceneObject("Info").Add<MM_MiniMapInfo>();
        // A new component already holds one camera, which the parsed ones replace.
        Assert.Equal((1, 1024), (info.CameraDataCount, info.GetCameraData(0)!.m_iCamPixelWidth));
        Assert.True(info.ParseLuaContent("""
            MiniMapInfo = {
                [1] = { CamPixelWidth = 2048, CamPixelHeight = 1024, CameraPos = { x = 1.5, y = 500, z = -2 }, CameraOrthographicSize = 256, CameraAspect = 2,
                    P = { [0] = 0.5, [5] = 1, [10] = -1, [15] = 1, [16] = 9 } },
                [2] = { CameraAspect = 1.2.3 },
                [3] = { CameraPos = { x = 1 , y = 2, z = 3 } },
            }
            """));
        // 1.2.3 is no number, so entry 2 is logged and left out, and entry 3 moves up to index 1.
        // Just the first 27 characters, the fixed prefix, are compared.
        Assert.Equal("[MM_MiniMapInfo] 解析相机数据失败: ", TakeError()[..27]);
        Assert.Equal(2, info.CameraDataCount);
        var (first, second) = (info.GetCameraData(0)!, info.GetCameraData(1)!);
        Assert.Equal((2048, new Vector3(1.5f, 500, -2), 256, 2, Quaternion.Identity),
            (first.m_iCamPixelWidth, first.m_kCameraPos, first.m_fOrthographicSize, first.m_fAspect, first.m_kCameraRotation));
        // P numbers the cells of a 4 x 4 matrix: 10 = 2 x 4 + 2 is [2, 2]. Index 16 is past the
        // end and ignored, and a cell that is not given is 0.
        Assert.Equal((0.5f, -1, 0), (first.m_P[0, 0], first.m_P[2, 2], first.m_P[0, 1]));
        // A missing width becomes 0, not the 1024 of a new component. The place of entry 3, which
        // has a blank before its first comma, stays zero as well.
        Assert.Equal((0, Vector3.Zero), (second.m_iCamPixelWidth, second.m_kCameraPos));
    }

    [Fact]
    public void A_grid_shows_its_cells_from_the_top() {
        var image = new SceneObject("Mask", new SceneObject("Canvas").Add<Canvas>().Transform).Add<Image>();
        var grid = image.SceneObject.Add<CP_UIDynamicGridMaskController>();
        grid.SetVisible(20, 0, 1);
        grid.ClearAll(1);
        Assert.NotNull(image.Material!.GetTexture("_MaskTex"));
        var circles = new SceneObject("Circles", image.Transform.Parent).Add<Image>().SceneObject.Add<CP_UIMiniMapPoisonMaskController>();
        circles.Init();
        // Init may be called twice; the centre set afterwards must still reach the material on the
        // image.
        circles.Init();
        circles.SetNextCenter(0.2f, 0.3f);
        Assert.Equal(new(0.2f, 0.3f, 0, 0), circles.SceneObject.Get<Image>()!.Material!.GetVector("_NextCenter"));
        circles.Dispose();
        Assert.Null(circles.SceneObject.Get<Image>()!.Material);
    }

    static Vector2 Rounded(Vector2 v) => new(MathF.Round(v.X, 2), MathF.Round(v.Y, 2));
}
