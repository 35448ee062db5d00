/*
 * Plays cutscenes through TL_Manager from request to end, and checks that the player's camera,
 * layers, time scale and loaded objects are as before afterwards. Shelf stands in for the resource
 * loader and holds requests back until Deliver, so a test decides what happens while something is
 * still loading. Notices to scripts and the callbacks of Load are collected in told, in the order
 * in which they come. Most tests load, deliver, run frames, stop or wait, and finish with Usual.
 * The last ones drive a TimelineDirector directly or put a cutscene together from a binding list.
 */
using System.Reflection;
using Client.Base;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Cameras;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.Base;
using ErrorCode = Client.Stage.TL_Manager.ErrorCode;
using PlayStatus = Client.Stage.TL_Manager.PlayStatus;

namespace Stage.Tests;

public sealed class CutsceneTests : EngineTest {
    /// <summary>Gives out the objects that a test has made, as soon as it says so.</summary>
    public class Shelf : DispatchProxy {
        /// <summary>
        /// Keyed by the file name exactly as the manager asks for it, in lower case.
        /// </summary>
        public readonly Dictionary<string, Func<EngineObject>> Makers = [];
        /// <summary>
        /// What has been handed over and not unloaded yet. Usual expects it to be empty, so an
        /// object that a cutscene forgets to give back is noticed.
        /// </summary>
        public readonly Dictionary<long, EngineObject> Out = [];
        readonly List<(long Id, string Name, Delegate Call)> asked = [];
        long last;

        public void Deliver() {
            // The requests are copied and cleared first, because a callback may ask for more.
            // Those wait for the next Deliver, which is why a chain of loads needs several calls.
            var all = asked.ToArray();
            asked.Clear();
            foreach (var (id, name, call) in all) {
                // A name without a maker is answered too, with null, as for a file that cannot be
                // found.
                if (Makers.TryGetValue(name, out var make)) Out[id] = make();
                // The two ways of loading differ in their callback: one takes the id and fetches
                // the object through GetIDObject, the other takes the object itself.
                call.DynamicInvoke(call is Action<long> ? id : Out.GetValueOrDefault(id));
            }
        }

        protected override object? Invoke(MethodInfo? method, object?[]? args) {
            switch (method!.Name) {
                case nameof(IResourceLoad.LoadUObjectAsync) or nameof(IResourceLoad.LoadUObjectToID):
                    // The name is the first argument and the callback the last, whatever stands
                    // between them. Ids are counted up before use, so the first is 1 and 0 is
                    // never given out.
                    asked.Add((++last, (string)args![0]!, (Delegate)args[^1]!));
                    return last;
                case nameof(IResourceLoad.OnLoadCdnFile): return null;              // it is on its way for ever
                case nameof(IResourceLoad.GetIDObject): return Out.GetValueOrDefault((long)args![0]!);
                case nameof(IResourceLoad.UnLoadUObjectByID):
                    // Unloading before delivery withdraws the request, so its callback doesn't
                    // come. After delivery it destroys the object.
                    asked.RemoveAll(a => a.Id == (long)args![0]!);
                    if (Out.Remove((long)args![0]!, out var gone)) gone.Destroy();
                    return null;
                // A loader method that the tests don't know fails loudly here instead of returning
                // a default.
                default: throw new NotSupportedException(method.Name);
            }
        }
    }

    readonly Shelf shelf;
    readonly Camera main;
    readonly CameraBrain brain;
    readonly List<string> told = [];

    static TL_Manager Cutscenes => TL_Manager.Instance;

