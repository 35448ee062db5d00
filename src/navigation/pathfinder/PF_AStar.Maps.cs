/*
 * Opens the block map of the scene and its waypoints, and keeps maps of other scenes beside them
 * to answer whether a cell can be walked on. A scene map goes from TryInitDynamicMap through Open
 * to Use, which sets map, name and corner and then points the static callbacks of GridData and
 * MapInfo at this finder. Waypoints belong after the map, because their cells are counted from the
 * corner that comes with it. Maps opened by name stay in m_kLoadedMapInfo and don't touch the
 * state of the scene.
 */
using Vexmoor;

namespace Client.Navigation;

// Map files: those of the scene, and others by name.
public sealed partial class PF_AStar {
    /// <summary>
    /// The key is the file name just as the caller gave it, not the grid name made from it, so
    /// asking and unloading need the same spelling.
    /// </summary>
    readonly Dictionary<string, MapInfo> m_kLoadedMapInfo = [];

    /// <summary>Takes the map of a scene, all of it at once: "town_data.bytes" means "town__dynamicmapdata.bytes".</summary>
    public void TryInitMap(string path) => TryInitDynamicMap(path, true);

    /// <summary>Takes the map of a scene, whose blocks may come with the player. It does nothing when that one is there.</summary>
    public void TryInitDynamicMap(string fileName, bool isLoadAll) {
        if (!fileName.Contains("data.bytes", StringComparison.Ordinal)) {
            GS_Debug.LogError("fileName:" + fileName + " dont have data.bytes");
            return;
        }
        string name = MapFiles.GridNameOf(fileName);
        if (name == m_kCurDataPath) return;
        // The old state goes before the new map is opened, so a failure below doesn't bring it
        // back.
        ClearData();
        GridDataPool.Instance.SceneName = name;
        try {
            // Open has already logged its reason when it gives null. The name isn't taken then, so
            // another call with the same file tries again.
            if (Open(name, isLoadAll) is { } map) Use(map, name);
        } catch (Exception e) {
            m_bInit = false;
            GS_Debug.LogError("TryInitDynamicMap Failed! fileName:{0}, {1}", name, e);
        }
    }

    internal void Use(MapInfo map, string name) {
        (m_kMapInfo, m_kCurDataPath, corner) = (map, name, map.DynamicMapData!.MapHeadInfo.Corner);
        AskHere();
        m_bInit = true;
        ShareMaps();
    }

    static MapInfo? Open(string name, bool isLoadAll) {
        if (MapFiles.Open(name) is not { } file) {
            GS_Debug.LogError("TryInitDynamicMap filePtr is null! fileName:" + name);
            return null;
        }
        // When decoding says no, no map has taken the file, so it is closed here by name and the
        // caller has nothing to release.
        if (!MapInfo.DecodeFromDynamicMapDataFilePtr(name, file, isLoadAll, out var map)) {
            GS_Debug.LogError("地图加载失败! DecodeFromDynamicMapDataFilePtr fileName:" + name);
            MapFiles.Close(name);
            return null;
        }
        map!.InitAStar();
        map.SetSceneName(name);                         // from now on the map has the file
        return map;
    }

    // Searches and rays know cells of the map alone.
    void AskHere() {
        // Searches count cells from the corner of the map, while the methods here take cells of
        // the world. With a corner at X 100, column 5 is asked for as 105. The corner is read at
        // each call, so a later map needs no new callbacks for it.
        GridData.isWalkableFunc = (x, z, layer) => IsWalkableXZHeight(x + corner.X, z + corner.Z, layer);
        GridData.getReplacerMeshY = (x, z, layer) => HeightOfReplaced(x + corner.X, z + corner.Z, layer);
        MapInfo.isGridShootable = (x, z, layer, level) => IsGridShootable(x + corner.X, z + corner.Z, layer, level);
    }

