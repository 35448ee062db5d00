/*
 * Checks loading and unloading of scenes: replacing and adding, shared materials, changes asked
 * for within another change, bundles that wait for their scenes, and held back, large and broken
 * loads. The tests mostly write a small bundle into a temporary folder, open it, start a load by
 * name, and drive it with Finish or by running frames. Greeter and Restless report or act through
 * static members, which are set or cleared before use.
 */
using System.Text;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class SceneLoadTests : EngineTest {
    /// <summary>
    /// Writes its line in OnCreated, so the line shows whether friend and text had been resolved by
    /// then.
    /// </summary>
    public sealed class Greeter : Component {
        [Stored] public Greeter? Friend;
        [Stored] public TextAsset? Words;
        public static readonly List<string> Lines = [];
        protected override void OnCreated() => Lines.Add($"{Name} knows {Friend?.Name} and says {Words?.Text}");
        protected override void OnDestroyed() => Lines.Add($"{Name} goes");
    }

    /// <summary>Makes another object in the active scene when it goes.</summary>
    sealed class Heir : Component {
        public static SceneObject? Made;
        protected override void OnDestroyed() => (Made = new SceneObject("heir")).Add<Greeter>();
    }

    /// <summary>
    /// A refers to B, which stands later in the file and below an inactive object. B therefore gets
    /// no callbacks, and A is the only one to write a line.
    /// </summary>
    Bundle Town() {
        var writer = new BundleWriter("town");
        writer.Add("town.scene.json", "places/Town", typeof(Scene), """
            { "objects": [ { "name": "A", "components": [ { "type": "Greeter", "friend": "#b", "words": "hello.txt" } ] },
                           { "name": "C", "active": false, "children": [ { "id": "b", "name": "B", "components": [ { "type": "Greeter" } ] } ] } ] }
            """u8);
        writer.Add("hello.txt", "hello", typeof(TextAsset), "hello"u8);
        string path = Path.Combine(TemporaryFolder, "town.bundle");
        using (var file = File.Create(path)) writer.Save(file);
        Greeter.Lines.Clear();
        return Bundle.Open(path)!;
    }

    [Fact]
    public void A_scene_takes_the_place_of_the_others_all_at_once() {
        var bundle = Town();
        var old = new SceneObject("old");
        var kept = new SceneObject("kept") { Scene = Scene.Persistent };
        var events = new List<string>();
        // Records what a listener sees: the new scene is already active and its objects have been
        // created.
        Scene.Loaded += (s, mode) => events.Add($"{s.Name} {mode} {Scene.Active == s} {Greeter.Lines.Count}");
        Assert.True(bundle.HasScene);
        // The name is matched without regard to case. The scene object exists from the start, but
        // is not loaded until a frame has run.
        var load = Scene.Load("PLACES/town")!;
        Assert.Equal((false, false), (load.IsDone, load.Scene!.IsLoaded));
        App.RunFrames(1);
        Assert.True(load.IsDone);
        Assert.Equal(["places/Town Replace True 1"], events);
        Assert.Equal(["A knows B and says hello"], Greeter.Lines);
        // Two roots, A and the inactive C; the object in the persistent scene survives.
        Assert.Equal((false, true, 2), (old.Alive(), kept.Alive(), Scene.Active.RootCount));

        bundle.Destroy();                                       // waits for its scene
        App.RunFrames(2);
        Assert.True(bundle.Alive());
        Scene.Unload("places/town")!.Finish();
        Assert.Equal("A goes", Greeter.Lines[^1]);
        Assert.Equal((false, false), (bundle.Alive(), load.Scene.IsLoaded));
        Assert.Null(Scene.Unload("places/town"));
        Assert.Null(Scene.Load("places/town"));
    }

    [Fact]
    public void What_a_leaving_scene_makes_goes_with_it() {
        Scene.Load("Scenes/Empty", SceneMode.Add)!.Finish();
        // The heir is made while its maker's scene is being replaced; it must not end up in the
        // new scene.
        new SceneObject("o") { Scene = Scene.All[1] }.Add<Heir>();
        Scene.Load("Scenes/Empty")!.Finish();
        Assert.Equal((false, 1), (Heir.Made.Alive(), Scene.All.Count));

        new SceneObject("o") { Scene = Scene.Persistent }.Add<Heir>();
        Greeter.Lines.Clear();
        // Stopping must also destroy what is made while it is stopping, and call its OnDestroyed.
        App.Stop();
        Assert.Equal("heir goes", Greeter.Lines[^1]);
    }

    /// <summary>Does once in its callbacks what a test tells it.</summary>
    public sealed class Painted : Component { [Stored] public Material? Paint; }

    [Fact]
    public void A_scene_gets_its_materials_as_their_files_say() {
        var writer = new BundleWriter("shore");
        writer.Add("sea.json", "sea", typeof(Material), """{ "numbers": { "_Waves": 1 }, "keywords": ["CALM"] }"""u8);
        foreach (string name in (string[])["noon", "storm", "boat"])
            writer.Add(name + ".scene.json", name, typeof(Scene), """{ "objects": [ { "components": [ { "type": "Painted", "paint": "sea.json" } ] } ] }"""u8);
        string path = Path.Combine(TemporaryFolder, "shore.bundle");
        using (var file = File.Create(path)) writer.Save(file);
        Bundle.Open(path);
        Scene.Load("storm")!.Finish();
        var sea = Scene.Find<Painted>()!.Paint!;
        sea.SetFloat("_Waves", 9);
        sea.SetFloat("_Foam", 4);
        sea.SetKeyword("CALM", false);
        (float, float, bool) Now() => (sea.GetFloat("_Waves"), sea.GetFloat("_Foam"), sea.HasKeyword("CALM"));
        // An added scene joins one that already uses the material and must not undo its changes.
        Scene.Load("boat", SceneMode.Add)!.Finish();
        Assert.Equal((9, 4, false), Now());
        // Replacing puts the same material object back to its file's values: _Waves to 1, _Foam,
        // which the file lacks, to 0, and CALM on. The second round starts from _Waves 5 and
        // replaces a scene with itself.
        for (int i = 0; i < 2; i++) {
            Scene.Load("noon")!.Finish();
            Assert.Same(sea, Scene.Find<Painted>()!.Paint);
            Assert.Equal((1, 0, true), Now());
            sea.SetFloat("_Waves", 5);
        }
    }

    public sealed class Restless : Component {
        public static Action? Created, Destroyed;
        public static int Steps;
        protected override void OnCreated() => Once(ref Created);
        protected override void OnDestroyed() => Once(ref Destroyed);
        protected override void OnUpdate() => Steps++;
        /// <summary>
        /// Emptied before the call, because the action loads or unloads and so leads to callbacks
        /// that would run it again.
        /// </summary>
        static void Once(ref Action? what) { var now = what; what = null; now?.Invoke(); }
    }

    Bundle Restful(string file, params string[] scenes) {
        var writer = new BundleWriter(file);
        foreach (var name in scenes) {
            // The object's name tells which bundle the scene came from.
            string text = $$"""{ "objects": [ { "name": "{{file}}/{{name}}", "components": [ { "type": "Restless" } ] } ] }""";
            writer.Add(name + ".scene.json", name, typeof(Scene), Encoding.UTF8.GetBytes(text));
        }
        string path = Path.Combine(TemporaryFolder, file);
        using (var to = File.Create(path)) writer.Save(to);
        return Bundle.Open(path)!;
    }

    [Theory]
    [InlineData("another load when the active scene changes", "menu")]
    [InlineData("its unload by an object that comes", "")]
    [InlineData("its own end by an object that comes", "boot")]
    [InlineData("another load by an object that goes", "menu")]
    public void A_scene_change_within_another_one_waits_for_its_end(string what, string expected) {
        Restful("all", "start", "boot", "menu");
        Scene.Load("start")!.Finish();
        SceneLoad? inner = null;
        var load = Scene.Load("boot")!;
        Action change = () => {
            // The beginning of the text picks the operation, its end the moment at which it runs.
            // Finish is then called from inside the outer change, where it cannot complete the
            // operation and must return.
            inner = what.StartsWith("its own") ? load : what.StartsWith("its unload") ? Scene.Unload("boot")! : Scene.Load("menu")!;
            inner.Finish();
        };
        (Restless.Created, Restless.Destroyed) = (what.EndsWith("comes") ? change : null, what.EndsWith("goes") ? change : null);
        bool isChanged = false;
        // The later change sets the active scene again and would call this once more without the
        // flag.
        if (what.EndsWith("changes")) Scene.ActiveChanged += (_, _) => { if (!isChanged) { isChanged = true; change(); } };
        load.Finish();
        // The outer load ends as if nothing had come between; the inner operation has to be done
        // after the next frame.
        Assert.Equal((true, "boot"), (load.IsDone, Scene.Active.Name));
        App.RunFrames(1);
        Assert.True(inner!.IsDone);
        Assert.Equal((expected, 1, true), (Scene.Active.Name, Scene.All.Count, Scene.Active.IsLoaded));
        Restless.Steps = 0;
        App.RunFrames(1);
        // Each remaining object is updated just once in a frame, so none was registered twice or
        // lost.
        Assert.Equal((Scene.Active.RootCount, Scene.FindAll<Restless>().Count), (Restless.Steps, Restless.Steps));
    }

    [Fact]
    public void Of_two_bundles_with_the_same_scene_the_first_open_one_counts() {
        var (old, update) = (Restful("old", "town"), Restful("new", "town"));
        // The first round finds the scene in old, which was opened first. Once old is unloaded,
        // the same name leads to new. The empty scene is loaded in between to remove the current
        // town.
        foreach (string expected in new[] { "old/town", "new/town" }) {
            Scene.Load("town")!.Finish();
            Assert.Equal(expected, Scene.Active.Root(0).Name);
            old.Unload(true);
            Scene.Load("Scenes/Empty")!.Finish();
        }
        update.Unload(true);
        Assert.Null(Scene.Load("town"));
    }

    [Fact]
    public void A_bundle_that_waits_for_its_scene_can_be_opened_again() {
        var bundle = Town();
        Scene.Load("places/town", SceneMode.Add)!.Finish();
        bundle.Destroy();
        App.RunFrames(1);
        // Opening withdraws the pending destruction and returns the same bundle, so it outlives
        // the unloading of its scene.
        Assert.Same(bundle, Bundle.Open(Path.Combine(TemporaryFolder, "town.bundle")));
        App.RunFrames(1);
        Scene.Unload("places/town")!.Finish();
        Assert.True(bundle.Alive());
        bundle.Destroy();
        App.RunFrames(1);
        Assert.False(bundle.Alive());
    }

    [Fact]
    public void A_load_can_be_held_back_until_somebody_finishes_it() {
        Town();
        var load = Scene.Load("places/town", SceneMode.Add)!;
        load.AllowActivation = false;
        App.RunFrames(5);
        // 0.9 is where progress stops while activation is held back; Finish goes on regardless of
        // AllowActivation.
        Assert.Equal((false, 0.9f), (load.IsDone, load.Progress));
        Assert.Empty(Greeter.Lines);
        load.Finish();
        Assert.Equal((true, 2), (load.Scene!.IsLoaded, Scene.All.Count));
        Scene.Load("Scenes/Empty")!.Finish();
        Assert.Equal(("Scenes/Empty", 1), (Scene.Active.Name, Scene.All.Count));
    }

    [Fact]
    public void A_large_scene_is_built_over_many_frames_and_comes_to_life_at_once() {
        var writer = new BundleWriter("large");
        string one = """{ "components": [ { "type": "Greeter", "words": "words.txt" } ] }""";
        writer.Add("large.scene.json", "large", typeof(Scene),
            Encoding.UTF8.GetBytes($"{{ \"objects\": [{string.Join(",", Enumerable.Repeat(one, 3000))}] }}"));
        writer.Add("words.txt", "words", typeof(TextAsset), "."u8, compress: true);
        string path = Path.Combine(TemporaryFolder, "large.bundle");
        using (var file = File.Create(path)) writer.Save(file);
        Bundle.Open(path);
        Greeter.Lines.Clear();
        float budget = Asset.LoadBudget, progress = 0;
        // A small budget spreads the work over frames. It is static and so put back in the finally
        // block.
        Asset.LoadBudget = 0.1f;
        try {
            var load = Scene.Load("large")!;
            int frames = Time.Frame;
            Assert.True(App.RunUntil(() => {
                // Until the load is done no object may have been created, then all 3000: a check
                // never meets only a part of them.
                Assert.Equal(load.IsDone ? 3000 : 0, Greeter.Lines.Count);
                Assert.True(load.Progress >= progress);
                progress = load.Progress;
                return load.IsDone;
            }));
            Assert.True(Time.Frame - frames > 3);
            Assert.Equal(3000, load.Scene!.RootCount);
        } finally { Asset.LoadBudget = budget; }
    }

    [Fact]
    public void A_broken_scene_leaves_everything_as_it_is() {
        var writer = new BundleWriter("bad");
        writer.Add("bad.scene.json", "bad", typeof(Scene), Encoding.UTF8.GetBytes("{ \"objects\": [\n {"));
        string path = Path.Combine(TemporaryFolder, "bad.bundle");
        using (var file = File.Create(path)) writer.Save(file);
        var bundle = Bundle.Open(path)!;
        var before = Scene.Active;
        var load = Scene.Load("bad")!;
        load.Finish();
        Assert.Equal((null, before), (load.Scene, Scene.Active));
        // The text breaks off on its second line, which is the number in the error.
        Assert.Contains("bad.scene.json(2)", load.Error);
        TakeError();
        // No scene came of it, so nothing keeps the bundle from going at once.
        bundle.Unload(true);
        Assert.False(bundle.Alive());
    }
}
