/*
 * Loads the waypoints of a scene into the walk space, then finds those with a given monster and
 * tells the cell of an id. TryLoadWayPoints picks the source and passes the data to
 * _importWayPointsRuntimeData, which gives links and monsters to _sceneSpace and fills two
 * dictionaries. The searches of the walk space answer in packed cells, so the dictionaries
 * translate between these and ids. The grid has to be loaded before, because CellOf asks it for
 * heights. Stored cells count from the map's corner, while the lookups speak in cells of the
 * world.
 */
using System.Diagnostics;
using System.Numerics;
using LaunchUtils = Client.Content.LauncherUtils;
using TqSceneSpace;
using Vexmoor;

namespace Client.Navigation;

// The waypoints of the scene: long ways lead along them.
public static partial class TqSpace {
    /// <summary>
    /// Id to packed cell, counted from the map's corner; ForgetScene empties it with its
    /// counterpart below.
    /// </summary>
    static readonly Dictionary<uint, ulong> m_mapWayPointIdToSimpleWalkPos = [];
    /// <summary>
    /// The way back. When two waypoints fall on the same cell, the id imported last wins here,
    /// while both ids keep their entry above.
    /// </summary>
    static readonly Dictionary<ulong, uint> m_mapSimpleWalkPosToWayPointId = [];

    /// <summary>Takes the waypoints of a scene; those of the path finder when it has some.</summary>
    public static bool TryLoadWayPoints(string fileName) {
        string name = MapFiles.WayPointNameOf(fileName);
        var time = Stopwatch.StartNew();
        // With no waypoints in the path finder, the file is read here, and this copy is disposed
        // once imported. Otherwise the path finder's data is used and not disposed, as it still
        // belongs there.
        if (string.IsNullOrEmpty(LoadedMaps.WayPointName)) {
            if (!LaunchUtils.IsAssetExistInLocal(name)) {
                SpaceLog.Warn("[LoadWayPoints] Waypoint data file does not exist: " + name);
                return false;
            }
            if (MapFiles.Open(name) is not { } file) {
                SpaceLog.Error("[LoadWayPoints] filePtr is null! path:" + name);
                return false;
            }
            var data = new WayPointMapRuntimeData();
            try {
                data.ReadFromFile(file, name);
                Import(data);
            } finally { data.Dispose(); }
            return true;
        }
        // The path finder may still hold another scene, whose waypoints would land on wrong cells
        // of this grid.
        if (name != LoadedMaps.WayPointName) {
            SpaceLog.Error($"[LoadWayPoints] WayPointMapDataPath mismatch! PF_AStar WayPointMapDataPath:{LoadedMaps.WayPointName}, fileName:{name}");
            return false;
        }
        if (LoadedMaps.WayPoints == null) {
            SpaceLog.Error("[LoadWayPoints] PF_AStar WayPointMapRuntimeData is null! WayPointMapDataPath:" + LoadedMaps.WayPointName);
            return false;
        }
        Import(LoadedMaps.WayPoints);
        return true;

        void Import(WayPointMapRuntimeData data) {
            SpaceLog.Debug($"[LoadWayPoints] Loaded waypoint data from {name} in {time.ElapsedMilliseconds} ms");
            _importWayPointsRuntimeData(data);
        }
    }

