/*
 * Checks how pictures from atlases reach images when they load late, are swapped, or are given
 * back. Each test puts its files under game/, calls Start, and then runs frames until an
 * asynchronous result can be seen, because nothing that is loaded may be expected at once. The
 * loaders are reached through singletons and static fields, so the tests that change these set
 * them back at their end. Leaks show in two ways: by comparing the count of active handles, and by
 * asking whether a handle or operation still exists.
 */
using Client.Content;
using Client.Game;
using Client.Stage;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using HotSwap;
using Kit.Tests;
using Script.Utility;
using Vexmoor;

namespace Client.Tests;

/// <summary>Pictures that panels show before they are there.</summary>
public sealed class LateAtlasTests : ResourceTest {
    // Each picture is as wide as its number, so that one can tell them apart.
    void PutAtlas(string name, bool late, params string[] pictures) {
        // The width is 4 plus the index: "fish", "bell", "bell@korean" become 4, 5 and 6 pixels
        // wide, and those widths are what the language test compares.
        for (int i = 0; i < pictures.Length; i++) Put($"game/{name}/{name}/{pictures[i]}.png", new Texture2D(4 + i, 4).ToPng());
        // Two dollar signs make single braces plain JSON text and double ones holes. The flag is
        // spelled out because a C# bool would print as "True", which is no JSON.
        Put($"game/{name}/{name}.atlas.json", $$"""{ "pictures": ["game/{{name}}/{{name}}/*.png"], "late": {{(late ? "true" : "false")}} }""");
    }

    static Image NewImage() => new SceneObject("image", new SceneObject("canvas").Add<Canvas>().Transform).Add<Image>();

    [Fact]
    public void An_image_gets_the_atlas_that_it_asks_for() {
        // "late: true" leaves the sprite without a texture until its atlas has been asked for and
        // loaded, which is what the first wait below relies on.
        PutAtlas("board", late: true, "fish", "bell", "bell@korean");
        Put("game/signs/sign.object.json", """{ "components": [ { "type": "Image", "sprite": "game/board/board/bell.png" } ] }""");
        Start();
        var late = UT_ImageSwapLOD.Instance;
        late.InitRegister();
        late.InitRegister();                            // after a restart of the scripts
        // Nothing has been loaded yet, so no atlas was asked for and the list is null, not empty.
        Assert.Null(late.MarkDirtySpriteAtlas());
        var image = Load("sign.prefab").GetAsset<Image>()!;
        Run(() => image.Sprite!.Texture != null);
        Assert.Equal("bell", image.Sprite!.Name);
        Assert.Equal(["board"], late.MarkDirtySpriteAtlas()!);
        // Asks again for an atlas that is already in place. The image must still have its texture
        // after five more frames.
        late.StartLoadSpriteAtlas(late.MarkDirtySpriteAtlas());
        Run(5);
        Assert.NotNull(image.Sprite.Texture);

        // From here on "bell" is answered by "bell@korean". The image loaded before keeps its
        // width of 5, and the new one gets 6.
        AssetMetaMapper.Instance.SetCurrentLanguage("korean");
        var korean = Load("sign.prefab").GetAsset<Image>()!;
        Run(() => korean.Sprite!.Texture != null);
        foreach (var (shown, width) in ((Image, int)[])[(image, 5), (korean, 6)]) {
            shown.UseSpriteSize();
            Assert.Equal(width, shown.Rect.Size.X);
        }
        Assert.Empty(Complaints);

        // A request for an atlas that doesn't exist must complain, leave its callback uncalled and
        // hold no handle afterwards, so the count is taken before it.
        int held = Resources.GetActiveHandleCount();
        late.SpriteAtlasManagerAtlasRequested("nowhere", static _ => Assert.Fail("there is none"));
        Run(() => Complaints.Contains(" can not load sprite atlas nowhere"));
        Assert.Equal(held, Resources.GetActiveHandleCount());
    }

