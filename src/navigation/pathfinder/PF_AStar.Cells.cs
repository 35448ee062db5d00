using System.Numerics;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

// Questions about single cells. What covers a cell answers for it.
public sealed unsafe partial class PF_AStar {
    static int CellOf(float place) => (int)MathF.Floor(place);

    GridNormalData* CellAt(int x, int z) => m_kMapInfo == null ? null : m_kMapInfo.GetGridNormalDataPtr(x - corner.X, z - corner.Z, 0);

    GridNormalData* LayerAt(int x, int z, int layer) =>
        m_kMapInfo == null || layer < 0 ? null : m_kMapInfo.GetGridNormalDataPtr(x - corner.X, z - corner.Z, layer);

    /// <summary>The cell lies outside the map, whose first row and column count as outside too.</summary>
    public bool IsPosInValid(int x, int z) =>
        m_kMapInfo?.DynamicMapData == null || x <= corner.X || z <= corner.Z
        || x - corner.X >= m_kMapInfo.ColumnCount || z - corner.Z >= m_kMapInfo.RowCount;
    public bool IsPosInValid(float x, float z) => IsPosInValid(CellOf(x), CellOf(z));

    // ---- layers ----

    // The layer of a cell that is nearest in height.
    bool TryNearest(Vector3 pos, out int layer, out int meshY, out int count, bool isForLayer = false) {
        var (x, z, height) = (CellOf(pos.X), CellOf(pos.Z), DynamicMapDataUtil.ConvertMeshY(pos.Y));
        layer = meshY = count = 0;
        var cell = CellAt(x, z);
        if (cell == null) {
            if (isForLayer) GS_Debug.Log("GetHeightLayer normalDataPtr is null! sceneName:{0}, pos:({1}, {2}, {3}), heightLayer:0",
                SceneName, pos.X, pos.Y, pos.Z);
            else GS_Debug.Log("ConvertToPoint normalDataPtr is null! sceneName:{0}, x:{1}, z:{2}, heightLayer:0", SceneName, x, z);
            return false;
        }
        count = cell->HeightCount;
        if (count == 1) meshY = cell->MeshY;
        else if (!m_kMapInfo!.TryFindNearestMeshYData(x - corner.X, z - corner.Z, height, out layer, out meshY)) {
            if (isForLayer) GS_Debug.Log("GetHeightLayer can't FindNearestMeshYData! sceneName:{0}, pos:({1}, {2}, {3}), curMeshY:{4}",
                SceneName, pos.X, pos.Y, pos.Z, height);
            else GS_Debug.Log("ConvertToPoint can't FindNearestMeshYData! sceneName:{0}, x:{1}, z:{2}, curMeshY:{3}", SceneName, x, z, height);
            return false;
        }
        return true;
    }

    /// <summary>
    /// The cell of a place and its nearest layer, which goes back to the pool; none outside the map, nor with "isCheckY" more than a step away.
    /// </summary>
    public Point? ConvertToPoint(Vector3 pos, bool isCheckY = false) {
        if (!TryNearest(pos, out int layer, out int meshY, out int count)) return null;
        if (isCheckY && !DynamicMapDataUtil.IsMeshYCanMove(meshY, DynamicMapDataUtil.ConvertMeshY(pos.Y))) return null;
        var point = HObjectPool<Point>.Pop();
        point.SetData(CellOf(pos.X), CellOf(pos.Z), (ushort)layer, (short)meshY);
        point.HeightCount = count;
        return point;
    }

    internal Point? ConvertToPoint(int x, int z, int layer) {
        var data = LayerAt(x, z, layer);
        if (data == null) {
            GS_Debug.LogError("ConvertToPoint normalDataPtr is null! sceneName:{0}, x:{1}, z:{2}, layer:{3}", SceneName, x, z, layer);
            return null;
        }
        var point = HObjectPool<Point>.Pop();
        point.SetData(x, z, (ushort)layer, data->MeshY);
        return point;
    }

    internal GridNormalData* GetGridNormalData(Vector3 pos) {
        var (x, z, height) = (CellOf(pos.X), CellOf(pos.Z), DynamicMapDataUtil.ConvertMeshY(pos.Y));
        var cell = CellAt(x, z);
        if (cell == null) GS_Debug.Log("GetGridNormalData normalDataPtr is null! pos:{0}", pos);
        if (cell == null || cell->HeightCount == 1 || cell->MeshY == height) return cell;
        var layer = (GridNormalData*)m_kMapInfo!.DynamicMapData!.FindGridHeightDataNearestMeshY(x - corner.X, z - corner.Z, height);
        if (layer == null) GS_Debug.Log("GetGridNormalData FindGridHeightDataNearestMeshY data is null! pos:{0}", pos);
        return layer;
    }

