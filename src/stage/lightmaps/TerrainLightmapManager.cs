using System.Numerics;
using Engine;
using Engine.Graphics;
using Vexmoor.CustomScene.Runtime;

namespace Client.Stage;

/// <summary>Hears of new light: lightmap, shadow mask, scale and offset, and the area that is loaded. Without textures there is none.</summary>
public delegate void TerrainLightmapAction(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset, Vector4 loadedArea);

/// <summary>
/// Keeps the stored light of a terrain there: fine pages round the view, a coarse picture of everything. One of its sets is chosen at a time.
/// </summary>
public sealed class TerrainLightmapManager : IDisposable {
    readonly LevelStreamingTerrainLightmapSets m_terrainLightmapSets;
    readonly List<ITerrainLightmapVTLoader>[] m_lightmapVTLoaders;
    readonly List<TerrainLightmapApplier>[] m_lightmapAppliers;
    readonly TerrainLightmapApplier?[] m_partLightmapApplier, m_fullLightmapApplier;
    int m_currentLightmapSetID = -1;
    bool hasLoadedLightmap;
    int toldSetID = -1, applied;                        // whose light is seen; and how many appliers know of the chosen set

    public TerrainLightmapManager(LevelStreamingTerrainLightmapSets terrainLightmapSets) {
        m_terrainLightmapSets = terrainLightmapSets;
        int count = LightmapSetCount;
        m_lightmapVTLoaders = new List<ITerrainLightmapVTLoader>[count];
        m_lightmapAppliers = new List<TerrainLightmapApplier>[count];
        m_partLightmapApplier = new TerrainLightmapApplier?[count];
        m_fullLightmapApplier = new TerrainLightmapApplier?[count];
        for (int set = 0; set < count; set++) {
            m_lightmapVTLoaders[set] = [.. MakeLoaders(TerrainLightmapInfos![set])];
            m_lightmapAppliers[set] = [];
            m_partLightmapApplier[set] = MakeApplier(set, ELoadStrategy.LoadWithPage);
            m_fullLightmapApplier[set] = MakeApplier(set, ELoadStrategy.FullTexture);
        }
    }

    IEnumerable<TerrainLightmapVTLoader> MakeLoaders(TerrainLightmapInfo info) {
        var strategies = TerrainLightmapLoadStrategy ?? [];
        for (int i = 0; i < strategies.Length; i++) {
            var loader = new TerrainLightmapVTLoader(strategies[i] with { strategyIndex = i });
            if (loader.Init(info, TerrainGridInfo ?? new())) yield return loader;
            else StreamingLog.Log($"VTLoader_{i} 初始化失败", LogLevel.Error);
        }
    }

    TerrainLightmapApplier? MakeApplier(int set, ELoadStrategy strategy) {
        if (m_lightmapVTLoaders[set].Find(l => l.GetLoadStrategyInfo().loadStrategy == strategy) is not { } loader) return null;
        var applier = new TerrainLightmapApplier(loader);
        m_lightmapAppliers[set].Add(applier);
        return applier;
    }

    public TerrainLightmapInfo[]? TerrainLightmapInfos => m_terrainLightmapSets.terrainLightmapInfo;
    public StreamTerrainGridInfo? TerrainGridInfo => m_terrainLightmapSets.terrainGridInfo;
    public TerrainLightmapLoadStrategyInfo[]? TerrainLightmapLoadStrategy => m_terrainLightmapSets.terrainLightmapLoadStrategy;
    public int LightmapSetCount => TerrainLightmapInfos?.Length ?? 0;
    /// <summary>Those of the chosen set; null before one is.</summary>
    public List<ITerrainLightmapVTLoader>? LightmapVTLoaders => m_currentLightmapSetID < 0 ? null : m_lightmapVTLoaders[m_currentLightmapSetID];
    public List<TerrainLightmapApplier>? LightmapAppliers => m_currentLightmapSetID < 0 ? null : m_lightmapAppliers[m_currentLightmapSetID];

    /// <summary>Chooses a set.</summary>
    public void ApplyLightMap(int lightmapSet) {
        if (LightmapSetCount == 0) return;
        if ((uint)lightmapSet >= (uint)LightmapSetCount) {
            StreamingLog.Log($"光图集ID {lightmapSet} 不合法, 总光图集数 {LightmapSetCount}", LogLevel.Error);
            return;
        }
        if (lightmapSet == m_currentLightmapSetID) return;
        (m_currentLightmapSetID, applied) = (lightmapSet, 0);
        if (!hasLoadedLightmap) while (ApplyNext()) { }             // else one in each update: opening the files and taking the memory for both would be felt
    }

    bool ApplyNext() {
        var appliers = m_lightmapAppliers[m_currentLightmapSetID];
        if (applied == appliers.Count) return false;
        appliers[applied++].ApplyLightmapData(TerrainLightmapInfos![m_currentLightmapSetID]);
        return true;
    }

    /// <summary>Hears of the fine light round the view.</summary>
    public void RegisterPartLightmapUpdated(TerrainLightmapAction action) {
        foreach (var applier in m_partLightmapApplier) if (applier != null) applier.OnLightmapApply += action;
    }
    /// <summary>Hears of the coarse light of everything.</summary>
    public void RegisterFullLightmapUpdated(TerrainLightmapAction action) {
        foreach (var applier in m_fullLightmapApplier) if (applier != null) applier.OnLightmapApply += action;
    }

    /// <summary>The light of the chosen set is on its way: that of the former one is still seen.</summary>
    public bool IsChanging => hasLoadedLightmap && toldSetID != m_currentLightmapSetID
        && (applied < LightmapAppliers!.Count || LightmapVTLoaders!.Exists(static l => l.IsInited));

    public void Update() {
        if (LightmapVTLoaders is not { } loaders || WorldViews.PlayerPlace is not { } player || ApplyNext()) return;
        bool isDirty = false, isLoading = false;
        var place = player();
        foreach (var loader in loaders) {
            if (loader is TerrainLightmapVTLoader own) own.HasTime = hasLoadedLightmap;
            loader.Update(place);
            isDirty |= loader.IsDirty;
            isLoading |= loader.IsLoading;
        }
        if (!isDirty || isLoading) return;              // near and far change in the same frame
        foreach (var applier in LightmapAppliers!) applier.ApplyToTerrainLightmap();
        foreach (var loader in loaders) if (loader.IsDirty) loader.ClearDirtyState();
        toldSetID = m_currentLightmapSetID;
        if (hasLoadedLightmap) return;
        hasLoadedLightmap = true;
        SubsceneLoadingCallback.OnTerrainLightmapsLoaded.Tell();
    }

    public void Dispose() {
        foreach (var loaders in m_lightmapVTLoaders) {
            foreach (var loader in loaders) (loader as IDisposable)?.Dispose();
            loaders.Clear();
        }
        foreach (var appliers in m_lightmapAppliers) appliers.Clear();
    }
}
