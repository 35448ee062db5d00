/*
 * Runs the resource loading facade against a small made-up game whose files come in three
 * variants: plain, a language and a lower quality. The constructor writes the files and starts the
 * loader and the prefab pool. Choose switches the variant, AllWays lists the loading calls with
 * how each is given back, and Look reads off a loaded thing which variant it is. The tests ask,
 * pump frames with Wait until the answer has come, and compare Look with the choice. Loader
 * settings and managers are shared through statics, so what is set there is taken back in Dispose
 * or at the end of a test.
 */
using Client.Base;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using GlobalEvent;
using HotSwap;
using Kit.Tests;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Tests;

/// <summary>A small game in several languages and qualities. Its scripts ask for everything in all ways, before, while and after another is chosen.</summary>
public sealed class VariantTests : ResourceTest {
    /// <summary>
    /// Each serves as the mark in file names, as the text or object name inside the files and as
    /// the answer of Look. Korean is also the name handed to SetCurrentLanguage.
    /// </summary>
    const string Plain = "plain", Korean = "korean", Small = "ld";
    static readonly string[] choices = [Plain, Korean, Small];
    /// <summary>
    /// In the same order as choices. The widths have to differ, because Look finds the variant by
    /// them: a picture 16 wide is at index 1, so it is korean.
    /// </summary>
    static readonly int[] widths = [8, 16, 12];

    // The first four have variants of their own, the others only need something that has.
    static readonly string[] assets = ["greeting.txt", "flag.png", "paint.mat", "flag.sprite", "cloth.mat", "word.sprite"];
    /// <summary>
    /// These are the names to ask with, not the paths of the files: gate.prefab is put as
    /// gate.object.json and pier.engine as pier.scene.json. Only gate and pier have variants of
    /// their own.
    /// </summary>
    static readonly string[] templates = ["gate.prefab", "panel.prefab", "tent.prefab", "board.prefab"], scenes = ["pier.engine", "quay.engine"];

    readonly UT_PrefabPoolManager pool;
    /// <summary>
    /// Kept so that a callback can note which variant was in force at the moment it was called.
    /// </summary>
    string choice = Plain;

    public VariantTests() {
        for (int i = 0; i < choices.Length; i++) {
            string mark = i == 0 ? "" : "@" + choices[i];
            Put($"game/bay/greeting{mark}.txt", choices[i]);
            Put($"game/bay/flag{mark}.png", Picture(widths[i]));
            Put($"game/words/word{mark}.png", Picture(widths[i]));
            Put($"game/bay/flag{mark}.png.json", """{ "readable": true, "format": "Rgba8" }""");
            // The gloss repeats the width, so Look can place a material without a picture by the
            // same table.
            Put($"game/bay/paint{mark}.json", $$"""{ "type": "Material", "shader": "Standard", "numbers": { "_Gloss": {{widths[i]}} } }""");
            Put($"game/bay/gate{mark}.object.json", $$"""{ "name": "{{choices[i]}}", "components": [ { "type": "{{nameof(Asker)}}" } ] }""");
            Put($"game/bay/pier{mark}.scene.json", $$"""{ "objects": [ { "name": "{{choices[i]}}" } ] }""");
        }
        // Words are packed into an atlas, so the width of the whole texture says nothing about
        // them; Look takes the width of the sprite's area instead.
        Put("game/words/words.atlas.json", """{ "pictures": ["game/words/*.png"] }""");
        // From here on each thing exists only once and names plain paths. What it shows still has
        // to follow the choice, through what it refers to: tent gets to the picture in two steps,
        // over cloth.
        Put("game/bay/board.object.json", """{ "components": [ { "type": "UIRect" }, { "type": "Image", "sprite": "game/words/word.png" } ] }""");
        Put("game/bay/cloth.json", """{ "type": "Material", "shader": "Standard", "textures": { "_MainTex": "game/bay/flag.png" } }""");
        // Shows the same picture twice, as a texture and as a sprite, so that one of them lagging
        // behind is noticed.
        Put("game/bay/panel.object.json", $$"""
            { "components": [ { "type": "UIRect" }, { "type": "RawImage", "texture": "game/bay/flag.png" }, { "type": "{{nameof(Asker)}}" } ],
              "children": [ { "components": [ { "type": "UIRect" }, { "type": "Image", "sprite": "game/bay/flag.png" } ] } ] }
            """);
        Put("game/bay/tent.object.json", """{ "components": [ { "type": "MeshRenderer", "material": "game/bay/cloth.json" } ] }""");
        Put("game/bay/quay.scene.json", """{ "objects": [ { "components": [ { "type": "MeshRenderer", "material": "game/bay/cloth.json" } ] } ] }""");
        // Comes after the files are put. A test that puts another file later calls Start once
        // more.
        Start();
        CoreSetting.m_kResourceLoader = Loader;
        CoreSetting.m_kPoolNode = new SceneObject("Idle") { Scene = Scene.Persistent }.Transform;
        pool = new SceneObject { Scene = Scene.Persistent }.Add<UT_PrefabPoolManager>();
        pool.Init();
    }

