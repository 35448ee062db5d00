using System.Numerics;
using Client.Base;
using Client.Content;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Sounds;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Tools;

/// <summary>Looks at a streamed world from several places at once. The keys stand in <see cref="OnUpdate"/>.</summary>
public sealed partial class WorldStreamTest : Component {
    const string Picture = "lm_sc_alb2trea_001_0_1_1_0_0.png";

    LevelStreaming? _levelStreaming;
    readonly List<long> _testResIds = [];
    readonly List<StreamingWorldView> views = [];       // those that it has made, also if they are gone

    static WorldStreamFacade Facade => WorldStreamFacade.Instance;

    /// <summary>Metres round each eye within which even the smallest things are there, and more for larger ones; 0 leaves them as they are.</summary>
    [Stored] public float Range { get; set; }

    /// <summary>The first is the camera.</summary>
    public int Eyes => Facade.NumViews;
    public Vector3 PlaceOf(int eye) => Facade.GetViewByIndex(eye)?.GetViewPosition() ?? default;
    /// <summary>Metres round an eye within which even small things are there.</summary>
    public float RangeOf(int eye) => Facade.GetViewByIndex(eye)?.GetLayerViewRange(0) ?? 0;
    public int Loaded => Facade.World is { IsInitialized: true } world ? world.CollectSectorStats.Loaded : 0;

    /// <summary>One that goes with something.</summary>
    public void AddEye(Transform with) => AddView(false, () => with.Alive() ? with.Position : default);

    protected override void OnCreated() {
        if (Camera.Main == null) {
            var eye = new SceneObject("Main Camera") { Tag = "MainCamera" };
            eye.Transform.Position = new(0, 0, -10);
            eye.Add<Camera>();
            eye.Add<SoundListener>();
            eye.Add<FreeFlight>();
        }
        SceneObject.Add<CoroutineManager>();
        NewResourceManager.Instance.Init();
        ResMgr.Instance.Init(new VexaResManagerImpl());
        _levelStreaming = Scene.Find<LevelStreaming>(true);
        AddView(true, static () => Camera.Main?.Transform.Position ?? default);
    }

    void AddView(bool isMain, Func<Vector3> place) {
        var view = Facade.CreateView(isMain);
        view.ViewPositionFunc = place;
        if (Range > 0) view.ViewRangeScale = Range / view.GetLayerViewRange(0);
        views.Add(view);
    }

    protected override void OnUpdate() {
        NewResourceManager.Instance.Update(Time.RealDelta);
        if (Input.WentDown(Key.Digit0)) Facade.ChangeQuality(0);
        if (Input.WentDown(Key.Digit1)) Facade.ChangeQuality(1);
        if (Input.WentDown(Key.Digit2)) Facade.ChangeQuality(2);
        if (Input.WentDown(Key.Equal) && Facade.MainView?.GetViewPosition() is { } here) AddView(false, () => here);
        if (Input.WentDown(Key.Minus) && Facade.NumViews > 1) Facade.DestroyView(Facade.GetViewByIndex(Facade.NumViews - 1)!);
        if (Input.WentDown(Key.Enter)) VexaResStatistics.DumpResourceReferences();
        if (Input.WentDown(Key.Home) && _levelStreaming.Alive()) _levelStreaming.SceneObject.Active = true;
        if (Input.WentDown(Key.End) && _levelStreaming.Alive()) _levelStreaming.SceneObject.Active = false;
        if (Input.WentDown(Key.J)) _testResIds.Add(NewResourceManager.Instance.AsyncLoadAsset(Picture, static _ => Log.Info("ResoruceLoaded:1")).HandleId);
        if (Input.WentDown(Key.K)) GiveBack();
    }

    void GiveBack() {
        foreach (long id in _testResIds) NewResourceManager.Instance.DisposeHandle(id);
        _testResIds.Clear();
    }

    protected override void OnDestroyed() {
        GiveBack();
        foreach (var view in views) Facade.DestroyView(view);
    }
}
