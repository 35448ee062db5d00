using System.Globalization;
using Engine;
using Engine.Maths;
using Format;
using Vexmoor;
using Vexmoor.CustomScene.Runtime;
using Vexmoor.CustomScene.Runtime.ResourceManagement;

namespace Client.Stage;

/// <summary>
/// Brings one sector into the world, and takes it out again: its piece of static things, and the objects of every quality
/// up to that of the world.
/// </summary>
public sealed class LevelStreamingSectorLoader(StreamingWorldLayer worldLayer, int sectorIndex, Bounds sectorBounds) : IDisposable, IQualityListener {
    readonly List<SectorPrefab> _prefabs = [];          // by quality
    Subscene? Subscene;

    /// <summary>None once it is disposed.</summary>
    public StreamingWorldLayer? WorldLayer { get; private set; } = worldLayer;
    public Bounds SectorBounds { get; } = sectorBounds;
    public int SectorIndex { get; } = sectorIndex;

    /// <summary>Its first objects are there.</summary>
    public bool SectorLoaded { get; private set; }
    /// <summary>Its static things are there, or can't come.</summary>
    public bool SubsceneLoaded { get; private set; }
    /// <summary>Some view still wants it; worked out anew each time.</summary>
    public bool InRange;
    public int LastDisposeFailures { get; private set; }
    public bool IsLoaded => SectorLoaded && SubsceneLoaded;

    /// <summary>All of it is there.</summary>
    public event Action<LevelStreamingSectorLoader>? OnComplete;
    /// <summary>It is about to go.</summary>
    public event Action<LevelStreamingSectorLoader>? OnUnload;

    SectorData Data => WorldLayer!.StreamingWorld.GetSectorData(SectorIndex);

    /// <summary>Which piece of static things it has, and where that lies.</summary>
    public (string SubsceneName, string DataFileName, int DataLayerIndex) GetSubscenePath {
        get {
            var data = Data;
            return (data.SubsceneName, data.DataFileName, data.DataLayerIndex);
        }
    }

    public bool HasPrefabResource(int level) => GetPrefabResourceName(level).Length > 0;

    /// <summary>The empty text when there is nothing at that level.</summary>
    public string GetPrefabResourceName(int level) {
        var names = Data.PrefabNames;
        return (uint)level < (uint)names.Count ? names[level] : "";
    }

    public void Load() {
        LoadSubscene();
        WorldLayer?.StreamingWorld.QualityManager.RegisterQualityListener(this);
    }

    void LoadSubscene() {
        var (subsceneName, dataFileName, dataLayerIndex) = GetSubscenePath;
        if (subsceneName.Length == 0) {
            SubsceneLoaded = true;
            CheckComplete();
            return;
        }
        var subscenes = WorldLayer!.StreamingWorld.SubsceneManager!;
        Subscene = subscenes.LoadSubscene(SectorIndex, subsceneName, dataFileName, dataLayerIndex, OnLoaded, this);

        static void OnLoaded(Subscene subscene, bool result, object? loader) =>
            ((LevelStreamingSectorLoader)loader!).OnSubsceneLoadComplete(subscene, result);
    }

    // Without its static things the sector still counts: the player must not wait for what can't come.
    void OnSubsceneLoadComplete(Subscene subscene, bool result) {
        SubsceneLoaded = true;
        CheckComplete();
    }

    /// <summary>Tells those who wait, if all is there.</summary>
    public void CheckComplete() { if (IsLoaded) OnComplete.Tell(this); }

    // ---- quality ----

    public SubsceneResourceGroup GetQualityResources(int quality) {
        var group = new SubsceneResourceGroup();
        for (int level = 0; level <= quality; level++)
            if (level >= _prefabs.Count || _prefabs[level].IsEmpty) group.AddResource(GetPrefabResourceName(level), EVexaResType.Prefab);
        return group;
    }

    public void OnQualityListenerRegistered(int quality, SubsceneResourceGroup? group) {
        ApplyQualityResources(quality, group);
        if (WorldLayer == null) return;
        SectorLoaded = true;
        CheckComplete();
    }

    public void ApplyQualityResources(int quality, SubsceneResourceGroup? group) {
        while (_prefabs.Count <= quality) _prefabs.Add(default);
        int set = WorldLayer!.StreamingWorld.LightmapSetFor(quality);
        for (int level = 0; level <= quality; level++) {
            if (!_prefabs[level].IsEmpty || !HasPrefabResource(level)) {
                if (_prefabs[level].Sector is { } sector && sector.Alive()) sector.ApplyLightmapSet(set);
                continue;
            }
            string name = GetPrefabResourceName(level), label = Ident(level, quality, name);
            var slot = SectorPrefab.Create(WorldLayer!.StreamingWorld.StreamingRoot!, group?.MoveResourceHandle(name), set, label);
            if (WorldLayer == null) {                   // what came alive has left the world
                slot.Dispose(label);
                return;
            }
            _prefabs[level] = slot;
        }
        for (int level = Math.Max(quality + 1, 0); level < _prefabs.Count; level++) if (!_prefabs[level].IsEmpty) Clear(level, Ident(level, quality));
    }

    // The place is empty before anybody hears of it.
    bool Clear(int level, string label) {
        var slot = _prefabs[level];
        _prefabs[level] = default;
        return slot.Dispose(label);
    }

    // ---- the end ----

    public void Dispose() {
        if (WorldLayer is not { } layer) return;
        string where = Ident();
        int failures = WorldStreamTeardown.Step(() => OnUnload.Tell(this), where, "OnUnload event");
        if (Subscene is { } subscene) {
            Subscene = null;
            failures += WorldStreamTeardown.Step(() => layer.StreamingWorld.SubsceneManager?.UnloadSubscene(subscene), where, "UnloadSubscene");
        }
        SectorLoaded = SubsceneLoaded = false;
        failures += WorldStreamTeardown.Step(() => layer.StreamingWorld.QualityManager.UnregisterQualityListener(this), where, "UnregisterQualityListener");
        for (int i = 0; i < _prefabs.Count; i++) if (!_prefabs[i].IsEmpty && !Clear(i, $"{where} slot={i}")) failures++;
        _prefabs.Clear();
        (LastDisposeFailures, WorldLayer) = (failures, null);
    }

    // ---- for the log ----

    /// <summary>Which sector this is, in words.</summary>
    public string Ident(int slot = -1, int quality = -1, string? res = null) {
        try {
            string text = string.Create(CultureInfo.InvariantCulture,
                $"scene={WorldLayer?.StreamingWorld.SceneName ?? "?"} layer={WorldLayer?.LayerIndex ?? -1} sector={SectorIndex}"
                + $" cell=({SectorBounds.Centre.X:F0},{SectorBounds.Centre.Z:F0})");
            if (quality >= 0) text += $" q={quality}";
            if (slot >= 0) text += $" slot={slot}";
            return res == null ? text : $"{text} res={res}";
        } catch (Exception) {
            return $"sector={SectorIndex} ident=unavailable";
        }
    }

    /// <summary>Adds itself, and what it has in its places, to the sums.</summary>
    public void DiagCount(ref int loaders, ref int loaded, ref int failed, ref int empty) {
        loaders++;
        foreach (var slot in _prefabs) {
            if (slot.IsLoaded) loaded++;
            else if (slot.IsFailed) failed++;
            else empty++;
        }
    }
}
