using System.Globalization;
using System.Text;
using Client.Base;
using Engine;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Content;

/// <summary>Knows which packages of content are installed, and fetches others in groups, when somebody asks for them. Main thread.</summary>
public class DynamicResManager : Singleton<DynamicResManager> {
    public const string PackagesName = "dynamic.data", BuiltInName = "builtinDynamic.txt";
    const int LeastRecord = 8;

    readonly Dictionary<string, ushort> _keyToIdMap = [];
    readonly Dictionary<ushort, string> _idToKeyMap = [];
    readonly Dictionary<ushort, DynamicResPackage> _dynamicResInfo = [];
    readonly HashSet<ushort> _builtinDynamicList = [], _installedDynamicList = [];
    readonly Dictionary<ushort, HashSet<int>> _downloadingDynamicIds = [];         // with the groups that wait for each
    // Nobody of an earlier run waits any more.
    readonly PerRun<(Dictionary<int, HashSet<ushort>> IdsOf, Dictionary<ushort, HashSet<int>> GroupsOf)> groups = new(static () => ([], []));
    HashSet<ushort> _firstDownloadDynamicList = [];
    bool _patchAllDynamicRes, _installedListDirty;
    Action<int>? _onDynamicGroupDownloadFinish, _onDynamicGroupError;
    Action<int, float>? _onDynamicGroupDownloadingSize;
    Action<string>? _onDynamicResDownloadFinish;
    Action<string, float>? _onDynamicResDownloadingProcess;

    // ---- what is known at the start ----

    public override bool Init() {
        if (IsInited) return true;
        AssetMetaMapper.IsPackageInstalled = IsDynamicResInstalled;
        _builtinDynamicList.Clear();
        _installedDynamicList.Clear();
        ReadInstalled(RuntimeUtils.CombinationFullVFSPath(BuiltInName), "[LoadLocalBuiltInDynamic11] ");
        _builtinDynamicList.UnionWith(_installedDynamicList);
        ReadInstalled(RuntimeUtils.CombinationFullPatchPath(BuiltInName), "[LoadLocalBuiltInDynamic22] ");
        ReadPackages(LauncherUtils.GetNewestFilePath(PackagesName));
        if (DownloadManager.Instance.GetPatchMetaContainer() is { } container) {
            CalculateDynamicResSize(container);
            // Some have come with an update, without anybody asking for them.
            foreach (var (id, package) in _dynamicResInfo) if (!IsBuiltinRes(id) && package.IsWhole) Remember(id);
        }
        return base.Init();
    }

