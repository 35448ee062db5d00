using Engine;
using Engine.Jobs;
using Engine.Native;
using Format;
using Vexmoor.CustomScene.Runtime.Rendering;
using Vexmoor.CustomScene.Runtime.ResourceManagement;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>One piece of a world: its data, and the assets that they name at the quality of the world.</summary>
public class Subscene(SubsceneManager subsceneManager, int runtimeId) : IQualityListener, IDisposable {
    readonly List<IVexaResHandle?> _customAssetHandles = new(3);    // packages, by the lowest level that needs them
    Action<Subscene, bool, object?>? _subsceneLoadedDelegate;
    object? _userObject;
    NativeList<MeshRendererProxy> placed;               // its renderers, until the first who draws them takes them
    JobHandle placing;
    int[]? instanceGroups;                              // those of its renderers, which have their lightmaps from the level

    /// <summary>What the records name by index.</summary>
    public List<EngineObject?> Assets { get; } = [];

    public SubsceneDataHandle? SubsceneDataHandle { get; private set; }

    /// <summary>Not valid until the data are there.</summary>
    public SubsceneData SubsceneData { get; private set; }

    /// <summary>What is drawn of it; the manager attaches it.</summary>
    public SubsceneProxy? SubsceneProxy { get; internal set; }

    public string SubsceneName { get; private set; } = "";
    public int RuntimeId { get; } = runtimeId;
    public int Quality { get; private set; } = -1;

    /// <summary>What was loaded for the quality. It belongs to the quality manager.</summary>
    public SubsceneResourceGroup? QualityResourceGroup { get; private set; }

    /// <summary>None once it is disposed.</summary>
    public SubsceneManager? SubsceneManager { get; private set; } = subsceneManager;

    /// <summary>The callback comes once: with the first resources, or with false when the data can't be read. Always true.</summary>
    public bool LoadAsync(string subsceneName, string dataFileName, int dataLayerIndex, Action<Subscene, bool, object?>? callback, object? userObject) {
        SubsceneName = subsceneName;
        _subsceneLoadedDelegate = callback;
        _userObject = userObject;
        SubsceneLoadingCallback.OnSubsceneStartLoad.Tell(this);
        var handle = SubsceneManager!.DataManager!.Load(dataFileName + ".vsf", dataLayerIndex, OnDataLoaded);
        if (SubsceneManager != null) SubsceneDataHandle = handle;
        return true;
    }

    void OnDataLoaded(SubsceneDataHandle handle) {
        SubsceneDataHandle = handle;
        SubsceneData = handle.DataLayer?.GetRootObject<SubsceneData>() ?? default;
        bool loaded = SubsceneData.IsValid;
        if (loaded) {
            placing = SubsceneProxy.BeginPlacing(SubsceneData, out placed);
            SubsceneManager!.QualityManager!.RegisterQualityListener(this);
        } else Log.Error($"SubsceneData:{SubsceneName} not Loaded");
        SubsceneLoadingCallback.OnSubsceneLoaded.Tell(this, loaded);
        if (!loaded) Report(false);
    }

    /// <summary>Its renderers, each where it stands. They belong to the caller.</summary>
    internal NativeList<MeshRendererProxy> TakePlaced() {
        if (!placed.IsCreated) placing = SubsceneProxy.BeginPlacing(SubsceneData, out placed);
        placing.Wait();
        var taken = placed;
        placed = default;
        return taken;
    }

    void Report(bool success) {
        var (callback, userObject) = (_subsceneLoadedDelegate, _userObject);
        ForgetCaller();
        callback.Tell(this, success, userObject);
    }

    /// <summary>Whoever asked for it hears nothing more.</summary>
    internal void ForgetCaller() => (_subsceneLoadedDelegate, _userObject) = (null, null);

    /// <summary>Its light at that level, and the packages that it doesn't hold yet.</summary>
    public virtual SubsceneResourceGroup GetQualityResources(int quality) {
        var group = new SubsceneResourceGroup { LightmapSet = Math.Min(SubsceneManager!.LightmapSetFor(quality), SubsceneData.NumLightmapSet - 1) };
        if (group.LightmapSet >= 0) AddLightmaps(group, group.LightmapSet);
        for (int level = 0; level <= quality; level++)
            if (HasCustomAssets(level) && !IsCustomAssetLoaded(level)) group.AddResource(GetCustomAssetsName(level), EVexaResType.Asset);
        return group;
    }

