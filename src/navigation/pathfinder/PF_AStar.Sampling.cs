using System.Numerics;
using Client.Scripts;
using TqSceneSpace;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

// Places near by, many cells at once, and what waypoints know.
public sealed unsafe partial class PF_AStar : ISegmentPointChecker {
    const int GRID_DATA_COLUMN_COUNT = 6;
    const float CrossPointWidth = 0.05f, NoLength = 0.00001f;

    readonly HashSet<int> m_kSearchedGrid = [];
    LuaArrAccess? m_kGridDataAccess, m_kMonsterWayPointsDataAccess;
    float walkHeight;                                   // of whoever walks straight

    /// <summary>How many layers, then x, z, height in thousandths, number, whether one can stand there (1 or 0), and the level of each.</summary>
    public void SetGridDataLuaHostArr(LuaArrAccess luaArrAccess) => m_kGridDataAccess = luaArrAccess;

    /// <summary>How many waypoints, then the number of each.</summary>
    public void SetMonsterWayPointsLuaHostArr(LuaArrAccess luaArrAccess) => m_kMonsterWayPointsDataAccess = luaArrAccess;

    // ---- places ----

    /// <summary>The middle of the nearest cell that one can stand in, in growing squares.</summary>
    public bool GetNearestValidPos(Vector3 pos, int heightLayer, int maxIterations, out float x, out float y, out float z) {
        var (cx, cz) = (CellOf(pos.X), CellOf(pos.Z));
        if (Take(cx, cz, out x, out y, out z)) return true;
        for (int i = 1; i <= maxIterations; i++) {
            for (int j = -i; j <= i; j++) if (Take(cx + j, cz + i, out x, out y, out z) || Take(cx + j, cz - i, out x, out y, out z)) return true;
            for (int j = -i + 1; j < i; j++) if (Take(cx + i, cz + j, out x, out y, out z) || Take(cx - i, cz + j, out x, out y, out z)) return true;
        }
        (x, y, z) = (pos.X, pos.Y, pos.Z);
        return false;

        bool Take(int a, int b, out float x, out float y, out float z) {
            (x, y, z) = (a + 0.5f, 0, b + 0.5f);
            return IsWalkableXZHeight(a, b, heightLayer) && GetMeshYByXZ(a, b, heightLayer, out y);
        }
    }

    /// <summary>Whether one gets there on a straight line, and else how far.</summary>
    public bool CheckDirectWalk(Vector3 from, Vector3 to, out float arrivePosX, out float arrivePosY, out float arrivePosZ) {
        walkHeight = from.Y;
        bool arrives = SpaceCommon.WalkOnSegment(new(from.X, from.Z), new(to.X, to.Z), this, out float part, CrossPointWidth);
        var arrive = arrives ? to : Vector3.Lerp(from, to, part) with { Y = walkHeight };
        (arrivePosX, arrivePosY, arrivePosZ) = (arrive.X, arrive.Y, arrive.Z);
        return arrives;
    }

    bool ISegmentPointChecker.CheckSegmentPoint(Vector2 at, float t1, float t2) {
        if (!TryGetGridDynamicDataByPos(new(at.X, walkHeight, at.Y), out var cell) || !cell.Walkable) return false;
        if (!DynamicMapDataUtil.IsMeshYCanMove(cell.MeshY, walkHeight * DynamicMapDataConst.MESH_Y_PRECISION)) return false;
        walkHeight = Metres(cell);
        return true;
    }

    /// <summary>Whether one can stand at the target, and its height is a step from that of the start, which is told apart.</summary>
    public bool CanMoveTo(float startX, float startY, float startZ, float targetX, float targetY, float targetZ, out bool meshYCanMove) {
        meshYCanMove = TryGetGridDynamicDataByPos(new(startX, startY, startZ), out var start)
            & TryGetGridDynamicDataByPos(new(targetX, targetY, targetZ), out var target)
            && DynamicMapDataUtil.IsMeshYCanMove(start.MeshY, target.MeshY);
        return meshYCanMove && target.Walkable;
    }

    // ---- many cells ----