    public CutsceneTests() {
        // The created object implements IResourceLoad and derives from Shelf, so the cast below
        // gives the same object with its Makers and Deliver. For this Shelf must not be sealed.
        CoreSetting.m_kResourceLoader = DispatchProxy.Create<IResourceLoad, Shelf>();
        shelf = (Shelf)CoreSetting.m_kResourceLoader;
        var eye = new SceneObject("Main Camera") { Tag = "MainCamera" };
        main = eye.Add<Camera>();
        brain = eye.Add<CameraBrain>();
        // The value that Usual expects to find again after each cutscene.
        main.Layers = 1;
        // The camera of the world outside, which is live whenever no cutscene has the picture.
        new SceneObject("World's").Add<VirtualCamera>().Priority = 20;
        LA_LuaBridge.Instance.DoLuaLCEventImpl = (_, notice, arguments) => {
            // Keeps what follows the last dot of the notice and adds the arguments, each after a
            // space, as in "ShowWord 8". A notice without a dot stays whole, since -1 + 1 is 0.
            told.Add(notice[(notice.LastIndexOf('.') + 1)..] + string.Concat(arguments.Select(static a => " " + a)));
            return null;
        };
        // The manager turns "Feast_Export.asset" into this name: lower case, with another ending.
        shelf.Makers["feast_scenenode.prefab"] = () => MakeCutscene(4);
        App.RunFrames(1);
    }

    public override void Dispose() {
        // The bridge and the loader are static, so they are put back here; the next test would
        // otherwise talk to this one's.
        LA_LuaBridge.Instance = new();
        CoreSetting.m_kResourceLoader = null;
        base.Dispose();
    }

    // A camera on a path of three points, a fade, words and slow motion.
    static SceneObject MakeCutscene(double seconds) {
        var root = new SceneObject("Feast");
        var way = new SceneObject("Way", root.Transform).Add<CameraPath>();
        // The clip leads from path position 0 to 2, that is from X = 0 to X = 20 over its whole
        // length.
        way.Points = [new() { Position = new(0, 0, 0) }, new() { Position = new(10, 0, 0) }, new() { Position = new(20, 0, 0) }];
        var editor = new SceneObject("TlEditor", root.Transform);
        new SceneObject("CutSenceCarma", editor.Transform).Add<VirtualCamera>();
        var director = editor.Add<TimelineDirector>();
        // The time track sets the scale to 0 from the first second on, and the cutscene must reach
        // its end all the same. Its clip is seconds - 1 long, so callers pass more than 1.
        director.Timeline = new() {
            Tracks = [
                new TL_TrackCamera { Name = "Path", Clips = [new TL_ClipCamera { Duration = seconds, m_fEnd = 2, m_kInsidePath = ["Way"] }] },
                new TL_TrackEffect { Name = "Fade", Clips = [new TL_ClipEffect { Duration = seconds }] },
                new TL_TrackWordShow { Name = "Words", Clips = [new TL_ClipWordShow { Duration = seconds, m_fDuration = 1, m_kWordShowList = [7, 8, 9] }] },
                new TL_TrackTimeDilation { Name = "Time", Clips = [new TL_ClipTimeDilation { Start = 1, Duration = seconds - 1, targetTimeScale = 0 }] }]
        };
        // Only the path track gets a target; the fade, the words and the time do without.
        director.SetTarget("Path", root);
        return root;
    }

    uint Load(string name = "Feast_Export.asset", bool plays = true) {
        // Loads under an id of its own, so the same name can be under way more than once. "there"
        // is told when it has come and "over" when it has ended.
        uint id = Cutscenes.Apply();
        Cutscenes.Load(id, name, plays, () => told.Add("over"), () => told.Add("there"));
        return id;
    }

    void Usual() {
        // Two frames let the brain settle on its camera before anything is compared.
        App.RunFrames(2);
        Assert.Equal((1, 1f, "World's"), (main.Layers.Bits, Time.Scale, brain.Live?.Name));
        Assert.Empty(shelf.Out);
        // Looks for inactive objects as well, so a cutscene that is merely hidden counts as left
        // behind.
        Assert.Null(Scene.FindObject("Feast", true));
        // No camera may keep the fade over the picture.
        Assert.DoesNotContain(Scene.FindAll<VirtualCamera>(), static c => c.OverlayAlpha > 0);
    }