    public override void Dispose() {
        // The pool goes first, while the loader and the node it works with are still set.
        pool.UnInit();
        CoreSetting.m_kResourceLoader = null;
        CoreSetting.m_kPoolNode = null;
        base.Dispose();
    }

    /// <summary>Asks for something of its own as it wakes and as it goes, as panels do.</summary>
    public sealed class Asker : Component {
        /// <summary>
        /// The handle is disposed as soon as it comes, so these requests hold on to nothing; they
        /// only keep the loader busy while an object wakes or goes.
        /// </summary>
        protected override void OnEnabled() => Resources.AsyncLoadAsset("greeting.txt", static handle => handle.Dispose());
        protected override void OnDisabled() => OnEnabled();
    }

    // None of it is empty: that would be cut off in an atlas.
    static byte[] Picture(int width) {
        var picture = new Texture2D(width, 4);
        // One colour for each pixel of the four rows: 32 for a width of 8.
        picture.SetPixels([.. Enumerable.Repeat(Colour.White, width * 4)]);
        return picture.ToPng();
    }

    static UT_ResourceLoadManager Loader => UT_ResourceLoadManager.Instance;

    void Choose(string what) {
        choice = what;
        // Both are reset first, so that only one variant is in force. Without this, going from
        // korean to small would leave the language set. For plain nothing more is needed.
        AssetMetaMapper.LanguageId = AssetMetaMapper.QualityId = 0;
        if (what == Korean) AssetMetaMapper.Instance.SetCurrentLanguage(what);
        if (what == Small) Loader.SetCurLoadLod(1);
    }

    /// <summary>
    /// Each frame runs the load callbacks, then the pool, and asks the condition last, so an answer
    /// that arrives in a frame ends the wait in that same frame.
    /// </summary>
    void Wait(Func<bool> until) => Run(() => {
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
        pool.UpdateLogic();
        return until();
    });

    /// <summary>
    /// The count is compared before it is lowered, so Wait(0) still pumps one frame and Wait(5)
    /// pumps six.
    /// </summary>
    void Wait(int frames) => Wait(() => frames-- <= 0);

    /// <summary>A way to ask for something by name. It gives back how that is given back.</summary>
    delegate Action Way(string name, Action<object?> got);

