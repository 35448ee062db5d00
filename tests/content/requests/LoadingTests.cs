/*
 * Follows content from its path to a live object and back to nothing, through packs, variants,
 * copies of templates, scenes, scripts and raw files. A test puts files, calls Start to build and
 * open them, loads at once with Load or over frames with Resources.AsyncLoadAsset and Run, and
 * then gives its handles back. Assets that nobody holds stay for a grace period unless
 * HandleDeferredDelete(true) removes them, and idle copies in PrefabPoolManager hold on to their
 * template. That is why many tests clear handles first, then pools, then force deletion or wait,
 * before they count elements, loaders and bundles. Settings for language, quality and limits are
 * static and outlast a single request.
 */
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Kit.Tests;

namespace Client.Tests;

/// <summary>From a path to an object, and back: packs, bundles that need each other, pools and scenes.</summary>
public sealed class LoadingTests : ResourceTest {
    /// <summary>
    /// The lamp takes its mesh from the town folder and its material from its own, so loading it
    /// brings in other bundles. Start isn't called here, so a test can add files before the build.
    /// </summary>
    void PutHarbour() {
        Put("town/post.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("game/harbour/wood.json", """{ "type": "Material", "shader": "Standard" }""");
        Put("game/harbour/lamp.object.json", """
            { "components": [ { "type": "MeshRenderer", "mesh": "town/post.mesh.json", "material": "game/harbour/wood.json" } ] }
            """);
        Put("game/harbour/pier.scene.json", """{ "objects": [ { "name": "Plank" } ] }""");
        Put("game/harbour/tale.txt", "Once upon a time");
        Put("game/harbour/sail.png", new Texture2D(8, 4).ToPng());
    }

    [Fact]
    public void A_template_comes_with_all_that_it_needs_and_goes_after_its_grace_period() {
        PutHarbour();
        Start();
        var lamp = Load("lamp.prefab");
        var look = lamp.GetAsset<MeshRenderer>()!;
        Assert.True(look.Mesh.Alive() && look.Material.Alive());
        Assert.Equal(5, BundleLoaderDependency.Instance.Loaders.Count);        // the template's, two that it needs, and the two that always stay

        // An idle copy serves the next request; the template stays as long as there is one.
        var copy = lamp.SceneNodeInstance;
        lamp.Dispose();
        // Giving the handle back doesn't destroy the copy; it is only switched off and kept for
        // the next request, which may spell the name in another case.
        Assert.False(copy!.ActiveInTree);
        lamp = Load("LAMP.prefab");
        Assert.Same(copy, lamp.SceneNodeInstance);
        Assert.True(copy.ActiveInTree && copy.Scene == Scene.Active);
        lamp.Dispose();
        // The idle copy is what still holds the template. Once it is gone the grace period begins:
        // the template is there after 30 frames and has left after 150.
        PrefabPoolManager.Instance.ClearAllPools();
        Run(30);
        Assert.NotNull(AssetLoader.Instance.GetAssetElementByPath("lamp.prefab"));
        Run(120);
        Assert.Null(AssetLoader.Instance.GetAssetElementByPath("lamp.prefab"));
        Assert.Equal(2, BundleLoaderDependency.Instance.Loaders.Count);
        Assert.Equal(2, Bundle.All.Count);
        Assert.Empty(Complaints);
    }

    /// <summary>
    /// The numbers are the copies handed out in one frame, the idle ones kept right after all are
    /// given back, and those still kept after 16 * 60 = 960 frames.
    /// </summary>
    [Theory]
    [InlineData(ZkAsset.LoadGroupTag.Default, PrefabType.PT_DEFAULT, 100, 30, 0)]
    [InlineData(ZkAsset.LoadGroupTag.UI, PrefabType.PT_UI, 150, 20, 20)]
    public void Each_kind_of_copies_has_its_limits(ZkAsset.LoadGroupTag tag, PrefabType kind, int made, int kept, int keptForLong) {
        Put("game/harbour/crate.object.json", "{}");
        Start();
        // Held for the whole test, so the template is loaded before the 150 requests start and the
        // counts show the limit on copying, not the time of loading.
        using var first = Load("crate.prefab", tag);
        int came = 0;
        var crates = Enumerable.Range(0, 150).Select(_ => Resources.AsyncLoadAsset("crate.prefab", _ => came++, tag)).ToList();
        // Stops after the first frame that brought anything, so came holds the work of that one
        // frame: 100 for Default, all 150 for UI.
        Run(() => came > 0);
        Assert.Equal(made, came);                       // in one frame
        Run(() => came == 150);
        crates.ForEach(static crate => crate.Dispose());
        // 150 copies come back at once, but the pool takes only up to its limit: 30 for Default
        // and 20 for UI.
        Assert.Equal(kept, PrefabPoolManager.Instance.GetTotalPoolSize(kind));
        Run(16 * 60);
        Assert.Equal(keptForLong, PrefabPoolManager.Instance.GetTotalPoolSize(kind));
    }

    /// <summary>
    /// The same files are tried in a plain folder and in one whose name carries an id and a key;
    /// the choice of variant must not depend on that.
    /// </summary>
    [Theory]
    [InlineData("words")]
    [InlineData("@120-lighthouse")]
    public void Files_and_assets_come_in_the_variant_that_the_player_has_chosen(string folder) {
        Put($"game/{folder}/hello.txt", "hello");
        Put($"game/{folder}/hello@korean.txt", "안녕");
        Put($"game/{folder}/hello@ld.txt", "hi");
        Put($"game/{folder}/hello@m101.txt", "hello, other world");
        Put($"game/{folder}/flag.png", new Texture2D(8, 4).ToPng());
        Put($"game/{folder}/flag@english.png", new Texture2D(4, 4).ToPng());
        Put($"game/{folder}/flag@hd.png", new Texture2D(16, 4).ToPng());
        Put("game/@120-lighthouse/log.txt", "all quiet");
        Start();
        string Hello() => Resources.LoadStringFromFile("Hello.txt");
        // The width tells which file was taken: 8 is the plain one, 4 the English, 16 the hd one.
        // The handle is given back before the forced deletion, since a picture still held would
        // stay; the second Dispose at the end of the scope does nothing more.
        int Flag() {
            using var handle = Load("flag.png");
            int width = handle.GetAsset<Texture2D>()!.Width;
            handle.Dispose();
            AssetLoader.Instance.HandleDeferredDelete(true);
            return width;
        }
        Assert.Equal(("hello", 8), (Hello(), Flag()));
        var index = AssetMetaMapper.Instance;
        index.SetCurrentLanguage("Korean");
        Assert.Equal("안녕", Hello());
        index.SetCurrentLanguage("portuguese");         // takes the English pictures
        Assert.Equal(("hello", 4), (Hello(), Flag()));
        index.SetCurrentLanguage("chinesesimplified");
        // There is a small variant of the text but none of the picture, so the text changes to
        // "hi" while the picture falls back to the plain width of 8.
        index.SetCurLoadLod(2);
        Assert.Equal(("hi", 8), (Hello(), Flag()));
        AssetMetaMapper.CustomQualityResolver = static () => 11;        // bytes are read as what the path was resolved to
        Assert.Equal(("hello", 16), (Hello(), Flag()));
        // No file carries m102, so the switch is refused and the text stays as it was. After the
        // switch to m101 a file without such a variant, log.txt, is still found.
        Assert.False(index.SwitchMultiverse("m102"));
        Assert.Equal("hello", Hello());
        Assert.True(index.SwitchMultiverse("m101"));
        Assert.Equal("hello, other world", Hello());
        Assert.Equal("all quiet", Resources.LoadStringFromFile("log.txt"));
        Assert.Equal("lighthouse", DynamicResManager.Instance.GetDynamicKeyById(120));
        Assert.True(DynamicResManager.Instance.IsDynamicResInstalled("lighthouse") && !DynamicResManager.Instance.IsBuiltinRes(121));
    }

    [Fact]
    public void After_a_change_of_language_who_asks_gets_the_new_variant_and_the_others_keep_theirs() {
        Put("game/words/flag.png", new Texture2D(8, 4).ToPng());
        Put("game/words/flag@korean.png", new Texture2D(16, 4).ToPng());
        Put("game/words/gate.object.json", """{ "name": "Gate" }""");
        Put("game/words/gate@korean.object.json", """{ "name": "Mun" }""");
        Start();
        int Width(ResHandle flag) => flag.GetAsset<Texture2D>()!.Width;
        // Holds the old picture once more, besides the handle taken next. This second hold is
        // released by name only after the language has changed.
        Resources.PreLoadAssets(["flag.png"]);
        ResHandle flag = Load("flag.png"), gate = Load("gate.prefab"), idle = Load("gate.prefab");
        // Leaves an idle copy of the old gate in the pool. The request after the change mustn't be
        // served with it, although the name is the same.
        idle.Dispose();
        AssetMetaMapper.Instance.SetCurrentLanguage("korean");
        ResHandle other = Load("flag.png"), mun = Load("gate.prefab");
        Assert.Equal((8, 16, "Gate(Clone)", "Mun(Clone)"), (Width(flag), Width(other), gate.SceneNodeInstance!.Name, mun.SceneNodeInstance!.Name));

        // Each goes back to where it came from.
        gate.Dispose();
        // The old gate has just gone back to its pool, and still the name must give the Korean
        // one.
        Assert.Equal("Mun(Clone)", Load("gate.prefab").SceneNodeInstance!.Name);
        flag.Dispose();
        // The name now leads to the Korean picture, but the preload was made for the plain one. If
        // the wrong one were released, other would no longer have its single reference.
        Resources.UnLoadAssets(["flag.png"]);
        AssetLoader.Instance.HandleDeferredDelete(true);
        Assert.Equal((16, 1), (Width(other), other.Refs));
        // The order counts: handles return copies to the pools, emptied pools let go of the
        // templates, and only then can the deletion clear the last elements.
        Resources.ClearAllHandles();
        PrefabPoolManager.Instance.ClearAllPools();
        AssetLoader.Instance.HandleDeferredDelete(true);
        Assert.Empty(AssetLoader.Instance.Elements);
        Assert.Empty(Complaints);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Pictures_outlive_a_change_of_language_and_back(bool isOldFirst) {
        Put("game/words/flag.png", new Texture2D(8, 4).ToPng());
        Put("game/words/flag@korean.png", new Texture2D(16, 4).ToPng());
        Start();
        var old = Load("flag.png");
        AssetMetaMapper.Instance.SetCurrentLanguage("korean");
        // Loads the Korean picture and drops it, so it lies idle when the language returns to the
        // plain one.
        Load("flag.png").Dispose();
        AssetMetaMapper.LanguageId = 0;
        var now = Load("flag.png");
        // Each pair is the handle to give back and the one whose picture must outlive it. Both
        // orders are tried, and the last pair has nobody left to check.
        foreach (var (gone, other) in isOldFirst ? [(old, now), (now, null)] : new (ResHandle, ResHandle?)[] { (now, old), (old, null) }) {
            gone.Dispose();
            AssetLoader.Instance.HandleDeferredDelete(true);
            Assert.True(other == null || other.GetAsset<Texture2D>().Alive());
        }
        Assert.Equal(2, Bundle.All.Count);              // those that always stay
    }

    [Fact]
    public void Languages_may_change_there_and_back_while_files_are_being_opened() {
        Put("game/words/flag.png", new Texture2D(8, 4).ToPng());
        Put("game/words/flag@korean.png", new Texture2D(16, 4).ToPng());
        // The material names the plain picture; the language at the time of loading decides
        // whether 8 or 16 wide comes with it.
        Put("game/words/pole.json", """{ "type": "Material", "shader": "Standard", "textures": { "_MainTex": "game/words/flag.png" } }""");
        Start();
        // A fixed seed gives the same course of changes in each run, so a failure can be repeated.
        var random = new Random(3);
        var held = new List<(ResHandle Pole, int Width)>();
        for (int round = 0; round < 300; round++) {
            bool isKorean = false;
            var asked = new List<ResHandle>();
            // One to five changes a round, with requests after about two thirds of them and 0 to 2
            // frames after half, so a new language often meets files that are still being opened.
            for (int change = random.Next(1, 6); change > 0; change--) {
                AssetMetaMapper.Instance.SetCurrentLanguage((isKorean = random.Next(2) == 0) ? "korean" : "chinesesimplified");
                if (random.Next(3) > 0) asked.Add(Resources.AsyncLoadAsset("pole.mat", null));
                if (random.Next(2) == 0) Run(random.Next(3));
            }
            Run(() => asked.TrueForAll(static pole => pole.IsDone));
            // Asked for after the last change, so this one must match the last language. Those
            // asked for on the way may have either width; theirs is only noted, and must not
            // change later.
            using (var last = Load("pole.mat")) Assert.Equal(isKorean ? 16 : 8, Flag(last).Width);
            foreach (var pole in asked) held.Add((pole, Flag(pole).Width));
            // The limit is drawn anew at each check. With draws from 0 to 5, at most five
            // materials remain held into the next round.
            while (held.Count > random.Next(6)) {
                int gone = random.Next(held.Count);
                held[gone].Pole.Dispose();
                held.RemoveAt(gone);
            }
            AssetLoader.Instance.HandleDeferredDelete(true);
            // The forced deletion must spare pictures that are held only through their material,
            // whichever language is set by now.
            foreach (var (pole, width) in held) Assert.True(Flag(pole).Alive() && Flag(pole).Width == width);
        }

        static Texture Flag(ResHandle pole) => pole.GetAsset<Material>()!.GetTexture("_MainTex")!;
    }

    /// <summary>
    /// Names are asked for with the extension of the kind, not of the source: horn.sound.json is
    /// found as horn.wav, ride.json as ride.playable, and custom assets as .asset.
    /// </summary>
    [Fact]
    public void Every_kind_of_file_is_found_by_its_name_and_by_references() {
        Put("game/shore/horn.sound.json", """{ "seconds": 0.1, "layers": [ { "wave": "Saw", "notes": "A2:1" } ] }""");
        Put("game/shore/tide.mp4", "not read here");
        Put("game/shore/ride.json", """{ "type": "Timeline" }""");
        Put("game/shore/note.txt", "to be continued");
        Put("game/shore/Übersee.txt", "far away");
        // East and west name each other. Loading has to end despite the circle, and going from
        // east to west and back must give the same object, not a second one.
        Put("game/shore/east.json", """{ "type": "CustomAssets", "assets": [ { "asset": "game/shore/west.json" } ] }""");
        Put("game/shore/west.json", """{ "type": "CustomAssets", "assets": [ { "asset": "game/shore/east.json" } ] }""");
        Put("game/shore/notes.json", """{ "type": "CustomAssets", "assets": [ { "asset": "game/shore/note.txt" } ] }""");
        Start();
        Assert.NotNull(Load("horn.wav").GetAsset<Engine.Sounds.SoundClip>());
        Assert.NotNull(Load("tide.mp4").GetAsset<Engine.Videos.VideoClip>());
        Assert.NotNull(Load("ride.playable").GetAsset<Engine.Motion.Timeline>());
        Assert.Equal("to be continued", Load("notes.asset").GetAsset<Vexmoor.CustomAssets>()!.GetAsset<TextAsset>(0)!.Text);
        Assert.Equal("to be continued", Load("note.txt").Asset);
        Assert.Equal("far away", Load("ÜberSee.txt").Asset);            // only A to Z are the same as a to z
        var east = Load("east.asset").GetAsset<Vexmoor.CustomAssets>()!;
        Assert.Same(east, east.GetAsset<Vexmoor.CustomAssets>(0)!.GetAsset<Vexmoor.CustomAssets>(0));
        Assert.Empty(Complaints);
    }

    /// <summary>
    /// The widths from 4 to 10 are all different, so a number names the file that was chosen. East
    /// and board have variants, west has none.
    /// </summary>
    [Fact]
    public void Variants_may_exist_only_in_part() {
        byte[] Picture(int width) => new Texture2D(width, 4).ToPng();
        Put("game/town/signs_bundle/east.png", Picture(4));
        Put("game/town/signs_bundle/west.png", Picture(5));
        Put("game/town/signs_bundle/east@korean.png", Picture(6));
        Put("game/town/board.png", Picture(7));
        Put("game/town/board@korean.png", Picture(8));
        Put("game/town/board@ld.png", Picture(9));
        Put("game/town/board@m101.png", Picture(10));
        Put("game/town/wood.json", """{ "type": "Material", "shader": "Standard", "textures": { "_MainTex": "game/town/board.png" } }""");
        Start();
        // Serves pictures and materials alike: if the asset is no picture, the width is that of
        // the picture in the material.
        int Width(string name) {
            using var handle = Load(name);
            Assert.False(handle.IsError, name);
            return handle.GetAsset<Texture2D>()?.Width ?? handle.GetAsset<Material>()!.GetTexture("_MainTex")!.Width;
        }
        int Sign() {
            using var handle = Load("board.sprite");
            return handle.GetAsset<Engine.Graphics.Sprite>()!.Texture!.Width;
        }
        // Clears what is idle first, so earlier settings leave no loaded asset behind. The four
        // numbers are east, west, board through the material, and board through its sprite.
        int[] All() {
            AssetLoader.Instance.HandleDeferredDelete(true);
            return [Width("east.png"), Width("west.png"), Width("wood.mat"), Sign()];
        }
        Assert.Equal([4, 5, 7, 7], All());
        AssetMetaMapper.Instance.SetCurLoadLod(1);
        Assert.Equal([4, 5, 9, 9], All());
        // For board both a Korean and a small variant fit; the language wins, so it is 8 and not
        // 9. West has no Korean file and stays 5.
        AssetMetaMapper.Instance.SetCurrentLanguage("korean");
        Assert.Equal([6, 5, 8, 8], All());
        // There is nothing in Thai, so the small variant of board counts again and the signs are
        // plain.
        AssetMetaMapper.Instance.SetCurrentLanguage("thai");
        Assert.Equal([4, 5, 9, 9], All());

        // What lies in a file of its own doesn't take the place of the other file.
        AssetMetaMapper.Multiverse = 101;
        AssetLoader.Instance.HandleDeferredDelete(true);
        // Held while the board of the other world, 10 wide, comes and goes. The material must keep
        // its picture of 9 throughout.
        using var wood = Load("wood.mat");
        Assert.Equal(10, Width("board.png"));
        AssetLoader.Instance.HandleDeferredDelete(true);
        Assert.Equal(9, wood.GetAsset<Material>()!.GetTexture("_MainTex")!.Width);
        Assert.Empty(Complaints);
    }

    [Fact]
    public void Sprites_come_with_the_picture_that_they_lie_in() {
        Put("game/ui/hud.atlas.json", """{ "pictures": [ "game/ui/icons/*.png" ] }""");
        Put("game/ui/icons/sun.png", new Texture2D(8, 4).ToPng());
        Put("game/ui/icons/word.png", new Texture2D(12, 4).ToPng());
        Put("game/ui/icons/word@korean.png", new Texture2D(6, 4).ToPng());
        Put("game/ui/letters.font.json", """{ "source": "fonts/signs.ttf", "size": 20, "bake": "game/ui/letters.txt" }""");
        Put("game/ui/letters@korean.font.json", """{ "source": "fonts/signs.ttf", "size": 30, "bake": "game/ui/letters.txt" }""");
        Put("fonts/signs.ttf", BuiltInFiles.Bytes("fonts/signs.ttf"));
        Put("game/ui/letters.txt", "abc");
        Start();
        // Adds the padding to the area to get back the full width of the source picture: 8 for
        // sun, 12 for the plain word and 6 for the Korean one.
        float Width(string name) {
            AssetLoader.Instance.HandleDeferredDelete(true);
            using var handle = Load(name);
            var sprite = handle.GetAsset<Engine.Graphics.Sprite>()!;
            Assert.NotNull(sprite.Texture);
            return sprite.Area.Width + sprite.Padding.X + sprite.Padding.Z;     // the atlas leaves out what is empty
        }
        Assert.Equal((8, 12), (Width("sun.sprite"), Width("word.sprite")));
        Assert.Equal(20, Load("letters.asset").GetAsset<Engine.UI.Font>()!.Size);
        AssetMetaMapper.Instance.SetCurrentLanguage("korean");
        Assert.Equal((8, 6), (Width("sun.sprite"), Width("word.sprite")));
        // The font of size 20 was loaded without keeping its handle, so all handles are cleared to
        // let it go before the name is asked for again.
        Resources.ClearAllHandles();
        AssetLoader.Instance.HandleDeferredDelete(true);
        Assert.Equal(30, Load("letters.asset").GetAsset<Engine.UI.Font>()!.Size);
        Assert.Empty(Complaints);
    }

    [Fact]
    public void Files_inside_packs_are_read_as_if_they_lay_alone() {
        Put("game/words/a.txt", "first");
        Put("game/words/b.bytes", [1, 2, 3, 4]);
        Put("game/words/level.zksf", "VXM\0");
        Start();
        var file = Resources.OpenFile("b.bytes")!;
        // An offset above 0 shows that the file lies inside a larger pack; level.zksf below lies
        // alone and starts at 0.
        Assert.True(file.StartOffset > 0);
        Assert.Equal(4, file.FileSize);
        byte[] bytes = new byte[2];
        // Each round reads two of the four bytes. Without the rewinding by OpenFile the second
        // round would read 3 and 4.
        for (int i = 0; i < 2; i++) {
            Assert.Equal(2, Vexmoor.FileStreamNI.ReadFile(file.FilePtr, bytes, 2));
            Assert.Equal([1, 2], bytes);
            Assert.Same(file, Resources.OpenFile("b.bytes"));       // rewound
        }
        Resources.CloseFile(file.FilePtr);
        Assert.Null(Resources.OpenFile("c.bytes"));
        Assert.Equal([1, 2, 3, 4], (byte[])Load("b.bytes").Asset!);
        Assert.Equal("first", Load("a.txt").Asset);
        var data = Load("level.zksf");
        // Three letters and a zero byte: the size is 4, so the zero is counted and doesn't end the
        // data.
        Assert.Equal(4, Assert.IsType<Vexmoor.Base.MMapPtr>(data.Asset).size);
        Assert.Equal(0, Resources.OpenFile("level.zksf")!.StartOffset);
        Assert.Empty(Complaints);
    }

    [Fact]
    public void Scenes_load_one_after_the_other_and_can_be_taken_back_at_any_time() {
        PutHarbour();
        Put("game/harbour/gamemain.scene.json", """{ "objects": [ { "name": "World" } ] }""");
        Start();
        var done = new List<string>();
        // Pier is asked for first and must be finished first, or it would still stand after
        // gamemain has replaced everything.
        var pier = Resources.AsyncLoadAsset("pier.engine", handle => done.Add(handle.AssetName));
        var main = Resources.AsyncLoadAsset("gamemain.engine", handle => done.Add(handle.AssetName));
        Run(() => done.Count == 2);
        Assert.Equal(["pier.engine", "gamemain.engine"], done);
        Assert.Null(Scene.FindObject("Plank"));         // the main scene replaces everything
        Assert.NotNull(Scene.FindObject("World"));

        // Two moments of giving up: before anything has begun, and once the asset is there but the
        // scene has not been reported. Neither callback may run, so done stays at 2.
        Resources.AsyncLoadAsset("pier.engine", _ => done.Add("never")).Dispose();
        var loading = Resources.AsyncLoadAsset("pier.engine", _ => done.Add("nor this"));
        Run(() => AssetLoader.Instance.GetAssetElementByPath("pier.engine") is { IsDone: true });
        loading.Dispose();
        Run(20);
        Assert.Null(Scene.FindObject("Plank"));
        var again = Load("pier.engine");
        Assert.NotNull(Scene.FindObject("Plank"));
        again.Dispose();
        Run(() => Scene.FindObject("Plank") == null);
        Assert.Equal(2, done.Count);
    }

    [Fact]
    public void A_scene_that_waits_for_its_end_keeps_what_it_is_made_of() {
        PutHarbour();
        Put("game/harbour/quay.scene.json", """
            { "objects": [ { "name": "Post", "components": [ { "type": "MeshRenderer", "mesh": "town/post.mesh.json", "material": "game/harbour/wood.json" } ] } ] }
            """);
        Start();
        var quay = Load("quay.engine");
        var mesh = Scene.FindObject("Post")!.Get<MeshRenderer>()!.Mesh;
        // Puts another scene operation in the way, so the unloading of quay has to wait although
        // its handle is already given back.
        Resources.AsyncLoadAsset("pier.engine");
        quay.Dispose();
        // Deletion is forced in each frame until the object has gone, and its mesh must live as
        // long. Only afterwards may the mesh go.
        for (; Scene.FindObject("Post") != null; Run(1)) {
            AssetLoader.Instance.HandleDeferredDelete(true);
            Assert.True(mesh.Alive());
        }
        Run(() => !mesh.Alive());
    }

    [Fact]
    public void A_scene_that_takes_too_long_is_a_failure_and_goes_when_it_comes() {
        PutHarbour();
        Start();
        float limit = SceneLoadManager.OPERATION_TIMEOUT;
        // With no time allowed, each load of the scene fails at once. The limit is static, so the
        // finally block has to restore it for the tests that follow.
        SceneLoadManager.OPERATION_TIMEOUT = 0;
        try {
            // Holds the asset itself, apart from any handle, so it goes on loading after the
            // failed request is given back and is still there in the second round.
            var kept = AssetLoader.Instance.LoadAssetByPriority("pier.engine", 1, null)!;
            for (int i = 0; i < 2; i++) {
                var late = Load("pier.engine");
                Assert.True(late.IsError && late.Asset == null);
                late.Dispose();
                // Gives the late scene time to arrive: it has to be taken away again, as its
                // request has already failed.
                Run(() => kept.IsDone);
                Run(5);
                Assert.Null(Scene.FindObject("Plank"));
            }
            Assert.Equal(2, Complaints.Count(static c => c.Contains("Operation TIMEOUT: pier Load")));
            kept.Dispose();
        } finally { SceneLoadManager.OPERATION_TIMEOUT = limit; }
        Assert.False(Load("pier.engine").IsError);
        Assert.NotNull(Scene.FindObject("Plank"));
    }

    [Fact]
    public void Failures_are_reported_once_and_hold_up_nobody() {
        PutHarbour();
        Put("game/harbour/rope.png", new Texture2D(4, 4).ToPng());
        Start();
        // Finds the pack that holds rope.png and blanks half of it after the first 24 bytes.
        // sail.png fails with it below, while tale.txt lies elsewhere and still loads.
        string pack = Directory.GetFiles(Vfs, "*.bundle").Single(f => new FileInfo(f).Length > 0 && IsPackOf(f, "rope.png"));
        byte[] bytes = File.ReadAllBytes(pack);
        Array.Clear(bytes, 24, bytes.Length / 2);
        File.WriteAllBytes(pack, bytes);
        int called = 0;
        foreach (string name in new[] { "rope.png", "nothing.png", "nothing.prefab", "nothing.engine", "sail.png" }) {
            var handle = Resources.AsyncLoadAsset(name, answer => { called++; Assert.Null(answer.Asset); });
            Run(() => called > 0);
            Assert.True(handle.IsError, name);
            handle.Dispose();
            // The extra frames would let a second call of the same callback show up before the
            // count is checked.
            Run(3);
            Assert.Equal(1, called);
            called = 0;
        }
        // Asked for again while the failed bundle is still remembered.
        Assert.True(Load("rope.png").IsError);
        Assert.Equal("Once upon a time", Load("tale.txt").Asset);
        Assert.NotEmpty(Complaints);

        // Who comes after somebody that tries again at once hears the truth, too.
        string heard = "";
        // The first callback starts the same load anew while the second request still waits for
        // its answer. That one must hear of the failure, not find an element that is loading
        // again.
        Resources.AsyncLoadAsset("sail.png", first => {
            heard += first.IsError ? "failed " : "? ";
            Resources.AsyncLoadAsset("sail.png", again => heard += again.IsError ? "failed again" : "?");
        });
        Resources.AsyncLoadAsset("sail.png", second => heard += second is { IsDone: true, IsError: true } ? "failed, too " : "? ");
        // A question mark stands for a wrong answer and ends the waiting early, so the next
        // assertion fails instead.
        Run(() => heard.Contains("again") && heard.Contains("too") || heard.Contains('?'));
        Assert.DoesNotContain("?", heard);

        static bool IsPackOf(string file, string name) => AssetMetaMapper.Instance.GetAssetMeta(name, true)!.VFSFullPath == file;
    }

    [Fact]
    public void A_request_that_is_given_up_leaves_nothing_behind() {
        PutHarbour();
        Start();
        // Giving up after 0 to 11 frames reaches the request in its different stages. Calls made
        // before that are fine; none may come after.
        for (int frames = 0; frames < 12; frames++) {
            int called = 0;
            var handles = Enumerable.Range(0, 3).Select(_ => Resources.AsyncLoadAsset("lamp.prefab", _ => called++)).ToList();
            Run(frames);
            foreach (var handle in handles) handle.Dispose();
            int before = called;
            Run(5);
            Assert.Equal(before, called);
        }
        // Copies that somebody else destroyed are passed over.
        var lamp = Load("lamp.prefab");
        lamp.SceneNodeInstance!.DestroyNow();
        lamp.Dispose();
        lamp = Load("lamp.prefab");
        Assert.True(lamp.SceneNodeInstance.Alive());
        // The copy goes back while its destruction is pending. It still looks alive, so the next
        // request must not be given it; the frame that follows would destroy it under its new
        // owner.
        lamp.SceneNodeInstance.Destroy();               // it is there until the end of the frame
        lamp.Dispose();
        lamp = Load("lamp.prefab");
        Run(1);
        Assert.True(lamp.SceneNodeInstance.Alive());

        // A template that can't be copied any more is a failure like any other.
        PrefabPoolManager.Instance.ClearAllPools();
        ((ObjectTemplate)lamp.Element!.Asset!).Root.DestroyNow();
        // The pools are empty and the root of the template is destroyed, so neither an idle copy
        // nor a new one can serve this request.
        var none = Load("lamp.prefab");
        Assert.True(none.IsError && none.Asset == null);
        Assert.Contains("can't be copied", Assert.Single(Complaints));
        Complaints.Clear();
        none.Dispose();
        lamp.Dispose();
        PrefabPoolManager.Instance.ClearAllPools();
        // 150 frames are longer than the grace period, so the emptiness below needs no forced
        // deletion.
        Run(150);
        Assert.Empty(AssetLoader.Instance.Elements);
        Assert.Equal(2, BundleLoaderDependency.Instance.Loaders.Count);
        Assert.Empty(Complaints);
    }

    /// <summary>
    /// Lets a test run code in the middle of a copy being switched on or off. The hooks are static
    /// and stay set, so a test must clear them before it goes on to clean up.
    /// </summary>
    public sealed class Candle : Component {
        public static Action? Lit, Out;
        protected override void OnEnabled() => Lit?.Invoke();
        protected override void OnDisabled() => Out?.Invoke();
    }

    [Fact]
    public void A_copy_that_ends_its_own_request_as_it_comes_alive_goes_too() {
        Put("game/harbour/candle.object.json", $$"""{ "components": [ { "type": "{{nameof(Candle)}}" } ] }""");
        Start();
        var handle = Resources.AsyncLoadAsset("candle.prefab", static _ => Assert.Fail("nobody waits any more"));
        // Runs as the copy is switched on, before the callback. The request ends there, so the
        // callback must not follow and the copy must not stay in the scene.
        Candle.Lit = handle.Dispose;
        Run(() => handle.HandleId == 0);
        Candle.Lit = null;
        Assert.Empty(Scene.FindAll<Candle>());
        PrefabPoolManager.Instance.ClearAllPools();
        Run(150);
        Assert.Empty(AssetLoader.Instance.Elements);
    }

    [Fact]
    public void An_idle_copy_wakes_as_it_is_handed_out_if_at_all() {
        Put("game/harbour/candle.object.json", $$"""{ "components": [ { "type": "{{nameof(Candle)}}" } ] }""");
        Start();
        // Leaves one idle copy. Asking for it again must not wake it during the call, but only in
        // the next frame when it is handed out.
        Load("candle.prefab").Dispose();
        int lit = 0, before = 0;
        Candle.Lit = () => lit++;
        // Notes the count as the callback runs; 1 means that the copy was already awake by then.
        var awake = Resources.AsyncLoadAsset("candle.prefab", _ => before = lit);
        Assert.Equal(0, lit);
        Run(1);
        Assert.Equal((1, 1), (lit, before));
        awake.Dispose();
        var asleep = Resources.AsyncLoadAsset("candle.prefab");
        // Set before the copy is handed out, so it is never switched on and lit stays 1.
        asleep.DefaultActiveValue = false;
        Run(2);
        Candle.Lit = null;
        Assert.Equal((1, false), (lit, asleep.SceneNodeInstance!.Active));
    }

    [Fact]
    public void Copies_that_ask_and_give_back_as_they_come_and_go_leave_nothing_behind() {
        Put("game/harbour/candle.object.json", $$"""{ "components": [ { "type": "{{nameof(Candle)}}" } ] }""");
        Start();
        // Each seed gives its own course and is part of the final comparison, so a failure names
        // the one to repeat.
        for (int seed = 0; seed < 200; seed++) {
            var random = new Random(seed);
            var live = new List<ResHandle>();
            // depth counts nested calls of Meddle, waiting the requests that were neither answered
            // nor given up.
            int depth = 0, waiting = 0;
            void Ask() {
                waiting++;
                bool isOver = false;
                var handle = Resources.AsyncLoadAsset("candle.prefab", _ => { waiting--; isOver = true; Meddle(); });
                // An id of 0 means that the request ended before the call returned. If the
                // callback ran, it has lowered the count already; otherwise that is done here.
                if (handle.HandleId != 0) live.Add(handle); else if (!isOver) waiting--;
            }
            void Drop(ResHandle handle) {
                live.Remove(handle);
                // A callback that is still set means no answer yet. This is read before Dispose,
                // after which nobody will lower the count.
                if (handle.Callback != null) waiting--;
                handle.Dispose();
            }
            // Acts in about one of three calls and at most four levels deep; without that limit,
            // copies that ask for copies could go on without end.
            void Meddle() {
                if (depth > 3 || random.Next(3) > 0) return;
                depth++;
                Act(random.Next(11));
                depth--;
            }
            // Below 4 asks, 4 to 7 gives back, 8 empties the pools, 9 clears all handles and 10
            // runs a frame. Frames run only at depth 0, as a callback is itself inside one.
            void Act(int what) {
                if (what < 4) Ask();
                else if (what < 8) { if (live.Count > 0) Drop(live[random.Next(live.Count)]); }
                else if (what == 8) PrefabPoolManager.Instance.ClearAllPools();
                else if (what == 9) { waiting -= live.Count(static handle => handle.Callback != null); live.Clear(); Resources.ClearAllHandles(); }
                else if (depth == 0) Run(1);
            }
            Candle.Lit = Candle.Out = Meddle;
            // 11 to 13 count as 10, so four of fourteen draws run a frame and requests get time to
            // be answered.
            for (int i = 0; i < 25; i++) Act(random.Next(14) is var what && what > 10 ? 10 : what);
            // The hooks go first; otherwise the clean-up would start new requests.
            Candle.Lit = Candle.Out = null;
            Run(6);
            while (live.Count > 0) Drop(live[0]);
            PrefabPoolManager.Instance.ClearAllPools();
            Run(2);
            // Compares references, not the number of elements, since an unused element may still
            // be in its grace period. Switched-off copies are counted too.
            Assert.Equal((seed, 0, 0, 0, 0),
                (seed, waiting, Resources.GetActiveHandleCount(), Scene.FindAll<Candle>(true).Count, AssetLoader.Instance.Elements.Sum(static e => e.Refs)));
        }
        Assert.Empty(Complaints);
    }

    [Theory, InlineData(1), InlineData(2)]
    public void Requests_in_any_order_are_answered_once_and_leave_nothing_behind(int seed) {
        PutHarbour();
        Put("game/harbour/rope.png", new Texture2D(4, 4).ToPng());
        // Lies in a folder of its own, so damaging its pack leaves the harbour files readable. The
        // material fog.mat has to fail with its picture.
        Put("game/broken/fog.png", new Texture2D(4, 4).ToPng());
        Put("game/broken/fog.json", """{ "type": "Material", "shader": "Standard", "textures": { "_MainTex": "game/broken/fog.png" } }""");
        Start();
        string pack = AssetMetaMapper.Instance.GetAssetMeta("fog.png", true)!.VFSFullPath;
        byte[] bytes = File.ReadAllBytes(pack);
        Array.Clear(bytes, 24, 200);
        File.WriteAllBytes(pack, bytes);

        string[] names = [
            "lamp.prefab", "pier.engine", "tale.txt", "sail.png", "rope.png", "wood.mat", "fog.mat", "fog.png",
            "none.prefab", "none.engine", "none.txt"
        ];
        var random = new Random(seed);
        // The id is kept beside the handle to check later that a handle still held was not passed
        // on to another request.
        var live = new List<(ResHandle Handle, long Id)>();
        int asked = 0, answered = 0, dropped = 0;
        void Ask(int depth) {
            string name = names[random.Next(names.Length)];
            int next = random.Next(6);
            // Stays 0 until the call below has returned, so a callback that finds 0 was answered
            // within the call.
            long id = 0;
            bool isEarly = false;
            asked++;
            var handle = Resources.AsyncLoadAsset(name, found => {
                answered++;
                Assert.Equal(name, found.AssetName);
                if (next == 0) {                        // given back at once
                    isEarly = id == 0;
                    // Taken from the list before Dispose, because the handle loses its id there
                    // and could no longer be found by it.
                    live.RemoveAll(l => l.Id == found.HandleId);
                    found.Dispose();
                }
                if (next <= 1 && depth < 3) Ask(depth + 1);
            }, random.Next(2) == 0 ? ZkAsset.LoadGroupTag.UI : ZkAsset.LoadGroupTag.Default);
            // A request that was answered and given back within the call must not be listed, or it
            // would be given back twice.
            if (!isEarly) live.Add((handle, id = handle.HandleId));
        }
        for (int frame = 0; frame < 300; frame++) {
            for (int i = random.Next(4); i > 0; i--) Ask(0);
            for (int i = random.Next(4); i > 0 && live.Count > 0; i--) {
                int at = random.Next(live.Count);
                var (handle, id) = live[at];
                live.RemoveAt(at);
                Assert.Equal(id, handle.HandleId);
                // Counts only requests dropped before their answer. Each one asked is thus either
                // answered or dropped, which the sum after the loop relies on.
                if (handle.Callback != null) dropped++;
                handle.Dispose();
            }
            if (random.Next(50) == 0) PrefabPoolManager.Instance.ClearAllPools();
            if (random.Next(50) == 0) AssetLoader.Instance.HandleDeferredDelete(true);
            Run(1);
        }
        Run(() => live.TrueForAll(static l => l.Handle.Callback == null));
        Assert.Equal(asked, answered + dropped);
        foreach (var (handle, _) in live) handle.Dispose();
        // The first wait lets ordinary assets go. Templates with idle copies remain until the
        // pools are emptied, and then need a grace period of their own.
        Run(300);
        PrefabPoolManager.Instance.ClearAllPools();
        Run(200);
        Assert.Equal(0, Resources.GetActiveHandleCount());
        Assert.Empty(AssetLoader.Instance.Elements);
        Assert.Equal(2, BundleLoaderDependency.Instance.Loaders.Count);
        Assert.Equal(2, Bundle.All.Count);
        Assert.Null(Scene.FindObject("Plank"));
    }

    [Fact]
    public void Thousands_of_requests_start_by_priority_and_within_their_limits() {
        PutHarbour();
        for (int i = 0; i < 25; i++) Put($"game/notes/note{i}.txt", $"note {i}");
        Start();
        Run(3);
        (float budget, AssetLoaderConfig.LoadAssetBundleBudget) = (AssetLoaderConfig.LoadAssetBundleBudget, 0);
        // The budget of 0 leaves only the guaranteed share of starts in a frame. It is static and
        // is restored whatever happens.
        try {
            var order = new List<string>();
            // The last request is the only one in the most urgent group, so it must overtake the
            // 24 before it; those keep the order in which they were asked for.
            for (int i = 0; i < 25; i++) {
                var group = i == 24 ? ZkAsset.LoadGroupTag.Top : ZkAsset.LoadGroupTag.FX;
                Resources.AsyncLoadAsset($"note{i}.txt", handle => order.Add(handle.AssetName), group);
            }
            Run(1);
            Assert.Equal(["note24.txt", "note0.txt", "note1.txt"], order);      // a tenth of them, however little time there is
            Run(9);
            Assert.Equal(25, order.Count);              // nobody waits longer than ten frames
        } finally { AssetLoaderConfig.LoadAssetBundleBudget = budget; }
        Run(5);
        // With nothing left to do, a hundred updates must not allocate. The lambda is static and
        // captures nothing, so it adds nothing of its own.
        Assert.Equal(0, LeastAllocated(static () => { for (int i = 0; i < 100; i++) Resources.Update(0.001f); }));
    }

    [Fact]
    public void What_is_given_up_while_others_start_spoils_no_later_request() {
        foreach (string name in (string[])["first", "second", "third"]) Put($"game/notes/{name}.txt", name);
        Start();
        string heard = "";
        // The callback deletes what is unused while the runtime is still going through the
        // requests due in this frame. The second file has no taker any more and may vanish from
        // under it.
        Resources.AsyncLoadAsset("first.txt", handle => {
            heard = (string)handle.Asset!;
            AssetLoader.Instance.HandleDeferredDelete(force: true);        // as when the game is shown
        });
        Resources.AsyncLoadAsset("second.txt").Dispose();
        // At the highest delay a request may wait no longer, so both start in the same frame;
        // otherwise the deletion might not meet the second one.
        foreach (string name in (string[])["first.txt", "second.txt"])
            AssetLoader.Instance.GetAssetElementByPath(name)!.LoadDelayCount = AssetLoaderConfig.LoadAssetBundleMaxFrameCount;        // both are due
        Run(() => heard == "first");
        Assert.Equal("third", Load("third.txt").Asset);
        Assert.Empty(Complaints);
    }

    [Fact]
    public void Loaders_of_data_hear_of_each_request_once() {
        PutHarbour();
        Put("game/harbour/quay.vsf", "VXM\0");
        Start();
        var front = new Vexmoor.VexaResManagerImpl();
        int views = 0;
        // A missing file is answered within the call with an empty view. Giving the handle back
        // afterwards must not call again, so views is 1.
        front.CreateUnmanagedDataViewAsync("missing.vsf", view => { Assert.True(view.IsNull()); views++; }).Dispose();
        bool? hasFailed = null;
        front.CreateAssetAsync("missing.png", handle => hasFailed = handle.IsFailed, Vexmoor.EVexaResType.Texture).Dispose();
        Assert.Equal((1, true), (views, hasFailed));
        Complaints.Clear();

        // Given up before it came.
        var told = new List<string>();
        var early = (Vexmoor.VexaResHandleImpl)front.CreateAssetAsync("harbour/SAIL.png", _ => told.Add("called"), Vexmoor.EVexaResType.Texture);
        Assert.Equal("Path my invalid", Assert.Single(Complaints));
        // Given up before it came, so both events are raised, disposal first, and the callback
        // stays silent.
        early.OnDispose += _ => told.Add("disposed");
        early.OnCancel += _ => told.Add("cancelled");
        early.Dispose();
        Run(10);
        Assert.Equal(["disposed", "cancelled"], told);
        Assert.Null(early.GetObject<Texture2D>());

        Client.Older.OlderStart.Join(new());
        using var loader = front.CreateLoader("harbour");
        loader.BeginRecord(false);
        var sail = front.CreateAssetAsync("sail.png", null, Vexmoor.EVexaResType.Texture);
        // Adds the 4 bytes of the file to the 1 from the missing one, hence 5 below. Whoever
        // receives the view has to release it.
        front.CreateUnmanagedDataViewAsync("quay.vsf", view => { views += view.length; Vexmoor.FileHandleBufferUtils.ReleaseUnmanagedDataView(ref view); });
        loader.EndRecord();
        bool isFinished = false;
        // Set after recording has ended; it fires only when both recorded requests are done, not
        // during this call.
        loader.OnFinish(() => isFinished = true);
        Assert.False(isFinished);
        Run(() => isFinished);
        Assert.Equal(8, sail.GetObject<Texture2D>()!.Width);
        Assert.Equal(5, views);
        sail.Dispose();
    }

    [Fact]
    public void Scripts_come_from_the_content_and_only_developers_can_replace_them() {
        Put("scripts/harbour/boat.lua", "return 'ship'");
        Put("scripts/town/boat.lua", "return 'toy'");
        Put("scripts/town/bell.lua", "return 'ding'");
        Put("game/harbour/sign.txt", "Lantern Bay");
        Start();
        // Gives null if no single script fits the name, so a missing script and an ambiguous one
        // look alike except for the complaint.
        string? Script(string name) => Resources.LoadLuaBytesFromFile(name) is { } bytes ? System.Text.Encoding.UTF8.GetString(bytes) : null;
        Assert.Contains("ship", Script("harbour.boat"));
        Assert.Contains("toy", Script("Town/Boat.lua"));
        Assert.Contains("ding", Script("bell"));
        Assert.Null(Script("boat"));                    // which of the two?
        Assert.Contains("ambiguous", Complaints[^1]);

        // The file is there before the switch is turned on, and the first check shows that it is
        // ignored until then.
        string own = RuntimeConst.PersistentDataPath + "/RodavadEzovNative/v1/VFS/LuaOverride/bell.lua";
        Directory.CreateDirectory(Path.GetDirectoryName(own)!);
        File.WriteAllText(own, "return 'dong'");
        try {
            Assert.Contains("ding", Script("town.bell"));
            LauncherConfig.UpdateBuildConfig("local_lua_override", "true");
            // With the switch on, all three spellings lead to the one file. The text is compared
            // whole, as it comes straight from the disk.
            foreach (string name in (string[])["bell", "town.bell", "town/bell.lua"]) Assert.Equal("return 'dong'", Script(name));
            File.Copy(own, own.Replace("bell.lua", "harbour.lua"));
            Assert.Contains("ship", Script("harbour.boat"));          // a folder is no module
            var view = Resources.LoadLuaFromFile("bell");
            Assert.Equal(13, view.length);
            Resources.ReleaseUnmanagedView(ref view);
        } finally {
            // Both the switch and the folder outlast this test and would replace scripts in later
            // ones.
            LauncherConfig.UpdateBuildConfig("local_lua_override", "");
            Directory.Delete(Path.GetDirectoryName(own)!, true);
        }
    }

    [Fact]
    public void Files_under_their_own_paths_are_read_too() {
        Directory.CreateDirectory(Vfs + "/raw");
        File.WriteAllText(Vfs + "/raw/note.txt", "by its path");
        // Writes the index by hand with a single file: 12 is the length of "raw/note.txt" in
        // bytes, the path follows without a prefix of its own, and 120 is read back below as
        // DynamicResId.
        using (var index = new BinaryWriter(File.Create(Path.Combine(Vfs, AssetMetaMapper.FileName)))) {
            index.Write(0L);
            index.Write(1);
            index.Write((ushort)12);
            index.Write("raw/note.txt"u8);
            index.Write((ushort)120);
        }
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        AssetMetaMapper.Instance.Load(true);
        Assert.Equal("by its path", Resources.LoadStringFromFile("Raw/Note.txt"));
        Assert.Equal(120, AssetMetaMapper.Instance.GetAssetMeta("raw/note.txt", true)!.DynamicResId);
        bool isAnswered = false;
        // Such a file can be read as text but not loaded as an asset: the request fails and is
        // answered before the call returns.
        Assert.True(Resources.AsyncLoadAsset("raw/note.txt", handle => isAnswered = handle.IsError).IsError);
        Assert.True(isAnswered);
    }
}
