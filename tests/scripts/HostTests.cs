/*
 * Tests the host around the scripts of the client: loading modules, running scripts of scenes
 * beside those of the game, patches, frame functions, shared arrays, and the managers that Lua can
 * reach. The constructor replaces the loader in ScriptSource with one that serves the files
 * dictionary, then starts the shared LA_LuaManager. A test puts sources into files, runs code
 * through Run or a SceneScripts object, lets frames pass and reads the result back from Lua.
 * Dispose stops the manager, puts the loader back and checks that each loaded source was released.
 * Much of the state is static, so tests that set hooks or start events and sound also undo that.
 */
using Client.Content;
using System.Numerics;
using System.Text;
using Client.Game;
using Client.Scripts;
using Engine;
using GlobalEvent;
using Client.Base;
using Engine.Scenes;
using Engine.Sounds;
using Engine.Tests;
using Vexmoor.Base;

namespace Client.Tests.Lua;

public class HostTests : EngineTest {
    /// <summary>
    /// Source text by module name. An entry has to be there before something requires the module.
    /// </summary>
    readonly Dictionary<string, string> files = [];
    /// <summary>
    /// Taken by the initialisers, thus before the constructor replaces both functions.
    /// </summary>
    readonly Func<string, UnmanagedDataView> usual = ScriptSource.LoadLuaFromFile;
    readonly Action<UnmanagedDataView> usualRelease = ScriptSource.ReleaseUnmanagedView;
    readonly LA_LuaManager manager;
    /// <summary>
    /// Sources handed out and not yet given back. Dispose expects 0, so a load that keeps its
    /// memory fails whichever test caused it.
    /// </summary>
    int unreleased;

    public unsafe HostTests() {
        ScriptSource.LoadLuaFromFile = name => {
            // An unknown name gives the null view, from which the manager makes its error for a
            // file that can't be loaded.
            if (!files.TryGetValue(name, out string? text)) return UnmanagedDataView.NullValue;
            byte[] bytes = Encoding.UTF8.GetBytes(text);
            // The bytes lie outside the managed heap, so the collector won't free them; whoever
            // gets the view has to pass it to ReleaseUnmanagedView.
            var memory = Engine.Native.NativeHeap.Allocate(bytes.Length);
            bytes.CopyTo(new Span<byte>(memory, bytes.Length));
            unreleased++;
            return new((nint)memory, bytes.Length);
        };
        ScriptSource.ReleaseUnmanagedView = view => {
            unreleased--;
            usualRelease(view);
        };
        Areas.Join();
        manager = LA_LuaManager.Instance;
        manager.Init(true);
    }

    public override void Dispose() {
        // The manager stops while the counting functions are still in place, so sources released
        // during the stop are counted as well.
        manager.UnInit(true);
        ScriptSource.LoadLuaFromFile = usual;
        ScriptSource.ReleaseUnmanagedView = usualRelease;
        Assert.Equal(0, unreleased);
        base.Dispose();
    }

    /// <summary>
    /// Runs in the global environment, as the game's own scripts do, and needs a started manager.
    /// The chunk name shows up in expected errors.
    /// </summary>
    object?[] Run(string code) => manager.GetLuaGlobalEnv()!.DoString(code, "test.lua");

    /// <summary>
    /// Scene and game each keep an Update of their own but write to the same Heard. One round gives
    /// m and b at the start, u for each of the two frames, g from the game and c at the end. The
    /// second round starts with m again because the scene requires board anew, and the last g shows
    /// that the game's Update is still there.
    /// </summary>
    [Fact]
    public void Scripts_of_a_scene_join_those_of_a_game_and_leave_them_as_they_were() {
        files["board"] = "Heard = (Heard or '') .. 'm'";              // what a scene needs begins with it, too
        files["scene"] = "require 'board' Heard = (Heard or '') .. 'b' function Update() Heard = Heard .. 'u' end function Close() Heard = Heard .. 'c' end";
        Run("function Update() Heard = Heard .. 'g' end");
        var ofGame = manager.InitLuaUpdater()!;
        for (int i = 0; i < 2; i++) {
            var scene = new SceneObject("Scripts");
            scene.Add<SceneScripts>().Module = "scene";
            App.RunFrames(2);
            ofGame.Update();
            scene.DestroyNow();
        }
        App.RunFrames(1);
        manager.InitLuaUpdater()!.Update();
        Assert.Equal("mbuugcmbuugcg", manager.GetLuaGlobalData("Heard"));
    }

