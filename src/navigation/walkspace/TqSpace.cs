using System.Diagnostics;
using System.Numerics;
using Client.Content;
using Client.Scripts;
using TqSceneSpace;
using Vexmoor;

namespace Client.Navigation;

/// <summary>
/// Pathfinding on the maps of the game: where one can stand and walk, and on which ways. A cell is a metre wide. What comes in numbers stands in
/// arrays that scripts have made and handed over.
/// </summary>
public static partial class TqSpace {
    /// <summary>The lowest height of all, and what stands for none.</summary>
    public const float HeightBase = -500, InValidHeight = -501;
    public const float SkillPassAdjuestHeight = 0.5f;

    /// <summary>From which messages on the walk space writes to the log: 0 all, 1 information, 2 warnings, 3 errors.</summary>
    public static int SpaceLogLevel = TqSceneSpaceLogger.SpaceLogLevelError;

    static bool _isInitialized;
    static SceneSpaceDynamic? _sceneSpace;
    static (string Name, Task<(SceneSpaceStatic Grid, (int X, int Z) Corner)?> Reading)? prepared;
    static string? _currentSceneName;
    static LuaArrAccess? m_kSharedPathDataAccess, m_kSharedGridDataAccess, m_kSharedMonsterWayPointsAccess, m_kSharedReachableAreaAccess;

    /// <summary>The cell of the world where the map begins; places and cells that go in and come out are those of the world.</summary>
    internal static (int X, int Z) Corner { get; private set; }

    internal static SceneSpaceDynamic? Space => _sceneSpace;

    /// <summary>Rises when ways may lead elsewhere than before: another map, a surface or a wall more or less.</summary>
    public static int Changes { get; private set; }

    public static bool IsInitialized => _isInitialized;

    /// <summary>Once, at the start: lets the walk space write to the log.</summary>
    public static void Initialize() {
        if (_isInitialized) {
            GS_Debug.LogWarning((object)"[TqSceneSpace] Already initialized, skipping...");
            return;
        }
        SpaceLog.SetLogger(new TqSceneSpaceLogger());
        GS_Debug.Log((object)"[TqSceneSpace] Initializing TqSceneSpace library...");
        _isInitialized = true;
        GS_Debug.Log((object)"[TqSceneSpace] TqSceneSpace library initialized successfully!");
    }

    // ---- arrays that results are written to ----

    /// <summary>How many points, then x, height and z of each in hundredths and its kind: 0 to walk along, 1, 2, … for the waypoints after those.</summary>
    public static void SetSharedPathDataAccess(LuaArrAccess array) => m_kSharedPathDataAccess = array;

    /// <summary>How many layers, then x, z, height in thousandths, number, whether one can stand there (1 or 0), and the block level of each.</summary>
    public static void SetSharedGridDataAccess(LuaArrAccess array) => m_kSharedGridDataAccess = array;

    /// <summary>How many waypoints, then the number of each.</summary>
    public static void SetSharedMonsterWayPointsAccess(LuaArrAccess array) => m_kSharedMonsterWayPointsAccess = array;

    /// <summary>Rows of cells round the player: 1 within reach, -1 not, 0 never looked at.</summary>
    public static void SetSharedReachableAreaAccess(LuaArrAccess array) => m_kSharedReachableAreaAccess = array;

    // ---- scenes ----

    /// <summary>Begins to read the map of a scene while all else of it loads, so that <see cref="InitMap"/> finds it ready.</summary>
    public static void PrepareMap(string fileName) {
        TakePrepared("");
        string name = MapFiles.GridNameOf(fileName);
        if (MapFiles.Open(name) is { } file) prepared = (name, Task.Run(() => ReadGrid(name, file)));
    }

    /// <summary>Takes the map of a scene, and its waypoints if there are any: "town_data.bytes" means "town__dynamicmapdata.bytes".</summary>
    public static void InitMap(string fileName) {
        ForgetScene();
        var time = Stopwatch.StartNew();
        if (!LoadSpaceDirect(fileName)) {
            GS_Debug.LogError((object)("Failed to load map: " + fileName));
            return;
        }
        _currentSceneName = fileName;
        TryLoadWayPoints(fileName);
        var centre = Vector3.Zero.ToSpacePos();
        _sceneSpace!.BeginRegionData((int)centre.X, (int)centre.Y);
        StaticGrid.BeginPieces();
        SpaceLog.Debug($"Map {fileName} initialized in {time.ElapsedMilliseconds} ms");
        SpaceLog.Debug("Map " + fileName + " initialized successfully!");
    }