    internal GridNormalData* GetOrLoadGridNormalDataPtrSync(int x, int z, int heightLayer) {
        if (m_kMapInfo == null) GS_Debug.LogError("GetOrLoadGridData m_kMapInfo is null! x:{0}, z:{1}", x, z);
        else if (m_kMapInfo.DynamicMapData == null) GS_Debug.LogError("GetOrLoadGridData dynamicMapData is null! x:{0}, z:{1}", x, z);
        return CellAt(x, z);
    }

    /// <summary>How many layers a cell has, and 128.</summary>
    public int GetGridLayerCount(int x, int z) {
        var cell = CellAt(x, z);
        if (cell == null) GS_Debug.Log("gridNormalData is null!");
        return cell == null ? 0 : cell->HeightCountOrHeightLayer;
    }

    /// <summary>The layer that one stands on at a place; -1 when none is within a step.</summary>
    public int GetHeightLayer(float x, float y, float z) {
        if (!TryNearest(new(x, y, z), out int layer, out int meshY, out int count, isForLayer: true)) return -1;
        if (count == 1 || DynamicMapDataUtil.IsMeshYCanMove(meshY, DynamicMapDataUtil.ConvertMeshY(y))) return layer;
        GS_Debug.Log("GetHeightLayer meshY cant move! sceneName:{0}, pos:({1}, {2}, {3}), meshY:{4}, findMeshY:{5}",
            SceneName, x, y, z, DynamicMapDataUtil.ConvertMeshY(y), meshY);
        return -1;
    }

    // ---- walking ----

    public bool IsWalkable(float x, float y, float z) => !IsPosInValid(x, z) && IsWalkableXZ(new(x, y, z));

    /// <summary>One can stand in the cell of a place, on the nearest layer.</summary>
    public bool IsWalkableXZ(Vector3 pos) => TryNearest(pos, out int layer, out _, out _) && IsWalkableXZHeight(CellOf(pos.X), CellOf(pos.Z), layer);

    public bool IsWalkableXZHeight(int intX, int intZ, int heightLayer) {
        if (IsPosInValid(intX, intZ)) return false;
        if (GetReplacer(intX, intZ) is { } replacer && replacer.TryGeReplacerData(intX, intZ, out var covered)) return covered.Walkable;
        var layer = LayerAt(intX, intZ, heightLayer);
        return layer != null && layer->Walkable;
    }

    public bool IsWalableOnlyXZ(float x, float z, int heightLayer) => IsWalkableXZHeight(CellOf(x), CellOf(z), heightLayer);
    public bool IsWalableOnlyXZInt(int intX, int intZ, int heightLayer, bool isReleaseGridData) => IsWalkableXZHeight(intX, intZ, heightLayer);

    // ---- shooting ----

    public bool IsShootAbleXZ(Vector3 pos) => TryNearest(pos, out int layer, out _, out _) && IsShootAbleXZInt(CellOf(pos.X), CellOf(pos.Z), layer);

    public bool IsShootAbleXZInt(int intX, int intZ, int height) {
        if (GetReplacer(intX, intZ) is { } replacer && replacer.TryGeReplacerData(intX, intZ, out var covered)) return covered.GridLevel == 0;
        var layer = LayerAt(intX, intZ, height);
        return layer != null && layer->GridLevel < 2;
    }

    /// <summary>Whether a skill of this level passes a layer of a cell.</summary>
    public bool IsGridShootable(int intX, int intZ, int height, int skillLevel) {
        if (GetReplacer(intX, intZ) is { } replacer && replacer.TryGeReplacerData(intX, intZ, out var covered))
            return covered.Walkable || skillLevel >= covered.GridLevel;
        var layer = LayerAt(intX, intZ, height);
        return layer != null && (layer->Walkable || skillLevel >= layer->GridLevel);
    }

    // ---- maps say nothing of water and areas ----

    public bool IsWaterXZ(Vector3 pos) => TryNearest(pos, out int layer, out _, out _) && IsWaterXZInt(CellOf(pos.X), CellOf(pos.Z), layer);
    public bool IsWaterXZInt(int intX, int intZ, int height) => m_kMapInfo?.GetGrid(intX - corner.X, intZ - corner.Z, height) is { } grid && grid.IsWater;
    public int GetAreaXZInt(int intX, int intZ) => throw new NotImplementedException();

    // ---- all of a cell ----