    /// <summary>
    /// The lamp made first lies outside the yard. The scene's script finds the one that came with
    /// it, while the same call from the game finds the other. Activating the yard after Renew runs
    /// the module from the start, so Heard gets own and the dot from Close twice.
    /// </summary>
    [Fact]
    public void Scripts_of_a_scene_in_a_game_find_what_came_with_it_and_begin_anew_when_it_comes_again() {
        files["scene"] = "Heard = (Heard or '') .. Scene.findObject('Lamp').tag function Close() Heard = Heard .. '.' end";
        new SceneObject("Lamp") { Tag = "theirs" };
        var yard = new SceneObject("Yard");
        new SceneObject("Lamp", yard.Transform) { Tag = "own" };
        new SceneObject("Scripts", yard.Transform).Add<SceneScripts>().Module = "scene";
        for (int i = 0; i < 2; i++) {
            yard.Active = true;
            App.RunFrames(2);
            yard.Renew();                               // by its pool
        }
        Assert.Equal("own.own.", manager.GetLuaGlobalData("Heard"));
        Assert.Equal("theirs", Run("return Scene.findObject('Lamp').tag")[0]);
    }

    /// <summary>
    /// require passes the module name as the first argument, so tell writes g, l or s for the
    /// script that owns it. game offers its begin as the global Begin. What the scene starts
    /// itself, also inside pcall or a coroutine, has to end with the scene, but what Begin starts
    /// on its behalf belongs to the game and stays.
    /// </summary>
    [Fact]
    public void What_a_scene_has_begun_in_a_game_ends_with_it_but_not_what_the_game_does_for_it() {
        const string begin = """
            local of = ...
            local function tell() Heard = Heard .. of:sub(1, 1) end
            local function begin()
                Scene.unloaded:add(tell)
                GlobalEventManager.RegisterEvent(7, tell)
                return Sound.play(clip)
            end
            """;
        int languages = 0;
        GlobalEventManager.Init(8);
        LanguageMain.OnGameMainSetLanguage = () => languages++;
        files["game"] = begin + "\nBegin = begin";
        files["late"] = begin + "\ncoroutine.wrap(begin)()";
        files["scene"] = begin + "\npcall(begin) Begin() LanguageMain.OnGameMainSetLanguage = tell function Update() require 'late' end";
        // The clip is far longer than the frames the test runs, so a sound that stops was stopped
        // and didn't run out.
        const int second = 8000, seconds = 20;
        byte[] silence = [
            .. "RIFF"u8, .. BitConverter.GetBytes(36 + second * seconds),
            .. "WAVEfmt "u8, 16, 0, 0, 0, 1, 0, 1, 0, .. BitConverter.GetBytes(second), .. BitConverter.GetBytes(second), 1, 0, 8, 0,
            .. "data"u8, .. BitConverter.GetBytes(second * seconds), .. Enumerable.Repeat((byte)128, second * seconds)
        ];
        manager.GetLuaGlobalEnv()!.Global.Set("clip", new SoundClip(silence));
        Sound.Open();
        Run("Heard = '' require 'game'");
        // Each scene starts three sounds: its own, the one from Begin and the one from late. Only
        // that of Begin survives, so round 1 counts 3 and then 1, round 2 counts 4 and then 2. The
        // 30 frames give the stopped sounds time to go.
        for (int i = 1; i < 3; i++) {
            var scripts = new SceneObject("Scripts");
            scripts.Add<SceneScripts>().Module = "scene";
            App.RunFrames(2);
            Assert.Equal(i + 2, Sound.Figures.Events);
            scripts.DestroyNow();
            App.RunFrames(30);
            Assert.Equal(i, Sound.Figures.Events);
        }
        // Begin ran twice, so two listeners answer the event and two more the unloading of the
        // scene: four times g, with no s or l among them.
        Run("Heard = '' GlobalEventManager.DispatchEvent(7)");
        Scene.Unload(Scene.Active)!.Finish();
        Assert.Equal("gggg", manager.GetLuaGlobalData("Heard"));
        // The scene had put tell in place of this C# hook. The count of 1 shows that the old hook
        // is back.
        LanguageMain.SetLanguage("english");
        Assert.Equal(1, languages);
        LanguageMain.OnGameMainSetLanguage = null;
        GlobalEventManager.UnInit();
        Sound.Close();
    }