    // Thousands of renderers are in a few of them.
    static int[] GroupsOf(SubsceneData data) {
        var groups = new HashSet<int>();
        foreach (var renderer in data.MeshRenderers) if (renderer.InstanceGroupID is >= 0 and var instances) groups.Add(instances);
        return [.. groups];
    }

    void AddLightmaps(SubsceneResourceGroup group, int set) {
        if (set < SubsceneData.LightmapSets.Count && SubsceneData.LightmapSets[set] is { IsValid: true } lightmaps) {
            foreach (var name in lightmaps.LightMaps) group.AddResource(name, EVexaResType.Texture);
            foreach (var name in lightmaps.ShadowMaps) group.AddResource(name, EVexaResType.Texture);
        }
        foreach (int instances in instanceGroups ??= GroupsOf(SubsceneData)) {
            group.AddResource(SubsceneManager!.GetInstanceLightMapPath(instances, set), EVexaResType.Texture);
            group.AddResource(SubsceneManager.GetInstanceShadowMapPath(instances, set), EVexaResType.Texture);
        }
    }

    public virtual void OnQualityListenerRegistered(int quality, SubsceneResourceGroup? group) {
        Take(quality, group);
        SubsceneManager!.OnSubsceneResourceLoaded(this);
        Report(true);
    }

    public virtual void ApplyQualityResources(int quality, SubsceneResourceGroup group) {
        bool isSameLevel = quality == Quality;
        Take(quality, group);
        if (isSameLevel && SubsceneProxy is { Renderer: not null } proxy) proxy.ApplyLight(group);
        else SubsceneProxy?.ApplyQualityResources(quality, group);
        UnloadUnusedCustomAssets(quality);
    }

    void Take(int quality, SubsceneResourceGroup? group) {
        Quality = quality;
        QualityResourceGroup = group;
        if (group != null) ApplyCustomAssets(quality, group);
    }

    void ApplyCustomAssets(int quality, SubsceneResourceGroup group) {
        SubsceneUtility.EnsureListCount(_customAssetHandles, quality + 1);
        for (int level = 0; level <= quality; level++) {
            if (!HasCustomAssets(level) || IsCustomAssetLoaded(level)) continue;
            var handle = _customAssetHandles[level] = group.MoveResourceHandle(GetCustomAssetsName(level));
            handle?.GetObject<CustomAssets>()?.ApplyTo(Assets);
        }
    }

    void UnloadUnusedCustomAssets(int quality) {
        for (int level = quality + 1; level < _customAssetHandles.Count; level++) {
            if (_customAssetHandles[level] is not { } handle) continue;
            handle.GetObject<CustomAssets>()?.RemoveFrom(Assets);
            handle.Dispose();
            _customAssetHandles[level] = null;
        }
    }

    /// <summary>The name of the package that a level adds.</summary>
    public string GetCustomAssetsName(int quality) {
        var names = SubsceneManager!.LevelStreamingData.Qualities;
        if (quality < 0 || quality >= names.Count) throw new ArgumentOutOfRangeException(nameof(quality));
        return $"{SubsceneName}_{names[quality]}_resources.asset";
    }

    /// <summary>A level without a name has none.</summary>
    public bool HasCustomAssets(int quality) =>
        SubsceneData.IsValid && quality < SubsceneManager!.LevelStreamingData.Qualities.Count && (SubsceneData.AssetQualityMask >> (quality & 31) & 1) != 0;

    public bool IsCustomAssetLoaded(int quality) => quality < _customAssetHandles.Count && _customAssetHandles[quality] != null;

    public SubsceneProxy CreateRendererProxy() => new(this);

    public virtual void Dispose() {
        if (SubsceneManager is not { } manager) return;
        SubsceneLoadingCallback.OnSubsceneDisposed.Tell(this);
        manager.QualityManager?.UnregisterQualityListener(this);
        placing.Wait();                                 // it reads the data
        placed.Dispose();
        placed = default;
        SubsceneData = default;
        if (SubsceneDataHandle != null) manager.DataManager?.Unload(SubsceneDataHandle);
        SubsceneDataHandle = null;
        Assets.Clear();
        foreach (var handle in _customAssetHandles) handle?.Dispose();
        _customAssetHandles.Clear();
        ForgetCaller();
        (QualityResourceGroup, SubsceneManager) = (null, null);
    }
}