    void ReadInstalled(string path, string fault) {
        if (!File.Exists(path)) return;
        try {
            foreach (string line in File.ReadLines(path))
                if (ushort.TryParse(line, NumberStyles.Integer, CultureInfo.InvariantCulture, out ushort id)) _installedDynamicList.Add(id);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { AssetLogger.ReleaseLogError(fault + e.Message); }
    }

    // A broken file keeps what comes before the fault.
    void ReadPackages(string path) {
        _keyToIdMap.Clear();
        _idToKeyMap.Clear();
        _dynamicResInfo.Clear();
        if (!File.Exists(path)) return;                 // this content has no packages
        var data = LoadBytesUtils.LoadDataFromFilePath(path, false);
        if (data.IsNull()) return;
        try {
            using var reader = new PtrBufferReader(data);
            uint count = reader.ReadUInt32();
            for (uint read = 0; read < count; read++) {
                if (data.length - reader.GetPtrOffset() < LeastRecord) throw new InvalidDataException($"{path} ends after {read} of {count} packages");
                ushort id = reader.ReadUInt16();
                string key = reader.ReadAscii().ToLowerInvariant();
                uint files = reader.ReadUInt32();
                if (files > (data.length - reader.GetPtrOffset()) / sizeof(ushort)) throw new InvalidDataException($"{path} ends within package \"{key}\"");
                var names = new List<int>((int)files);
                for (uint i = 0; i < files; i++) {
                    string name = reader.ReadAscii();
                    if (name.Length > 0) names.Add(FileNameCache.GetOrRegisterIndex(name));
                    else AssetLogger.ReleaseLogError($"{path} has a file without a name in package \"{key}\": it is left out");
                }
                (_keyToIdMap[key], _idToKeyMap[id], _dynamicResInfo[id]) = (id, key, new DynamicResPackage([.. names]));
            }
        } catch (InvalidDataException e) {
            AssetLogger.ReleaseLogError("[LoadLocalBuiltInDynamic33] " + e.Message);
        } finally { LoadBytesUtils.ReleaseUnmanagedView(ref data); }
    }

    /// <summary>Reads which packages the launcher fetches at once: "all", or numbers and keys.</summary>
    public void ParseFirstDownloadDynamicRes() {
        string value = LauncherConfig.GetBuildConfig("FirstDownloadDynamicRes");
        if (value.Length == 0) return;
        _patchAllDynamicRes = value.Equals("all", StringComparison.OrdinalIgnoreCase);
        if (_patchAllDynamicRes) return;
        _firstDownloadDynamicList = [];
        foreach (string part in value.Split([',', ';'], StringSplitOptions.RemoveEmptyEntries)) {
            ushort id = ushort.TryParse(part, NumberStyles.Integer, CultureInfo.InvariantCulture, out ushort number) ? number : GetDynamicIdByKey(part);
            if (id != 0) _firstDownloadDynamicList.Add(id);
        }
    }

    // ---- questions ----

    /// <summary>The launcher keeps the package up to date.</summary>
    public bool ShouldPatch(ushort id) =>
        _patchAllDynamicRes || DynamicResDefine.IsInRange(id, 0, 99) || IsBuiltinRes(id) || IsOnRecord(id);

    /// <summary>It came with the program. Without a list, all did.</summary>
    public bool IsBuiltinRes(ushort id) => _builtinDynamicList.Count == 0 || _builtinDynamicList.Contains(id);

    /// <summary>
    /// It came with the program, or has come since. A record alone proves nothing: an update may have failed, or a new program has other files.
    /// </summary>
    public bool IsDynamicResInstalled(ushort id) => IsBuiltinRes(id) || IsOnRecord(id) && _dynamicResInfo.GetValueOrDefault(id) is not { IsWhole: false };

    bool IsOnRecord(ushort id) => _firstDownloadDynamicList.Contains(id) || _installedDynamicList.Contains(id);

    public bool IsDynamicResInstalled(string key) => IsDynamicResInstalled(GetDynamicIdByKey(key));
    public bool IsDynamicResGroupInstalled(string[]? keys) => (keys ?? []).All(IsDynamicResInstalled);

    /// <summary>0 when unknown.</summary>
    public ushort GetDynamicIdByKey(string key) => _keyToIdMap.GetValueOrDefault(key);

    public string? GetDynamicKeyById(ushort id) {
        if (_idToKeyMap.TryGetValue(id, out string? key)) return key;
        AssetLogger.ReleaseLogError($"[DynamicResManager] DynamicId not found: {id}");
        return null;
    }

    public void CalculateDynamicResSize(PatchMetaContainer? container) {
        if (container != null) foreach (var package in _dynamicResInfo.Values) package.CalculateTotalSize(container);
    }

    /// <summary>Bytes that are still to come; 0 when installed or unknown.</summary>
    public uint GetDynamicResDownloadSize(string key) {
        ushort id = GetDynamicIdByKey(key);
        return IsDynamicResInstalled(id) ? 0 : _dynamicResInfo.GetValueOrDefault(id)?.NeedDownloadSize ?? 0;
    }

    /// <summary>0 to 1.</summary>
    public float GetDynamicResProcess(string key) => GetDynamicResProcess(GetDynamicIdByKey(key));
    public float GetDynamicResProcess(ushort id) =>
        LauncherConfig.FullAssets ? 1 : !_dynamicResInfo.TryGetValue(id, out var package) ? 0 : IsDynamicResInstalled(id) ? 1 : package.GetProgress();
    public float GetDynamicResLoadProcess(string key) => GetDynamicResProcess(key);

    /// <summary>In one number: with 1 as its last digit all are installed, and size × 10 stands before it; else size × 1000 + percent × 10.</summary>
    public long GetAllResProcess(string[]? keys) {
        if (keys is not { Length: > 0 } || LauncherConfig.FullAssets) return 1;
        long total = 0, downloaded = 0;
        bool all = true;
        foreach (string key in keys) {
            ushort id = GetDynamicIdByKey(key);
            if (!_dynamicResInfo.TryGetValue(id, out var package)) continue;
            total += package.TotalSize;
            downloaded += package.DownloadedSize;
            all &= IsDynamicResInstalled(id);
        }
        if (total == 0) return all ? 1 : 0;             // nobody knows what is to come
        // 100 only when they are installed: it would run into the size.
        return all ? total * 10 + 1 : total * 1000 + Math.Clamp((int)((double)downloaded / total * 100), 0, 99) * 10;
    }

    public long GetAllResTotalSize(string[]? keys) {
        if (LauncherConfig.FullAssets) return 1;
        long total = 0;
        foreach (string key in keys ?? []) total += _dynamicResInfo.GetValueOrDefault(GetDynamicIdByKey(key))?.TotalSize ?? 0;
        return total;
    }

    // ---- downloads ----

    public void RegisterActionCallBack(
        Action<int>? groupFinish, Action<int, float>? groupSize, Action<string>? packageFinish,
        Action<string, float>? packageProgress, Action<int>? groupError) =>
        (_onDynamicGroupDownloadFinish, _onDynamicGroupDownloadingSize, _onDynamicResDownloadFinish, _onDynamicResDownloadingProcess, _onDynamicGroupError) =
            (groupFinish, groupSize, packageFinish, packageProgress, groupError);

    public int StartDownloadDynamicGroup(int groupId, string[]? keys, bool isHigh) {
        if (keys != null) return StartDownloadDynamicGroup(groupId, Array.ConvertAll(keys, GetDynamicIdByKey), isHigh);
        AssetLogger.ReleaseLogError($"Load DynamicRes GroupId: {groupId}, dynamicKeys is null");
        return -1;
    }

    /// <summary>Asks for packages under the number of a group; more can join it later.</summary>
    public int StartDownloadDynamicGroup(int groupId, ushort[]? ids, bool isHigh) {
        if (ids == null) {
            AssetLogger.ReleaseLogError($"Load DynamicRes GroupId: {groupId}, dynamicResIds is null");
            return -1;
        }
        int unknown = ids.Count(id => !_dynamicResInfo.ContainsKey(id));
        ushort[] known = [.. ids.Where(_dynamicResInfo.ContainsKey).Distinct()];
        foreach (ushort id in known) {
            SetOf(groups.Value.IdsOf, groupId).Add(id);
            SetOf(groups.Value.GroupsOf, id).Add(groupId);
        }
        var ended = known.ToLookup(id => IsDynamicResInstalled(id) ? true : Begin(id, _dynamicResInfo[id], groupId, isHigh));
        // This group alone hears of what is decided at once, and once for all of it. Whoever asks for more in the answer would else wake all the others, too,
        // who ask again.
        foreach (ushort id in ended[true]) Remember(id);
        foreach (ushort id in ended[true]) TellInstalled(id);
        if (ended.Contains(true) && IsWhole(groupId)) TellComplete(groupId);
        if (ended.Contains(false)) TellFailed(groupId);
        if (unknown > 0 && !LauncherConfig.FullAssets) {
            AssetLogger.ReleaseLogError($"[DynamicResManager] Group {groupId} names {unknown} packages that this content doesn't have");
            if (known.Length == 0) TellFailed(groupId);
        } else if (known.Length == 0) TellComplete(groupId);
        return 0;

        static HashSet<TValue> SetOf<TKey, TValue>(Dictionary<TKey, HashSet<TValue>> map, TKey key) where TKey : notnull =>
            map.TryGetValue(key, out var set) ? set : map[key] = [];
    }

    // Whether it is here now; none while it is on its way. What is missing is found out anew each time: an earlier download may have brought a part.
    bool? Begin(ushort id, DynamicResPackage package, int groupId, bool isHigh) {
        if (_downloadingDynamicIds.TryGetValue(id, out var waiting)) {
            waiting.Add(groupId);
            if (isHigh) DownloadManager.Instance.Hurry(package.DiffMetas);
            return null;
        }
        package.CalculateMetaDiff();
        if (DownloadManager.Instance.GetPatchMetaContainer() == null) {
            AssetLogger.ReleaseLogError($"[DynamicResManager] It isn't known what package {id} needs: there is no list of the delivery network");
            return false;
        }
        if (package.Unlisted != 0) {
            AssetLogger.ReleaseLogError($"[DynamicResManager] Package {id} needs {FileNameCache.GetFileName(package.Unlisted)}, "
                + "which is neither here nor on the list of the delivery network");
            return false;
        }
        if (package.DiffMetas.Count == 0) return package.IsWhole;
        if (package.DownloadGroups.Sum(static g => g.PatchMetas.Count) != package.DiffMetas.Count) return false;      // some lie in no package file
        Download(id, package, groupId, isHigh);
        return null;
    }

    void Download(ushort id, DynamicResPackage package, int groupId, bool isHigh) {
        _downloadingDynamicIds.Add(id, [groupId]);
        int failed = 0, attempt = ++package.Attempts;
        package.Awaited.Clear();
        foreach (var meta in package.DiffMetas) package.Awaited.Add(meta.FileName);
        foreach (var group in package.DownloadGroups) DownloadManager.Instance.StartDownload(group.PatchMetas, OnFile, isHigh ? "HIGH" : "LOW");

        void OnFile(string file, int size, bool hasError) {
            // Else it was stopped, and somebody else waits for the file, too; who wants it from now on is somebody else in any case.
            if (attempt != package.Attempts || !package.Awaited.Remove(file)) return;
            if (hasError) failed++; else package.UpdateDownloadedSize((uint)size);
            if (package.Awaited.Count > 0) return;
            _downloadingDynamicIds.Remove(id);
            if (failed > 0) {
                AssetLogger.ReleaseLogError($"[DynamicResManager] Download completed with {failed} failures: {GetDynamicKeyById(id)}");
                OnPackageFailed(id);
            } else {
                AssetLogger.ReleaseLog("[DynamicResManager] All files downloaded successfully: " + GetDynamicKeyById(id));
                OnPackageComplete(id);
            }
        }
    }

    void OnPackageComplete(ushort id) {
        Remember(id);
        TellInstalled(id);
        foreach (int group in groups.Value.GroupsOf.GetValueOrDefault(id)?.ToArray() ?? []) if (IsWhole(group)) TellComplete(group);
    }

    bool IsWhole(int group) => groups.Value.IdsOf[group].All(IsDynamicResInstalled);

    void Remember(ushort id) => _installedListDirty |= _installedDynamicList.Add(id);

    void OnPackageFailed(ushort id) {
        foreach (int group in groups.Value.GroupsOf.GetValueOrDefault(id)?.ToArray() ?? []) TellFailed(group);
    }

    // Much of it happens inside the call that asks.
    void TellInstalled(ushort id) =>
        Calls.Answer(() => _onDynamicResDownloadFinish.Tell(GetDynamicKeyById(id) ?? "", "OnDynamicResDownLoadCellFinishAction Error:"));
    void TellComplete(int group) => Calls.Answer(() => _onDynamicGroupDownloadFinish.Tell(group, "OnDynamicGroupDownloadFinish Error:"));
    void TellFailed(int group) => Calls.Answer(() => _onDynamicGroupError.Tell(group, "OnDynamicGroupError: "));

    /// <summary>Stops the packages of a group that no other waits for; true when at least one file was on its way.</summary>
    public bool StopDownloadDynamicRes(int groupId, string[]? keys) {
        if (LauncherConfig.FullAssets) return true;
        var files = new HashSet<string>();
        foreach (ushort id in groups.Value.IdsOf.GetValueOrDefault(groupId) ?? []) {
            if (!_downloadingDynamicIds.TryGetValue(id, out var waiting) || !waiting.Remove(groupId) || waiting.Count > 0) continue;
            _downloadingDynamicIds.Remove(id);
            _dynamicResInfo[id].Attempts++;
            files.UnionWith(_dynamicResInfo[id].Awaited);
        }
        return DownloadManager.Instance.StopDownloadFiles(files) > 0;
    }

    /// <summary>Nobody waits for the groups of scripts that have ended. What is on its way for them still comes.</summary>
    internal void ForgetGroups() {
        groups.Value.IdsOf.Clear();
        groups.Value.GroupsOf.Clear();
        foreach (var waiting in _downloadingDynamicIds.Values) waiting.Clear();
    }

    // ---- once a second ----

    public void UpdatePerSecond() {
        if (_downloadingDynamicIds.Count > 0)
            foreach (var (group, ids) in groups.Value.IdsOf.ToArray()) ReportProgress(group, [.. ids]);        // who hears of it may ask for more
        Save();
    }

    void ReportProgress(int group, ushort[] ids) {
        long downloaded = 0, need = 0;
        foreach (ushort id in ids) {
            if (!_dynamicResInfo.TryGetValue(id, out var package)) continue;       // an update has dropped it since
            downloaded += package.DownloadedSize;
            need += package.NeedDownloadSize;
            if (package.NeedDownloadSize > 0)
                Calls.Answer(() => _onDynamicResDownloadingProcess.Tell(_idToKeyMap[id], package.DownloadedSize, "OnDynamicResDownloadingProcess Error:"));
        }
        if (need > 0) Calls.Answer(() => _onDynamicGroupDownloadingSize.Tell(group, downloaded, "OnDynamicGroupDownloadingSize Error:"));
    }

    void Save() {
        if (!_installedListDirty) return;
        _installedListDirty = false;
        string path = RuntimeUtils.CombinationFullPatchPath(BuiltInName);
        try { WholeFile.Write(path, Encoding.ASCII.GetBytes(string.Join('\n', _installedDynamicList))); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError($"[DynamicResManager] {path} can't be written: {e.Message}");
        }
    }

    public override void Uninit() {
        if (!IsInited) return;
        foreach (ushort id in _downloadingDynamicIds.Keys) _dynamicResInfo[id].Attempts++;
        _downloadingDynamicIds.Clear();                 // the downloads end with the runtime: who wants them asks again
        Save();
        base.Uninit();
    }
}