    internal GridDynamicData GetGridDynamicData(int x, int z, int height) {
        var cell = CellAt(x, z);
        if (cell == null) GS_Debug.Log("gridNormalDataPtr is null! x:{0}, z:{1}", x, z);
        var layer = cell == null || height == 0 ? cell : LayerAt(x, z, height);
        if (layer == null) return default;
        var data = new GridDynamicData {
            m_bUsing = true, column = (ushort)(x - corner.X), row = (ushort)(z - corner.Z), IsMultiLayer = cell->HeightCount > 1,
            Walkable = layer->Walkable, GridLevel = layer->GridLevel, MeshY = layer->MeshY
        };
        if (GetReplacer(x, z) is { } replacer && replacer.TryGeReplacerData(x, z, out var covered)) {
            (data.Walkable, data.GridLevel) = (covered.Walkable, covered.GridLevel);
            data.MeshY = covered.HeightOffset / 10 + (replacer.m_bUseBaseHeight ? replacer.m_fBaseHeight / 10 : data.MeshY);
        }
        return data;
    }

    public bool TryGetGridDynamicDataByPos(Vector3 pos, out GridDynamicData result) {
        bool isThere = TryNearest(pos, out int layer, out _, out _);
        result = isThere ? GetGridDynamicData(CellOf(pos.X), CellOf(pos.Z), layer) : default;
        return isThere;
    }

    /// <summary>The layer that one can step to at a place, or any when it needn't be walkable.</summary>
    public bool TryGetCanMoveNodeByPos(Vector3 pos, out GridDynamicData result, bool ignoreWalkable) {
        result = default;
        if (IsPosInValid(pos.X, pos.Z)) return false;
        bool isThere = TryGetGridDynamicDataByPos(pos, out result);
        if (ignoreWalkable) return true;
        if (!isThere || !result.m_bUsing || !result.Walkable) return false;
        return result.m_bUsing = DynamicMapDataUtil.IsMeshYCanMove((int)result.MeshY, DynamicMapDataUtil.ConvertMeshY(pos.Y));
    }

    // ---- corners ----

    /// <summary>Which sides of the cell of a place are blocked, as the map has it.</summary>
    public int GetCornerType(float x, float y, float z) {
        var cell = GetGridNormalData(new(x, y, z));
        if (cell == null) GS_Debug.Log("GetCornerType gridDataPtr is null! sceneName:{0}, x:{1}, y:{2}, z:{3}", SceneName, x, y, z);
        return cell == null ? 0 : (int)cell->CornerType;
    }

    /// <summary>Which sides of the cell of a place are blocked, with all that covers cells now.</summary>
    public int CalcCornerTypeRealtime(float x, float y, float z) =>
        TryNearest(new(x, y, z), out int layer, out _, out _) ? CalcCornerTypeRealtimeByGrid(CellOf(x), CellOf(z), layer) : 0;

    public int CalcCornerTypeRealtimeByGrid(int intX, int intZ, int heightLayer) {
        if (!IsOpen(0, 0)) return 0;
        return (IsOpen(-1, 0), IsOpen(1, 0), IsOpen(0, 1), IsOpen(0, -1)) switch {
            (false, true, false, true) => 1,
            (true, false, false, true) => 2,
            (true, false, true, false) => 3,
            (false, true, true, false) => 4,
            _ => 0
        };

        bool IsOpen(int x, int z) => IsWalkableXZHeight(intX + x, intZ + z, heightLayer);
    }

    // ---- numbers ----

    /// <summary>A cell as one number.</summary>
    public static int GetGridId(int x, int z) => x & 0xFFFF | z << 16;

    /// <summary>The cell of such a number, x and z.</summary>
    public static Vector2 GridIdToPos(int gridId) {
        var (x, z) = CellOfId(gridId);
        return new(x, z);
    }

    // Maps are as wide as the number has room for, so where the present one begins tells which cell it is.
    internal static (int X, int Z) CellOfId(int gridId) => (LoadedMaps.Corner.X + (ushort)(gridId - LoadedMaps.Corner.X), gridId >> 16);

    public int GetNodeIndexByVector(Vector3 pos) => CellOf(pos.X) - corner.X + (CellOf(pos.Z) - corner.Z) * (m_kMapInfo?.ColumnCount ?? 0);
    public int GetIndexByPoint(float val) => (int)val;
    public Point GetIntPosByVector(Vector3 pos) => new(CellOf(pos.X), CellOf(pos.Z), 0, 0);

    /// <summary>Cells along x and z.</summary>
    public Vector2 GetMapSize() {
        if (m_kMapInfo == null) GS_Debug.Log("m_kMapInfo is null");
        return m_kMapInfo == null ? default : new(m_kMapInfo.ColumnCount, m_kMapInfo.RowCount);
    }
}