    /// <summary>Forgets the scene. The arrays stay.</summary>
    public static void ClearData() {
        TakePrepared("");
        ForgetScene();
    }

    /// <summary>The next scripts bring arrays and maps of their own.</summary>
    internal static void ForgetScripts() {
        ClearData();
        m_kSharedPathDataAccess = m_kSharedGridDataAccess = m_kSharedMonsterWayPointsAccess = m_kSharedReachableAreaAccess = null;
    }

    static void ForgetScene() {
        ClearDynamic();
        _clearDebug();
        m_mapWayPointIdToSimpleWalkPos.Clear();
        m_mapSimpleWalkPosToWayPointId.Clear();
        _sceneSpace = null;
        Corner = default;
        _currentSceneName = "";
    }

    /// <summary>Walks on a grid that was made here.</summary>
    internal static void Use(SceneSpaceStatic grid, (int X, int Z) corner = default) {
        grid.Pack();
        (_sceneSpace, Corner, Changes) = (new(grid), corner, Changes + 1);
    }

    /// <summary>Reads the whole map; false, and the one before stays, when it can't be read.</summary>
    public static bool LoadSpaceDirect(string fileName) {
        string name = MapFiles.GridNameOf(fileName);
        if (TakePrepared(name) is { } ready) {
            Use(ready.Grid, ready.Corner);
            return true;
        }
        if (MapFiles.Open(name) is not { } file) {
            SpaceLog.Error("[LoadSpaceDirect] filePtr is null! fileName:" + name);
            return false;
        }
        try {
            if (ReadGrid(name, file) is not { } read) return false;
            Use(read.Grid, read.Corner);
            return true;
        } finally { MapFiles.Close(name); }
    }

    /// <summary>The grid that was read ahead, if it is this one; none, as for a broken file, means to read it now, which tells why it fails.</summary>
    static (SceneSpaceStatic Grid, (int X, int Z) Corner)? TakePrepared(string name) {
        if (prepared is not { } ahead) return null;
        prepared = null;
        var read = ahead.Reading.GetAwaiter().GetResult();
        MapFiles.Close(ahead.Name);
        return ahead.Name == name ? read : null;
    }

    // Any thread.
    static unsafe (SceneSpaceStatic Grid, (int X, int Z) Corner)? ReadGrid(string name, FilePtrInfo file) {
        var time = Stopwatch.StartNew();
        nint buffer = 0;
        try {
            int room = 0;                               // for the head, then for one block after another: all of it at once would only cost new memory
            MapFiles.Read(file, 0, (nint)(&room), sizeof(int));
            room = Math.Clamp(room, Math.Min(file.FileSize, DynamicMapDataConst.MAX_BLOCK_SIZE_BYTES), file.FileSize);
            buffer = FileStreamNI.Alloc(room);
            if (buffer == 0) {
                SpaceLog.Error($"[LoadSpaceDirect] Failed to allocate memory! size:{room}");
                return null;
            }
            int length = MapFiles.Read(file, 0, buffer, room);
            if (MapHeadInfo.Read(buffer, length, file.FileSize, out string fault) is not { } head) {
                SpaceLog.Error($"[LoadSpaceDirect] {name} is no whole grid map: {fault}");
                return null;
            }
            SpaceLog.Debug($"[LoadSpaceDirect] MapHeadInfo: {head}");
            SpaceLog.Debug($"[LoadSpaceDirect] Parsed header from {name} in {time.ElapsedMilliseconds} ms");
            time.Restart();
            var grid = new SceneSpaceStatic(head.Width, head.Height, name);
            for (int i = 0; i < head.BlockHeadInfoCount; i++) {
                var block = head.BlockHeadInfoList![i];
                if (block.IsNull) continue;
                if (MapFiles.Read(file, block.NormalDataPos, buffer, block.CalcSizeBytes()) < block.CalcSizeBytes()) {
                    SpaceLog.Error($"[LoadSpaceDirect] {name} is no whole grid map: block {i} can't be read");
                    return null;
                }
                AddBlock(grid, head, i, (byte*)buffer);
            }
            grid.Pack();
            SpaceLog.Debug($"[LoadSpaceDirect] Built SceneSpaceDynamic for {name} in {time.ElapsedMilliseconds} ms");
            return (grid, head.Corner);
        } finally { FileStreamNI.Free(buffer); }
    }