    /// <summary>
    /// Nothing is loaded while this is walked through, only when Ask is called. Ten names with four
    /// calls each, nine with two more, four from the pool and two scenes make 64 ways.
    /// </summary>
    IEnumerable<(string Call, string Name, Way Ask)> AllWays() {
        // For calls whose callback brings only an id, by which the object is looked up. The id
        // inside the lambda is its own parameter, so an answer that comes before load has returned
        // still finds the right object.
        static Way Numbered(Func<string, Action<long>, long> load) => (name, got) => {
            long id = load(name, id => got(Loader.GetDataObjById(id)));
            return () => Loader.UnLoadUObjectByID(id);
        };
        // For calls whose callback brings the object itself; the returned id is needed only for
        // giving it back.
        static Way Given(Func<string, Action<EngineObject?>, long> load) => (name, got) => {
            long id = load(name, got);
            return () => Loader.UnLoadUObjectByID(id);
        };
        foreach (string name in assets.Concat(templates)) {
            // Dispose belongs to the handle that is returned at once, so a request can be closed
            // before its answer has come.
            yield return ("AsyncLoadAsset", name, (name, got) => Resources.AsyncLoadAsset(name, handle => got(handle.Asset)).Dispose);
            yield return ("LoadUObjectToID", name, Numbered(Loader.LoadUObjectToID));
            yield return ("LoadUObjectToIDWithTag", name, Numbered(static (name, got) => Loader.LoadUObjectToIDWithTag(name, got, LoadGroupTag.UI)));
            yield return ("PoolLoadUObjectAsync", name, Numbered(static (name, got) => Loader.PoolLoadUObjectAsync(name, got, true)));
            if (name == "greeting.txt") continue;       // no object
            yield return ("LoadUObjectAsync", name, Given(Loader.LoadUObjectAsync));
            yield return ("LoadUObjectToIDWithTagNoDelay", name,
                Given(static (name, got) => Loader.LoadUObjectToIDWithTagNoDelay(name, LoadType.Unknown, got, LoadGroupTag.UI)));
        }
        foreach (string name in templates)
            yield return ("AllocAsyncToSceneNode", name, (name, got) => {
                // This id is the pool's, so the instance goes back to the pool and not to the
                // loader.
                long id = pool.AllocAsyncToSceneNode(UT_PrefabPoolManager.PrefabType.PT_MODEL, name, (instance, _) => got(instance));
                return () => pool.DeallocByID(UT_PrefabPoolManager.PrefabType.PT_MODEL, id, false);
            });
        foreach (string name in scenes)
            yield return ("LoadSceneToID", name, static (name, got) => {
                // A scene is asked for without its extension, pier for pier.engine, and is then
                // read from the handle behind the id.
                long id = Loader.LoadSceneToID(Path.GetFileNameWithoutExtension(name), 0, null, (id, _) => got(Resources.GetHandle(id)!.SceneLoad?.Scene));
                return () => Loader.UnLoadUObjectByID(id);
            });
    }

    // In which variant something is, with all that it shows.
    static string Look(object? thing) => string.Join('+', (thing switch {
        string text => [text],
        Texture texture when texture.Alive() => [choices[Array.IndexOf(widths, texture.Width)]],
        Sprite sprite when sprite.Alive() => [choices[Array.IndexOf(widths, (int)sprite.Area.Width)]],
        Material material when material.Alive() =>
            [material.GetTexture("_MainTex") is { } picture ? Look(picture) : choices[Array.IndexOf(widths, (int)material.GetFloat("_Gloss"))]],
        Scene scene => Enumerable.Range(0, scene.RootCount).Select(i => Look(scene.Root(i))),
        SceneObject o when o.Alive() => o.GetAllBelow<RawImage>().Select(static image => Look(image.Texture))
            .Concat(o.GetAllBelow<Image>().Select(static image => Look(image.Sprite)))
            .Concat(o.GetAllBelow<MeshRenderer>().Select(static renderer => Look(renderer.Material))).DefaultIfEmpty(o.Name.Replace("(Clone)", "")),
        _ => (IEnumerable<string>)["gone"]
    }).Distinct());

    /// <summary>
    /// Goes through seven choices, with korean twice in a row and several returns to plain, and
    /// uses every way at each. What stays open is noted with its look, which later choices must not
    /// change. Mismatches are gathered, so that one run tells them all.
    /// </summary>
    [Fact]
    public void Whatever_is_opened_is_in_the_one_that_was_chosen_last_and_what_is_shown_stays() {
        var wrong = new List<string>();
        var shown = new List<(string What, object? Thing, string Look, Action Close)>();
        foreach (string next in (string[])[Plain, Korean, Plain, Small, Korean, Korean, Plain]) {
            Choose(next);
            foreach (var (call, name, ask) in AllWays())
                for (int i = 0; i < 2; i++) {           // one is closed at once, and may serve others; one stays
                    object? thing = null;
                    // Kept apart from thing, because an answer may be null. That then looks "gone"
                    // and is reported, instead of being waited for without end.
                    bool isThere = false;
                    var close = ask(name, got => (thing, isThere) = (got, true));
                    Wait(() => isThere);
                    // Different looks within one object are joined: a panel with one picture in
                    // each of two variants gives something like "korean+plain", which equals no
                    // choice.
                    string look = Look(thing);
                    if (look != next) wrong.Add($"{next}: {call} {name} is {look}");
                    if (i == 0) close(); else shown.Add(($"{call} {name}", thing, look, close));
                }
            Assert.Equal(next, Resources.LoadStringFromFile("greeting.txt"));
            // Whatever is due for deletion is deleted now, so that something dropped while still
            // shown turns up as "gone" in the check below.
            Wait(5);
            AssetLoader.Instance.HandleDeferredDelete(true);
            wrong.AddRange(shown.Where(static s => Look(s.Thing) != s.Look).Select(s => $"{next}: what {s.What} had brought in {s.Look} is {Look(s.Thing)}"));
            if (next == Small) {                        // the older ones go, and take nothing with them
                // Small is the fourth round, so shown holds 4 times 64 entries. The first 128,
                // from the first plain and korean rounds, are closed, and the later rounds check
                // that the rest keep their look.
                foreach (var old in shown.GetRange(0, shown.Count / 2)) old.Close();
                shown.RemoveRange(0, shown.Count / 2);
            }
        }
        Assert.Equal([], wrong);
        foreach (var last in shown) last.Close();
        Wait(5);
        // Closed instances may lie idle in the pools and still hold their assets. The pools have
        // to be emptied before the loader can be expected to hold none.
        pool.ClearPoolSceneNode(true);
        PrefabPoolManager.Instance.ClearAllPools();
        Wait(5);
        AssetLoader.Instance.HandleDeferredDelete(true);
        Assert.Empty(AssetLoader.Instance.Elements);
        Assert.Equal(2, Engine.Assets.Bundle.All.Count);        // those that always stay
        Assert.Empty(Complaints);
    }