    /// <summary>
    /// Each Call adds two letters, one for each hook. The first round gives ss while the scene
    /// lives and aa after it. In the second the game sets b meanwhile and the scene's Update covers
    /// it again in the next frame, yet after the scene b is in force, not a and not the nil that
    /// Close wrote.
    /// </summary>
    [Fact]
    public void A_hook_that_a_scene_has_replaced_is_the_games_again_after_it() {
        files["scene"] = """
            local function scene() Heard = Heard .. 's' end
            LanguageMain.OnGameMainSetLanguage, LA_LuaBridge.Instance.GetConfigEntry = scene, scene
            function Update() LanguageMain.OnGameMainSetLanguage, LA_LuaBridge.Instance.GetConfigEntry = scene, scene end
            function Close() LanguageMain.OnGameMainSetLanguage, LA_LuaBridge.Instance.GetConfigEntry = nil, nil end
            """;
        LanguageMain.OnGameMainSetLanguage = null;
        Run("""
            function Hook(by)
                local function game() Heard = Heard .. by end
                LanguageMain.OnGameMainSetLanguage, LA_LuaBridge.Instance.GetConfigEntry = game, game
            end
            Heard = '' Hook 'a'
            """);
        for (int i = 0; i < 2; i++) {
            var scene = new SceneObject("Scripts");
            scene.Add<SceneScripts>().Module = "scene";
            App.RunFrames(2);
            Call();
            if (i == 1) {                               // the game changes its mind meanwhile
                Run("Hook 'b'");
                App.RunFrames(1);
            }
            scene.DestroyNow();
            Call();
        }
        Assert.Equal("ssaassbb", manager.GetLuaGlobalData("Heard"));
        // Hooks that lead into Lua are taken out when the manager stops, so C# doesn't call into
        // an environment that is gone.
        manager.UnInit(true);
        Assert.Null(LanguageMain.OnGameMainSetLanguage);
        LA_LuaBridge.Instance = new();

        static void Call() {
            LanguageMain.SetLanguage("english");
            LA_LuaBridge.Instance.GetConfigEntry?.Invoke("films", 7);
        }
    }

    /// <summary>
    /// Both scenes run the same module and require the same helper, but each has its own copy of
    /// the variables and finds its own Sails. In its third frame each registers two listeners, one
    /// directly and one through the helper. Destroying either scene must remove both of its
    /// listeners and leave the other's alone, whichever goes first.
    /// </summary>
    [Theory]
    [InlineData("first", "second")]
    [InlineData("second", "first")]
    public void Of_two_scenes_with_the_same_scripts_each_works_on_its_own(string goes, string stays) {
        files["mill.sails"] = """
            local function hear(tell) GlobalEventManager.RegisterEvent(7, function() tell() end) end
            return { find = function() return Scene.findObject 'Sails' end, hear = hear }
            """;
        files["mill"] = """
            local sails, turns = require 'mill.sails', 0
            function Update()
                turns = turns + 1
                Scene.findObject('Sails').layer = turns
                if turns == 3 then
                    local function tell() Heard = Heard .. sails.find().tag .. ' ' end
                    GlobalEventManager.RegisterEvent(7, tell)
                    sails.hear(tell)
                end
            end
            """;
        GlobalEventManager.Init(8);
        var mills = new Dictionary<string, SceneObject>();
        foreach (string name in (string[])["first", "second"]) {
            var mill = mills[name] = new(name);
            new SceneObject("Sails", mill.Transform) { Tag = name };
            new SceneObject("Scripts", mill.Transform).Add<SceneScripts>().Module = "mill";
            // The first mill gets one frame before the second exists, so after four more it has
            // counted 6 and the second 5.
            App.RunFrames(1);
        }
        App.RunFrames(4);
        Assert.Equal([6, 5], mills.Values.Select(static mill => mill.Transform.Find("Sails")!.SceneObject.Layer));
        Assert.Equal("first first second second", Heard());
        mills[goes].DestroyNow();
        Assert.Equal($"{stays} {stays}", Heard());
        mills[stays].DestroyNow();
        Assert.Equal("", Heard());
        GlobalEventManager.UnInit();

        string Heard() {
            string heard = (string)Run("Heard = '' GlobalEventManager.DispatchEvent(7) return Heard")[0]!;
            // Sorted, because the order in which listeners answer isn't what is tested here.
            return string.Join(' ', heard.Split(' ', StringSplitOptions.RemoveEmptyEntries).Order());
        }
    }

    [Fact]
    public void Texts_that_a_scene_has_brought_are_there_after_it() {
        files["scene"] = "Language = { CodeTrans = function(key) return 'text ' .. key end } LanguageMain.Decode()";
        var scene = new SceneObject("Scripts");
        scene.Add<SceneScripts>().Module = "scene";
        App.RunFrames(2);
        Assert.Equal("text 2", LanguageMain.Get(2));
        // Key 3 is first asked for after the scene is gone, so it can't be a text remembered from
        // before: the scene's CodeTrans must still answer.
        scene.DestroyNow();
        Assert.Equal("text 3", LanguageMain.Get(3));
    }

