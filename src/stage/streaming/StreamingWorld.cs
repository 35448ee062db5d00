/*
 * Keeps the sectors of one scene loaded around the views, from start to teardown. Init starts the
 * SubsceneManager, whose callback stores the level data and registers this world for quality; that
 * registration leads to Begin, which sets up light, layers and the first sectors and then reports
 * Initialized. From then on LateUpdate runs a sector pass when a view is outdated or the caller
 * forces one, and lets the managers work. Callbacks queued for a pass become loading marks once
 * the layers have updated. Outside code can dispose the world in the middle of a step, which is
 * why the state is checked again and managers are read as nullable.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Format;
using Vexmoor;
using Vexmoor.CustomScene.Runtime;
using Vexmoor.CustomScene.Runtime.ResourceManagement;
using Vexmoor.TerrainColliderBake;

namespace Client.Stage;

/// <summary>
/// One scene that streams: what its level has near any of the views is there, the rest isn't. Only when a view has moved on
/// a little is that worked out anew. Main thread only.
/// </summary>
public sealed partial class StreamingWorld : IDisposable, IQualityListener {
    /// <summary>
    /// Init sets Initializing, the end of Begin sets Initialized, and Fail sets Failed. LateUpdate
    /// does nothing in any state but Initialized.
    /// </summary>
    public enum EWorldState { NotInitialized, Initializing, Initialized, Disposed, Failed }

    /// <summary>
    /// Trees in the level data from index 5 on get no layer.
    /// </summary>
    const int MostLayers = 5;
    const double updateDistance = 5;                    // metres that a view goes before sectors are worked out anew

    readonly List<StreamingWorldView> _views = [];
    /// <summary>
    /// Kept so that Dispose can end those still open; finished ones are dropped when the next mark
    /// is made.
    /// </summary>
    readonly List<LevelStreamingLoadingMark> marks = [];
    readonly Queue<Action> waiting = [];                // for what the next look at the sectors begins
    /// <summary>
    /// Null until CreateLayers and again after Dispose. An entry is null where the level has no
    /// valid tree for that layer.
    /// </summary>
    StreamingWorldLayer?[]? _levelStreamingLayers;
    LevelStreamingData _levelStreamingData;
    /// <summary>
    /// Asks for a sector pass even if no view has moved; it stays set until a pass has had at least
    /// one view.
    /// </summary>
    bool _viewDirty;

    public StreamingWorld(LevelStreaming levelStreaming, bool compatibleMode) {
        (LevelStreaming, SceneName) = (levelStreaming, levelStreaming.SceneName);
        QualityManager = new();
        SubsceneManager = new(SceneName, QualityManager, compatibleMode);
        // The last position is stored on the view itself, so one left by another world could make
        // the view look unmoved here. Resetting it makes each view count as new.
        SyncViewsFromFacade(true);
    }

    public QualityManager QualityManager { get; }
    /// <summary>The component that this world is for; its scene may have gone.</summary>
    public LevelStreaming LevelStreaming { get; }
    /// <summary>Everything that comes with sectors hangs below it.</summary>
    public Transform? StreamingRoot { get; private set; }
    /// <summary>None once this is disposed.</summary>
    public SubsceneManager? SubsceneManager { get; private set; }
    public TerrainLightmapManager? TerrainLightmapManager { get; private set; }
    /// <summary>
    /// Null until a main view, a terrain with its height map and a usable config are all there;
    /// LateUpdate tries again each frame.
    /// </summary>
    public TerrainColliderManager? TerrainColliderManager { get; private set; }
    public bool CompatibleMode { get; set; }
    public EWorldState worldState { get; private set; }
    public event Action<StreamingWorld, EWorldState>? OnWorldStateChanged;

    public bool IsInitialized => worldState == EWorldState.Initialized;
    /// <summary>
    /// The list itself, not a copy: layers walk it during a pass.
    /// </summary>
    public List<StreamingWorldView> AllViews => _views;
    public int NumQuality => LevelStreaming.Alive() ? LevelStreaming.NumLightmapSet : 0;
    /// <summary>-1 before the first quality is there.</summary>
    public int LightmapSet => QualityManager.Quality;
    internal string SceneName { get; }

    // ---- the start ----

    public void Init() {
        // The root goes into the scene of the component, and it exists before listeners hear of
        // Initializing.
        StreamingRoot = new SceneObject("StreamingRoot") { Scene = LevelStreaming.SceneObject.Scene }.Transform;
        SetState(EWorldState.Initializing);
        string core = StreamFileHelper.GetCoreFileName(SceneName), resources = StreamFileHelper.GetMainResourcesFileName(SceneName);
        // The state is already Initializing here, so the start also works if the callback comes
        // before this call returns.
        SubsceneManager?.Initialize(core, resources, InitStreamingInfoCallback, this);
    }

    void InitStreamingInfoCallback(bool result, object? world) {
        if (result) {
            _levelStreamingData = SubsceneManager!.LevelStreamingData;
            // Registering carries the start on through OnQualityListenerRegistered, so the level
            // data has to be stored before it.
            QualityManager.RegisterQualityListener(this);
            return;
        }
        Fail("Initialize SubsceneManager failed");
    }

    void Fail(string why) {
        // The state changes first, so a waiting callback that looks at the world finds it failed.
        SetState(EWorldState.Failed);
        StreamingLog.Log(why, LogLevel.Error);
        while (waiting.TryDequeue(out var callback)) WorldStreamFacade.Instance.WhileBusy(callback);        // nothing will come
    }

    void SetState(EWorldState state) {
        // Set before the event, so handlers read the new state. A handler may also dispose the
        // world, so callers can't count on the state staying as they set it.
        worldState = state;
        OnWorldStateChanged.Tell(this, state);
    }

    void CreateLayers() {
        var layers = _levelStreamingLayers = new StreamingWorldLayer?[MostLayers];
        // The array stays full of nulls and Begin goes on, so the world has no sectors but still
        // gets to Initialized.
        if (!_levelStreamingData.IsValid) {
            StreamingLog.Log("Load LevelStreamingData failed", LogLevel.Error);
            return;
        }
        for (int i = 0; i < MostLayers; i++) if (GetBvhTreeData(i).IsValid) layers[i] = new(this, i);
        // A second loop, because entering loads sectors, and what wakes with them can already look
        // up the other layers.
        foreach (var layer in layers) layer?.EnterScene();
    }

    // ---- every frame ----

    public void LateUpdate(bool forceUpdate) {
        if (!IsInitialized) return;
        if (forceUpdate || IsAnyViewOutdated()) UpdateSectorLoading();
        // Comes after the sector pass and before the managers' updates, so colliders made now are
        // updated in this same frame.
        InitializeTerrainColliderManager();
        FollowLight();
        TerrainLightmapManager?.Update();
        SubsceneManager?.Update();
        TerrainColliderManager?.Update();
        TryLogLateUpdateDebugInfo();
    }

    bool IsAnyViewOutdated() {
        if (_viewDirty) return true;
        // Without views of its own the world looks to the facade, and a view found there calls for
        // a pass at once.
        if (_views.Count == 0) {
            if (WorldStreamFacade.Instance.NumViews == 0) return false;
            SyncViewsFromFacade(false);
            return true;
        }
        // Squares are compared: a move of (3, 0, 4) gives 25, which is not more than 5 * 5, while
        // (3, 1, 4) gives 26 and starts a pass. A view without a last position always does.
        foreach (var view in _views)
            if (view.prevPosition is not { } before || updateDistance * updateDistance < Vector3.DistanceSquared(before, view.GetViewPosition())) return true;
        return false;
    }

    void UpdateSectorLoading() {
        // If two callbacks wait and a third is queued while the layers update, two are taken and
        // the third stays. During the start the count is 0, so callbacks stay queued through
        // Begin's own pass.
        int asked = IsInitialized ? waiting.Count : 0;  // who asks meanwhile means the next time
        SyncViewsFromFacade(false);
        foreach (var view in _views) view.prevPosition = view.GetViewPosition();        // before anybody hears of what goes, and moves on
        foreach (var layer in _levelStreamingLayers ?? []) layer?.Update();
        // Has to follow the sync above, which sets the flag whenever the facade has views. The
        // marks come after the layers' update because they cover the loaders that exist at that
        // moment.
        if (_views.Count > 0) _viewDirty = false;
        while (asked-- > 0 && waiting.TryDequeue(out var callback)) CreateLeveStreamingLoadingMark(callback);
    }

    // As soon as there is a ground.
    void InitializeTerrainColliderManager() {
        // Each condition that isn't met yet just ends the attempt; the next frame tries again.
        if (TerrainColliderManager != null || WorldStreamFacade.Instance.MainView is not { } view) return;
        if (SubsceneManager?.GPUDrivenTerrainManager is not { TerrainCount: > 0 } terrains) return;
        if (LevelStreaming.streamingColliderConfig is not { enable: true, terrainSize: { X: > 0, Y: > 0 } } config) return;
        if (terrains.componentControllerList[0].GetTerrainBase()?.GetTextureFromMaterial("_HeightMap") is not { Width: > 1, Height: > 1 } heights) return;
        // One bad number replaces all three: 8 regions of 0 x 17 pixels become 5 of 17 x 17. They
        // are written back into the config itself, so later readers of it see the usual ones too.
        if (config.patchSize < 1 || config.gridPixelSizeX < 1 || config.gridPixelSizeZ < 1) {
            string wanted = $"{config.patchSize} regions of {config.gridPixelSizeX} x {config.gridPixelSizeZ} pixels";
            Log.Error($"\"{LevelStreaming.SceneObject.Name}\" wants {wanted} to stand on: it gets the usual ones");
            var usual = new StreamingTerrainColliderConfig();
            (config.patchSize, config.gridPixelSizeX, config.gridPixelSizeZ) = (usual.patchSize, usual.gridPixelSizeX, usual.gridPixelSizeZ);
        }
        var context = new ColliderBakeContext {
            PositionOffset = config.terrainPositionOffset, TerrainSize = config.terrainSize, TerrainHeight = config.terrainHeight, PatchSize = config.patchSize,
            GridPixelSizeX = config.gridPixelSizeX, GridPixelSizeZ = config.gridPixelSizeZ, ColliderLayerMask = config.Layer,
            HeightMapWidth = heights.Width, HeightMapHeight = heights.Height, OnGetCenterPosition = WorldStreamFacade.Instance.Follow(view)
        };
        context.SyncComputeShader();
        TerrainColliderManager = new(context);
        TerrainColliderManager.SetBakeMode(config.bakeMode);
        TerrainColliderManager.SetHeightMap(heights, mayTake: true);
        if (Gpu.IsPresent) heights.DropPixels();        // where the card makes the ground, too, nobody reads them
    }

    // ---- views ----

    public void AddView(StreamingWorldView view) {
        // A view listed twice would be walked twice in each pass, and RemoveView would take out
        // only one of them.
        if (!_views.Contains(view)) _views.Add(view);
        _viewDirty = true;
    }

    public void RemoveView(StreamingWorldView view) {
        // Sectors that only this view held go at the next pass. The facade must have dropped the
        // view by then, or the sync takes it in again.
        _views.Remove(view);
        _viewDirty = true;
    }

    /// <summary>Takes over the views that it doesn't know yet; with reset, all of them count as new.</summary>
    public void SyncViewsFromFacade(bool resetPrevPosition) {
        // Only adds: a view that the facade no longer has stays here until RemoveView.
        var views = WorldStreamFacade.Instance.AllViews;
        foreach (var view in views) {
            if (!_views.Contains(view)) _views.Add(view);
            if (resetPrevPosition) view.prevPosition = null;
        }
        // Set even when no view was new, so a caller that has just done a pass must clear it
        // afterwards.
        if (views.Count > 0 || resetPrevPosition) _viewDirty = true;
    }

    // ---- what the level has ----

    /// <summary>An empty record when there is no such sector.</summary>
    public SectorData GetSectorData(int sectorIndex) =>
        _levelStreamingData.IsValid && (uint)sectorIndex < (uint)_levelStreamingData.Sectors.Count ? _levelStreamingData.Sectors[sectorIndex] : default;

    /// <summary>Not valid when there is no such layer.</summary>
    public BvhTreeData GetBvhTreeData(int layer) =>
        _levelStreamingData.IsValid && (uint)layer < (uint)_levelStreamingData.Bvh.Count ? _levelStreamingData.Bvh[layer] : default;

    /// <summary>
    /// The cast turns a negative index into a huge one, so a single comparison covers both ends.
    /// Null also stands for a layer without a tree.
    /// </summary>
    public StreamingWorldLayer? GetLevelStreamingLayer(int index) =>
        _levelStreamingLayers is { } layers && (uint)index < (uint)layers.Length ? layers[index] : null;

    /// <summary>
    /// Appends to the list without clearing it.
    /// </summary>
    public void GetAllSectorLoaders(List<LevelStreamingSectorLoader> list) {
        foreach (var layer in _levelStreamingLayers ?? []) if (layer != null) list.AddRange(layer.SectorLoaders.Values);
    }

    /// <summary>Calls back once all sectors are there that the views want now; maybe before this returns.</summary>
    public LevelStreamingLoadingMark CreateLeveStreamingLoadingMark(Action callback) {
        var mark = new LevelStreamingLoadingMark();
        marks.RemoveAll(static old => old.IsComplete);
        marks.Add(mark);
        // Subscribed before the sectors are added, since the mark may complete while they are.
        mark.OnComplete += callback;
        var all = new List<LevelStreamingSectorLoader>();
        GetAllSectorLoaders(all);
        mark.AddSectors(all);
        WSDiag.Log($"mark created loaders={all.Count}");
        return mark;
    }

    /// <summary>The same for the sectors that the views will want at the next update, the first one if the world is still starting.</summary>
    internal void MarkNextUpdate(Action callback) => waiting.Enqueue(callback);

    // ---- quality ----

    public void ChangeQuality(int quality) => QualityManager.ChangeQuality(quality);

    /// <summary>The light for a quality, unless one was chosen by name. The last set stands for all that the scene doesn't have.</summary>
    internal int LightmapSetFor(int quality) => chosenLight >= 0 ? chosenLight : NumQuality > 0 ? Math.Min(quality, NumQuality - 1) : quality;

    /// <summary>
    /// With 3 sets, quality 5 gives set 2. Null comes back when the scene has no sets, when the
    /// quality is negative, or when the light chosen by name has an index past the scene's own
    /// sets.
    /// </summary>
    LevelSteamingLightmapSet? Lightmaps(int quality) =>
        LightmapSetFor(quality) is >= 0 and var set && set < NumQuality ? LevelStreaming.lightmapSets![set] : null;

    public SubsceneResourceGroup GetQualityResources(int quality) {
        var group = new SubsceneResourceGroup();
        if (Lightmaps(quality) is not { lightmaps: { } names } set) return group;
        // Lower case here has to match the lookups in ApplyLightmaps, or the loaded textures
        // aren't found.
        foreach (string name in names) group.AddResource(name?.ToLowerInvariant(), EVexaResType.Texture);
        for (int i = 0; i < names.Length; i++) group.AddResource(ShadowMask(set, i), EVexaResType.Texture);
        return group;
    }

    /// <summary>
    /// There may be fewer masks than lightmaps: with 4 lightmaps and 2 masks, indices 2 and 3 give
    /// null.
    /// </summary>
    static string? ShadowMask(LevelSteamingLightmapSet set, int index) =>
        index < (set.shadowMasks?.Length ?? 0) ? set.shadowMasks![index]?.ToLowerInvariant() : null;

    // The last step of the start. What it reads wasn't checked as a whole.
    public void OnQualityListenerRegistered(int quality, SubsceneResourceGroup? group) {
        try {
            Begin(quality, group);
        } catch (Exception e) when (worldState == EWorldState.Initializing) {
            Fail($"{StreamFileHelper.GetCoreFileName(SceneName)} is damaged: {e.Message}");
        }
    }

    void Begin(int quality, SubsceneResourceGroup? group) {
        SubsceneManager!.InitializeGrassManager();
        // Before the quality is applied, because the light chosen here overrides the set for the
        // quality, and it may supply the terrain sets read further down.
        BeginLight();
        ApplyQualityResources(quality, group);
        CreateLayers();
        if (worldState == EWorldState.Disposed) return;             // by an object that came alive with its sector
        if (LevelStreaming.terrainLightmapSets.terrainLightmapInfo is { Length: > 0 }) {
            TerrainLightmapManager = new(LevelStreaming.terrainLightmapSets);
            // Registered before the first light is applied, so that the grass and the ground don't
            // miss it.
            RegisterTerrainLightmapUpdataAction(TerrainLightmapManager);
            // ApplyQualityResources above found no manager yet and left the ground out, so it is
            // done here.
            ApplyTerrainLight(quality);
        }
        // Besides looking at the sectors again, this pass records where the views are, from which
        // LateUpdate measures their moves.
        UpdateSectorLoading();
        if (worldState != EWorldState.Disposed) SetState(EWorldState.Initialized);
    }

    public void ApplyQualityResources(int quality, SubsceneResourceGroup? group) {
        var set = Lightmaps(quality);
        if (set is { } lightmaps) ApplyLightmaps(lightmaps, group);
        // Runs without a set, too: the probes stored with the level then stand in for those of the
        // scene.
        ApplyStoredLight(quality, set?.lightProbes);
    }

    static void ApplyLightmaps(LevelSteamingLightmapSet set, SubsceneResourceGroup? group) {
        set.lightBakeInfo.Apply();
        var lightmaps = new List<Lightmap>();
        for (int i = 0; i < (set.lightmaps?.Length ?? 0); i++) {
            var colour = group?.GetResource(set.lightmaps![i]?.ToLowerInvariant()) as Texture2D;
            var shadowMask = group?.GetResource(ShadowMask(set, i)) as Texture2D;
            // Added even when a texture is missing, so that later lightmaps keep their index.
            lightmaps.Add(new() { Colour = colour, ShadowMask = shadowMask });
        }
        SceneEnvironment.Current.Lightmaps = lightmaps;
    }

    // The ground may have fewer sets than things have.
    void ApplyTerrainLight(int quality) {
        // A ground with 2 sets gets set 1 when things use set 3.
        if (TerrainLightmapManager is { } manager) manager.ApplyLightMap(Math.Min(LightmapSetFor(quality), manager.LightmapSetCount - 1));
    }

    // The fine light near the player, and the coarse one of everything: for the grass, then for the ground.
    void RegisterTerrainLightmapUpdataAction(TerrainLightmapManager manager) {
        manager.RegisterPartLightmapUpdated(UpdateHighResTerrainGrassLightmap);
        manager.RegisterPartLightmapUpdated(UpdateHighResGPUDrivenTerrainLightmap);
        manager.RegisterFullLightmapUpdated(UpdateLowResTerrainGrassLightmap);
        manager.RegisterFullLightmapUpdated(UpdateLowResGPUDrivenTerrainLightmap);
    }

    void UpdateHighResTerrainGrassLightmap(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset, Vector4 loadedArea) =>
        SubsceneManager?.GrassRenderer?.UpdateHighResLightmaps(lightmap, shadowMask, scaleOffset, loadedArea);

    void UpdateHighResGPUDrivenTerrainLightmap(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset, Vector4 loadedArea) {
        if (SubsceneManager?.GPUDrivenTerrainManager is not { TerrainCount: > 0 } terrains) return;
        // Light goes to the first terrain in the list, addressed by its name.
        string name = terrains.componentControllerList[0].terrainAsset.terrainName;
        terrains.SetTerrainHighResLightmapAndShadowSDF(name, lightmap as Texture2D, scaleOffset, shadowMask as Texture2D, loadedArea);
    }

    /// <summary>
    /// The loaded area isn't passed on: this light covers the whole ground.
    /// </summary>
    void UpdateLowResTerrainGrassLightmap(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset, Vector4 loadedArea) =>
        SubsceneManager?.GrassRenderer?.UpdateLightmaps(lightmap, shadowMask, scaleOffset);

    void UpdateLowResGPUDrivenTerrainLightmap(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset, Vector4 loadedArea) {
        if (SubsceneManager?.GPUDrivenTerrainManager is { TerrainCount: > 0 } terrains)
            terrains.SetTerrainLightmapAndShadowSDF(terrains.componentControllerList[0].terrainAsset.terrainName, lightmap, scaleOffset, shadowMask);
    }

    // ---- the end ----

    public void Dispose() {
        if (worldState == EWorldState.Disposed) {
            StreamingLog.Log("StreamingWorld object is already disposed", LogLevel.Error);
            return;
        }
        string where = LevelStreaming.Alive() ? SceneName : "?";
        int failures = 0;
        foreach (var mark in marks) mark.Dispose();     // whoever waits must not hear that all is there
        marks.Clear();
        waiting.Clear();
        // Layers go while the managers are still in place. DisposeFailures is read after the step
        // because the layer sets it in its Dispose: two loaders that failed add 2 even if the step
        // itself went well.
        foreach (var layer in _levelStreamingLayers ?? [])
            if (layer != null) failures += Step(layer.Dispose, "StreamingWorldLayer.Dispose") + layer.DisposeFailures;
        _levelStreamingLayers = null;
        failures += Step(() => {
            QualityManager.UnregisterQualityListener(this);
            QualityManager.Dispose();
        }, "QualityManager");
        // The properties are emptied before anything in them is disposed, so a callback that
        // arrives during the teardown finds null instead of a half-ended manager.
        var (subscenes, lightmaps, colliders) = (SubsceneManager, TerrainLightmapManager, TerrainColliderManager);
        (SubsceneManager, TerrainLightmapManager, TerrainColliderManager, _levelStreamingData) = (null, null, null, default);
        if (subscenes != null) failures += Step(subscenes.Dispose, "SubsceneManager.Dispose");
        if (StreamingRoot.Alive()) failures += Step(() => StreamingRoot.SceneObject.Destroy(), "Destroy StreamingRoot");
        if (lightmaps != null) failures += Step(lightmaps.Dispose, "TerrainLightmapManager.Dispose");
        if (sunlight != null) failures += Step(sunlight.Dispose, "StoredSunlight.Dispose");
        RemoveProbes();
        if (colliders != null) failures += Step(colliders.Dispose, "TerrainColliderManager.Dispose");
        // Told last, when the managers are gone; a handler that fails is counted like any other
        // step.
        failures += Step(() => SetState(EWorldState.Disposed), "OnWorldStateChanged");
        if (failures > 0) StreamingLog.Log($"[WorldStream] world {where} disposed with {failures} teardown failure(s)", LogLevel.Error);

        int Step(Action action, string what) => WorldStreamTeardown.Step(action, where, what);
    }
}
