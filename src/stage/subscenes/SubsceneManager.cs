using Engine;
using Engine.Assets;
using Format;
using Vexmoor.Base;
using Vexmoor.CustomScene.Runtime.Grass;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>
/// The static pieces of one streamed world. Whoever streams says which pieces to load and unload; each late update attaches
/// those whose resources have come to the renderer, and lets go of the others. Main thread only.
/// </summary>
public class SubsceneManager : IDisposable {
    /// <summary>The root of the world's file.</summary>
    public LevelStreamingData LevelStreamingData;

    // For the whole run: the code for letting go of pieces is made ready with the first ones, not on the way.
    static bool hasRehearsed;

    readonly HashSet<Subscene> _subsceneToAdd = [], _subsceneToRemove = [];
    Action<bool, object?>? _onInitialized;
    object? _userObject;
    string _terrainName = "", levelName = "";
    IVexaResHandle? _terrainBytesHandle;

    public SubsceneManager(string sceneName, QualityManager qualityManager, bool compatibleMode) {
        SceneName = sceneName;
        QualityManager = qualityManager;
        CompatibleMode = compatibleMode;
        GPUDrivenTerrainManager = new(compatibleMode);
        Renderer = new();
        GrassRenderer = new();
        DataManager = new();
    }

    public UnmanagedDataView TerrainDataView { get; private set; }
    public DataLayer? TerrainDataLayer { get; private set; }
    public string AssetName { get; private set; } = "";

    /// <summary>Belongs to the world; none once this is disposed.</summary>
    public QualityManager? QualityManager { get; private set; }

    public GPUDrivenTerrainCustomFormatManager GPUDrivenTerrainManager { get; }

    /// <summary>All that were asked for and have not gone yet.</summary>
    public HashSet<Subscene> Subscenes { get; } = [];

    public SubsceneRenderer? Renderer { get; private set; }
    public GrassRenderer? GrassRenderer { get; private set; }

    /// <summary>What the whole world shares; may be missing.</summary>
    public CustomAssets? Assets { get; private set; }

    public IVexaResHandle? AssetsHandle { get; private set; }
    public string SceneName { get; }
    public ELoadingState LoadingState { get; private set; }
    public SubsceneDataManager? DataManager { get; private set; }
    public bool CompatibleMode { get; }

    /// <summary>Loads what the world has only once: its file, its shared assets, its terrain. The callback says how it went.</summary>
    public void Initialize(string path, string assetName, Action<bool, object?>? callback, object? userObject) {
        _onInitialized = callback;
        _userObject = userObject;
        (AssetName, levelName) = (assetName, path);
        LoadingState = ELoadingState.Loading;
        DataManager!.Initialize(path, OnLevelLoaded);
    }

    void OnLevelLoaded(LevelStreamingData level) {
        LevelStreamingData = level;
        if (!level.IsValid) {
            EndInitialization(false);
            return;
        }
        var handle = ResMgr.Instance.CreateAssetAsync(AssetName, OnAssetsLoaded, EVexaResType.Asset);
        if (LoadingState == ELoadingState.Disposed) handle?.Dispose();
        else AssetsHandle = handle;
    }

    void OnAssetsLoaded(IVexaResHandle handle) => Step(() => {
        if (!handle.IsComplete) {
            Log.Error("Load LevelStreaming Asset");
            EndInitialization(false);
            return;
        }
        Assets = handle.GetObject<CustomAssets>();
        if (LevelStreamingData.TerrainNames.Count == 0) {
            LoadingState = ELoadingState.Loaded;
            EndInitialization(true);
            return;
        }
        _terrainName = LevelStreamingData.TerrainNames[0].ToString().ToLowerInvariant();
        SubsceneLoadingCallback.OnTerrainStartLoad.Tell();
        _terrainBytesHandle = SubsceneFiles.Request(_terrainName + ".vgdf", OnTerrainFileLoaded);
    });

