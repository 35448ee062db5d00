/*
 * Draws the path finder's cells as a coloured grid and its waypoints as balls. ShowNavGrid paints
 * the cells from GetGridDynamicData and then has ShowWayPoints put up the balls, which are made
 * once and afterwards only switched on and off. HideNavGrid destroys the grid but keeps the balls,
 * while ForgetNavGrid destroys both.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using SceneEditor.Scene;

namespace Client.Navigation;

// For whoever makes maps: the cells as the path finder sees them, and the waypoints.
public sealed partial class PF_AStar {
    const float OverWayPoint = 0.6f;

    readonly Dictionary<int, SceneObject> m_kWayPointSphereDict = [];
    SceneObject? m_kSceneGridGo, m_kWayPointSpheresGo;
    Material? ballLook;

    public static Colour GetGridColor(bool walkable, int gridLevel) => TqSpaceDebug.GetGridColor(walkable, gridLevel);
    public static Colour _getGridColor(bool walkable, int gridLevel) => GetGridColor(walkable, gridLevel) with { A = 1 };

    /// <summary>Shows the lowest layer of all cells in colours, with what covers them now.</summary>
    public void ShowNavGrid() {
        if (m_kMapInfo == null) return;
        var grid = TqSpaceDebug.GridOf(ref m_kSceneGridGo, "SceneGrid_Astar", corner);
        grid.SetParams(Vector3.Zero, m_kMapInfo.ColumnCount, m_kMapInfo.RowCount, 1);
        // Counts from the corner of the map, while GetGridDynamicData wants places in the world:
        // with the corner at (100, 200), cell (3, 4) is read at (103, 204) and painted at (3, 4).
        for (int x = 0; x < m_kMapInfo.ColumnCount; x++)
            for (int z = 0; z < m_kMapInfo.RowCount; z++)
                if (GetGridDynamicData(x + corner.X, z + corner.Z, 0) is { m_bUsing: true } cell)
                    grid.SetGridInfo(x, z, Metres(cell), GetGridColor(cell.Walkable, cell.GridLevel));
        grid.ComputeMesh(false);
        ShowWayPoints();
    }

    void ShowWayPoints() {
        if (!m_kWayPointSpheresGo.Alive()) m_kWayPointSpheresGo = new("WayPointSpheres_Astar");
        m_kWayPointSpheresGo.Active = true;
        // Balls that exist are kept. If the waypoints were not loaded yet, the parent stays empty
        // and a later call fills it.
        if (m_kWayPointSpheresGo.Transform.ChildCount > 0 || m_kWayPointRuntimeData == null) return;
        m_kWayPointSphereDict.Clear();
        foreach (var node in m_kWayPointRuntimeData.WayPointNodeDict.Values) {
            int x = node.PosX + corner.X, z = node.PosZ + corner.Z;
            // Only nodes on layer 0, the one whose height is read here and whose cells the grid
            // shows.
            if (node.Layer == 0) CreateWayPointSphere(x, z, Metres(GetGridDynamicData(x, z, 0)), (int)node.Id);
        }
    }

    /// <summary>
    /// Needs the parent that ShowWayPoints makes. All balls share one material.
    /// </summary>
    internal void CreateWayPointSphere(int gridX, int gridZ, float meshY, int wayPointId) {
        if (!ballLook.Alive()) ballLook = TqSpaceDebug.CreateLook(new(0, 1, 0, 0.8f));
        m_kWayPointSphereDict[wayPointId] = TqSpaceDebug.CreateBall($"WayPoint_ID{wayPointId}_Pos({gridX},{gridZ})",
            new(gridX + 0.5f, meshY + OverWayPoint, gridZ + 0.5f), m_kWayPointSpheresGo!.Transform, ballLook);
    }

    public void HideNavGrid() {
        m_kSceneGridGo.DestroyNow();
        if (m_kWayPointSpheresGo.Alive()) m_kWayPointSpheresGo.Active = false;
    }

    // They are those of one map.
    void ForgetNavGrid() {
        m_kSceneGridGo.DestroyNow();
        // Hiding would not do: ShowWayPoints makes no balls while the parent has children, so the
        // old map's would come back.
        m_kWayPointSpheresGo.DestroyNow();
    }
}
