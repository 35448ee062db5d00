/*
 * Runs an A* search whose records, g, f, parent, isClose and child, live in the cells of the map
 * themselves. findpath sets the window, finds the start and goal cells, lets Search link each
 * reached cell to its parent, and has form_path turn that chain into points. An f of 0 means that
 * a cell isn't opened yet, so Search resets what it touched before it ends. Two searches over the
 * same cells must therefore never overlap. The list of points belongs to this object and is filled
 * anew by each call.
 */
using System.Diagnostics;
using System.Numerics;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>Finds a way from cell to cell over a grid map. One search at a time, on the main thread.</summary>
public sealed unsafe partial class AStar {
    public const int DEFAULT_SEARCH_LIMIT = 200;

    /// <summary>How far round start and goal it looks, in cells; those for x and z count unless both have their first value.</summary>
    public int SearchLimit = DEFAULT_SEARCH_LIMIT, SearchLimitX = DEFAULT_SEARCH_LIMIT, SearchLimitZ = DEFAULT_SEARCH_LIMIT;
    /// <summary>
    /// When false, only the edges of the map bound the search.
    /// </summary>
    public bool IsUseSearchLimit = true;
    public string SceneName = "";
    /// <summary>What the last search took: heaps built anew, better ways found, and the most open cells.</summary>
    public int m_iReOrderCount, m_iOriginalReOrderCount, m_iMaxOpenListCount;
    public readonly Stopwatch m_kSw = new(), m_kReorderSw = new();

    readonly Point m_kTempStartPt = new(), m_kTempEndPt = new();
    readonly List<Point> m_points = [];
    readonly DynamicMapData? m_kDynamicMapData;
    readonly GridData[][]? m_kGridMap;
    readonly ushort m_max_grids_row, m_max_grids_column, m_ppg_x, m_ppg_y;
    /// <summary>
    /// The comparison is turned round so that the lowest f ranks highest; Search relies on Pop
    /// giving that cell first.
    /// </summary>
    readonly SortedHeap<GridData> m_open_list = new(Comparer<GridData>.Create(static (a, b) => b.f - a.f));
    /// <summary>
    /// Only the head of a chain through child, which collects the closed cells for the reset.
    /// </summary>
    readonly GridData m_closed_list = new();
    GridData? m_cur_grid, m_goal_grid;
    /// <summary>
    /// Set by Try when it lowers the f of a cell already in the heap; Search then rebuilds the
    /// heap.
    /// </summary>
    bool m_bIsNeedReOrder;
    (int MinX, int MinZ, int MaxX, int MaxZ) window;

    public AStar(int columnCount, int rowCount, int xWidth, int xHeight, DynamicMapData? dynamicMapData) {
        // Without a map the sizes stay 0, so every cell is out of range and findpath returns null.
        if (dynamicMapData == null) {
            GS_Debug.LogError("clientMapData is null");
            return;
        }
        m_kDynamicMapData = dynamicMapData;
        (m_max_grids_column, m_max_grids_row, m_ppg_x, m_ppg_y) = ((ushort)columnCount, (ushort)rowCount, (ushort)xWidth, (ushort)xHeight);
    }

    public AStar(int columnCount, int rowCount, int xWidth, int xHeight, GridData[][] gridMap) {
        m_kGridMap = gridMap;
        (m_max_grids_column, m_max_grids_row, m_ppg_x, m_ppg_y) = ((ushort)columnCount, (ushort)rowCount, (ushort)xWidth, (ushort)xHeight);
    }

    public void UnInit() { }