    /// <summary>
    /// The hint follows the nil back to the findObject it came from, even through a local that is
    /// used two lines later. The last case fails on another nil, and since the message has to end
    /// with the expected text, it must carry no hint.
    /// </summary>
    [Theory]
    [InlineData("Scene.findObject('Lmp').name = 'x'", "the scene has no object \"Lmp\": write \"Lamp\"")]
    [InlineData("local lamp, n = Scene.findObject \"Lmp\", 1\n\nlamp.name = n", "(local 'lamp'); the scene has no object \"Lmp\": write \"Lamp\"")]
    [InlineData("Scene.findObject('Box').name = 'x'", "\"Box\" is hidden: write findObject(\"Box\", true)")]
    [InlineData("local n = Scene.findObject('Lamp') local t t.x = 1", "attempt to index a nil value (local 't')")]
    public void An_error_says_which_object_was_looked_for_in_vain(string code, string expected) {
        new SceneObject("Lamp");
        new SceneObject("Box") { Active = false };
        files["isle.yard"] = code;
        var bytes = ScriptSource.LoadLuaBytesFromFile;
        // Source text is served from the same dictionary here and put back in finally, so a failed
        // assertion doesn't leave it to other tests. Only the first line is compared, as a
        // traceback may follow.
        ScriptSource.LoadLuaBytesFromFile = name => Encoding.UTF8.GetBytes(files[name]);
        try { Assert.EndsWith(expected, Assert.Throws<LuaException>(() => manager.DoRequire("isle.yard")).Message.Split('\n')[0]); }
        finally { ScriptSource.LoadLuaBytesFromFile = bytes; }
    }

    [Fact]
    public void Modules_come_from_the_loader_and_are_given_back() {
        files["launch"] = "Launch = { n = 0, Init = function(a, b) Launch.n = Launch.n + 1 return a, b end,"
            + " Me = function(self) return self.n end } return Launch";
        files["broken"] = "x = = 1";
        files["number"] = "return 5";
        Assert.IsType<LuaTable>(manager.DoRequire("launch")![0]);
        // The first flag chooses a global table over a required module, the second a call without
        // self. Init returns its two arguments, true and 7. It runs twice in all, so Me, which is
        // called with self, reads 2.
        Assert.Equal([true, 7], manager.DoLuaFunc("Launch", "Init", true, true, true, 7)!);
        Assert.Empty(manager.DoLuaFunc("launch", "Init", false, true, [null])!.Where(static r => r != null));
        Assert.Equal([2], manager.DoLuaFunc("Launch", "Me", true, false)!);

        string broken = Assert.Throws<LuaException>(() => manager.DoRequire("broken")).Message;
        Assert.Contains("error loading module broken from CustomLoader, broken:1: unexpected symbol", broken);

        // The two modules require each other. wind asks for mill on its second line while mill is
        // still loading, and the error names that line and the cause.
        files["trial.mill"] = "local wind = require 'trial.wind'";
        files["trial.wind"] = "\nlocal mill = require 'trial.mill'";
        string why = Assert.Throws<LuaException>(() => manager.DoRequire("trial.mill")).Message;
        Assert.StartsWith("trial.wind:2: trial.mill is not loaded yet and needs this module itself", why);

        // Wrong results and missing names don't throw: the call returns null and leaves an error,
        // which TakeError removes before the next case. A missing file does both.
        Assert.Null(manager.DoLuaFunc("number", "Init", false, true));
        Assert.Equal("LuaManager: require did not return a LuaTable: number", TakeError());
        Assert.Null(manager.DoLuaFunc("Nothing", "Init", true, true));
        Assert.Equal("LuaManager: can not find global table: Nothing", TakeError());
        Assert.Null(manager.DoGlobalLuaFunc("Nothing"));
        Assert.Equal("LuaManager: can not find global function: Nothing", TakeError());
        Assert.Throws<LuaException>(() => manager.DoRequire("missing"));
        Assert.Equal("Can't Load Lua File: missing", TakeError());
    }

    [Fact]
    public void What_a_script_asks_for_in_vain_is_told_with_its_line() {
        files["bay.shop"] = """
            local function picture(name) return Asset.load(name, Texture2D) end
            Sound.open()
            picture("nowhere/sign")
            Asset.load("sounds/bell", SoundClip)
            Sound.post(Sound.idOf("Play_Nothing"))
            """;
        var told = new List<string>();
        Log.Written += Note;
        manager.DoRequire("bay.shop");
        Log.Written -= Note;
        Sound.Close();
        Assert.Equal([
            "There is no Texture2D \"nowhere/sign\" at bay/shop.lua:1",
            "There is no SoundClip \"sounds/bell\": what lies in content/sounds/ is heard by the events of its banks, "
                + "in GameScripts by AudioManager.PostEvent(\"Play_Bell\") at bay/shop.lua:4",
            "No loaded bank has the sound event \"Play_Nothing\" at bay/shop.lua:5",
        ], told);

        void Note(string text, string stack, LogKind kind) { if (kind == LogKind.Warning) told.Add($"{text} {stack.Trim()}"); }
    }

