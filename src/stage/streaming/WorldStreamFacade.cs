using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>
/// Where the game meets the streaming of its world. It has the views and the quality, which outlast any scene, and one
/// world at a time: further scenes that stream wait their turn. Main thread only.
/// </summary>
public sealed class WorldStreamFacade {
    static readonly float[] DefaultLayerViews = [35, 35, 45, 55, 65];

    readonly List<StreamingWorldView> _streamingWorldViews = [];
    readonly List<float> _viewRangeOverrides = [];
    readonly List<LevelStreaming> LevelStreamingQueue = [];
    bool _forceNextUpdate;
    int busy;                                           // sectors are being gone through, or scripts told that all are there
    Scene? leaving;

    WorldStreamFacade() { }

    public static WorldStreamFacade Instance { get; } = new();

    /// <summary>For new worlds: they do without what some devices can't.</summary>
    public bool CompatibleMode { get; set; }
    public int Quality { get; private set; }
    /// <summary>The set of stored light that worlds have; their first when they have none of that name.</summary>
    public string LightName { get; private set; } = "";
    /// <summary>The newest main view, else the newest view.</summary>
    public StreamingWorldView? MainView { get; private set; }
    public StreamingWorld? World { get; private set; }
    public event Action<StreamingWorld, StreamingWorld.EWorldState>? OnWorldStateChanged;

    public List<StreamingWorldView> AllViews => _streamingWorldViews;
    public int NumViews => _streamingWorldViews.Count;
    public int NumQualities => World?.NumQuality ?? 0;

    // ---- views ----

    public StreamingWorldView CreateView(bool isMainView) {
        var view = CreateDefaultWorldView(isMainView);
        _streamingWorldViews.Add(view);
        World?.AddView(view);
        ViewsChanged();
        return view;
    }

    /// <summary>A view that nobody follows yet.</summary>
    public StreamingWorldView CreateDefaultWorldView(bool isMainView) => new(isMainView) {
        ViewPositionFunc = DefaultViewPositionFunc,
        LayerSettings = Array.ConvertAll(DefaultLayerViews, static range =>
            new LayerSettings { IsActive = true, ViewRange = range, UnloadScaleBias = new(1.2f, 0) })
    };

    public static Vector3 DefaultViewPositionFunc() => Camera.Main?.Transform.Position ?? default;

    public void DestroyView(StreamingWorldView view) {
        _streamingWorldViews.Remove(view);
        World?.RemoveView(view);
        ViewsChanged();
    }

    /// <summary>The world that is there keeps what it knows of them.</summary>
    public void RemoveAllViews() {
        _streamingWorldViews.Clear();
        ViewsChanged();
    }

    public StreamingWorldView? GetViewByIndex(int index) => (uint)index < (uint)NumViews ? _streamingWorldViews[index] : null;
    public Vector3 GetAnyViewPosition() => NumViews > 0 ? _streamingWorldViews[0].GetViewPosition() : DefaultViewPositionFunc();

    /// <summary>Tells where a view is; once that has gone, where the one is that leads.</summary>
    internal Func<Vector3> Follow(StreamingWorldView view) => () => (_streamingWorldViews.Contains(view) ? view : MainView ?? view).GetViewPosition();

    public void ForceNextUpdate() => _forceNextUpdate = true;

    public void ResetAllViewPositions() {
        foreach (var view in _streamingWorldViews) view.prevPosition = null;
        _forceNextUpdate = true;
    }

    void ViewsChanged() {
        _forceNextUpdate = true;
        MainView = _streamingWorldViews.FindLast(static view => view.IsMainView) ?? _streamingWorldViews.LastOrDefault();
        WorldViews.PlayerPlace = MainView is { } view ? view.GetViewPosition : null;
    }

    // ---- every frame ----

    /// <summary>By the component of a world in each frame, and with force by whoever has changed what views see.</summary>
    public void LateUpdate(bool forceUpdate, StreamingWorld? invokeWorld) {
        LevelStreamingLoadingMark.RodavadEzovReportWait();
        if (World is not { } world || !forceUpdate && invokeWorld != world) return;
        if (busy > 0) {
            _forceNextUpdate |= forceUpdate;
            return;
        }
        bool isForced = forceUpdate || _forceNextUpdate;
        if (world.IsInitialized) _forceNextUpdate = false;
        busy++;
        try { world.LateUpdate(isForced); } finally { busy--; }
    }

    /// <summary>Updates that are asked for meanwhile wait for the next frame.</summary>
    internal void WhileBusy(Action action) {
        busy++;
        try { action.Tell(); } finally { busy--; }
    }

    // ---- scenes ----