    /// <summary>
    /// Two images share one atlas: first asks with the id of the first round, last with the newest.
    /// When last gets a new variant, the sprite of first has to change with it.
    /// </summary>
    [Fact]
    public void A_picture_in_an_atlas_is_exchanged_for_all_who_show_it() {
        Image first = new SceneObject().Add<Image>(), last = new SceneObject().Add<Image>();
        long old = 0;
        foreach (string next in (string[])[Plain, Korean, Small, Plain, Korean]) {
            Choose(next);
            long id = 0;
            Loader.LoadUObjectToID("flag.sprite", got => id = got);
            Wait(() => id > 0);
            // Ids are above 0, so 0 means that none was noted yet. Only the first round comes in
            // here, and old stays the id of the plain picture.
            if (old == 0) DynamicAtlasManager.Instance.LoadSpriteToDynamicAtlas("Signs", old = id, first, BOX_PACKER_TYPE.GreedyRow);
            DynamicAtlasManager.Instance.LoadSpriteToDynamicAtlas("Signs", id, last, BOX_PACKER_TYPE.GreedyRow);
            int width = widths[Array.IndexOf(choices, next)];
            Assert.Equal((width, width), (first.Sprite!.Area.Width, last.Sprite!.Area.Width));

            // Who still has the one of before doesn't bring it back.
            DynamicAtlasManager.Instance.LoadSpriteToDynamicAtlas("Signs", old, first, BOX_PACKER_TYPE.GreedyRow);
            Assert.Equal(width, last.Sprite!.Area.Width);
        }
        // One load at the start and two in each of five rounds make eleven, yet the count comes to
        // 3, as many as there are variants.
        Assert.Equal(3, DynamicAtlasManager.Instance.GetAtlas("Signs")!.count);
    }

    /// <summary>
    /// Asks the atlas agent for the same picture under changing choices. Each answer must be in the
    /// variant of its round, and those from earlier rounds must stay as they were.
    /// </summary>
    [Fact]
    public void A_picture_that_was_late_comes_anew_and_stays_for_those_who_have_it() {
        var agent = UI_HotSwapAtlasAgent.Instance;
        // The agent is set up by hand and shared through Instance, so its dictionary and its flag
        // are put back at the end.
        agent.m_kLinkAtlasDict["bag"] = new();
        agent.m_Inited = true;
        var all = new List<(ResOperate Operate, Sprite Picture, string Look)>();
        foreach (string next in (string[])[Plain, Korean, Korean, Plain]) {
            Choose(next);
            int before = all.Count;
            agent.RequestRes("flag.png", HotSwap_Res_Enum.OneSprite, got => all.Add(((ResOperate)got, (Sprite)((ResOperate)got).GetLoadedRes()!, next)));
            // The callback appends to all, so a longer list shows that the answer of this round is
            // there.
            Wait(() => all.Count > before);
            AssetLoader.Instance.HandleDeferredDelete(true);
            foreach (var one in all) Assert.Equal(one.Look, Look(one.Picture));
        }
        // Each of the four requests has its own reference, and the handle count can be 0 only
        // after they are all dropped.
        foreach (var one in all) one.Operate.RemoveRef(null);
        Assert.Equal(0, Resources.GetActiveHandleCount());
        agent.m_kLinkAtlasDict.Clear();
        agent.m_Inited = false;
    }