    /// <summary>
    /// The guest starts 10 away from the room, is moved to its middle and back again. It is
    /// kinematic, so nothing but go moves it, and the frames after each move give physics time to
    /// notice.
    /// </summary>
    [Fact]
    public void Scripts_hear_who_comes_into_a_trigger() {
        Run("""
            heard = {}
            local room, guest = SceneObject("room"), SceneObject("guest")
            room:add(BoxCollider).isTrigger = true
            local events = room:add(ContactEvents)
            events.entered:add(function(other) heard[#heard + 1] = "in " .. other.sceneObject.name end)
            events.left:add(function(other) heard[#heard + 1] = "out " .. other.sceneObject.name end)
            guest.transform.position = { 10, 0, 0 }
            guest:add(SphereCollider)
            guest:add(RigidBody).isKinematic = true
            function go(x) guest.transform.position = { x, 0, 0 } end
            """);
        App.RunFrames(5);
        foreach (int place in (int[])[0, 10]) {
            Run($"go({place})");
            App.RunFrames(5);
        }
        Assert.Equal(["in guest, out guest"], Run("return table.concat(heard, ', ')"));
    }

    /// <summary>
    /// Folders, dots and any number of .lua endings are cut off before the source function is
    /// asked. The second call must not ask again, although the first found nothing, and emmy_core
    /// isn't asked for at all.
    /// </summary>
    [Theory]
    [InlineData("ui.shop.lua", "shop")]
    [InlineData("ui/shop", "shop")]
    [InlineData("/shop", "shop")]
    [InlineData("shop.lua.lua", "shop")]
    [InlineData("tools/emmy_core", null)]
    public void Sources_are_asked_for_once_by_their_last_name(string name, string? asked) {
        var before = ScriptSource.LoadLuaBytesFromFile;
        var calls = new List<string>();
        ScriptSource.LoadLuaBytesFromFile = n => { calls.Add(n); return null; };
        // Names remembered from earlier loads would otherwise keep the function from being asked.
        LA_LuaLoader.RemoveAllLuaFileCache();
        for (int i = 0; i < 2; i++) {
            // The loader takes the name by reference, so each call gets a fresh copy.
            string given = name;
            Assert.Null(LA_LuaLoader.Loader_Lua(ref given));
        }
        ScriptSource.LoadLuaBytesFromFile = before;
        Assert.Equal(asked == null ? [] : [asked], calls);
    }

    /// <summary>
    /// A step that is missing, a path that goes on past a number, a table at the end where an int
    /// is wanted and an empty path all give 0, without an error.
    /// </summary>
    [Theory]
    [InlineData("a.b.c", 5)]
    [InlineData("a.b.c.d", 0)]
    [InlineData("a.x.c", 0)]
    [InlineData("a.b", 0)]
    [InlineData("", 0)]
    [InlineData("n", 3)]
    public void Values_are_found_along_a_path(string path, int value) {
        Run("a = { b = { c = 5 } } n = 3");
        Assert.Equal(value, manager.GetGlobalPath<int>(path));
    }

    /// <summary>
    /// The patch counts its own runs. Entering the game twice must not attach it twice, or the
    /// first result would be 2. A patch that comes while the manager is stopped is kept and runs
    /// once in each new environment, when TryLoadHotFix is called.
    /// </summary>
    [Fact]
    public void A_patch_runs_now_or_at_every_start_after_it_came() {
        HotFixManager.OnEnterGame();
        HotFixManager.OnEnterGame();
        byte[] patch = "patched = (patched or 0) + 1"u8.ToArray();
        LuaHotfixManager.ApplyHotfix!(patch);
        Assert.Equal([1], Run("return patched"));
        manager.UnInit(true);
        LuaHotfixManager.ApplyHotfix!(patch);
        for (int start = 0; start < 2; start++) {
            manager.Init(false);
            manager.TryLoadHotFix();
            Assert.Equal([1], Run("return patched"));
            manager.UnInit(true);
        }
        HotFixManager.OnExitGame();
        Assert.Null(LuaHotfixManager.ApplyHotfix);

        Assert.Null(manager.DoRequire("launch"));
        Assert.Equal("DoRequire launch: LuaEnv not inited or null", TakeError());
    }

    /// <summary>
    /// The updater was made before the patch and still has to run the new Update. In the second
    /// case the function is defined before the error, so it stays; in the third nothing runs, so
    /// the old one stays.
    /// </summary>
    [Theory]
    [InlineData("function Update() ran = 'new' end", "new")]
    [InlineData("function Update() ran = 'new' end error('halfway')", "new")]
    [InlineData("x = = 1", "old")]
    public void A_patch_may_replace_what_runs_every_frame(string patch, string ran) {
        const string own = "function Update() ran = 'old' end";
        Run(own);
        var updater = manager.InitLuaUpdater()!;
        try { HotFixManager.OnApplyHotFix(Encoding.UTF8.GetBytes(patch)); } catch (LuaException) { }
        updater.Update();
        Assert.Equal([ran], Run("return ran"));

        // The same one before the start: a mistake in it doesn't keep the game from starting, nor comes again.
        manager.UnInit(true);
        HotFixManager.OnApplyHotFix(Encoding.UTF8.GetBytes(patch));
        for (int start = 0; start < 2; start++) {
            manager.Init(false);
            // The game's own Update comes first, as the patch has to replace it.
            Run(own);
            manager.TryLoadHotFix();
            manager.InitLuaUpdater()!.Update();
            if (start == 0) Assert.Equal([ran], Run("return ran"));
            manager.UnInit(true);
        }
        // A sound patch tells nothing. A faulty one is told once over both starts, since it is
        // dropped after the first.
        Assert.Equal(patch.StartsWith("function") && patch.EndsWith("end") ? 0 : 1, Errors.RemoveAll(static e => e.Contains("without a patch")));
    }