    internal static bool _importWayPointsRuntimeData(WayPointMapRuntimeData data) {
        var time = Stopwatch.StartNew();
        m_mapWayPointIdToSimpleWalkPos.Clear();
        m_mapSimpleWalkPosToWayPointId.Clear();
        foreach (var (id, node) in data.WayPointNodeDict) {
            // A node without a link list, or on a layer the grid lacks, gets no id and no
            // monsters. One without a list can still be the target of another's link.
            if (node.LinkDataList == null || !CellOf(node, out var cell)) continue;
            m_mapWayPointIdToSimpleWalkPos[id] = cell.Data;
            m_mapSimpleWalkPosToWayPointId[cell.Data] = id;
            // Costs go in as whole thousandths, the rest cut off: 2.5 becomes 2500. Links to
            // unknown nodes or missing layers are dropped.
            foreach (var link in node.LinkDataList)
                if (data.WayPointNodeDict.TryGetValue((uint)link.TargetId, out var target) && CellOf(target, out var targetCell))
                    _sceneSpace!.AddWayPointLink(cell, targetCell, (int)(link.Cost * 1000));
            foreach (int monster in node.MonsterIdDict?.Keys ?? Enumerable.Empty<int>()) _sceneSpace!.AddMonsterToWayPoint(monster, cell);
        }
        SpaceLog.Debug($"[LoadWayPoints] _importWayPointsRuntimeData {m_mapWayPointIdToSimpleWalkPos.Count} waypoints loaded in {time.ElapsedMilliseconds} ms");
        return true;
    }

    // False when the walk space has no such layer there.
    static bool CellOf(WayPointNode node, out SimpleWalkPos cell) {
        // The height comes from the grid, not from the node, so that the packed cell matches the
        // layer one walks on.
        bool isThere = _sceneSpace!.GetBaseLayerHeight((node.PosX, node.PosZ), out float height, node.Layer);
        cell = new(node.PosX, node.PosZ, SpaceCommon.HeightToNormalizeValue(height));
        return isThere;
    }

    /// <summary>
    /// Writes the waypoints that have a monster, the nearest first; only that one unless the whole group is asked for. False when there is none.
    /// </summary>
    public static bool FindNearestMonsterWayPoints(float fX, float fZ, int monsterId, bool isGroupPoint) {
        if (m_kSharedMonsterWayPointsAccess is not { } array) {
            GS_Debug.LogError((object)("FindNearestMonsterWayPoints: m_kSharedMonsterWayPointsAccess is null! "
                + "Please call SetSharedMonsterWayPointsAccess first."));
            return false;
        }
        // Slot 1 holds the count. Clearing it first lets scripts read none, not an old result, if
        // the search stops early.
        array.SetInt(1, 0);
        if (_sceneSpace == null) {
            GS_Debug.LogError((object)"FindNearestMonsterWayPoints: _sceneSpace is null!");
            return false;
        }
        (fX, fZ) = (Math.Clamp(fX, Corner.X, Corner.X + _sceneSpace.Width), Math.Clamp(fZ, Corner.Z, Corner.Z + _sceneSpace.Height));
        // The height is asked for in world coordinates; only the cell below is moved to the map's
        // corner.
        int height = SpaceCommon.HeightToNormalizeValue(GetHighestWalkHeight(fX, fZ));
        var here = new SimpleWalkPos((int)MathF.Floor(fX) - Corner.X, (int)MathF.Floor(fZ) - Corner.Z, height);
        var found = _sceneSpace.FindNearestMonsterWayPoints(here, monsterId, isGroupPoint);
        // Ids begin at slot 2: three finds fill 2 to 4. A cell without an id is logged and writes
        // 0, and still counts.
        for (int i = 0; i < found.Count; i++) {
            if (!m_mapSimpleWalkPosToWayPointId.TryGetValue(found[i].Data, out uint id))
                SpaceLog.Error($"not found way point id for way point data {found[i].Data}");
            array.SetInt(i + 2, (int)id);
        }
        array.SetInt(1, found.Count);
        return found.Count > 0;
    }

    /// <summary>The cell of a waypoint.</summary>
    public static void GetWayPointPos(uint wayPointId, out int x, out int z) {
        // An unknown id leaves both at 0 and is only logged.
        x = z = 0;
        if (!m_mapWayPointIdToSimpleWalkPos.TryGetValue(wayPointId, out ulong code)) SpaceLog.Error($"not found way point data for way point id {wayPointId}");
        else (x, z) = (SimpleWalkPos.Decode(code).X + Corner.X, SimpleWalkPos.Decode(code).Y + Corner.Z);
    }
}
