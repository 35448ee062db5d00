using Client.Scripts;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>
/// Finds ways over the grid map of the present scene, whose blocks may come with the player, and answers what scripts ask of its cells. Places and cells
/// that go in and come out are those of the world.
/// </summary>
public sealed partial class PF_AStar : SingletonBehaviour<PF_AStar> {
    /// <summary>How often a second blocks come and requests go on; above 0.</summary>
    public int UpdateFPS = 30;
    /// <summary>Cells that scripts keep for searches of their own; they go with the map.</summary>
    public readonly List<AStarNode> m_kNodes = [];
    /// <summary>Kept for scripts.</summary>
    public bool m_bShowReachableArea;

    MapInfo? m_kMapInfo;
    WayPointMapRuntimeData? m_kWayPointRuntimeData;
    string? m_kCurDataPath = "", m_kCurMonsterMapDataPath = "";
    bool m_bInit;
    float m_fUpdateTime;
    (int X, int Z) corner;                              // the cell of the world where the map begins

    /// <summary>The file of the grid map; none after it has gone.</summary>
    public string? SceneName => m_kCurDataPath;
    internal string? WayPointMapDataPath => m_kCurMonsterMapDataPath;
    internal MapInfo? MapInfo => m_kMapInfo;
    internal WayPointMapRuntimeData? WayPointMapRuntimeData => m_kWayPointRuntimeData;

    /// <summary>The map of the scene is there.</summary>
    public bool IsInit() => m_bInit;

    public static void UpdateEveryFrame(float deltaTime) => Instance.DoUpdate(deltaTime);

    /// <summary>One step at most: blocks come, then requests go on.</summary>
    public void DoUpdate(float deltaTime) {
        if (m_kMapInfo?.DynamicMapData is not { } blocks) return;
        m_fUpdateTime -= deltaTime;
        if (m_fUpdateTime > 0) return;
        blocks.DoUpdate();
        DoCancelFindPath();
        UpdateAllPathFindData();
        m_fUpdateTime += 1f / UpdateFPS;
    }

    /// <summary>Where the player is, so that blocks come round her and the next part of a way is found when she gets there.</summary>
    public void SetLocalPlayerPos(float x, float z) => m_kMapInfo?.DynamicMapData?.SetLocalPlayerPos(x - corner.X, z - corner.Z);

    /// <summary>How many blocks come in one step, and from how many on those far away go.</summary>
    public void SetMapBlockLoadParam(int loadBlockPerFrame, int maxCacheCount) {
        if (m_kMapInfo?.DynamicMapData is { } blocks) (blocks.MaxLoadBlockPerFrame, blocks.MaxCacheBlockCount) = (loadBlockPerFrame, maxCacheCount);
    }

    /// <summary>How many blocks of the map are there at this moment.</summary>
    public int LoadedBlockCount => m_kMapInfo?.DynamicMapData?.MapBlockDict.Count ?? 0;

    /// <summary>The block with this place is there.</summary>
    public bool IsBlockLoaded(float x, float z) => !IsPosInValid(x, z) && m_kMapInfo?.DynamicMapData?.MapBlockDict.ContainsKey(GetMapBlockIndex(x, z)) == true;

    public void UnLoadAllMapBlock() => m_kMapInfo?.DynamicMapData?.UnLoadAllMapBlock();

    public void ReInitGridDataPool() => GridDataPool.Instance.ReInit();

    /// <summary>Forgets the scene, and the ways that were asked for in it. What covers cells stays, and so do maps that were loaded by name.</summary>
    public void ClearData() {
        m_kPathCancelList.AddRange(m_kPathFindDict.Keys);
        DoCancelFindPath();
        m_kNodes.Clear();
        m_bInit = false;
        m_kCurDataPath = m_kCurMonsterMapDataPath = null;
        m_kMapInfo?.DynamicMapData?.Dispose();
        m_kWayPointRuntimeData?.Dispose();
        (m_kMapInfo, m_kWayPointRuntimeData, corner) = (null, null, default);
        FreeVisitArr();
        ClearRegionDict();
        ForgetNavGrid();
        m_kReportCount = 0;
        ShareMaps();
    }

    /// <summary>The next scripts bring arrays and maps of their own, and cover other cells.</summary>
    internal void ForgetScripts() {
        ClearReplacers();
        ClearData();
        UnLoadAllMapInfo();
        (m_kluaArrAccess, m_kGridDataAccess, m_kMonsterWayPointsDataAccess, m_kReachableArea) = (null, null, null, null);
    }

    public override void Uninit() {
        base.Uninit();
        ClearData();
    }

    protected override void OnDestroyed() {
        ClearData();
        base.OnDestroyed();
    }

    // The walk space takes what is loaded here.
    void ShareMaps() {
        (LoadedMaps.GridName, LoadedMaps.Grid) = (m_kCurDataPath, m_kMapInfo);
        (LoadedMaps.WayPointName, LoadedMaps.WayPoints) = (m_kCurMonsterMapDataPath, m_kWayPointRuntimeData);
    }
}