    [Fact]
    public void The_frame_functions_run_without_garbage_and_outlive_errors() {
        Run("""
            sum = 0
            function Update(dt, real) sum = sum + dt end
            function LateUpdate() sum = sum + 1 end
            function FixedUpdate(dt) sum = sum + dt end
            """);
        var updater = manager.InitLuaUpdater()!;
        void Frame() {
            updater.FixedUpdate();
            updater.Update();
            updater.LateUpdate();
            updater.FinalUpdate();
        }
        // Runs a while before measuring, so that what is set up only once doesn't count.
        for (int i = 0; i < 100; i++) Frame();
        Assert.Equal(0, LeastAllocated(() => { for (int i = 0; i < 10_000; i++) Frame(); }));
        Assert.True((double)Run("return sum")[0]! > 10_000);

        // InitLuaUpdater is called again to take up the replaced functions, and the updater held
        // from before runs them. The error is logged with a traceback and doesn't leave Update.
        // After the manager's stop the same updater does nothing.
        Run("function Update() error('every frame') end function FinalUpdate() finals = (finals or 0) + 1 end");
        manager.InitLuaUpdater();
        Frame();
        Assert.StartsWith("[LA_BriskUpdate.Update]:: ERROR!!! test.lua:1: every frame\nstack traceback:", TakeError());
        manager.UnInit(true);
        Frame();
        Assert.Empty(Errors);
    }

    /// <summary>
    /// A null leaves a gap and the values after it keep their places; a last key without a value
    /// adds nothing. GetLuaGlobalData turns a number into text as Lua would, thus 7.0, and gives
    /// null for a function. GetLuaStringNoGC returns the text that the callback passed to Call has
    /// received, and null before that.
    /// </summary>
    [Fact]
    public void Tables_are_built_from_values() {
        manager.GetLuaGlobalEnv()!.Global.Set("list", manager.NewArrayTable("a", null, 3));
        manager.GetLuaGlobalEnv()!.Global.Set("map", manager.NewKVTable("a", 1, "b"));
        Assert.Equal(["a", null, 3, 1, null], Run("return list[1], list[2], list[3], map.a, map.b"));

        Run("text, number = 'abc', 7.0 function long(key) return key .. 'ü' end");
        Assert.Equal(("abc", "7.0", null), (manager.GetLuaGlobalData("text"), manager.GetLuaGlobalData("number"), manager.GetLuaGlobalData("long")));
        Assert.Null(manager.GetLuaStringNoGC());
        manager.GetLuaGlobalEnv()!.Global.Get<LuaFunction>("long")!.Call(5, manager.GetLuaStringPrtNoGC);
        Assert.Equal("5ü", manager.GetLuaStringNoGC());
    }

    /// <summary>
    /// C# reads and writes the elements of a Lua table in place, with indices from 1. Before a
    /// table is bound, reading gives 0. Binding nil changes nothing, as the reads after it show.
    /// </summary>
    [Fact]
    public void Shared_arrays_are_one_memory() {
        Run("""
            array = LuaArrAccessAPI.CreateLuaShareAccess()
            assert(not array:IsValid() and array:GetDouble(1) == 0)
            numbers = { 0, 7, 1.0 }
            lua_safe_pin_bind(numbers, array)
            lua_safe_pin_bind(nil, array)
            """);
        var array = manager.GetLuaGlobalEnv()!.Global.Get<LuaArrAccess>("array")!;
        Assert.Equal((3u, 7d, 1, 7), (array.GetArrayCapacity(), array.GetDouble(2), array.GetInt(3), array.GetInt(2)));
        // A nil element reads as 0, and the float 8.0 that 2 ^ 3 gives reads as the int 8. A
        // string is refused even when it looks like a number.
        Assert.Equal([0, 0d, 8], Run("numbers[2] = nil numbers[3] = 2 ^ 3 return array:GetInt(2), array:GetDouble(2), array:GetInt(3)"));
        foreach (string ask in (string[])["GetInt", "GetDouble"])
            Assert.Contains("element 2 is no number", Assert.Throws<LuaException>(() => Run($"numbers[2] = '5' array:{ask}(2)")).Message);
        array.SetDouble(1, 1.5);
        array.SetInt(3, -1);
        Assert.Equal([1.5, -1], Run("return numbers[1], numbers[3]"));
        // The message carries the index asked for and the length, and the error leaves the array
        // usable.
        foreach (int index in new[] { 0, 4, -1 })
            Assert.Equal($"index error {index} 3", Assert.Throws<LuaAdapterException>(() => array.SetInt(index, 1)).Message);
        Assert.Contains("test.lua:1: index error 9 3", Assert.Throws<LuaException>(() => Run("array:GetInt(9)")).Message);
        Assert.Contains("needs a LuaArrAccess, not SceneObject", Assert.Throws<LuaException>(() => Run("lua_safe_pin_bind({}, SceneObject())")).Message);

        // Growing the table moves its elements, so an address kept from the binding would be
        // stale. The write to 99 has to land where Lua reads it.
        Run("for i = 4, 100 do numbers[i] = i end numbers[100] = nil local n = #numbers");      // moved, and with a hint for its size
        array.SetDouble(99, 0.25);
        Assert.Equal([0.25], Run("return numbers[99]"));

        Run("numbers = nil collectgarbage() t = {} for i = 1, 1000 do t[i] = { i, i, i } end");
        Assert.Equal(0.25, array.GetDouble(99));                // the pin holds the table
        // Once the environment is gone the array is invalid, and writing to it does nothing
        // instead of touching freed memory.
        manager.UnInit(true);
        Assert.False(array.IsValid());
        array.SetDouble(1, 5);
    }