    [Fact]
    public void A_film_of_an_atlas_plays_in_order_and_leaves_the_image_as_it_was() {
        // Given out of order on purpose. Sorted as text, fire_10 would come before fire_9; the
        // film has to go by the number: 1, 9, 10.
        PutAtlas("fire", late: false, "fire_10", "fire_9", "fire_1");
        Start();
        var image = NewImage();
        var before = image.Sprite = new(new Texture2D(1, 1));
        var film = image.SceneObject.Add<LC_PlayAllAtlas>();
        // With a duration of zero the picture changes in every frame, so a Run(1) below is one
        // step of the film.
        film.SetDuration(0);
        int count = -1;
        // The second call for the same atlas replaces the first while it is still loading. The
        // callback of the first fails the test if it is ever called.
        film.SetAtlas("fire.spriteatlasv2", static _ => Assert.Fail("another one was asked for"));
        film.SetAtlas("fire.spriteatlasv2", found => count = found);
        // Until the atlas is there the image keeps its old sprite, so that no gap is seen.
        Assert.Same(before, image.Sprite);
        Run(() => count >= 0);
        string shown = image.Sprite!.Name;
        for (int i = 0; i < 3; i++) {
            Run(1);
            shown += " " + image.Sprite!.Name;
        }
        Assert.Equal(3, count);
        Assert.Contains("fire_1(Clone) fire_9(Clone) fire_10(Clone)", shown + " fire_9(Clone) fire_10(Clone)");
        // Switching the film off puts back the sprite that the image had before it.
        film.Enabled = false;
        Assert.Same(before, image.Sprite);

        film.Enabled = true;
        // Given back before it has loaded, so its callback must stay silent. The next request is
        // for an atlas that isn't there, which reports 0 pictures and leaves the image alone.
        film.SetAtlas("fire.spriteatlasv2", static _ => Assert.Fail("it was given back"));
        film.ReturnResHandle();
        film.SetAtlas("nowhere.spriteatlasv2", found => count = found);
        Run(() => count == 0);
        Assert.Same(before, image.Sprite);

        var closed = NewImage();                        // on a panel that opens later
        closed.Sprite = before;
        closed.SceneObject.Active = false;
        var later = closed.SceneObject.Add<LC_PlayAllAtlas>();
        later.SetAtlas("fire.spriteatlasv2", found => count = found);
        // The count was 0 from the step before, so 3 can come from this film alone. It arrives
        // although the object is inactive; the sprite changes when the object is activated.
        Run(() => count == 3);
        closed.SceneObject.Active = true;
        Assert.NotSame(before, closed.Sprite);
        later.Enabled = false;
        Assert.Same(before, closed.Sprite);

        int held = Resources.GetActiveHandleCount();
        var never = NewImage();                         // on a panel that goes before it has opened
        never.SceneObject.Active = false;
        // The sign is turned because count is still 3 from the film before. Waiting for 3 would
        // end at once, while -3 proves that this callback ran.
        never.SceneObject.Add<LC_PlayAllAtlas>().SetAtlas("fire.spriteatlasv2", found => count = -found);
        Run(() => count == -3);
        Assert.Equal(held + 1, Resources.GetActiveHandleCount());
        // The film holds one handle here, hence held + 1 above. Its object was never active, and
        // after its destruction ReturnForgotten is called to bring the count back to what it was.
        never.SceneObject.DestroyNow();
        LC_PlayAllAtlas.ReturnForgotten();
        Assert.Equal(held, Resources.GetActiveHandleCount());
    }

    [Fact]
    public void A_picture_by_name_is_the_one_that_was_asked_for_last() {
        Put("game/signs/red.png", new Texture2D(4, 4).ToPng());
        Put("game/signs/blue.png", new Texture2D(8, 4).ToPng());
        Start();
        RD_RenderSetting.m_kResourceLoder = UT_ResourceLoadManager.Instance;
        var (utils, image, gone) = (new LC_DynamicAtlasUtils(), new SceneObject("image").Add<RawImage>(), new SceneObject("gone").Add<RawImage>());
        // A leftover part of the texture. The loaded picture must reset it to the whole, (0, 0, 1,
        // 1), or the image would show a corner of blue.
        image.UV = new(0.5f, 0.5f, 0.1f, 0.1f);         // of a cell that it showed before
        Assert.Equal(0, utils.SetRawImage(null, 15, "red.png"));
        // Three requests run at the same time: blue overtakes red on the same image, and the third
        // is for an image that is destroyed before its picture comes. Red is 4 wide and blue 8, so
        // the width tells who won.
        long red = utils.SetRawImage(image, 15, "red.png"), blue = utils.SetRawImage(image, 15, "blue.png"), late = utils.SetRawImage(gone, 15, "red.png");
        gone.DestroyNow();
        // The callbacks are pumped by hand in each round of the wait. It ends when the image has a
        // texture and the handle for the destroyed image is gone.
        Run(() => { UT_ResourceLoadManager.AsyncLoadCallBackUpdate(); return image.Texture != null && Resources.GetHandle(late) == null; });
        Assert.Equal((8, new(0, 0, 1, 1)), (image.Texture!.Width, image.UV));
        // Clearing with the older handle gives back red and must not touch blue, which is on show.
        // A handle that nobody was given, 12345, changes nothing.
        utils.ClearRawImage(image, red, "red.png");
        utils.ClearRawImage(image, 12345, "");
        Assert.Null(Resources.GetHandle(red));
        Assert.NotNull(Resources.GetHandle(blue));
        RD_RenderSetting.m_kResourceLoder = null;
    }

