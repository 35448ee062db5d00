/*
 * Checks the streaming of a level from its start to its end: which sectors are there for a view,
 * which objects and light they bring, and who is told when all has arrived. The content comes from
 * a fake source that hands it over only when a test says so, so a test can stop between two
 * arrivals. Tests put in the source, a main view and a level with one helper, then move the view's
 * place, run frames or deliver. The facade is shared by all tests, so each must leave it without
 * levels and views and at quality 0.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor;
using EWorldState = Client.Stage.StreamingWorld.EWorldState;

namespace Stage.Tests;

public sealed class StreamingWorldTests : EngineTest {
    readonly WorldStreamFacade facade = WorldStreamFacade.Instance;
    readonly List<EWorldState> states = [];
    /// <summary>
    /// The main view reads this field whenever it is asked, so a test moves the player by setting
    /// it.
    /// </summary>
    Vector3 place;

    /// <summary>
    /// Listening starts before any level exists, so the recorded states begin with Initializing.
    /// </summary>
    public StreamingWorldTests() {
        facade.OnWorldStateChanged += Note;
        (StreamingLog.IsEnableLog, StreamingLog.MinLogLevel) = (true, LogLevel.Warning);
    }

    void Note(StreamingWorld world, EWorldState state) => states.Add(state);

    /// <summary>
    /// The levels go while their source is still in place, as they give their handles and data back
    /// to it. Views, listener and quality belong to the shared facade and would reach the next
    /// test.
    /// </summary>
    public override void Dispose() {
        foreach (var component in Scene.FindAll<LevelStreaming>(true)) component.SceneObject.DestroyNow();
        while (facade.GetViewByIndex(0) is { } view) facade.DestroyView(view);
        facade.OnWorldStateChanged -= Note;
        facade.ChangeQuality(0);
        ResMgr.Instance.Init(null);
        StreamingLog.IsEnableLog = false;
        base.Dispose();
    }

    /// <summary>
    /// The source comes first because the level asks for content as soon as it is added. Without
    /// delivery the requests wait, and the test decides how many arrive.
    /// </summary>
    LevelFiles Enter(LevelFiles files, bool deliver = true) {
        ResMgr.Instance.Init(files);
        facade.CreateView(true).ViewPositionFunc = () => place;
        new SceneObject("level").Add<LevelStreaming>();
        if (deliver) files.Deliver();
        return files;
    }

    /// <summary>The sectors that are there or on their way.</summary>
    string Sectors() => string.Join(" ", facade.World!.GetLevelStreamingLayer(0)!.SectorLoaders.Keys.Order());

    /// <summary>
    /// One frame lets the world see the new place. The answer names sectors that are wanted,
    /// whether or not their content has come.
    /// </summary>
    string SectorsAt(float x) {
        place.X = x;
        App.RunFrames(1);
        return Sectors();
    }

    [Fact]
    public void Sectors_come_within_the_view_and_go_later() {
        // Sector i reaches from 20 * i - 5 to 20 * i + 5. It comes within 35 metres of a view and
        // goes beyond 42.
        var files = Enter(new("", 10));
        Assert.Equal([EWorldState.Initializing, EWorldState.Initialized], states);
        Assert.Equal("0 1 2", Sectors());               // the third begins exactly at 35 metres
        Assert.Equal("0 1 2", SectorsAt(5));            // not more than 5 metres
        Assert.Equal("0 1 2", SectorsAt(5.1f));
        Assert.Equal("0 1 2 3 4", SectorsAt(47));       // the first ends exactly 42 metres behind
        // The view is now 47.5 metres past the end of sector 0. Sector 5 begins 42.5 metres ahead,
        // which is too far to come.
        Assert.Equal("1 2 3 4", SectorsAt(52.5f));
        Assert.Equal("8 9", SectorsAt(200));
        Assert.Equal("", SectorsAt(1000));
        var other = facade.CreateView(false);
        other.ViewPositionFunc = static () => new(180, 0, 0);
        // Sectors near any view count. From 180, sector 7 ends at 145, just 35 metres away.
        Assert.Equal("7 8 9", SectorsAt(1000));
        other.LayerSettings[0].IsActive = false;
        // No view has moved, so without this the next frame need not work anything out.
        facade.ForceNextUpdate();
        Assert.Equal("", SectorsAt(1000));
        Scene.Find<LevelStreaming>()!.Enabled = false;
        Assert.Equal((true, null), (files.IsEmpty, facade.World));
        Assert.Equal(EWorldState.Disposed, states[^1]);
    }

    [Fact]
    public void Each_quality_adds_objects() {
        // The position in the list is the quality from which an object is there. The empty name is
        // a step that adds nothing, so quality 1 looks like 0.
        var files = new LevelFiles("", 1, ["hut.prefab", "", "flag.prefab"]);
        files.Templates["hut.prefab"] = files.Templates["flag.prefab"] = LevelFiles.Hut;
        Enter(files);
        int Huts() => Scene.FindAll<LevelStreamingSector>().Count;
        Assert.Equal(1, Huts());
        facade.ChangeQuality(2);
        Assert.Equal(1, Huts());                        // until all of it is there
        files.Deliver();
        Assert.Equal(2, Huts());
        Assert.All(Scene.FindAll<LevelStreamingSector>(), hut => Assert.Same(facade.World!.StreamingRoot, hut.Transform.Parent));
        facade.ChangeQuality(1);
        // Going down needs no delivery: the object of quality 2 is removed at once.
        Assert.Equal(1, Huts());
        Scene.Find<LevelStreaming>()!.SceneObject.DestroyNow();
        Assert.Equal((0, true), (Huts(), files.IsEmpty));
    }

    [Fact]
    public void Objects_have_the_last_light_that_there_is() {
        var files = new LevelFiles("", 1, ["hut.prefab"]);
        files.Templates["hut.prefab"] = static () => {
            var hut = LevelFiles.Hut();
            var sector = hut.Get<LevelStreamingSector>()!;
            (sector.renderers, sector.rendererLightmaps) = ([hut.Add<MeshRenderer>()], [new() { lightmapIndex = 3 }]);
            return hut;
        };
        // The quality is 2 but the level gets a single set of lightmaps, so the last one there is
        // has to serve.
        facade.ChangeQuality(2);
        Enter(files, false);
        // This is set while the requests still wait, so that it is there when the hut arrives.
        Scene.Find<LevelStreaming>()!.lightmapSets = [default];
        files.Deliver();
        Assert.Equal(3, Scene.Find<MeshRenderer>()!.LightmapIndex);
    }

    [Fact]
    public void Probes_come_and_go_with_the_light_of_the_level() {
        // The three are equally empty and are told apart as objects only, hence the checks with
        // Same.
        LightProbes day = new([]), dusk = new([]), own = new([]);
        var air = new SceneObject("air").Add<SceneEnvironment>();
        var files = Enter(new("", 1), false);
        var level = Scene.Find<LevelStreaming>()!;
        level.storedLight = new() { sets = ["day", "dusk"], lightProbes = [day, dusk] };
        files.Deliver();
        Assert.Same(day, air.Probes);
        // Without a way of the sun the change is done when the call returns.
        Assert.True(facade.ChangeLight("dusk"));
        Assert.Same(dusk, air.Probes);
        level.Enabled = false;
        Assert.Null(air.Probes);

        // Those of the scene itself count where the level has none.
        air.Probes = own;
        (level.storedLight, level.lightmapSets) = (null, [new()]);
        // This time the level has a set without probes, so it must neither replace those of the
        // scene nor clear them when it goes.
        level.Enabled = true;
        files.Deliver();
        Assert.Same(own, air.Probes);
        level.Enabled = false;
        Assert.Same(own, air.Probes);

        // A scene with sets of its own, one for each quality.
        (level.storedLight, level.lightmapSets) = (null, [new() { lightProbes = day }, new() { lightProbes = own }]);
        level.Enabled = true;
        files.Deliver();
        Assert.Same(day, air.Probes);
        // The quality picks the set, so the second one's probes follow once its content is
        // delivered.
        facade.ChangeQuality(1);
        files.Deliver();
        Assert.Same(own, air.Probes);
        air.Probes = dusk;                              // somebody else's stay
        level.SceneObject.DestroyNow();
        Assert.Same(dusk, air.Probes);
    }

    /// <summary>Sets that differ in their lamps alone, on a day with a way of the sun.</summary>
    [Fact]
    public void Lamps_are_out_while_the_stored_light_changes() {
        LightProbes day = new([]), dusk = new([]);
        var air = new SceneObject("air").Add<SceneEnvironment>();
        // The stored light below has two places of the sun, which makes the change take many
        // frames instead of one call.
        new SceneObject("sun").Add<Light>();
        facade.ChangeLight("day");
        var files = Enter(new("", 3), false);
        Scene.Find<LevelStreaming>()!.storedLight = new() { sets = ["day", "dusk"], lightProbes = [day, dusk], sun = [new(10, 0), new(50, 90)] };
        files.Deliver();
        static float Lamps() => ShaderValues.Global.GetVector("engine_SunOnWay").Z;
        App.RunFrames(200);
        Assert.Equal((day, 1), (air.Probes, Lamps()));
        facade.ChangeLight("dusk");
        float before = 1;
        // The value is read after each frame and before the condition, so at the end it belongs to
        // the very frame in which the probes changed. The limit ends the loop if they don't.
        for (int i = 0; i < 400 && air.Probes == day; i++, before = Lamps()) App.RunFrames(1);
        Assert.Equal((dusk, 0), (air.Probes, before));
        App.RunFrames(300);
        Assert.Equal(1, Lamps());
    }

    /// <summary>A template that doesn't exist, and a piece without its file: the player goes on without them.</summary>
    [Theory]
    [InlineData("gone.prefab", "", "ResourceHandleFailed")]
    [InlineData("plain.prefab", "", "LevelStreamingSector component missing")]
    [InlineData(null, "gone", "SubsceneData:gone not Loaded")]
    public void What_cant_come_keeps_nobody_waiting(string? template, string subscene, string fault) {
        // The three cases fail at different points: no template of that name, an object without
        // the sector component, and a piece whose data has no bytes.
        var files = new LevelFiles("", 1, template == null ? null : [template], subscene);
        files.Templates["plain.prefab"] = static () => new("plain");
        bool isWhole = false;
        // The mark can be made only when the world is initialized, which happens during the
        // delivery in Enter. So the listener has to be added before that.
        void Mark(StreamingWorld world, EWorldState state) { if (state == EWorldState.Initialized) world.CreateLeveStreamingLoadingMark(() => isWhole = true); }
        facade.OnWorldStateChanged += Mark;
        Enter(files);
        facade.OnWorldStateChanged -= Mark;
        Assert.True(isWhole);
        Assert.Contains(fault, TakeError());
        Scene.Find<LevelStreaming>()!.SceneObject.DestroyNow();
        Assert.True(files.IsEmpty);
    }

    [Fact]
    public void A_level_without_its_file_fails_and_can_be_left() {
        // The source holds the core file under another scene's name, so the one this level asks
        // for comes back empty.
        Enter(new("another", 1));
        Assert.Equal([EWorldState.Initializing, EWorldState.Failed], states);
        Assert.Contains(Errors, static e => e.EndsWith("Initialize SubsceneManager failed", StringComparison.Ordinal));
        Errors.Clear();
        // Frames must also pass quietly over a world that has failed.
        App.RunFrames(2);
        Scene.Find<LevelStreaming>()!.SceneObject.DestroyNow();
    }

    [Fact]
    public void One_wrong_number_keeps_nobody_waiting() {
        const string core = "_core.zksf";
        byte[] whole = new LevelFiles("", 2)[core]!;
        // One number of four bytes at a time is replaced by the largest int, and the level is
        // started with it. It may work or fail, but it must not stay in between.
        for (int at = 16; at + 4 <= whole.Length; at += 4) {
            byte[] damaged = [.. whole];
            BitConverter.TryWriteBytes(damaged.AsSpan(at), int.MaxValue);
            states.Clear();
            Enter(new("", 2) { [core] = damaged });
            Assert.True(states[^1] is EWorldState.Initialized or EWorldState.Failed, $"{at}: {states[^1]}");
            Errors.Clear();
            Scene.Find<LevelStreaming>()!.SceneObject.DestroyNow();
            // Enter makes a new main view in each round, so the old one has to go.
            facade.DestroyView(facade.GetViewByIndex(0)!);
        }
    }

    /// <summary>After so many deliveries the scene is left, or the player is somewhere else: nothing stays, nobody is told too much.</summary>
    [Fact]
    public void Leaving_and_jumping_while_it_arrives() {
        // Each round stops after one more arrival. In even rounds the player jumps first, if the
        // world is ready by then, and in odd ones the level is left straight away.
        for (int arrived = 0; arrived < 8; arrived++) {
            var files = new LevelFiles("", 10, ["hut.prefab"]);
            files.Templates["hut.prefab"] = LevelFiles.Hut;
            int told = 0;
            void Mark(StreamingWorld world, EWorldState state) { if (state == EWorldState.Initialized) world.CreateLeveStreamingLoadingMark(() => told++); }
            facade.OnWorldStateChanged += Mark;
            place = default;
            Enter(files, false);
            files.Deliver(arrived);
            if (arrived % 2 == 0 && facade.World!.IsInitialized) {
                int before = told;
                Assert.Equal("7 8 9", SectorsAt(180));
                // Sectors 0 to 2 may not have come yet, but they are out of view now. The mark is
                // told once, even though 7 to 9 are still on their way.
                Assert.Equal(1, told);                  // what was left behind isn't waited for
                files.Deliver();
                Assert.Equal(3, Scene.FindAll<LevelStreamingSector>().Count);
            }
            // From here on the number may not grow: what arrives after the level is gone tells
            // nobody anything.
            int heard = told;
            Scene.Find<LevelStreaming>()!.SceneObject.DestroyNow();
            files.Deliver();
            App.RunFrames(1);
            Assert.Equal((heard, true, 0), (told, files.IsEmpty, Scene.FindAll<LevelStreamingSector>().Count));
            facade.OnWorldStateChanged -= Mark;
            facade.DestroyView(facade.GetViewByIndex(0)!);
        }
    }

    [Fact]
    public void One_who_hears_that_all_is_there_may_change_what_is_seen() {
        var files = new LevelFiles("", 10, ["hut.prefab"]);
        files.Templates["hut.prefab"] = LevelFiles.Hut;
        void Mark(StreamingWorld world, EWorldState state) {
            if (state == EWorldState.Initialized) world.CreateLeveStreamingLoadingMark(() => {
                // The wider range and the forced update come from inside the world's own work, so
                // they must not disturb it. The sectors stay as they are until the next frame,
                // when 1000 metres reach all ten.
                facade.MainView!.LayerSettings[0].ViewRange = 1000;
                facade.LateUpdate(true, null);
            });
        }
        facade.OnWorldStateChanged += Mark;
        Enter(files);
        facade.OnWorldStateChanged -= Mark;
        Assert.Equal("0 1 2", Sectors());
        App.RunFrames(1);
        Assert.Equal("0 1 2 3 4 5 6 7 8 9", Sectors());
    }

    /// <summary>A script that goes on as soon as it hears that all is there.</summary>
    [Fact]
    public void One_place_after_the_other_comes_whole() {
        var files = new LevelFiles("", 10, ["hut.prefab"]);
        files.Templates["hut.prefab"] = LevelFiles.Hut;
        Enter(files);
        var seen = new List<string>();
        // Notes what is there, moves on 90 metres and waits again, all inside the call that told
        // it. It is told at 0, 90, 180 and 270, and stops as 360 is past the limit.
        void GoOn() {
            seen.Add($"{Sectors()}: {Scene.FindAll<LevelStreamingSector>().Count}");
            place.X += 90;
            if (place.X < 300) WS_WorldStreamProxy.WaitForPlace(GoOn);
        }
        GoOn();
        for (int i = 0; i < 4; i++) {
            files.Deliver();
            App.RunFrames(1);
        }
        // At 90 the view reaches from 55 to 125, which touches sectors 3 and 6 at their edges. At
        // 270 there is nothing near, and an empty place counts as complete.
        Assert.Equal(["0 1 2: 3", "3 4 5 6: 4", "7 8 9: 3", ": 0"], seen);
    }

    [Theory]
    [InlineData("", 3)]
    [InlineData("another", 0)]                          // it can't come: nobody is kept waiting
    public void One_who_waits_while_the_world_starts_hears_when_it_is_there(string scene, int huts) {
        var files = new LevelFiles(scene, 10, ["hut.prefab"]);
        files.Templates["hut.prefab"] = LevelFiles.Hut;
        // Nothing is delivered yet, so the world is still starting when the wait begins.
        Enter(files, false);
        var seen = new List<int>();
        WS_WorldStreamProxy.WaitForPlace(() => seen.Add(Scene.FindAll<LevelStreamingSector>().Count));
        Assert.Empty(seen);
        files.Deliver();
        App.RunFrames(1);
        // With the wrong scene name the world fails, and the one who waits is still told once,
        // with no huts there.
        Assert.Equal([huts], seen);
        Errors.Clear();
    }

    /// <summary>Nothing is left to wait for because all of it went, and that is told while sectors are still worked out.</summary>
    [Fact]
    public void One_who_hears_that_all_is_there_may_jump() {
        var files = new LevelFiles("", 10, ["hut.prefab"]);
        void Mark(StreamingWorld world, EWorldState state) { if (state == EWorldState.Initialized) world.CreateLeveStreamingLoadingMark(() => place.X = 80); }
        facade.OnWorldStateChanged += Mark;
        Enter(files, false);
        files.Deliver(2);                               // what the level is, and nothing of its sectors
        facade.OnWorldStateChanged -= Mark;
        // Dropping sectors 0 to 2 leaves nothing to wait for, so the mark is told within this
        // frame and moves the place to 80. The frame still finishes its work for 180.
        Assert.Equal("7 8 9", SectorsAt(180));
        App.RunFrames(1);
        // The next frame follows the jump: from 80 the view reaches from 45, where sector 2 ends,
        // to 115, where 6 begins.
        Assert.Equal("2 3 4 5 6", Sectors());
    }

    /// <summary>Another one waits for the same sectors.</summary>
    [Fact]
    public void One_who_hears_that_all_is_there_may_leave() {
        var files = new LevelFiles("", 10, ["hut.prefab"]);
        files.Templates["hut.prefab"] = LevelFiles.Hut;
        List<string> told = [];
        Enter(files, false);
        files.Deliver(2);
        // Both marks wait for the same sectors. The first destroys the level while the marks are
        // being told, and after that the second must stay silent.
        facade.World!.CreateLeveStreamingLoadingMark(() => {
            told.Add("first");
            Scene.Find<LevelStreaming>()!.SceneObject.DestroyNow();
        });
        facade.World.CreateLeveStreamingLoadingMark(() => told.Add("second"));
        files.Deliver();
        Assert.Equal(["first"], told);
    }

    /// <summary>
    /// Widens the view of all five layers as it is removed, so that going away itself asks for more
    /// sectors.
    /// </summary>
    sealed class Zone : Component {
        protected override void OnDisabled() => WS_WorldStreamProxy.SetViewRange(0, 55, 55, 55, 55, 55);
    }

    [Fact]
    public void What_was_loaded_for_a_quality_that_nobody_wants_may_change_what_is_seen_as_it_goes() {
        var files = new LevelFiles("", 10, ["", "zone.prefab"]);
        files.Templates["zone.prefab"] = static () => LevelFiles.Hut().Add<Zone>().SceneObject;
        Enter(files);
        facade.ChangeQuality(1);
        // One zone has come and the others are still on their way when the quality changes again.
        files.Deliver(1);
        facade.ChangeQuality(2);
        // The zone that was there is removed and its new range of 55 metres just reaches sector 3,
        // without a frame in between.
        Assert.Equal("0 1 2 3", Sectors());
        files.Deliver();
        // The four sectors have one zone each, so the sector that came in the middle of the change
        // is complete too.
        Assert.Equal(4, Scene.FindAll<LevelStreamingSector>().Count);
    }

    [Fact]
    public void Scenes_wait_for_the_one_before_them() {
        Enter(new("", 1));
        var first = Scene.Find<LevelStreaming>()!;
        var (second, third) = (new SceneObject("second").Add<LevelStreaming>(), new SceneObject("third").Add<LevelStreaming>());
        // Just one level has a world at a time; the others have none until it is their turn.
        Assert.Equal((first, null), (facade.World!.LevelStreaming, second.World));
        // The second gives up while it waits, so the third has to follow when the first goes.
        second.Enabled = false;
        first.Enabled = false;
        Assert.Same(third, facade.World!.LevelStreaming);
    }

    [Fact]
    public void The_newest_main_view_leads_and_scenes_say_how_far_it_sees() {
        var (a, b, c) = (facade.CreateView(false), facade.CreateView(true), facade.CreateView(false));
        Assert.Same(b, facade.MainView);
        // A distance of 0 leaves the layer's own range, and 80 replaces the second layer's 35.
        // This reaches b, which leads at that moment, and not c.
        new SceneObject("air").Add<StreamingViewOverrideConfig>().StreamingViewOverrides = [new() { ViewDistance = 0 }, new() { ViewDistance = 80 }];
        Enter(new("", 1));
        Assert.Equal([35, 80, 45, 55, 65], Enumerable.Range(0, 5).Select(b.GetLayerViewRange));
        Assert.Equal([35, 35, 45, 55, 65], Enumerable.Range(0, 5).Select(c.GetLayerViewRange));
        // The range for unloading is a fifth larger than the one for viewing: 35 * 1.2 = 42 and 65
        // * 1.2 = 78. The gap keeps a sector at the edge from coming and going.
        Assert.Equal([42, 42, 54, 66, 78], Enumerable.Range(0, 5).Select(c.GetLayerUnloadRange), static (x, y) => MathF.Abs(x - y) < 0.01f);
        // A layer beyond the last has the last one's range but isn't active.
        Assert.Equal((65, false), (c.GetLayerViewRange(9), c.IsLayerActive(9)));
        var bare = new StreamingWorldView(false);
        Assert.Equal((0, 20), (bare.GetLayerViewRange(0), bare.GetLayerUnloadRange(0)));
        (b.ViewPositionFunc, c.ViewPositionFunc) = (static () => new(1, 0, 0), static () => new(2, 0, 0));
        var followed = facade.Follow(b);
        Assert.Equal(new(1, 0, 0), followed());
        // Enter has made a newer main view, so this removes that one, and b goes after it.
        facade.DestroyView(facade.MainView!);
        facade.DestroyView(b);
        Assert.Same(c, facade.MainView);
        // The function made for b goes on with the view that leads now, once b itself is gone.
        Assert.Equal(new(2, 0, 0), followed());
    }

    [Fact]
    public void Frames_allocate_nothing() {
        Enter(new("", 10));
        // The sectors are asked for before the measuring, which would otherwise count that work
        // too.
        SectorsAt(10);
        Assert.Equal(0, LeastAllocated(() => {
            for (int i = 0; i < 20; i++) {
                // The places 10 and 16 are more than 5 metres apart, enough for a new search, yet
                // both have sectors 0 to 2. So the search is measured and no loading.
                place.X = 10 + i % 2 * 6;               // worked out anew each time
                facade.LateUpdate(false, facade.World);
            }
        }));
    }
}