    /// <summary>
    /// The box stands at 1, 2, 3 and is turned by 90 degrees, so its forward axis points along x.
    /// The child, 2 ahead of it, is therefore at 3, 2, 3. GetTransformPositionNOGC returns no
    /// numbers but writes to the array given to SetTRSCShareValue, and raises while there is none.
    /// Missing, wrong or too few arguments also come back as Lua errors.
    /// </summary>
    [Fact]
    public void Fast_calls_move_objects() {
        var box = new SceneObject("box");
        var child = new SceneObject("child", box.Transform);
        manager.GetLuaGlobalEnv()!.Global.Set("box", box);
        manager.GetLuaGlobalEnv()!.Global.Set("child", child.Transform);
        Run("""
            local t = box.transform
            assert(select("#", SetTransformPositionNOGC(t, 1, 2, 3)) == 3)
            SetTransformEulerAnglesNOGC(t, 0, 90, 0)
            SetTransformLocalPositionNOGC(child, 0, 0, 2)
            local x, y, z = TransformPoint(t, { 0, 0, 1 })
            assert(math.abs(x - 2) < 1e-5 and math.abs(z - 3) < 1e-5)
            local right, up, forward = GetForwardBasedLocalOffsetNOGC(child, t)
            assert(math.abs(right) < 1e-5 and math.abs(forward - 2) < 1e-5)

            local ok, message = pcall(GetTransformPositionNOGC, child)
            assert(not ok and message:find("host exception:no shared array"))
            place = { 0, 0, 0 }
            local array = LuaArrAccessAPI.CreateLuaShareAccess()
            lua_safe_pin_bind(place, array)
            SetTRSCShareValue(array)
            GetTransformPositionNOGC(child)
            assert(math.abs(place[1] - 3) < 1e-5 and place[2] == 2)

            for _, bad in ipairs { {}, { 5 }, { box }, { t, 1 }, { t, 1, 2, "x" } } do
                ok, message = pcall(SetTransformPositionNOGC, table.unpack(bad))
                assert(not ok and message:find("^host exception:") or message:find("test.lua:%d+: host exception:"), message)
            end
            assert(GetHudNodeRectWHNOGC(99, 1) == 0)
            assert(select("#", GetInputMousePosition()) == 3 and not Input.isDown(Key.r) and not Input.wentDown("R"))
            """);
        Assert.Equal(new Vector3(1, 2, 3), box.Transform.Position);
        Run("function Update() for i = 1, 100 do SetTransformPositionNOGC(child, i, 0, 0) GetTransformPositionNOGC(child) end end");
        var updater = manager.InitLuaUpdater()!;
        Assert.Equal(0, LeastAllocated(() => { for (int i = 0; i < 100; i++) updater.Update(); }));
    }