    /// <summary>
    /// The points from the goal back to the first after the start, or only where the way turns; empty when there is none, none at all when start or
    /// goal can't be. The next search takes them back.
    /// </summary>
    public List<Point>? findpath(Point startPt, Point endPt, bool allowSlash, bool combineLine) {
        DynamicMapDataUtil.ClearAllCube();
        SetWindow(startPt, endPt);
        m_kTempStartPt.Copy(startPt);
        m_kTempEndPt.Copy(endPt);
        // Points of the last result go back to the pool here, so a caller must not keep them
        // beyond this call.
        foreach (var point in m_points) HObjectPool<Point>.Push(point);
        m_points.Clear();
        m_cur_grid = null;
        if (point_to_grid(startPt) is not { } start) {
            GS_Debug.LogWarning("start_grid is null! sceneName:{0}, startPt:{1}", SceneName, startPt);
            return null;
        }
        m_goal_grid = point_to_grid(endPt);
        if (m_goal_grid == null) {
            GS_Debug.LogWarning("m_goal_grid is null! sceneName:{0}, endPt:{1}", SceneName, endPt);
            return null;
        }
        // Comes before the walkable test, so a blocked cell that is both start and goal gives an
        // empty list, not null. A blocked start is never refused.
        if (m_goal_grid == start) return m_points;
        if (!m_goal_grid.IsWalkAble()) {
            GS_Debug.LogWarning("m_goal_grid not walkable! sceneName:{0}, endPt:{1}", SceneName, endPt);
            return null;
        }
        Search(start, m_goal_grid, allowSlash);
        // Search clears this parent first, so it is set only when this search has reached the
        // goal.
        if (m_goal_grid.parent != null) form_path(m_goal_grid, m_kTempEndPt, combineLine);
        return m_points;
    }

    const int LargestMap = 65535;                       // cells a side

    void SetWindow(Point start, Point end) {
        bool isOne = SearchLimitX == DEFAULT_SEARCH_LIMIT && SearchLimitZ == DEFAULT_SEARCH_LIMIT;
        // One changed value switches to both: with SearchLimitX at 50 and SearchLimitZ untouched,
        // the limits are 50 and 200, and SearchLimit isn't read.
        var (x, z) = isOne ? (SearchLimit, SearchLimit) : (SearchLimitX, SearchLimitZ);
        (x, z) = (Math.Min(x, LargestMap), Math.Min(z, LargestMap));
        // The limits are capped above because a huge one, such as int.MaxValue, could overflow in
        // these sums and turn the window inside out. Start x 10, goal x 30 and limit 200 give -190
        // to 230.
        window = (Math.Min(start.x, end.x) - x, Math.Min(start.z, end.z) - z, Math.Max(start.x, end.x) + x, Math.Max(start.z, end.z) + z);
    }

    void Search(GridData start, GridData goal, bool allowSlash) {
        // A parent left from an earlier search would lead the chain on past the start.
        goal.parent = start.parent = null;
        (start.g, start.f) = (0, CalDistance(start, goal));
        m_open_list.Push(start);
        m_kSw.Restart();
        m_kReorderSw.Reset();
        m_iReOrderCount = m_iOriginalReOrderCount = m_iMaxOpenListCount = 0;
        var last = m_closed_list;
        while (m_open_list.Count > 0) {
            m_bIsNeedReOrder = false;
            m_cur_grid = m_open_list.Pop();
            m_cur_grid.isClose = true;
            // Linked before the test for the goal, so that the goal is reset with the others.
            last = last.child = m_cur_grid;
            if (m_cur_grid == goal) break;
            Expand(m_cur_grid, allowSlash);
            if (m_bIsNeedReOrder) {
                m_iReOrderCount++;
                m_kReorderSw.Start();
                // One rebuild serves all the better ways that this expansion found; without it the
                // heap would keep an order made from old f values.
                m_open_list.Reorder();
                m_kReorderSw.Stop();
            }
            m_iMaxOpenListCount = Math.Max(m_iMaxOpenListCount, m_open_list.Count);
        }
        m_kSw.Stop();
        // Each next cell is read before its link is cut. Parents stay, for form_path needs them;
        // cells still open only need their f set back, as they were never closed.
        for (var record = m_closed_list.child; record != null;) {
            var next = record.child;
            (record.f, record.isClose, record.child) = (0, false, null);
            record = next;
        }
        m_closed_list.child = null;
        while (m_open_list.Count > 0) m_open_list.Pop().f = 0;
    }