    // A number that can't be, in the file of the world or of its terrain, ends the start: nobody must wait for it.
    void Step(Action step) {
        try { step(); } catch (Exception e) {
            Log.Error($"{levelName}{(_terrainName.Length > 0 ? $" or {_terrainName}.vgdf" : "")} is damaged: {e.Message}");
            if (LoadingState != ELoadingState.Disposed) EndInitialization(false);
        }
    }

    void OnTerrainFileLoaded(UnmanagedDataView view) => Step(() => {
        TerrainDataView = view;
        if (view.IsNull()) {
            Log.Error("terrainData dataView is Null, Skip Init GPUTerrain");
            EndInitialization(true);
        } else {
            RegisterTerrain();
        }
        _terrainBytesHandle?.Dispose();
        _terrainBytesHandle = null;
        if (LoadingState == ELoadingState.Disposed) return;         // by whoever heard that all is there
        LoadingState = ELoadingState.Loaded;
        SubsceneLoadingCallback.OnTerrainLoaded.Tell(!view.IsNull());
    });

    void RegisterTerrain() {
        string name = _terrainName + ".vgdf";
        using (var file = SubsceneFiles.Open(TerrainDataView, name)) TerrainDataLayer = SubsceneFiles.OpenLayer(file, 0, name);
        var terrain = TerrainDataLayer?.GetRootObject<GPUDrivenTerrainData>() ?? default;
        if (terrain.IsValid) {
            GPUDrivenTerrainManager.RegisterGPUDrivenTerrainResources(_terrainName, terrain, EndInitialization);
        } else {
            Log.Error("Terrain data is invalid, Skip Init GPUTerrain");
            EndInitialization(true);
        }
    }

    // Only the first report reaches the caller.
    void EndInitialization(bool success) {
        var (callback, userObject) = (_onInitialized, _userObject);
        (_onInitialized, _userObject) = (null, null);
        callback.Tell(success, userObject);
    }

    /// <summary>Lets grass grow, once the world has its first resources.</summary>
    public void InitializeGrassManager() {
        if (Assets.Alive() && LevelStreamingData.GrassStreamingConfigData.IsValid)
            GrassRenderer!.Initialize(LevelStreamingData.GrassStreamingConfigData, Assets);
    }

    /// <summary>
    /// Begins to load a piece: a layer of a file, named without its extension. The callback comes once, with true when the piece
    /// has its first resources and with false when its data can't be read; never for a piece that was unloaded.
    /// </summary>
    public Subscene LoadSubscene(
        int sectorIndex, string subsceneName, string dataFileName, int dataLayerIndex, Action<Subscene, bool, object?>? callback, object? userObject) {
        var subscene = new Subscene(this, sectorIndex);
        Subscenes.Add(subscene);
        subscene.LoadAsync(subsceneName, dataFileName, dataLayerIndex, callback, userObject);
        return subscene;
    }

    /// <summary>The piece goes at the next update, whatever it has loaded.</summary>
    public void UnloadSubscene(Subscene subscene) {
        if (!Subscenes.Contains(subscene)) return;
        subscene.ForgetCaller();
        _subsceneToAdd.Remove(subscene);
        _subsceneToRemove.Add(subscene);
    }

    /// <summary>A piece has its first resources. One that is to go stays away.</summary>
    public void OnSubsceneResourceLoaded(Subscene subscene) { if (!_subsceneToRemove.Contains(subscene)) _subsceneToAdd.Add(subscene); }

    /// <summary>Once in each late update: pieces go, pieces come, and all of it moves on.</summary>
    public void Update() {
        if (LoadingState != ELoadingState.Loaded) return;
        RemoveSubscenes();
        Renderer?.ShowMore();
        while (TakeOne(_subsceneToAdd) is { } subscene) {
            Attach(subscene);
            if (hasRehearsed || subscene.SubsceneProxy is not { } proxy) continue;
            hasRehearsed = proxy.DrawInfos.Count > 0;
            Detach(subscene);
            Attach(subscene);
        }
        Renderer?.Update();
        Renderer?.Render();
        GPUDrivenTerrainManager.Update();
    }