    /// <summary>
    /// Opens a translated label in each way that fits a prefab, changes the language while it is
    /// open, and opens it again after closing.
    /// </summary>
    [Fact]
    public void A_panel_speaks_the_language_whenever_it_opens() {
        Put("game/bay/shop.object.json", $$"""
            { "components": [ { "type": "UIRect" }, { "type": "Label" }, { "type": "{{nameof(LangTransUtils_TMP)}}", "sid": "5", "ctrlByProgram": false } ] }
            """);
        Start();
        GlobalEventManager.Init(8);
        LA_LuaManager.Instance.Init(true);
        void Speak(string word) {
            // The Lua function is replaced before the decoding and the event, so that whoever
            // hears of the change already finds the new word.
            LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString($"Language = {{ CodeTrans = function() return '{word}' end }}");
            LanguageMain.Decode();
            GlobalEventManager.DispatchEvent(GlobalEventType.ChangeLanguage);
        }
        Speak("Shop");
        for (int i = 0; i < 2; i++)                     // new, and as it was used before
            foreach (var (call, _, ask) in AllWays().Where(static way => way.Name == "panel.prefab")) {
                // The ways are those listed for panel.prefab, seven of them, but they are used
                // with the name of the shop, which AllWays doesn't know.
                object? panel = null;
                var close = ask("shop.prefab", got => panel = got);
                Wait(() => panel != null);
                // The call stands on both sides only so that a failure names it.
                Assert.Equal((call, "Shop"), (call, ((SceneObject)panel!).Get<Label>()!.Text));
                Speak("상점");
                Assert.Equal((call, "상점"), (call, ((SceneObject)panel).Get<Label>()!.Text));
                close();
                panel = null;
                close = ask("shop.prefab", got => panel = got);
                Wait(() => panel != null);
                Assert.Equal((call, "상점"), (call, ((SceneObject)panel!).Get<Label>()!.Text));
                close();
                // The language changes while the panel is closed, so a copy that is used again has
                // to open with a word that it didn't show last.
                Speak("Shop");
            }
        LanguageMain.ForgetScripts();
        LA_LuaManager.Instance.UnInit(true);
    }

    /// <summary>
    /// Asks under plain and switches to korean one to six frames later; with isBackSoon, plain
    /// returns after two more frames. There must be exactly one answer, whichever moment the switch
    /// hits.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Who_waits_while_another_is_chosen_is_answered_once(bool isBackSoon) {
        var wrong = new List<string>();
        for (int frames = 0; frames < 6; frames++)
            foreach (var (call, name, ask) in AllWays()) {
                Choose(Plain);
                int answers = 0;
                string look = "", then = "";
                // Look and choice are taken inside the callback, since both may be different by
                // the time the wait is over.
                var close = ask(name, got => (look, then, answers) = (Look(got), choice, answers + 1));
                Wait(frames);
                Choose(Korean);
                if (isBackSoon) {
                    Wait(1);
                    Choose(Plain);
                }
                Wait(() => answers > 0);
                // Three more frames, in which a second answer would still be counted.
                Wait(2);
                // Plain assets, and what the pool has, may be handed out a frame after they have come.
                bool mayBeOlder = call != "AsyncLoadAsset" && !templates.Contains(name) || call == "AllocAsyncToSceneNode";
                // Where an older one is allowed, it still has to be whole: "plain" passes after
                // the switch to korean, but a mixture or "gone" doesn't.
                bool isRight = look == then || mayBeOlder && choices.Contains(look);
                if (answers != 1 || !isRight) wrong.Add($"{call} {name} after {frames}: {answers} answers, {look} as {then} was chosen");
                close();
                if (frames % 2 == 0) continue;          // else idle copies serve the next request
                Wait(2);
                pool.ClearPoolSceneNode(true);
                PrefabPoolManager.Instance.ClearAllPools();
                AssetLoader.Instance.HandleDeferredDelete(true);
            }
        Assert.Equal([], wrong);
        Assert.Empty(Complaints);
    }
}
