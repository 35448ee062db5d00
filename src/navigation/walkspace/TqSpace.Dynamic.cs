using System.Numerics;
using Client.Content;
using Client.Scripts;
using Engine.Assets;
using Google.Protobuf;
using MapProto;
using TqSceneSpace;
using Vexmoor;
using static Client.Navigation.PF_AStar;

namespace Client.Navigation;

// What changes while one plays: surfaces that are put into the scene, and cells that nobody passes. Each group of them has a number.
public static partial class TqSpace {
    const float NoSurface = -10000;

    static readonly Dictionary<string, SpaceWalkableRectMaskData> ms_dynamicMasks = [];
    static readonly Dictionary<string, List<int>> ms_dynamicMaskGroups = [];
    static readonly Dictionary<object, int> awaitedMasks = [];          // requests whose file is on its way, and their groups
    static readonly Dictionary<int, List<SpacePosition>> ms_dictAirWallPosition = [];
    static readonly Dictionary<int, GridReplacer> ms_dictAirWallReplacers = [];

    // ---- surfaces, as of a ladder or a plank ----

    /// <summary>Puts the surface of a mask file into the scene, turned by degrees: one can walk on it, and not through it from below.</summary>
    public static void AddDynamicMask(int groupId, Vector3 pos, float faceAngle, string maskFile) {
        if (_sceneSpace is not { } space) {
            SpaceLog.Error("[AddDynamicMask] Scene space is not initialized!");
            return;
        }
        string key = maskFile.ToLowerInvariant();
        if (ms_dynamicMasks.TryGetValue(key, out var known)) {
            _addDynamicMaskToScene(groupId, pos, faceAngle, key, known);
            return;
        }
        var request = new object();
        awaitedMasks.Add(request, groupId);
        _loadDynamicRectMask(key, mask => {
            if (mask == null) SpaceLog.Error("[AddDynamicMask] Failed to load dynamic rect mask: " + key);
            if (space != _sceneSpace || !awaitedMasks.Remove(request) || mask == null) return;         // it was taken away meanwhile, or the scene was
            ms_dynamicMasks[key] = mask;
            _addDynamicMaskToScene(groupId, pos, faceAngle, key, mask);
        });
    }

    internal static void _addDynamicMaskToScene(int groupId, Vector3 pos, float faceAngle, string maskFile, SpaceWalkableRectMaskData maskData) {
        if (!ms_dynamicMaskGroups.TryGetValue(maskFile, out var groups)) ms_dynamicMaskGroups[maskFile] = groups = [];
        if (groups.Contains(groupId)) {
            SpaceLog.Warn($"[AddDynamicMask] Group ID:{groupId} already exists in mask file: {maskFile}");
            return;
        }
        groups.Add(groupId);
        maskData.CreateDynamicData(_sceneSpace!, pos.ToSpacePos(), faceAngle, out var walkable, out var blocked, true);
        _sceneSpace!.AddDynamic((uint)groupId, walkable, null, blocked, 0, null);
        _sceneSpace.SetDynamicGroupEnable((uint)groupId, true);
        Changes++;
        SpaceLog.Debug($"[AddDynamicMask] Added dynamic mask: {maskFile} with group ID:{groupId} at ({pos.X}, {pos.Y}, {pos.Z}) with face angle:{faceAngle}");
    }

    static void _loadDynamicRectMask(string maskFile, Action<SpaceWalkableRectMaskData?> callback) => _asyncLoadBytes(maskFile, bytes => {
        if (ModelAstarHelper.Read(maskFile, bytes) is not { } data) {
            callback(null);
            return;
        }
        SpaceLog.Debug($"[LoadDynamicRectMask] Loaded dynamic rect mask: {maskFile} with size {data.XLength}x{data.ZLength}");
        float[] surface = [.. data.NodeDatas.Select(static n => n is { BHeightValid: true, BWalkAble: true } ? n.Height * 0.01f : NoSurface)];
        callback(new(data.XLength, data.ZLength, new(data.CenterX, data.CenterZ), surface));
    });

    static void _asyncLoadBytes(string maskFile, Action<byte[]?> callback) => NewResourceManager.Instance.AsyncLoadAsset(maskFile, handle => {
        byte[]? bytes = handle.GetAsset<byte[]>() ?? handle.GetAsset<TextAsset>()?.Bytes;
        if (bytes == null) SpaceLog.Error("[AsyncLoadBytes] Failed to get asset: " + maskFile);
        else SpaceLog.Debug($"[AsyncLoadBytes] Loaded asset: {maskFile} with size {bytes.Length} bytes");
        callback(bytes);
        NewResourceManager.Instance.DisposeHandle(handle);
    });