    static unsafe void AddBlock(SceneSpaceStatic grid, MapHeadInfo head, int index, byte* data) {
        var cell = (GridNormalData*)data;
        DynamicMapDataUtil.CalcXZByBlockIndexAndOffset(index, 0, head.XBlockCount, head.BlockSize, out int fromX, out int fromZ);
        for (int z = fromZ; z < fromZ + head.BlockSize; z++)
            for (int x = fromX; x < fromX + head.BlockSize; x++, cell++)
                if (cell->HeightCount > 0) grid.AddHeight(x, z, cell->MeshY / DynamicMapDataConst.MESH_Y_PRECISION, cell->Walkable);
        var layer = (GridHeightData*)cell;
        for (int k = 0; k < head.BlockHeadInfoList![index].OtherHeightDataCount; k++, layer++) {
            var ground = layer->NormalData;
            grid.AddHeight(layer->X, layer->Z, ground.MeshY / DynamicMapDataConst.MESH_Y_PRECISION, ground.Walkable);
        }
    }

    /// <summary>Loads the space out of the path finder's map, when it has one; then it must be that of this scene.</summary>
    public static bool LoadSpace(string fileName) {
        string name = MapFiles.GridNameOf(fileName);
        var time = Stopwatch.StartNew();
        if (string.IsNullOrEmpty(LoadedMaps.GridName)) {
            if (MapFiles.Open(name) is not { } file) {
                SpaceLog.Error("[LoadSpace] filePtr is null! fileName:" + name);
                return false;
            }
            try {
                if (MapInfo.DecodeFromDynamicMapDataFilePtr(name, file, true, out var map)) {
                    Build(map!, name, time);
                    map!.DynamicMapData!.IsUpdateAOI = false;          // the records of others stay
                    map.DynamicMapData.Dispose();
                    return true;
                }
                SpaceLog.Error("[LoadSpace] DecodeFromDynamicMapDataFilePtr fileName:" + name);
                return false;
            } finally { MapFiles.Close(name); }
        }
        if (name != LoadedMaps.GridName) {
            SpaceLog.Error($"[LoadSpace] SceneName mismatch! PF_AStar SceneName:{LoadedMaps.GridName}, fileName:{name}");
            return false;
        }
        if (LoadedMaps.Grid == null) {
            SpaceLog.Error("[LoadSpace] PF_AStar MapInfo is null! SceneName:" + LoadedMaps.GridName);
            return false;
        }
        Build(LoadedMaps.Grid, name, time);
        return true;
    }

    static unsafe void Build(MapInfo map, string name, Stopwatch time) {
        SpaceLog.Debug($"[LoadSpace] Loaded map data from {name} in {time.ElapsedMilliseconds} ms");
        time.Restart();
        var grid = new SceneSpaceStatic(map.ColumnCount, map.RowCount, name);
        int lowest = map.DynamicMapData?.MapHeadInfo.BaseHeight ?? 0;
        for (int x = 0; x < map.ColumnCount; x++)
            for (int z = 0; z < map.RowCount; z++)
                for (int layer = lowest; ; layer++) {
                    var cell = map.GetGridNormalDataPtr(x, z, layer);
                    if (cell == null || layer == lowest && cell->HeightCount == 0) break;
                    grid.AddHeight(x, z, cell->MeshY / DynamicMapDataConst.MESH_Y_PRECISION, cell->Walkable);
                }
        Use(grid, map.DynamicMapData?.MapHeadInfo.Corner ?? default);
        SpaceLog.Debug($"[LoadSpace] Built SceneSpaceDynamic for {name} in {time.ElapsedMilliseconds} ms");
    }
}
