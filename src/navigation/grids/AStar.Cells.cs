/*
 * Turns points into cells and back, and picks the layer of a cell that can be reached from a
 * height. Cells come either from the flat m_kGridMap, which has no layers, or from
 * m_kDynamicMapData, which may have several for one column and row. Points and neighbours both
 * pass through get_can_move_grid, which checks the range before it reads the map. The walkable
 * setters change the same cells that later searches read.
 */
using System.Numerics;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

// How a search sees the map.
public sealed unsafe partial class AStar {
    /// <summary>Shows each cell that a search opens.</summary>
    public bool m_bIsDebug;

    /// <summary>
    /// Doesn't check the range, so callers do that first. The flat map is indexed by column, then
    /// row, and ignores height.
    /// </summary>
    public GridData? GetGridData(int x, int z, int height) => m_kGridMap != null ? m_kGridMap[x][z] : m_kDynamicMapData?.GetGridData(x, z, height, false);

    public GridNormalData* GetBaseHeightGridNormalDataPtr(int x, int z) => m_kDynamicMapData == null ? null : m_kDynamicMapData.GetGridNormalData(x, z);

    public GridHeightData* FindGridNormalDataNearestMeshY(int x, int z, int meshY) =>
        m_kDynamicMapData == null ? null : m_kDynamicMapData.FindGridHeightDataNearestMeshY(x, z, meshY);

    /// <summary>
    /// Whole division gives the cell: with a width of 50, x 120 lies in column 2. A cell size of 0
    /// gives index 0 instead of a division by zero.
    /// </summary>
    public GridData? point_to_grid(Point pt) => get_can_move_grid(m_ppg_y == 0 ? 0 : pt.z / m_ppg_y, m_ppg_x == 0 ? 0 : pt.x / m_ppg_x, pt.MeshY);

    /// <summary>
    /// Gives the corner of the cell, not its middle. The point comes from the pool, and whoever
    /// takes it has to push it back, as findpath does.
    /// </summary>
    public Point grid_idx_to_point(GridData gridData) {
        var point = HObjectPool<Point>.Pop();
        point.SetData(m_ppg_x * gridData.column, m_ppg_y * gridData.row, gridData.heightLayer, (short)gridData.GetMeshY());
        return point;
    }

    /// <summary>The layer of a cell that one comes to from a height; none when all are too far above or below.</summary>
    public GridData? get_can_move_grid(int row, int column, int curMeshY) {
        if (out_of_range(row, column)) return null;
        if (m_kGridMap != null) return m_kGridMap[column][row];
        var data = GetBaseHeightGridNormalDataPtr(column, row);
        if (data == null) {
            // A cell that the map itself calls absent is no error, so only other missing data is
            // logged.
            if (m_kDynamicMapData?.IsAbsent(column, row) == false) GS_Debug.LogError("normalDataPtr is null! column:{0}, row:{1}", column, row);
            return null;
        }
        // A single layer is returned without a look at the climb; Try checks that before it takes
        // a step.
        if (data->HeightCount == 1) return GetGridData(column, row, 0);
        var layer = FindGridNormalDataNearestMeshY(column, row, curMeshY);
        if (layer == null || !DynamicMapDataUtil.IsMeshYCanMove(layer->NormalData.MeshY, curMeshY)) return null;
        return GetGridData(column, row, layer->NormalData.HeightLayer);
    }

    /// <summary>
    /// Counts straight steps: 3 rows and 2 columns apart on one layer make 5 of them.
    /// </summary>
    public static int CalDistance(GridData a, GridData b) =>
        astar_constant_t.astar_grid_dist_strl * (Math.Abs(a.row - b.row) + Math.Abs(a.column - b.column) + Math.Abs(a.heightLayer - b.heightLayer));

    public bool is_pos_walkable(Point pt) => point_to_grid(pt)?.IsWalkAble() == true;

    public bool set_grid_walkable(Point pt, bool walkable) {
        if (point_to_grid(pt) is not { } gridData) return false;
        gridData.Walkable = walkable;
        return true;
    }

    /// <summary>All cells between two corners, without the last row and column.</summary>
    public bool set_grids_walkable(Point src, Point dst, int walkable) {
        // Corners have to span an area and lie exactly on cell borders. With cells of 50, (0, 0)
        // to (100, 100) sets the four cells of rows and columns 0 and 1.
        if (src.x == dst.x || src.z == dst.z || m_ppg_x == 0 || m_ppg_y == 0) return false;
        if (src.x % m_ppg_x != 0 || dst.x % m_ppg_x != 0 || src.z % m_ppg_y != 0 || dst.z % m_ppg_y != 0) return false;
        if (point_to_grid(src) is not { } from || point_to_grid(dst) is not { } to) return false;
        for (int row = Math.Min(from.row, to.row); row < Math.Min(Math.Max(from.row, to.row), m_max_grids_row); row++)
            for (int column = Math.Min(from.column, to.column); column < Math.Min(Math.Max(from.column, to.column), m_max_grids_column); column++) {
                // The layer of src holds for the whole area. When a cell is missing here, those
                // already set keep their new value.
                if (GetGridData(column, row, src.heightLayer) is not { } gridData) {
                    GS_Debug.LogError("gridData is null! x:{0}, z:{1}, heightLayer:{2}", column, row, src.heightLayer);
                    return false;
                }
                gridData.Walkable = walkable == 1;
            }
        return true;
    }

    /// <summary>
    /// The cast turns a negative index into a huge one, so one comparison covers both ends.
    /// </summary>
    public bool out_of_range(int row, int column) => (uint)row >= m_max_grids_row || (uint)column >= m_max_grids_column;

    public static bool IsInRect(int x, int z, int minX, int minZ, int maxX, int maxZ) => x >= minX && x <= maxX && z >= minZ && z <= maxZ;

    public static int grid_cmp(GridData a, GridData b) => a.f - b.f;

    /// <summary>The straight step that leads most of the way.</summary>
    public static Vector2 CalcGridOffsetIndex(int curX, int curZ, int endX, int endZ) {
        var (x, z) = (endX - curX, endZ - curZ);
        // A tie goes to z: (3, 3) gives (0, 1), while (-4, 2) gives (-1, 0).
        return x == 0 && z == 0 ? default : Math.Abs(x) > Math.Abs(z) ? new(x < 0 ? -1 : 1, 0) : new(0, z < 0 ? -1 : 1);
    }

    public void LogError(string info) { if (m_bIsDebug) GS_Debug.LogError(info); }

    public void CreateCube(GridData gridData) {
        if (m_bIsDebug) DynamicMapDataUtil.Place($"pos:{gridData.column}_{gridData.GetMeshY()}_{gridData.row}_{gridData.Walkable}", gridData);
    }

    public void ClearAllCube() { if (m_bIsDebug) DynamicMapDataUtil.ClearAllCube(); }
}