    /// <summary>Takes a surface out of the scene.</summary>
    public static void RemoveDynamicMask(int groupId) {
        foreach (var (request, group) in awaitedMasks) if (group == groupId) awaitedMasks.Remove(request);
        foreach (var (file, groups) in ms_dynamicMaskGroups) {          // it may have cells of several files
            if (!groups.Remove(groupId)) continue;
            _sceneSpace?.RemoveGroup((uint)groupId);
            Changes++;
            SpaceLog.Debug($"[RemoveDynamicMask] Removed dynamic mask: {file} with group ID:{groupId}");
            if (groups.Count > 0) continue;
            ms_dynamicMaskGroups.Remove(file);
            ms_dynamicMasks.Remove(file);
            SpaceLog.Debug("[RemoveDynamicMask] Cleared dynamic mask cache: " + file);
        }
    }

    /// <summary>The scene is as its map says again.</summary>
    public static void ClearDynamic() {
        _clearDynamicMasks();
        _clearAirWallPositions();
        _sceneSpace?.ClearDynamic();
        Changes++;
    }

    static void _clearDynamicMasks() {
        ms_dynamicMasks.Clear();
        ms_dynamicMaskGroups.Clear();
        awaitedMasks.Clear();
        SpaceLog.Debug("[ClearDynamicMasks] Cleared all dynamic mask caches.");
    }

    static void _clearAirWallPositions() {
        foreach (var replacer in ms_dictAirWallReplacers.Values) SceneAirWallEfffectController.Instance.OnRemoveAirWall(replacer);
        ms_dictAirWallReplacers.Clear();
        ms_dictAirWallPosition.Clear();
    }

    // ---- air walls ----

    /// <summary>Notes the cells of a group: tables with x, y and z. Those that it has stay unless "bOverrideExists" says otherwise.</summary>
    public static void SyncAirWallPoints(int groupId, LuaTable? posListTable, bool bOverrideExists) {
        if (posListTable == null) return;
        if (!bOverrideExists && ms_dictAirWallPosition.ContainsKey(groupId)) {
            SpaceLog.Debug($"[SyncAirWallPoints] Group ID:{groupId} already exists.");
            return;
        }
        var places = new List<SpacePosition>();
        ReadPlaces(posListTable, places);
        ms_dictAirWallPosition[groupId] = places;
    }

    /// <summary>From now on nobody walks through the cells of a group, and only what passes such a level flies through.</summary>
    public static void AddAirWall(int groupId, int blockLevel) {
        if (_sceneSpace == null) SpaceLog.Error("[AddAirWall] Scene space is not initialized!");
        else if (!ms_dictAirWallPosition.TryGetValue(groupId, out var places))
            SpaceLog.Error($"[AddAirWall] No air wall positions found for group ID:{groupId}");
        else {
            if (_sceneSpace.HasGroup((uint)groupId)) SpaceLog.Debug($"[AddAirWall] Group ID:{groupId} already exists.");
            else _sceneSpace.AddDynamic((uint)groupId, null, places, null, blockLevel, null);
            _sceneSpace.SetDynamicGroupEnable((uint)groupId, true);
            Changes++;
            SpaceLog.Debug($"[AddAirWall] Added air wall with group ID:{groupId}, block level:{blockLevel}, point count:{places.Count}");
        }
    }

    /// <summary>Frees the cells of a group, which keeps them for the next time.</summary>
    public static void RemoveAirWall(int groupId) {
        _sceneSpace?.RemoveGroup((uint)groupId);
        Changes++;
        if (_sceneSpace != null) SpaceLog.Debug($"[RemoveAirWall] Removed air wall with group ID:{groupId}");
    }

    /// <summary>Lets everybody see where the cells of a group are.</summary>
    public static void ShowAirWallEffect(int groupId) {
        if (!ms_dictAirWallPosition.TryGetValue(groupId, out var places)) {
            SpaceLog.Error($"[ShowAirWallEffect] No air wall positions found for group ID:{groupId}");
            return;
        }
        if (ms_dictAirWallReplacers.TryGetValue(groupId, out var shown) && shown.m_bIsShowEffect) return;
        var replacer = new GridReplacer { m_usId = (ushort)groupId };
        foreach (var place in places) replacer.AddGrid((int)place.X + Corner.X, (int)place.Y + Corner.Z, false, 0, 0);
        SceneAirWallEfffectController.Instance.OnAddAirWall(replacer);
        ms_dictAirWallReplacers[groupId] = replacer;
        SpaceLog.Debug($"[ShowAirWallEffect] Shown air wall effect for group ID:{groupId}");
    }

    public static void HideAirWallEffect(int groupId) {
        if (!ms_dictAirWallReplacers.Remove(groupId, out var replacer)) return;
        SceneAirWallEfffectController.Instance.OnRemoveAirWall(replacer);
        SpaceLog.Debug($"[HideAirWallEffect] Hidden air wall effect for group ID:{groupId}");
    }

    /// <summary>Gives a shown wall another look: a number of <see cref="SceneAirWallEfffectController.SetMaterial"/>, or 0.</summary>
    public static void SetAirWallMatId(int groupId, int matId) {
        if (!ms_dictAirWallReplacers.TryGetValue(groupId, out var replacer)) return;
        SceneAirWallEfffectController.Instance.SetReplacerMatById(replacer, matId);
        SpaceLog.Debug($"[SetAirWallMatId] Set air wall mat id to {matId} for group ID:{groupId}");
    }
}
