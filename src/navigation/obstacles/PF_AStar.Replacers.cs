using Client.Base;
using Client.Scripts;
using Vexmoor;

namespace Client.Navigation;

// What covers cells. Of those over a cell the last in its list counts.
public sealed partial class PF_AStar {
    readonly Dictionary<ushort, GridReplacer> m_kAllGridReplacers = [];
    readonly Dictionary<int, List<ushort>> m_kAllRepacedGrids = [];
    readonly Pool<List<ushort>> m_kGridReplacerListPool = new(static () => [], static ids => ids.Clear());
    readonly List<GridReplacer> m_kReplacerPool = [], m_kToRemoveList = [];
    readonly Pool<GridReplacer> m_kReplacerUnUsed = new(static () => new());

    /// <summary>A new one, or one that was removed. Give it cells, then add it.</summary>
    public GridReplacer CreateReplacer() {
        if (m_kReplacerUnUsed.TakeIdle() is { } replacer) return replacer;
        if (m_kReplacerPool.Count == ushort.MaxValue) throw new InvalidOperationException("There are 65535 replacers: remove some that nobody needs");
        m_kReplacerPool.Add(replacer = new() { m_usId = (ushort)(m_kReplacerPool.Count + 1) });
        return replacer;
    }

    internal bool HasReplacer(GridReplacer rep) => m_kAllGridReplacers.ContainsKey(rep.m_usId);

    /// <summary>From now on its cells are as it says.</summary>
    public void AddReplacer(GridReplacer rep, bool createEffect) {
        if (!m_kAllGridReplacers.TryAdd(rep.m_usId, rep)) {
            GS_Debug.LogError("重复添加GridReplacer");
            if (LA_LuaManager.Instance.GetLuaGlobalEnv()?.StackTrace is { Length: > 0 } calls) GS_Debug.LogError(calls);
            return;
        }
        m_kReplacerUnUsed.TakeOut(rep);                 // a door that is shut again
        rep.m_bIsNoObstacle = false;
        UpdateReplacer(rep);
        if (rep.m_bUseDefaultEffect && createEffect) SceneAirWallEfffectController.Instance.OnAddAirWall(rep);
    }

    /// <summary>Takes over the cells that it has been given since <see cref="ClearReplacer"/>.</summary>
    public void UpdateReplacer(GridReplacer rep) {
        foreach (int gridId in rep.m_kGrids.Keys) {
            if (!m_kAllRepacedGrids.TryGetValue(gridId, out var ids))
                m_kAllRepacedGrids[gridId] = ids = m_kGridReplacerListPool.Take();
            ids.Remove(rep.m_usId);                     // of cells that it has already
            ids.Insert(ids.FindLastIndex(id => m_kAllGridReplacers.TryGetValue(id, out var other) && other.m_iPriority < rep.m_iPriority) + 1, rep.m_usId);
        }
    }

    /// <summary>Takes away all its cells.</summary>
    public void ClearReplacer(GridReplacer rep) {
        foreach (int gridId in rep.m_kGrids.Keys) {
            if (!m_kAllRepacedGrids.TryGetValue(gridId, out var ids)) continue;
            ids.Remove(rep.m_usId);
            if (ids.Count > 0) continue;
            m_kAllRepacedGrids.Remove(gridId);
            m_kGridReplacerListPool.GiveBack(ids);
        }
        rep.ClearGrids();
    }

    /// <summary>The map's own cells count again. With "clearEffect" it is free for the next <see cref="CreateReplacer"/>.</summary>
    public void RemoveReplacer(GridReplacer rep, bool clearEffect) {
        if (!m_kAllGridReplacers.ContainsKey(rep.m_usId)) return;
        if (clearEffect) SceneAirWallEfffectController.Instance.OnRemoveAirWall(rep);
        ClearReplacer(rep);
        rep.m_bIsNoObstacle = true;
        if (!clearEffect) return;
        m_kAllGridReplacers.Remove(rep.m_usId);
        m_kReplacerUnUsed.GiveBack(rep);
    }

    public void ClearReplacers() {
        m_kToRemoveList.AddRange(m_kAllGridReplacers.Values);
        foreach (var replacer in m_kToRemoveList) RemoveReplacer(replacer, true);
        m_kToRemoveList.Clear();
        foreach (var ids in m_kAllRepacedGrids.Values) m_kGridReplacerListPool.GiveBack(ids);           // of cells that a replacer lost while it covered them
        m_kAllRepacedGrids.Clear();
    }

    /// <summary>What a cell is covered by; none when it is as the map says.</summary>
    public GridReplacer? GetReplacer(int intX, int intZ) =>
        m_kAllRepacedGrids.Count > 0 && m_kAllRepacedGrids.TryGetValue(GetGridId(intX, intZ), out var ids) && !IsPosInValid(intX, intZ)
        && m_kAllGridReplacers.TryGetValue(ids[^1], out var replacer) && !replacer.m_bIsNoObstacle ? replacer : null;

    /// <summary>The height that a cover alone gives a cell, in hundredths of a metre; -1000 without one.</summary>
    public int GetReplacerMeshY(int intX, int intZ, int heightLayer) {
        if (GetReplacer(intX, intZ) is not { } replacer) return DynamicMapDataConst.INVALID_MESH_Y;
        if (replacer.TryGeReplacerData(intX, intZ, out var data)) return ((int)replacer.m_fBaseHeight + (int)data.HeightOffset) / 10;
        GS_Debug.LogError("sceneName:{0}, can't find replacerData repUsId:{1}, x:{2}, z:{3}, heightLayer:{4}",
            SceneName, replacer.m_usId, intX, intZ, heightLayer);
        return DynamicMapDataConst.INVALID_MESH_Y;
    }

    // What searches go by: the height that one stands at, ground and all.
    int HeightOfReplaced(int x, int z, int layer) =>
        GetReplacer(x, z) == null ? DynamicMapDataConst.INVALID_MESH_Y : (int)GetGridDynamicData(x, z, layer).MeshY;

    // ---- air walls ----

    public void SetReplacerMatId(GridReplacer rep, int matId) => SceneAirWallEfffectController.Instance.SetReplacerMatById(rep, matId);
    public void AddReplacerEffect(GridReplacer? rep) { if (rep is { m_bIsShowEffect: false }) SceneAirWallEfffectController.Instance.OnAddAirWall(rep); }
    public void RemoveReplacerEffect(GridReplacer? rep) { if (rep is { m_bIsShowEffect: true }) SceneAirWallEfffectController.Instance.OnRemoveAirWall(rep); }
}