    [Theory]
    [InlineData(0.5f), InlineData(1.5f), InlineData(3.9f), InlineData(60)]
    public void Whenever_a_cutscene_ends_all_is_as_before(float after) {
        uint id = Load();
        Assert.Equal(PlayStatus.LOADING, Cutscenes.GetStatus(id));
        shelf.Deliver();
        Assert.Equal(PlayStatus.PLAYING, Cutscenes.GetStatus(id));
        // Stops at the chosen time or at the natural end, whichever comes first. The cases lie
        // before the slow motion (0.5), within it (1.5), just before the end (3.9) and beyond the
        // end (60).
        for (float passed = 0; passed < after && Cutscenes.GetStatus(id) == PlayStatus.PLAYING; passed += 0.1f) App.RunFrames(1, 0.1f);
        // The cutscene lasts 4 seconds, so in these cases it still plays and is stopped by hand.
        if (after < 4) {
            Assert.Equal("CutSenceCarma", brain.Live?.Name);
            Assert.NotEqual(0, main.Layers.Bits & UT_Layer.MASK_CUTSCENE);
            // 20 along the path in 4 seconds is 5 a second: at 1.5 seconds the camera stands at
            // about 7.5.
            Assert.Equal(Cutscenes.GetPlayDirector(id)!.Time * 5, brain.Live!.Transform.Position.X, 0.3);
            Assert.Equal(ErrorCode.SUCCESS, Cutscenes.Stop(id));
        }
        Assert.Equal(PlayStatus.FINISHED, Cutscenes.GetStatus(id));
        Assert.Equal(["there", "ShowWord 8"], told.Take(2));
        // The end is told exactly once, whether it came by itself or through Stop.
        Assert.Single(told, "over");
        Assert.Equal("ShowWordEnd", told[^2]);
        Usual();
    }

    [Fact]
    public void Two_at_once_end_apart() {
        uint first = Load(), second = Load();
        shelf.Deliver();
        App.RunFrames(3, 0.1f);
        // After 0.3 seconds each camera should be at about 1.5 on its own path. One that stood
        // still would show that both timelines moved the same objects.
        foreach (uint id in new[] { first, second })
            Assert.InRange(Cutscenes.GetPlayDirector(id)!.SceneObject.GetBelow<VirtualCamera>()!.Transform.Position.X, 0.5f, 3);
        // The end of the first must not take the cutscene layers or the picture from the second;
        // only the last one gives them back.
        Cutscenes.Stop(first);
        App.RunFrames(3, 0.1f);
        Assert.Equal((PlayStatus.FINISHED, PlayStatus.PLAYING, "CutSenceCarma"), (Cutscenes.GetStatus(first), Cutscenes.GetStatus(second), brain.Live?.Name));
        Assert.NotEqual(0, main.Layers.Bits & UT_Layer.MASK_CUTSCENE);
        Cutscenes.Stop(second);
        Usual();
    }

    [Fact]
    public void The_end_of_one_may_begin_the_next_which_is_seen() {
        // The next one is loaded with the other but waits. It is started from within the end
        // callback of the first, while that one is being put away.
        uint next = Load(plays: false), first = Cutscenes.Apply();
        Cutscenes.Load(first, "Feast_Export.asset", true, () => Cutscenes.Play(next), null);
        shelf.Deliver();
        // The limit of 600 frames lets a cutscene that never starts fail the test instead of
        // hanging it.
        for (int i = 0; i < 600 && Cutscenes.GetStatus(next) != PlayStatus.PLAYING; i++) App.RunFrames(1, 0.1f);
        App.RunFrames(1, 0.1f);
        Assert.Equal((PlayStatus.FINISHED, PlayStatus.PLAYING, "CutSenceCarma"), (Cutscenes.GetStatus(first), Cutscenes.GetStatus(next), brain.Live?.Name));
        Cutscenes.Stop(next);
        Usual();
    }

    [Fact]
    public void What_cannot_come_ends_and_what_was_stopped_does_not_come() {
        // The shelf has no maker for this name and answers with null. The cutscene must then end
        // and tell "over", so that whoever waits for it goes on, but never "there".
        uint missing = Load("nothing_Export.asset");
        shelf.Deliver();
        Assert.Equal((PlayStatus.FINISHED, "over"), (Cutscenes.GetStatus(missing), Assert.Single(told)));
        Assert.Contains("nothing_scenenode.prefab", TakeError());
        uint stopped = Load();
        // Stopped while its request is still waiting, so the delivery after it must neither start
        // it nor leave an object behind.
        Cutscenes.Stop(stopped);
        shelf.Deliver();
        Assert.Equal(PlayStatus.FINISHED, Cutscenes.GetStatus(stopped));
        Usual();
    }