    /// <summary>Writes the layers of all cells of a rectangle, the last row and column with it.</summary>
    public void GetAllGridDataByRect(int startX, int startZ, int endX, int endZ) {
        int count = 0;
        for (int x = startX; x <= endX; x++) for (int z = startZ; z <= endZ; z++) WriteCell(x, z, ref count);
        m_kGridDataAccess?.SetInt(1, count);
    }

    /// <summary>The same as a list, out of the same array; heights are in thousandths of a metre there, too.</summary>
    public void GetAllGridDataByRect(int startX, int startZ, int endX, int endZ, List<GridData>? resList) {
        if (resList == null) {
            GS_Debug.LogError("GetAllGridDataByRect resList is null!");
            return;
        }
        resList.Clear();
        GetAllGridDataByRect(startX, startZ, endX, endZ);
        if (m_kGridDataAccess is not { } array) return;
        for (int i = 0, slot = 2; i < array.GetInt(1); i++, slot += GRID_DATA_COLUMN_COUNT)
            resList.Add(new(array.GetInt(slot), array.GetInt(slot + 1), (byte)array.GetInt(slot + 5), array.GetInt(slot + 4) > 0) {
                MeshY = array.GetInt(slot + 2), heightLayer = (byte)array.GetInt(slot + 3)
            });
    }

    /// <summary>
    /// Writes the layers of cells on rays from a centre: one straight ahead, then by turns to both sides. Each has so many steps, the farthest first.
    /// </summary>
    public void GetTargetNearGridDataByAngle(int iCenterX, int iCenterZ, float fRadius, Vector3 kDir, int iIntervalAngle, int iStepR, int iStepAngle) {
        int count = 0;
        m_kSearchedGrid.Clear();                        // an array that was too short has ended the last search
        var ahead = kDir.Length() > NoLength ? Vector3.Normalize(kDir) : default;
        for (int i = 0; i <= iStepAngle; i++) {
            var (sin, cos) = MathF.SinCos((i % 2 == 1 ? -1 : 1) * ((i + 1) / 2) * iIntervalAngle * MathF.PI / 180);
            var way = new Vector2(ahead.X * cos + ahead.Z * sin, ahead.Z * cos - ahead.X * sin);
            for (int r = iStepR; r > 0; r--) {
                var (x, z) = (Towards(iCenterX, way.X * fRadius * r / iStepR), Towards(iCenterZ, way.Y * fRadius * r / iStepR));
                if (m_kSearchedGrid.Add(x * 100000 + z)) WriteCell(x, z, ref count);
            }
        }
        m_kGridDataAccess?.SetInt(1, count);
        m_kSearchedGrid.Clear();

        // The cell that is nearer to the centre.
        static int Towards(int centre, float away) => CellOf(centre + away + (away < 0 ? 0.5f : 0));
    }

    void WriteCell(int x, int z, ref int count) {
        if (IsPosInValid(x, z)) return;
        var cell = CellAt(x, z);
        if (cell == null) return;
        for (int layer = 0, layers = Math.Max(1, cell->HeightCount); layer < layers; layer++)
            SetGridDynamicDataToAccess(count++, x, z, layer, GetGridDynamicData(x, z, layer));
    }

    internal void SetGridDynamicDataToAccess(int gridIndex, int x, int z, int layer, in GridDynamicData gridDynamicData) =>
        WriteRecord(gridIndex, x, z, (int)gridDynamicData.MeshY, layer, gridDynamicData.Walkable, gridDynamicData.GridLevel);

    internal void SetGridDataToAccess(int gridIndex, int x, int z, int layer, GridNormalData* normalDataPtr) {
        if (normalDataPtr == null) GS_Debug.LogError("normalDataPtr is nil! gridIndex:{0}, x:{1}, z:{2}, layer:{3}", gridIndex, x, z, layer);
        else WriteRecord(gridIndex, x, z, normalDataPtr->MeshY, layer, normalDataPtr->Walkable, normalDataPtr->GridLevel);
    }

    void WriteRecord(int index, int x, int z, int meshY, int layer, bool isWalkable, int level) {
        if (m_kGridDataAccess is not { } array) return;
        int slot = 2 + GRID_DATA_COLUMN_COUNT * index;
        foreach (int value in (ReadOnlySpan<int>)[x, z, meshY * 10, layer, isWalkable ? 1 : 0, level]) array.SetInt(slot++, value);
    }

