using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;
using static Client.Navigation.PF_AStar;

namespace Client.Navigation;

/// <summary>Shows where nobody can go on: a wall round the cells of each obstacle. Those that touch each other get one wall together.</summary>
public sealed partial class SceneAirWallEfffectController : SingletonBehaviour<SceneAirWallEfffectController> {
    readonly Dictionary<ushort, GridReplacer> m_kAllGridReplacers = [];
    readonly Dictionary<ushort, int[]> cellsOf = [];                                    // as they were when it was shown
    readonly Dictionary<int, List<ushort>> m_kGridRepDatas = [];                        // who covers each cell
    readonly Dictionary<ushort, SceneObject> m_kReplacerToRenderGos = [];
    readonly List<SceneObject> m_allAirWallObjs = [];
    readonly HashSet<ushort> m_kCurAddRepIds = [];                                      // whose walls are to be made anew

    public bool HasReplacer(ushort repId) => m_kAllGridReplacers.ContainsKey(repId);
    public void RemoveFromDict(ushort usId) { if (m_kAllGridReplacers.TryGetValue(usId, out var replacer)) OnRemoveAirWall(replacer); }

    protected override void OnCreated() => SceneObject.Layer = Math.Max(0, Layers.Number("SceneObject"));

    /// <summary>Shows an obstacle.</summary>
    public void OnAddAirWall(GridReplacer gridReplacer) {
        if (!m_kAllGridReplacers.TryAdd(gridReplacer.m_usId, gridReplacer)) return;
        gridReplacer.m_bIsShowEffect = true;
        cellsOf[gridReplacer.m_usId] = [.. gridReplacer.m_kGrids.Keys];
        foreach (int cell in gridReplacer.m_kGrids.Keys) {
            if (!m_kGridRepDatas.TryGetValue(cell, out var ids)) m_kGridRepDatas[cell] = ids = [];
            ids.Add(gridReplacer.m_usId);
        }
        m_kCurAddRepIds.Add(gridReplacer.m_usId);
        OnMoifyReplacers();
    }

    /// <summary>Hides an obstacle; another one with the same number stays.</summary>
    public void OnRemoveAirWall(GridReplacer gridReplacer) {
        ushort id = gridReplacer.m_usId;
        if (m_kAllGridReplacers.GetValueOrDefault(id) != gridReplacer) return;
        gridReplacer.m_bIsShowEffect = false;
        m_kAllGridReplacers.Remove(id);
        cellsOf.Remove(id, out int[]? cells);
        foreach (int cell in cells!) {
            var ids = m_kGridRepDatas[cell];
            ids.Remove(id);
            m_kCurAddRepIds.UnionWith(ids);
            if (ids.Count == 0) m_kGridRepDatas.Remove(cell);
        }
        PutAway(id);
        OnMoifyReplacers();
    }

    /// <summary>Makes the walls of those that have changed, and of all that hang together with them.</summary>
    public void OnMoifyReplacers() {
        var groups = new List<List<GridReplacer>>();
        var seen = new HashSet<ushort>();
        foreach (ushort id in m_kCurAddRepIds) if (seen.Add(id)) groups.Add(GroupOf(id, seen));
        m_kCurAddRepIds.Clear();
        foreach (var group in groups) foreach (var replacer in group) PutAway(replacer.m_usId);
        foreach (var group in groups) {
            var wall = GetRenderGo();
            wall.Active = true;
            foreach (var replacer in group) m_kReplacerToRenderGos[replacer.m_usId] = wall;
            GenMesh(group);
        }
        UpdateAllReplacerMat();
    }

    List<GridReplacer> GroupOf(ushort first, HashSet<ushort> seen) {
        var group = new List<GridReplacer> { m_kAllGridReplacers[first] };
        for (int i = 0; i < group.Count; i++)
            foreach (int cell in cellsOf[group[i].m_usId])
                foreach (ushort id in m_kGridRepDatas[cell]) if (seen.Add(id)) group.Add(m_kAllGridReplacers[id]);
        return group;
    }

    // Whoever shares its wall gets a new one.
    void PutAway(ushort id) {
        if (!m_kReplacerToRenderGos.Remove(id, out var wall)) return;
        wall.Active = false;
        var look = wall.Get<MeshRenderer>()!;
        look.Mesh!.Clear();
        look.Material = m_kDefaultMat;
    }

    /// <summary>An object for a wall that nobody uses.</summary>
    public SceneObject GetRenderGo() {
        foreach (var free in m_allAirWallObjs) if (!free.Active) return free;
        var wall = new SceneObject("AirWall", Transform);
        var look = wall.Add<MeshRenderer>();
        (look.Mesh, look.Shadows, look.Material) = (new(), ShadowMode.Off, m_kDefaultMat);
        m_allAirWallObjs.Add(wall);
        return wall;
    }

    /// <summary>Hides all, and forgets the materials but the usual one.</summary>
    public void Clear() {
        foreach (var wall in m_allAirWallObjs) {
            wall.Get<MeshRenderer>()!.Mesh!.Clear();
            wall.Active = false;
        }
        foreach (var replacer in m_kAllGridReplacers.Values) replacer.m_bIsShowEffect = false;
        m_kAllGridReplacers.Clear();
        m_kGridRepDatas.Clear();
        cellsOf.Clear();
        m_kReplacerToRenderGos.Clear();
        m_kCurAddRepIds.Clear();
        ClearAllMat();
    }

    protected override void OnDestroyed() {
        foreach (var wall in m_allAirWallObjs) if (wall.Alive()) wall.Get<MeshRenderer>()?.Mesh.DestroyNow();
        base.OnDestroyed();
    }
}