    /// <summary>
    /// Columns count from 0 in calls such as GetString(0), but tables that come back count from 1,
    /// so count is column 1 and entry 2 of the schema. A column without a value reads as nil, also
    /// where GetValues overwrites an older entry. Numbers written as text come back as numbers from
    /// the INTEGER column.
    /// </summary>
    [Fact]
    public void Scripts_use_the_managers_of_the_client() {
        Run("""
            local tables = SqliteManager.Instance
            tables:Init()
            tables:ConnectOrCreateDataBase("save.db")
            local save = tables:OpenDataBase("save.db")
            save:ExecuteQuery("CREATE TABLE things (name TEXT, count INTEGER)")
            save:Insert("things", { "lamp", "3" })
            local rows = save:ReadFullTable("things")
            assert(rows:Read() and rows:GetString(0) == "lamp" and rows:GetInt64(1) == 3 and rows.FieldCount == 2)
            local values = { 0, 0 }
            assert(rows:GetValues(values) == 2 and values[1] == "lamp" and values[2] == 3)
            assert(rows:GetSchemaTable()[2].ColumnName == "count" and not rows:Read())
            rows:Close()
            rows = save:ReadFullTable("things"):GetEnumerator()
            assert(#rows == 1 and rows[1].name == "lamp")
            save:InsertIntoSpecific("things", { "name" }, { "rope" })
            rows = save:Select("things", "name", "=", "rope")
            assert(rows:Read() and rows:GetValue(1) == nil and rows:GetValues(values) == 2 and values[2] == nil, "no value is something")
            assert(save:Select("things", "name", "=", "rope"):GetEnumerator()[1].count == nil)
            assert(save:ExecuteQuery("SELECT * FROM things a JOIN things b ON a.count = b.count"):GetEnumerator()[1].name == "lamp")
            tables:OnDestory()

            assert(UT_PrefabPoolManager.PrefabType.PT_GFX == 4 and UT_PrefabPoolManager.Instance.AllocAsyncToID)
            assert(DynamicResManager.Instance:GetDynamicIdByKey("x") == 0)

            local texts, found = StringExtension, {}
            for _, match in pairs(texts.RegMatches("ab12 cd3", "([a-z])(\\d+)")) do found[#found + 1] = match.Value .. match:Result("$2") end
            assert(table.concat(found, ",") == "b1212,d33", table.concat(found, ","))
            assert(texts.RegMatch("ab12", "\\d+").Index == 2 and not texts.RegMatch("ab", "\\d+").Success)
            assert(texts.RegReplaceGroup("a=1 b=2", Regex("(\\w)=(\\d)"), "x", 2) == "a=x b=x")
            assert(#texts.SplitWithoutEmpty("a,,b;c", ",", ";") == 3)

            TimerManager.Instance:AddTimer(function() rings = (rings or 0) + 1 end, 0, 1, false)
            """);
        // The timer has no delay and doesn't repeat: two ticks with frames between them must ring
        // it once.
        TimerManager.Instance.OnTick();
        App.RunFrames(2);
        TimerManager.Instance.OnTick();
        Assert.Equal([1], Run("return rings"));
    }

    [Fact]
    public void Scripts_fill_and_read_what_events_carry() {
        GlobalEventManager.Init(8);
        // The mapping tells which argument class belongs to an event, so it has to be set before
        // GetReuseArg is called. The listener copies the fields while it runs, and they are
        // checked after the dispatch.
        GlobalEventManager.SetTypeMapping(GlobalEventType.Arguments());
        try {
            Run("""
                local kind, heard = GlobalEventType.PostEffectRequest, {}
                GlobalEventManager.RegisterEvent(kind, function(effect) heard = { effect.PostEffectType, effect.IsEnable, effect.EventType } end)
                local argument = GlobalEventManager.GetReuseArg(kind)
                argument:Init(3, true)
                GlobalEventManager.DispatchEvent(argument)
                assert(heard[1] == 3 and heard[2] == true and heard[3] == kind)
                """);
        } finally { GlobalEventManager.UnInit(); }
    }

    /// <summary>
    /// DoLuaLCEvent gives null even when the Lua function returns 5, whereas DoLuaSingletonFunc
    /// hands the returned table on as values. Trailing C# arguments arrive as one table counted
    /// from 1, so arguments[1] is 3. The fresh Instance at the end keeps these functions from later
    /// tests.
    /// </summary>
    [Fact]
    public void The_bridge_does_nothing_until_scripts_fill_it() {
        Assert.Null(LA_LuaBridge.DoLuaLCEvent("a", "b"));
        Run("""
            LA_LuaBridge.Instance.DoLuaLCEventImpl = function(id, notice, arguments) heard = id .. notice .. arguments[1] return 5 end
            LA_LuaBridge.Instance.GetConfigEntry = function(name, id) return { name = name, id = id } end
            """);
        Assert.Null(LA_LuaBridge.DoLuaLCEvent("a", "b", 3));
        Assert.Equal(["ab3"], Run("return heard"));
        Assert.Equal(7, LA_LuaBridge.Instance.GetConfigEntry!("films", 7)!.Get<int>("id"));
        Run("LA_LuaBridge.Instance.DoLuaSingletonFuncImpl = function(singleton, method, arguments) return { method, #arguments } end");
        Assert.Equal(["ShowScene", 2], LA_LuaBridge.DoLuaSingletonFunc("LC_SceneManager", "ShowScene", 1, false)!);
        LA_LuaBridge.Instance = new();
    }
}
