using System.Collections;
using System.Globalization;
using Client.Content;
using Engine;
using Tq5.Security;
using Vexmoor.Runtime.NewRuntimeSystem;
using ZkAsset;
using static Client.Game.ReportActionDefine;

namespace Client.Game;

/// <summary>
/// Learns which files the newest version has, and finds those that differ from what is installed: from the shipped ones, and
/// from the patched ones as far as these were verified. They are handed to whoever downloads them.
/// </summary>
public class CalculatePatchMetaWork(string name) : BasePatchWorkFlow(name) {
    const string UnpackedName = PatchMetaContainer.FileName + ".temp";

    PatchMetaContainer _localContainer = new(), _patchedContainer = new(), _remoteContainer = new(), _remotePnContainer = new();
    PatchPipeline _pipeline = null!;

    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        _pipeline = pipeline!;
        if (!HasPlaceForDownloads()) yield break;
        try {
            LoadLocalPatchMeta();
            pipeline!.SetStage(LauncherLanguage.Get("PATCH_STAGE_UPDATE"));
            yield return LoadRemotePatchMeta();
            if (pipeline.IsPipelineAbort()) yield break;
            KeepDifferences();
            GenPatchList();
        } finally {
            foreach (var container in (PatchMetaContainer[])[_localContainer, _patchedContainer, _remoteContainer, _remotePnContainer]) container.Clear();
        }
        yield return null;
    }

    bool HasPlaceForDownloads() {
        try { return Directory.CreateDirectory(RuntimeConst.TemporaryPatchPath).Exists; }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError($"There is no place for downloads: {e.Message}");
            _pipeline.AbortPipelineWithError(e, AbortPipelineErrorCode.PATCH_WRITE_FILE_ERROR);
            return false;
        }
    }

    // ---- what is installed ----

    public void LoadLocalPatchMeta() {
        LoadShipped(_localContainer, "local_p0");
        string patched = RuntimeUtils.CombinationFullPatchPath(PatchMetaContainer.LocalFileName);
        if (!File.Exists(patched)) return;
        _patchedContainer.Load(patched, true, "local_pn");
        PatchManifestRuntime.ForgetFiles(_pipeline.MissingPatchedFiles ?? []);
        foreach (string missing in _pipeline.MissingPatchedFiles ?? []) {
            _patchedContainer.RemoveData(missing);
            PatchedCache.Instance.RemoveFile(missing);
        }
        // A record alone proves nothing: the file may be gone, or another one by now.
        foreach (int index in _patchedContainer.PathMetaSummaries.Keys.ToArray())
            if (FileNameCache.GetFileName(index) is { } file && !PatchedCache.Instance.IsFilePatched(file)) _patchedContainer.RemoveData(file);
    }

    // Packages of the game that come later are on the list, too, but not on the disk.
    static void LoadShipped(PatchMetaContainer into, string tag) {
        into.Load(RuntimeUtils.CombinationFullVFSPath(PatchMetaContainer.BuiltInFileName), false, tag);
        foreach (var (index, summary) in into.PathMetaSummaries.ToArray())
            if (!DynamicResManager.Instance.IsBuiltinRes(summary.DynamicId)) into.RemoveData(FileNameCache.GetFileName(index));
    }

    // ---- what there is ----

    /// <summary>The files of the release, and over them those of its patch.</summary>
    public IEnumerator LoadRemotePatchMeta() {
        var version = _pipeline.RemoteVersion;
        bool isWell = true;
        _remoteContainer = new("remote_merged");
        if (version.Game == GameVersionProxy.LocalEngineVersion) LoadShipped(_remoteContainer, "remote_merged");
        else yield return LoadReleaseMeta(version.Game, success => isWell = success);
        if (version.Patch != 0 && !_pipeline.IsPipelineError()) {
            string? file = null;
            var urls = CdnUrlManager.Instance.GetRemotePatchMetaUrls(PatchMetaContainer.FileName, version.Game, version.Patch);
            yield return LoadPatchMetaFromUrl(urls, (success, path) => (isWell, file) = (success, path), null);
            if (isWell) {
                _remotePnContainer = new("remote_pn");
                _remotePnContainer.Load(file!, true, "remote_pn");
                _remoteContainer.Merge(_remotePnContainer);
            } else AssetLogger.ReleaseLog("无法获取 Remote Patched CheckSum");
        }
        if (isWell) yield break;
        AssetLogger.ReleaseLogError("LoadRemotePatchMeta整个执行失败了！！");
        _pipeline.ReportActionData(game_load_remote_pm_failed, null);
        if (!_pipeline.IsPipelineError()) _pipeline.AbortPipelineWithError(AbortPipelineErrorCode.PATCH_LOAD_REMOTE_CONFIG_ERROR);
    }

    // A release never changes, so its list is fetched once.
    IEnumerator LoadReleaseMeta(uint game, Action<bool> onDone) {
        string file = Path.Combine(RuntimeConst.PersistentDataPath, LauncherConfig.BranchName, game.ToString(CultureInfo.InvariantCulture), UnpackedName);
        bool isHere = File.Exists(file);
        if (!isHere) {
            var urls = CdnUrlManager.Instance.GetRemotePatchMetaUrls(PatchMetaContainer.FileName, game, 0);
            yield return LoadPatchMetaFromUrl(urls, (success, _) => isHere = success, file);
        }
        if (isHere) _remoteContainer.Load(file, true, "remote_merged");
        else AssetLogger.ReleaseLog("无法获取 Remote Game PatchMeta");
        onDone(isHere);
    }

    /// <summary>
    /// Fetches a list and unpacks it, to the given place or among the downloads.
    /// A server whose list can't be read counts as one that failed. On a full disk none is asked any further.
    /// </summary>
    public IEnumerator LoadPatchMetaFromUrl(List<string> urls, Action<bool, string?> completed, string? savePath) {
        string target = savePath ?? RuntimeUtils.CombinationFullDownloadPath(UnpackedName);
        for (int server = 0; server < urls.Count; server++) {
            byte[]? bytes = null;
            // The first one that answers has its say. When that is no use, it begins with the next.
            yield return HttpRequestUtils.DownloadBytesCoroutine(urls[server..], (success, data) => bytes = success ? data : null,
                DownloadConst.DownloadTimeout, DownloadConst.DownloadTryCount);
            if (bytes == null) {
                Report(game_remote_pm_down_failed,
                    $"[game_remote_downfail1] 获取 RemoteMeta 失败，尝试了 {urls.Count - server} 个 CDN",
                    "获取 RemoteMeta 失败", urls.Count - server);
                break;
            }
            if (bytes.Length == 0) {
                const string empty = "LoadPatchMetaFromUrl, 下载成功，但是文件是空";
                Report(game_remote_pm_parse_failed, $"[game_checkversion_downfail5] {empty}！！", empty, urls.Count);
                continue;
            }
            try {
                AndroidQaCdnUpdates.ExtractPatchMetadata(bytes, target);
            } catch (Exception e) when (e is IOException or InvalidDataException or UnauthorizedAccessException) {
                Report(game_remote_pm_unzip_failed,
                    $"[game_checkversion_downfail2] {PatchMetaContainer.FileName} 解压缩到本地 异常：{e}",
                    $"{PatchMetaContainer.FileName} 解压失败, 异常：{e}");
                if (!FileFault.IsDiskFullError(e)) continue;
                _pipeline.AbortPipelineWithError(AbortPipelineErrorCode.PATCH_INSUFFICIENT_DEVICE_STORAGE_SPACE);
                break;
            }
            if (IsList(target, savePath == null)) {
                completed(true, target);
                yield break;
            }
            File.Delete(target);                        // or it would be taken for a good one the next time
            Report(game_remote_pm_parse_failed, $"[game_checkversion_downfail4] 解析 Remote Meta 数据失败: {urls[server]}", "解析 Remote Meta 数据失败", urls.Count);
        }
        completed(false, null);
    }

    // A patch always has the signed list. One that can't be read has nothing, and would look like an order to delete all patched files.
    static bool IsList(string file, bool isOfPatch) {
        var records = new PatchMetaContainer();
        records.Load(file, false, "remote_check");
        bool isWell = isOfPatch ? Has(PatchPathRules.ManifestFileName) && Has(PatchPathRules.SignatureFileName) : !records.IsEmpty;
        records.Clear();
        return isWell;

        bool Has(string name) => records.PathMetaSummaries.ContainsKey(FileNameCache.TryGetIndex(name));
    }

    void Report(ReportActionDefine action, string line, string message, int? servers = null) {
        AssetLogger.ReleaseLogError(line);
        var table = new Dictionary<string, object> { ["error_msg"] = message };
        if (servers is { } count) table["cdn_count"] = count.ToString(CultureInfo.InvariantCulture);
        _pipeline.ReportActionData(action, table);
    }

    // ---- the difference ----

    // What is as it was shipped needs no patch. A patched copy of it, or of what is gone, has had its day.
    void KeepDifferences() {
        var listed = _remotePnContainer.PathMetaSummaries.Keys;
        _remoteContainer.RemoveSameMeta(_localContainer);
        var differ = _remoteContainer.PathMetaSummaries;
        LauncherDownloader.Instance.SetShippedFiles(
            [.. _patchedContainer.PathMetaSummaries.Keys.Where(index => !differ.ContainsKey(index)).Select(FileNameCache.GetFileName).OfType<string>()],
            [.. listed.Where(index => !differ.ContainsKey(index))]);
        _remoteContainer.RemoveSameMeta(_patchedContainer);
        _remoteContainer.DeserializeOtherContainerSummaries();
    }

    /// <summary>Files that the game can't begin without go to the launcher's downloads, the others to those of the running game.</summary>
    public void GenPatchList() {
        var first = new Dictionary<int, PatchMeta>();
        List<int> laterSummaries = [], laterMetas = [];
        foreach (var (index, summary) in _remoteContainer.PathMetaSummaries.ToArray()) {
            if (!IsFirst(summary.FileName, summary.DynamicId)) laterSummaries.Add(index);
            else if (_remoteContainer.DeserializePatchMeta(index) is { } meta) first[index] = meta;
        }
        foreach (var (index, meta) in _remoteContainer.PatchMetas)
            if (IsFirst(meta.FileName, meta.DynamicId)) first[index] = meta; else laterMetas.Add(index);
        LauncherDownloader.Instance.SetPatchMetaInfo(_pipeline, first);

        var later = new PatchMetaContainer("dynamic_download", laterSummaries.Count, laterMetas.Count);
        later.TransferMMapFrom(_remoteContainer);
        later.CopySummariesAndMetasFrom(_remoteContainer, laterSummaries, laterMetas);
        DownloadManager.Instance.SetPatchMetaInfo(later);

        // An old copy must not stay beside the new list, whatever package it belongs to.
        static bool IsFirst(string file, ushort package) =>
            DynamicResManager.Instance.ShouldPatch(package) || File.Exists(RuntimeUtils.CombinationFullPatchPath(file));
    }
}