    // ---- waypoints ----

    /// <summary>The cell of the nearest waypoint that has a monster.</summary>
    public bool FindNearestMonster(float fX, float fZ, int iMonsterId, out int iX, out int iZ) {
        iX = iZ = 0;
        if (m_kWayPointRuntimeData?.Dijkstra(fX - corner.X, fZ - corner.Z, iMonsterId, out iX, out iZ, false) is not { Count: > 0 }) return false;
        (iX, iZ) = (iX + corner.X, iZ + corner.Z);
        return true;
    }

    /// <summary>Writes all waypoints that have a monster, the nearest first.</summary>
    public bool FindNearestMonsterWayPoints(float fX, float fZ, int iMonsterId) {
        if (m_kMonsterWayPointsDataAccess is not { } array) {
            GS_Debug.LogError("PF_AStar: m_kMonsterWayPointsDataAccess is not initialized. Call SetMonsterWayPointsLuaHostArr from Lua first.");
            return false;
        }
        if (m_kWayPointRuntimeData?.Dijkstra(fX - corner.X, fZ - corner.Z, iMonsterId, out _, out _, true) is not { } found) return false;
        for (int i = 0; i < found.Count; i++) array.SetInt(i + 2, (int)found[i]);
        array.SetInt(1, found.Count);
        return found.Count > 0;
    }

    /// <summary>The cell of a waypoint; 0, 0 when there is none of that number.</summary>
    public void GetWayPointsPos(int id, out int x, out int z) {
        x = z = 0;
        if (m_kWayPointRuntimeData?.WayPointNodeDict.ContainsKey((uint)id) != true) return;
        m_kWayPointRuntimeData.GetWayPointsPos(id, out x, out z);
        (x, z) = (x + corner.X, z + corner.Z);
    }

    /// <summary>The waypoint that serves a layer of a cell; 0 without one.</summary>
    public int GetWayPointRef(int x, int z, int heightLayer) => (int)(m_kWayPointRuntimeData?.GetWayPointRef(x - corner.X, z - corner.Z, heightLayer) ?? 0);

    /// <summary>Whether two waypoints lie in the same block of the map or in two that touch.</summary>
    public bool IsNeighborMapBlock(uint wayPointRefA, uint wayPointRefB) {
        if (wayPointRefA == 0 && wayPointRefB == 0) return true;
        if (m_kWayPointRuntimeData is not { } net) GS_Debug.LogError("IsNeighborMapBlock m_kWayPointMap is null!");
        else if (!net.WayPointNodeDict.TryGetValue(wayPointRefA, out var a))
            GS_Debug.LogError("IsNeighborMapBlock cant find node wayPointRefA:{0}", wayPointRefA);
        else if (!net.WayPointNodeDict.TryGetValue(wayPointRefB, out var b))
            GS_Debug.LogError("IsNeighborMapBlock cant find node wayPointRefB:{0}", wayPointRefB);
        else return m_kMapInfo?.DynamicMapData?.IsNeighborMapBlock(
            GetMapBlockIndex(a.PosX + corner.X, a.PosZ + corner.Z), GetMapBlockIndex(b.PosX + corner.X, b.PosZ + corner.Z)) == true;
        return false;
    }

    /// <summary>The number of the map's block that a place lies in.</summary>
    public int GetMapBlockIndex(float x, float z) {
        if (m_kMapInfo == null) GS_Debug.LogError("m_kMapInfo is null! x:{0}, z:{1}", x, z);
        else if (m_kMapInfo.DynamicMapData is not { } blocks) GS_Debug.LogError("m_kMapInfo.DynamicMapData is null! x:{0}, z:{1}", x, z);
        else {
            blocks.CalcBlockCoordinateNormal(CellOf(x) - corner.X, CellOf(z) - corner.Z, out int blockIndex, out _);
            return blockIndex;
        }
        return DynamicMapDataConst.INVALID_MAP_BLOCK_INDEX;
    }
}