    void Expand(GridData at, bool allowSlash) {
        int row = at.row, column = at.column, meshY = at.GetMeshY();
        GridData? west = Neighbour(row, column - 1, meshY), east = Neighbour(row, column + 1, meshY);
        GridData? south = Neighbour(row - 1, column, meshY), north = Neighbour(row + 1, column, meshY);
        Try(west, at, astar_constant_t.astar_grid_dist_strl);
        Try(east, at, astar_constant_t.astar_grid_dist_strl);
        Try(south, at, astar_constant_t.astar_grid_dist_strl);
        Try(north, at, astar_constant_t.astar_grid_dist_strl);
        if (!allowSlash) return;
        bool isWest = west?.IsWalkAble() == true, isEast = east?.IsWalkAble() == true;
        bool isSouth = south?.IsWalkAble() == true, isNorth = north?.IsWalkAble() == true;
        // A diagonal step needs both cells beside it walkable, so that the way doesn't cut a
        // corner. A cell outside the window is null and counts as blocked.
        if (isWest && isNorth) Try(Neighbour(row + 1, column - 1, meshY), at, astar_constant_t.astar_grid_dist_oblique);
        if (isWest && isSouth) Try(Neighbour(row - 1, column - 1, meshY), at, astar_constant_t.astar_grid_dist_oblique);
        if (isEast && isNorth) Try(Neighbour(row + 1, column + 1, meshY), at, astar_constant_t.astar_grid_dist_oblique);
        if (isEast && isSouth) Try(Neighbour(row - 1, column + 1, meshY), at, astar_constant_t.astar_grid_dist_oblique);
    }

    GridData? Neighbour(int row, int column, int meshY) =>
        IsUseSearchLimit && !IsInRect(column, row, window.MinX, window.MinZ, window.MaxX, window.MaxZ) ? null : get_can_move_grid(row, column, meshY);

    void Try(GridData? next, GridData from, int cost) {
        // Closed cells are never opened again, even if a shorter way to them turns up.
        if (next == null || next.isClose || !next.IsWalkAble() || !DynamicMapDataUtil.IsMeshYCanMove(next.GetMeshY(), from.GetMeshY())) return;
        int g = from.g + cost;
        if (next.f == 0) {
            (next.g, next.parent, next.f) = (g, from, g + CalDistance(next, m_goal_grid!));
            m_open_list.Push(next);
            if (m_bIsDebug) CreateCube(next);
        } else if (g < next.g) {
            (next.f, next.g, next.parent) = (g + next.f - next.g, g, from);
            m_bIsNeedReOrder = true;
            m_iOriginalReOrderCount++;
        }
    }

    // ---- the way that was found ----

    void form_path(GridData goal, Point endPoint, bool combineLine) {
        // A way of one step has no turns to look for. Here the goal is given as the corner of its
        // cell, and the start is left out.
        if (!combineLine || goal.parent!.parent == null) {
            for (var record = goal; record.parent != null; record = record.parent) m_points.Add(grid_idx_to_point(record));
            return;
        }
        DropReturns(goal);
        var end = HObjectPool<Point>.Pop();
        // The combined way ends at the exact point asked for, not at the corner of its cell.
        end.Copy(endPoint);
        m_points.Add(end);
        for (GridData before = goal, record = goal.parent; record.parent is { } next; before = record, record = next) {
            // A cell is kept only where the step changes: from (0, 0) over (2, 0) to (2, 2), in
            // column and row, the result is the end and then (2, 0).
            bool isStraight = before.row - record.row == record.row - next.row && before.column - record.column == record.column - next.column;
            if (!isStraight) m_points.Add(grid_idx_to_point(record));
        }
    }

    // A cell between two layers of one and the same cell leads nowhere.
    static void DropReturns(GridData goal) {
        var kept = goal;
        var (before, record) = (goal, goal.parent!);
        while (record.parent is { } next) {
            // Compares the cells on both sides of record. In a way from layer A1 over B to A2 of
            // the same cell, B is passed over and A2 gets A1 as its parent.
            if (before.row != next.row || before.column != next.column) kept = kept.parent = record;
            (before, record) = (record, next);
        }
        // The loop stops at the start without linking it, so the last kept cell is joined to it
        // here.
        kept.parent = record;
    }
}