    [Fact]
    public void A_picture_that_comes_late_leaves_a_newer_one_alone() {
        Put("game/signs/red.png", new Texture2D(4, 4).ToPng());
        Start();
        var (image, patient, newer) = (new SceneObject("image").Add<RawImage>(), new SceneObject("patient").Add<RawImage>(), new Texture2D(8, 4));
        int red = (int)Resources.AsyncLoadAsset("red.png").HandleId;
        // Both images wait for one handle. The second proves that the load has ended; without it
        // the last check could pass just because red had not come yet.
        RawImageExtensions.WaitLoadTexture(red, image);
        RawImageExtensions.WaitLoadTexture(red, patient);
        // Set while red is still loading, which ends the wait of this image: red must not be put
        // over it.
        RawImageExtensions.SetTextureFromObject(image, newer);
        Run(() => patient.Texture != null);
        Assert.Same(newer, image.Texture);
    }

    [Fact]
    public void An_atlas_comes_small_and_then_in_full_and_goes_with_the_last_canvas() {
        PutAtlas("board_scale", late: false, "small");
        PutAtlas("board", late: false, "large");
        Put("game/signs/red.png", new Texture2D(4, 4).ToPng());
        Put("game/signs/blue.png", new Texture2D(8, 4).ToPng());
        Start();
        var agent = UI_HotSwapAtlasAgent.Instance;
        var heard = new List<string>();
        void Hear(SpriteAtlas atlas) => heard.Add(atlas.Name);
        AppConst.UseResources = true;                   // as makers run it: all is there
        agent.RegisterCanvas(new SceneObject("bag").Add<Canvas>(), "bag");
        Assert.Empty(agent.OpenCanvasNames);
        AppConst.UseResources = false;
        agent.RegisterCanvas(new SceneObject("bag").Add<Canvas>(), "bag");
        // Asked for before m_Inited is set, so the request waits in line and no operation is
        // started: one waiting, none running.
        agent.RequestAtlas("board", Hear);
        Assert.Equal((1, 0), (agent.WaitingCount, agent.m_kResOperateDatas.Count));

        // Both panels are linked to the same atlas, so later each open canvas counts as one user
        // of it.
        agent.m_kLinkAtlasDict["bag"] = agent.m_kLinkAtlasDict["shop"] = new() { m_kLinkAtlas = ["board"] };
        agent.m_Inited = true;
        // Called for the small atlas and again for the full one, so it throws twice. Both errors
        // become complaints, and Hear is still told of both.
        agent.RequestAtlas("board", static _ => throw new InvalidOperationException("a torn panel"));       // keeps it from nobody else
        // Replays what was asked for before m_Inited was set. Hear then gets "board_scale" first
        // and "board" after it.
        agent.DoOldCall();
        Run(() => heard.Count == 2);
        Assert.Equal(["board_scale", "board"], heard);
        Assert.Equal(2, Complaints.Count(static line => line.Contains("a torn panel")));
        // The atlas is loaded by now, so the callback runs within the call and no frame is needed.
        agent.RequestAtlas("board", Hear);              // at once
        Assert.Equal("board", heard[^1]);

        agent.RegisterCanvas(new SceneObject("shop").Add<Canvas>(), "shop");
        var operate = agent.m_kResOperateDatas["board"];
        // "bag" was registered above and "shop" just now. With the first gone one reference is
        // left; with the second gone the operation leaves the dictionary and goes into the pool.
        agent.UnRegisterCanvas("bag");
        Assert.Equal(1, operate.RefCount);
        agent.UnRegisterCanvas("shop");
        Assert.Equal((0, 1, ""), (agent.m_kResOperateDatas.Count, agent.OptPools.countInactive, operate.GetKey()));

        // A single picture stays as long as an image shows it.
        var image = new SceneObject("control").Add<HotSwapImageCtrl>();
        (image.m_kImageEnum, image.m_kRawImage) = (HotSwap_Res_Enum.OneSprite, image.SceneObject.Add<RawImage>());
        agent.RequestRes("red.png", HotSwap_Res_Enum.OneSprite, image.ResLoaded);
        Run(() => image.m_kRawImage.Texture != null);
        Assert.Equal("red.png", ((Sprite)agent.m_kResOperateDatas["red.png"].GetLoadedRes()!).Name);
        // The control gives back its reference when it is destroyed, and as it was the last one,
        // the operation goes as well.
        image.DestroyNow();
        Assert.Empty(agent.m_kResOperateDatas);

        // Whoever gets one may be done with it at once, and want another.
        agent.RequestRes("red.png", HotSwap_Res_Enum.OneSprite, red => {
            ((ResOperate)red).RemoveRef(null);
            // Runs inside the callback for red, just after its last reference was dropped. The new
            // request must still end with blue under its own key.
            agent.RequestRes("blue.png", HotSwap_Res_Enum.OneSprite, blue => heard.Add(((ResOperate)blue).GetKey()));
        });
        Run(() => heard[^1] == "blue.png");
        // The agent is a singleton and outlives the test, so its links and flags are set back for
        // whoever runs next.
        agent.m_kLinkAtlasDict.Clear();
        agent.m_Inited = false;
        AppConst.UseResources = true;
    }
}