    public void EnterScene(LevelStreaming levelStreaming) {
        string scene = levelStreaming.SceneName;
        string previous = World is { } before ? $"set state={before.worldState} sceneAlive={WSDiag.YN(before.LevelStreaming.Alive())}" : "null";
        WSDiag.Log($"EnterScene scene={scene} prevWorld={previous} queue={LevelStreamingQueue.Count}");
        DetachStaleWorld();
        if (World != null) {
            WSDiag.Log($"EnterScene queued scene={scene} behind state={World.worldState}");
            if (!LevelStreamingQueue.Contains(levelStreaming)) LevelStreamingQueue.Add(levelStreaming);
            return;
        }
        WSDiag.BeginScene(scene);
        OverrideViewRange(levelStreaming.SceneObject.Scene);
        var world = World = levelStreaming.World = new(levelStreaming, CompatibleMode);
        world.OnWorldStateChanged += WorldStateChangedCallback;
        world.ChangeQuality(Quality);
        world.Init();
        _forceNextUpdate = true;
        StreamingLog.Log("[WorldStream] EndEnterScene:" + scene, LogLevel.Debug, true);
        LevelStreamingLoadingMark.RodavadEzovConfigProbe("enter");
    }

    // Its scene went without a word, or somebody else has disposed it.
    void DetachStaleWorld() {
        if (World is not { } world || world.worldState != StreamingWorld.EWorldState.Disposed && world.LevelStreaming.Alive()) return;
        StreamingLog.Log($"[WorldStream] EnterScene: dropping stale world (state={world.worldState})", LogLevel.Error);
        if (world.worldState != StreamingWorld.EWorldState.Disposed) WorldStreamTeardown.Step(world.Dispose, "stale world", "StreamingWorld.Dispose");
        Detach(world);
    }

    void Detach(StreamingWorld world) {
        world.OnWorldStateChanged -= WorldStateChangedCallback;
        if (world.LevelStreaming.World == world) world.LevelStreaming.World = null;
        if (World == world) World = null;
    }

    public void LeaveScene(LevelStreaming levelStreaming) {
        if (LevelStreamingQueue.Remove(levelStreaming)) return;
        string scene = levelStreaming.SceneName;
        if (levelStreaming.World is not { } world) {
            WSDiag.Log("LeaveScene no world scene=" + scene);
            return;
        }
        string shown = World == world ? "same" : World == null ? "null" : "other";
        WSDiag.Log($"LeaveScene begin scene={scene} facadeWorld={shown} lsWorld=set {world.DiagSummary()} queue={LevelStreamingQueue.Count}");
        if (world.worldState != StreamingWorld.EWorldState.Disposed) {
            WorldStreamTeardown.Step(world.Dispose, scene, "StreamingWorld.Dispose");
            StreamingLog.Log("[WorldStream] EndLeaveScene:" + scene, LogLevel.Debug, true);
        }
        LevelStreaming? next = null;
        if (World == world) {
            ResetAllViewPositions();
            LevelStreamingQueue.RemoveAll(static waiting => !waiting.Alive());
            next = LevelStreamingQueue.FirstOrDefault();
            if (next != null) LevelStreamingQueue.RemoveAt(0);
        }
        Detach(world);
        _viewRangeOverrides.Clear();
        shown = World == null ? "null" : "set";
        string own = levelStreaming.World == null ? "null" : "set";
        WSDiag.Log($"LeaveScene end scene={scene} facadeWorld={shown} lsWorld={own} {world.DiagSummary()} queue={LevelStreamingQueue.Count}");
        WSDiag.FlushSummary();
        if (next == null) {
            if (World == null) LightName = "";          // chosen for this one and what followed at once
            return;
        }
        leaving = levelStreaming.SceneObject.Scene;
        try { EnterScene(next); } finally { leaving = null; }
    }

    void WorldStateChangedCallback(StreamingWorld world, StreamingWorld.EWorldState state) => OnWorldStateChanged.Tell(world, state);

    // ---- quality, and how far one sees ----

    /// <summary>For the world that is there, and those that come. False when this one has no such set.</summary>
    public bool ChangeLight(string name) {
        LightName = name;
        return World?.ChangeLight(name) ?? false;
    }

    public void ChangeQuality(int id) {
        if (id < 0) return;
        Quality = id;
        World?.ChangeQuality(id);
    }

    // What the scene itself says comes first; what is about to go has no say.
    void OverrideViewRange(Scene? scene) {
        _viewRangeOverrides.Clear();
        var configs = Scene.FindAll<StreamingViewOverrideConfig>();
        var config = configs.Find(found => found.SceneObject.Scene == scene) ?? configs.Find(found => found.SceneObject.Scene != leaving);
        foreach (var entry in config?.StreamingViewOverrides ?? []) _viewRangeOverrides.Add(entry.ViewDistance);
        ApplyViewRangeOverides();
    }

    void ApplyViewRangeOverides() { foreach (var view in _streamingWorldViews) if (view.IsMainView) ApplyViewRangeOverrides(view); }

    void ApplyViewRangeOverrides(StreamingWorldView view) {
        for (int i = 0; i < view.NumLayers; i++)
            if (i < _viewRangeOverrides.Count && _viewRangeOverrides[i] > 0) view.LayerSettings[i].ViewRangeOverride = _viewRangeOverrides[i];
            else view.LayerSettings[i].ClearViewRangeOverride();
    }
}