    [Fact]
    public void Without_its_film_a_cutscene_goes_on() {
        shelf.Makers["film_scenenode.prefab"] = () => {
            // Just over 1 second, which keeps the clip of the time track at a positive length of
            // 0.01.
            var root = MakeCutscene(1.01);
            var film = new TL_ClipVideo { Start = 0.2, Duration = 0.5, m_iVideoId = 5 };
            root.GetBelow<TimelineDirector>()!.Timeline!.Tracks.Add(new TL_TrackVideo { Name = "Film", Clips = [film] });
            return root;
        };
        uint id = Load("film_Export.asset");
        shelf.Deliver();
        App.RunFrames(30, 0.1f);
        Assert.Equal(PlayStatus.FINISHED, Cutscenes.GetStatus(id));
        // The film is looked up by its id, nothing is found, and that is reported while the
        // timeline runs on to its end.
        Assert.Contains(Errors, static e => e.Contains("视频 id 5"));
        Errors.Clear();
        Usual();
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void It_goes_on_when_others_take_the_channel_of_its_film(bool isStopped) {
        using var env = new LuaEnv();
        // Gives the same film for whatever entry is asked, so the lookup succeeds here and the
        // wait for the file begins.
        LA_LuaBridge.Instance.GetConfigEntry = (_, _) => { var row = env.NewTable(); row.Set("_kVideo", "slow.avi"); return row; };
        var films = VideoManager.Instance;
        films.Init();
        shelf.Makers["film_scenenode.prefab"] = () => {
            var root = MakeCutscene(1.01);
            var film = new TL_ClipVideo { Start = 0.2, Duration = 0.5 };
            root.GetBelow<TimelineDirector>()!.Timeline!.Tracks.Add(new TL_TrackVideo { Name = "Film", Clips = [film] });
            root.GetBelow<TimelineDirector>()!.SetTarget("Film", root);
            return root;
        };
        uint id = Load("film_Export.asset");
        shelf.Deliver();
        App.RunFrames(30, 0.1f);
        // Three seconds have passed in a cutscene of 1.01, yet it is not over: the director is
        // held at its film, whose file never arrives.
        Assert.True(Cutscenes.GetPlayDirector(id)!.IsHeld);
        // The channel is lost either to a stop or to another film. Both must release the held
        // director, for nothing else would.
        if (isStopped) films.Stop(); else films.Play("other.avi", "", () => { }, () => told.Add("other"), false, true);
        App.RunFrames(30, 0.1f);
        Assert.Equal(PlayStatus.FINISHED, Cutscenes.GetStatus(id));
        Usual();
    }

    [Fact]
    public void The_camera_of_the_player_has_its_layers_again_whichever_is_there_by_then() {
        // The first cutscene begins without the player's camera, so there are no layers to
        // remember at that time.
        main.SceneObject.Active = false;
        SceneLayers.Register();
        Assert.Equal(0, new SceneObject("Other").Add<Camera>().Layers.Bits & UT_Layer.MASK_CUTSCENE);       // what was loaded ahead waits unseen
        uint without = Load();
        shelf.Deliver();
        main.SceneObject.Active = true;                 // it comes in the middle of the first
        Cutscenes.Stop(without);
        // A camera that came in the middle must end with the layers that it brought.
        Assert.Equal(1, main.Layers.Bits);
        uint with = Load();
        shelf.Deliver();
        // The reverse case: the camera is inactive when its layers are due back, and Usual looks
        // at them after it has returned.
        main.SceneObject.Active = false;                // and goes before the end of the second
        Cutscenes.Stop(with);
        main.SceneObject.Active = true;
        Usual();
    }

    [Fact]
    public void With_the_scripts_end_all_cutscenes() {
        uint paused = Load(), coming = Load();
        shelf.Deliver();
        App.RunFrames(15, 0.1f);
        // The three are in different states when the scripts end: one paused, one playing and one
        // still loading.
        Cutscenes.Pause(paused);
        uint late = Load();
        Cutscenes.ForgetScripts();
        // Anything that was still asked for would arrive now, and must not bring the last one to
        // life.
        shelf.Deliver();
        foreach (uint id in new[] { paused, coming, late }) Assert.Equal(PlayStatus.FINISHED, Cutscenes.GetStatus(id));
        Usual();
    }

    [Fact]
    public void Scripts_give_the_free_parts_to_models() {
        // Kept inactive until the timeline, the target and the slots are in place, so the
        // components first wake with all of them set.
        var stage = new SceneObject("Stage") { Active = false };
        var director = stage.Add<TimelineDirector>();
        director.PlayOnEnable = false;
        director.Timeline = new() {
            Tracks = [new MotionTrack { Name = "Guest" }, new ActivationTrack { Name = "Hat" }, new MotionTrack { Name = "Host" }],
        };
        // This track has its target already and is therefore not free: binding a model to it is
        // refused below.
        director.SetTarget("Host", stage);
        var place = new SceneObject("Place").Transform;
        place.Position = new(1, 2, 3);
        var parts = stage.Add<TL_SceneDynamicModelChange>();
        parts.m_kSlotBindings = [new() { kTrackName = "Guest", kSlot = place }, new() { kTrackName = "Hat" }, new() { kTrackName = "Host" }];
        stage.Active = true;
        parts.Init();
        // It belongs to another scene than the stage, and must still do so when the stage is gone.
        var guest = new SceneObject("Guest") { Scene = Scene.Persistent };
        // A motion track needs an Animator in the model. Without one the call fails and reports
        // it.
        Assert.False(parts.BindModel(0, guest));
        Assert.Contains("no Animator", TakeError());
        var body = new SceneObject("Body", guest.Transform).Add<Animator>();
        // The same model serves two tracks. Each gets what it works on, the Animator for the
        // motion and the Animator's object for being on or off, and the slot of "Guest" moves the
        // model to its place.
        Assert.True(parts.BindModelByName("Guest", guest) && parts.BindModelByName("Hat", guest));
        Assert.False(parts.BindModelByName("Host", guest));
        Assert.Equal(
            (body, body.SceneObject, place.Position),
            ((Animator)director.GetTarget("Guest")!, (SceneObject)director.GetTarget("Hat")!, guest.Transform.Position));
        director.Play();
        App.RunFrames(2);
        Assert.False(body.SceneObject.Active);          // there is no clip in which it is on
        // The guest is only lent. When the stage is destroyed, it must come loose first and have
        // its body switched on again, or it would go with its parent.
        stage.DestroyNow();
        Assert.True(guest.Alive() && guest.Transform.Parent == null && guest.Scene == Scene.Persistent && body.SceneObject.Active);
    }

    [Fact]
    public void A_rim_is_seen_on_clothes_that_come_late_and_goes_with_its_clip() {
        var stage = new SceneObject("Stage") { Active = false };
        var director = stage.Add<TimelineDirector>();
        director.Timeline = new() { Tracks = [new TL_TrackFresnel { Name = "Rim", Clips = [new TL_ClipFresnel { Start = 1, Duration = 1 }] }] };
        director.SetTarget("Rim", stage);
        stage.Active = true;
        App.RunFrames(3, 0.1f);
        // The coat is added after 0.3 seconds, when the timeline already runs but the clip has not
        // begun.
        var cloth = new Material(Shader.Find("Standard"));
        cloth.SetInt("_Selected", 0);
        new SceneObject("Coat", stage.Transform).Add<RD_Renderer>().m_kMaterials.Add(cloth);
        var lit = new List<int>();
        // Reads first and then runs a second, so the values are from 0.3, 1.3 and 2.3 seconds:
        // before, within and after the clip from 1 to 2.
        for (int i = 0; i < 3; i++) {
            lit.Add(cloth.GetInt("_Selected"));
            App.RunFrames(10, 0.1f);
        }
        Assert.Equal([0, 1, 0], lit);
    }

    /// <summary>Two tracks have the rim of a mount at the same time, and somebody gives it a fire of its own meanwhile.</summary>
    [Fact]
    public void The_last_cutscene_that_lets_go_leaves_the_rim_that_a_figure_has_by_then() {
        var stage = new SceneObject("Stage") { Active = false };
        var director = stage.Add<TimelineDirector>();
        director.Timeline = new() {
            Tracks = [
                new TL_TrackFresnel { Name = "First", Clips = [new TL_ClipFresnel { Start = 1, Duration = 2 }] },
                new TL_TrackFresnel { Name = "Second", Clips = [new TL_ClipFresnel { Start = 2, Duration = 3 }] },
            ]
        };
        director.SetTarget("First", stage);
        director.SetTarget("Second", stage);
        var mount = new SceneObject("Mount", stage.Transform).Add<RD_Renderer>();
        mount.m_kData = new() { partType = RoleModelPartType.Mount };
        var fur = new Material(Shader.Find("Standard"));
        fur.SetInt("_Selected", 0);
        mount.m_kMaterials.Add(fur);
        stage.Active = true;
        // At 2.5 seconds both clips are on, the first from 1 to 3 and the second from 2 to 5.
        App.RunFrames(25, 0.1f);
        mount.SetFireColor(true, 0, new(1, 0, 0));
        // The mount's own colour is accepted but stays hidden while a cutscene has the rim.
        Assert.NotEqual(new(1, 0, 0), fur.GetColour("_SelectedOutColor"));
        // At 3.5 seconds the first clip is over and only the second still has the rim.
        App.RunFrames(10, 0.1f);
        mount.SetFireColor(false, 0, default);
        Assert.Equal(1, fur.GetInt("_Selected"));       // the second one still shows its own
        App.RunFrames(20, 0.1f);
        // At 5.5 seconds both have let go. The fire was taken away meanwhile, so the rim is off;
        // bringing back what was there at some earlier moment could light it again.
        Assert.Equal(0, fur.GetInt("_Selected"));
    }

    [Fact]
    public void A_list_brings_templates_together() {
        const string folder = "Assets/Editor/Resources/ArtRes/Bundle/UI/TimeLine/Binding/";
        // The list names its parts by full paths with capitals, while they are asked for by file
        // name in lower case, as the makers below are called. The first three numbers of the
        // singer's m_kTransform are the position checked at the end.
        shelf.Makers["list.asset"] = () => new TL_Binding {
            m_kTimelineAssetPath = folder + "Song.playable",
            m_kAssets = [
                new() { m_kPrefabPath = folder + "Stage.prefab", m_kPrefabGuid = "stage" },
                new() {
                    m_kPrefabPath = folder + "Singer.prefab", m_kPrefabGuid = "singer", m_iPrefabIndex = 1,
                    m_kTransform = [1, 2, 3, 0, 90, 0, 2, 2, 2],
                },
            ],
            m_kBindings = [new() { m_kKeyTrack = "Singer", m_kBindTargetPrefabGuid = "singer", m_iBindTargetPrefabIndex = 1 }]
        };
        shelf.Makers["song.playable"] = static () => new Timeline {
            Tracks = [new ActivationTrack { Name = "Singer", Clips = [new() { Start = 0.5, Duration = 0.5 }] }],
        };
        // This director comes without a timeline of its own; the one that plays is the song named
        // by the list.
        shelf.Makers["stage.prefab"] = static () => { var editor = new SceneObject("TlEditor"); editor.Add<TimelineDirector>(); return editor; };
        shelf.Makers["singer.prefab"] = static () => new SceneObject("Singer");
        uint id = Cutscenes.Apply();
        bool? isThere = null;
        Cutscenes.LoadBinding(id, "List.asset", found => isThere = found);
        // The list has to arrive before its parts can be asked for, and each Deliver answers only
        // what was asked before it. Four rounds leave enough for the whole chain.
        for (int i = 0; i < 4; i++) shelf.Deliver();
        Assert.True(isThere);
        Assert.True(Cutscenes.InstantiateAsset(id, true, () => told.Add("over")));
        App.RunFrames(2, 0.1f);
        // At 0.2 seconds the singer exists but is switched off, as its clip runs from 0.5 to 1.
        // After four more frames, at 0.6, it is found.
        Assert.Null(Scene.FindObject("Singer"));
        App.RunFrames(4, 0.1f);
        Assert.Equal(new(1, 2, 3), Scene.FindObject("Singer")!.Transform.Position);
        App.RunFrames(10, 0.1f);
        // Loading by a list answers through its own callback, so the end is the only thing told.
        Assert.Equal("over", Assert.Single(told));
        Usual();
    }
}