    /// <summary>Takes the waypoints of the scene, after its map.</summary>
    public void TryInitMonsterMap(string? path) {
        // A scene without a waypoint path is no error, and waypoints already in use stay.
        if (string.IsNullOrEmpty(path)) return;
        string name = MapFiles.WayPointNameOf(path);
        if (name == m_kCurMonsterMapDataPath) return;
        if (MapFiles.Open(name) is not { } file) {
            GS_Debug.LogError("TryInitMonsterMap filePtr is null! path:" + name);
            return;
        }
        var map = new WayPointMapRuntimeData();
        try {
            // Reading fills a map that nobody else knows yet. If it fails, that one is disposed
            // and the waypoints in use stay as they were.
            map.ReadFromFile(file, name);
            Use(map, name);
        } catch (Exception e) {
            map.Dispose();
            GS_Debug.LogError("刷怪点地图加载失败:" + name + " Error!!!" + e);
        }
    }

    internal void Use(WayPointMapRuntimeData map, string name) {
        // The field owns its waypoints, so the former ones are disposed before the reference to
        // them is overwritten.
        m_kWayPointRuntimeData?.Dispose();
        (m_kWayPointRuntimeData, m_kCurMonsterMapDataPath) = (map, name);
        ShareMaps();
    }

    public void TestInitMonsterMap(string fileName) { }

    // ---- maps of other scenes ----

    /// <summary>Opens the map of another scene, to ask <see cref="CheckMapPosIsWalkable"/>.</summary>
    public void LoadMapData(string fileName) {
        if (m_kLoadedMapInfo.ContainsKey(fileName)) {
            GS_Debug.LogWarning("重复加载地图数据:" + fileName);
            return;
        }
        string? name = GetDynamicMapDataName(fileName);
        // The map of the scene isn't opened a second time, and gets no entry under this name.
        if (string.IsNullOrEmpty(name) || name == m_kCurDataPath || Open(name, false) is not { } map) return;
        map.DynamicMapData!.IsUpdateAOI = false;
        m_kLoadedMapInfo.Add(fileName, map);
    }

    public void UnLoadMapData(string fileName) {
        if (!m_kLoadedMapInfo.TryGetValue(fileName, out var map)) {
            GS_Debug.LogWarning("地图数据不存在!fileName:" + fileName);
            return;
        }
        string? name = GetDynamicMapDataName(fileName);
        if (string.IsNullOrEmpty(name) || name == m_kCurDataPath) return;
        map.DynamicMapData!.Dispose();
        m_kLoadedMapInfo.Remove(fileName);
    }

    /// <summary>
    /// The keys are copied first, as UnLoadMapData takes entries out while the loop runs.
    /// </summary>
    public void UnLoadAllMapInfo() { foreach (string name in m_kLoadedMapInfo.Keys.ToArray()) UnLoadMapData(name); }

    /// <summary>Whether one can stand in a cell of a map that was loaded by name, on its lowest layer.</summary>
    public unsafe bool CheckMapPosIsWalkable(string fileName, float x, float z) {
        if (!m_kLoadedMapInfo.TryGetValue(fileName, out var map)) return false;
        var (cellX, cellZ) = (CellOf(x), CellOf(z));
        // The corner is that of the named map, not of the scene. With its corner at X 100, cell
        // 130 is column 30.
        var begin = map.DynamicMapData!.MapHeadInfo.Corner;
        var cell = map.DynamicMapData.GetGridNormalData(cellX - begin.X, cellZ - begin.Z);
        if (cell == null) GS_Debug.Log("gridNormalData is null! fileName:{0}, intX:{1}, intZ:{2}", fileName, cellX, cellZ);
        return cell != null && cell->Walkable;
    }

    // ---- names ----

    internal static string? GetDynamicMapDataName(string fileName) {
        if (fileName.Contains("data.bytes", StringComparison.Ordinal)) return MapFiles.GridNameOf(fileName);
        GS_Debug.LogError("dynamic file name 不符合命名规则！ fileName:" + fileName);
        return null;
    }

    public string GetMapDataRelativeFilePath(string fileName) =>
        DynamicMapDataConst.IsSingleTestMode ? Path.Combine(DynamicMapDataConst.DATA_SAVE_DIR, fileName + ".bytes") : "";
    public string GetWayPointMapRelativeFilePath(string fileName) =>
        DynamicMapDataConst.IsSingleTestMode ? Path.Combine(DynamicMapDataConst.WAY_POINT_MAP_SAVE_DIR, fileName + ".bytes") : "";
}