    void RemoveSubscenes() {
        while (TakeOne(_subsceneToRemove) is { } subscene) {
            Subscenes.Remove(subscene);
            try {
                Detach(subscene);
                subscene.Dispose();
            } catch (Exception e) {
                Log.Exception(e);
            }
        }
    }

    // One damaged piece must not keep the others away.
    void Attach(Subscene subscene) {
        try {
            subscene.SubsceneProxy = subscene.CreateRendererProxy();
            subscene.SubsceneProxy.ComesInParts = !Asset.IsHurried;
            Renderer!.AddSubsceneProxy(subscene.SubsceneProxy);
        } catch (Exception e) {
            Log.Error($"{subscene.SubsceneName} can't be drawn");
            Log.Exception(e);
            Detach(subscene);
        }
    }

    void Detach(Subscene subscene) {
        if (subscene.SubsceneProxy is not { } proxy) return;
        subscene.SubsceneProxy = null;
        Renderer!.RemoveSubsceneProxy(proxy);
    }

    static Subscene? TakeOne(HashSet<Subscene> waiting) {
        foreach (var subscene in waiting) {
            waiting.Remove(subscene);
            return subscene;
        }
        return null;
    }

    // ---- stored light ----

    int chosenSet = -1;

    /// <summary>The set of a quality, unless one was chosen.</summary>
    internal int LightmapSetFor(int quality) => chosenSet < 0 ? quality : chosenSet;

    /// <summary>All that comes has the light of this set; what is there keeps its own.</summary>
    internal void BeginWithLightmapSet(int set) => chosenSet = set;

    /// <summary>
    /// Everything gets the light of this set, as soon as all of it has come; until then it keeps the light that it has. In turns: one piece after
    /// the other, for when both lights look alike.
    /// </summary>
    public void ChangeLightmapSet(int set, bool inTurns = false) {
        if (set == chosenSet) return;
        chosenSet = set;
        if (inTurns) QualityManager?.RenewInTurns(); else QualityManager?.Renew();
    }

    /// <summary>The light of an instance group in a set; the empty text when there is none.</summary>
    public string GetInstanceLightMapPath(int instanceID, int lightmapSet) => InstanceTexture(LevelStreamingData.InstanceLightmaps, instanceID, lightmapSet);

    /// <summary>The shadows of an instance group in a set; the empty text when there are none.</summary>
    public string GetInstanceShadowMapPath(int instanceID, int lightmapSet) => InstanceTexture(LevelStreamingData.InstanceShadowmasks, instanceID, lightmapSet);

    string InstanceTexture(TVexaArray<StringOffset, StringOffsetTypeInfo> names, int instanceID, int set) {
        if (!LevelStreamingData.IsValid || LevelStreamingData.LightmapCount <= 0) return "";
        long index = instanceID + (long)(names.Count / LevelStreamingData.LightmapCount) * set;
        return index >= 0 && index < names.Count ? names[(int)index] : "";
    }

    /// <summary>Shows where grass grows.</summary>
    public void DrawGizmos() => GrassRenderer?.DrawGizmos();

    public virtual void Dispose() {
        if (LoadingState == ELoadingState.Disposed) return;
        LoadingState = ELoadingState.Disposed;
        _subsceneToAdd.Clear();
        _subsceneToRemove.UnionWith(Subscenes);
        RemoveSubscenes();
        GrassRenderer?.Dispose();
        GPUDrivenTerrainManager.Dispose();
        TerrainDataLayer?.Dispose();
        AssetsHandle?.Dispose();
        _terrainBytesHandle?.Dispose();
        Renderer?.Dispose();
        if (!TerrainDataView.IsNull()) ResMgr.Instance.RecycleUnmanagedDataView(TerrainDataView);
        TerrainDataView = UnmanagedDataView.NullValue;
        LevelStreamingData = default;
        DataManager?.Dispose();
        GrassRenderer = null;
        TerrainDataLayer = null;
        Assets = null;
        AssetsHandle = null;
        _terrainBytesHandle = null;
        Renderer = null;
        DataManager = null;
        QualityManager = null;
        (_onInitialized, _userObject) = (null, null);
    }
}
