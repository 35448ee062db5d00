using System.Collections;
using System.Globalization;
using System.Text;
using Client.Content;
using Engine;
using Tq5.Security;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using Vexmoor.Runtime.NewRuntimeSystem;
using static Client.Game.AbortPipelineErrorCode;
using static Client.Game.ReportActionDefine;

namespace Client.Game;

/// <summary>
/// Downloads the files of an update: finds out which are really missing, asks where that is due, fetches them, and records
/// what was installed. Main thread; the downloads themselves run elsewhere.
/// </summary>
public class LauncherDownloader : Singleton<LauncherDownloader> {
    const double TraceSeconds = 10, SilenceSeconds = 10;
    const float MiB = 1024 * 1024;

    /// <summary>Holds until the program ends.</summary>
    internal static EViaCarrierDataCheckResult _eViaCarrierDataCheckResult;

    readonly Queue<DownloadBatch> _pendingDownloadQueue = [];
    Dictionary<int, PatchMeta>? _needDownloadMetas;
    List<PatchMeta>? _patchMetaThisTime;
    List<string> outdated = [];
    HashSet<int> asShipped = [];
    PatchPipeline _pipeline = null!;
    DownloadRun currentRun = new(0, 0);
    int signedBatches;                                  // at the head of the queue
    bool listIsComing;

    // ---- life ----

    public override bool Init() {
        if (IsInited) return true;
        RuntimeUtils.IsLauncherStage = true;
        RS_JobFileWorker.ForceAllocateBuffer = true;
        RS_JobFileWorker.InitJobSystem();
        DownloadBufferFactory.Instance.Init();
        CdnUrlManager.Instance.Init();
        return base.Init();
    }

    public override void Uninit() {
        if (!IsInited) return;
        (_patchMetaThisTime, _needDownloadMetas) = (null, null);
        RS_JobFileWorker.ForceAllocateBuffer = false;
        int excess = DownloadBufferFactory.Instance.GetExcessBufferCount();
        if (excess > 0) {
            AssetLogger.ReleaseLog($"[LauncherDownloader] Detected {excess} excess buffers, trimming...");
            DownloadBufferFactory.Instance.TrimExcess();
        }
        base.Uninit();
    }

    /// <summary>Once a frame: drives the job queue until the game's own loop does.</summary>
    public void Update() => MuliThreadJobWork.Instance.Update();

    public void OnApplicationQuit() {
        RS_JobFileWorker.DisposeJobSystem();
        Uninit();
        try { Directory.Delete(RuntimeConst.TemporaryPatchPath, recursive: true); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            // The next start empties it.
            AssetLogger.ReleaseLogWarning($"The folder for downloads stays: {e.Message}");
        }
    }

    // ---- what there is to do ----

    /// <summary>Takes the files that differ from what is installed, by the number of their name.</summary>
    public void SetPatchMetaInfo(PatchPipeline pipeline, Dictionary<int, PatchMeta> candidates) {
        (_pipeline, _needDownloadMetas, currentRun) = (pipeline, candidates, new(0, 0));
        _pendingDownloadQueue.Clear();
    }

    /// <summary>Names patched files that have no place in the new version, and the numbers of files there that are as they were shipped.</summary>
    public void SetShippedFiles(List<string> outdated, HashSet<int> asShipped) => (this.outdated, this.asShipped) = (outdated, asShipped);

    public ulong NeedDownloadSize() => currentRun.Size - currentRun.Downloaded;

    /// <summary>-1 before anybody has looked.</summary>
    public int PatchFilesQueuedThisRun => _patchMetaThisTime?.Count ?? -1;

    /// <summary>Finds the files of which no whole copy lies on the disk, and makes batches of them.</summary>
    public IEnumerator GeneratePatchMetaThisTimeCoroutine() {
        _patchMetaThisTime = [];
        if (_needDownloadMetas == null) {
            AssetLogger.ReleaseLogWarning("[LauncherDownloader] needDownloadMetas 为空");
            yield break;
        }
        int[] names = [.. _needDownloadMetas.Keys];
        AssetLogger.ReleaseLog($"[LauncherDownloader] 开始分析差异: NeedDownload={names.Length}");
        _pipeline.OnSetUpdateProgress(0, LauncherLanguage.Get("PATCH_ANALYZING_FILES"), DownloadProgress.Fill("PATCH_ANALYZING_BEGIN", names.Length));
        yield return null;
        List<PatchMeta> missing = [];
        yield return PatchMetaCalculateUtils.CalculateNeedDownloadMetasCoroutine(names, _needDownloadMetas, (found, _) => missing = found, (done, all) => {
            string counted = DownloadProgress.Fill("PATCH_ANALYZING_PROGRESS", done, all);
            _pipeline.OnSetUpdateProgress(all < 1 ? 0 : (float)done / all, LauncherLanguage.Get("PATCH_ANALYZING_FILES"), counted);
        }, true, false);
        _patchMetaThisTime = missing;
        var toFetch = Task.Run(() => missing.FindAll(static meta => !PatchArrivals.Has(meta)));
        while (!toFetch.IsCompleted) yield return null;
        MakeBatches(toFetch.Result);
    }

    // The signed list goes first: what isn't signed for this game needn't be fetched.
    void MakeBatches(List<PatchMeta> missing) {
        foreach (var meta in missing) if (meta.FileSize == 0) MakeEmpty(meta);
        var signed = DownloadBatch.Split(missing.FindAll(IsSignedList));
        var others = DownloadBatch.Split(missing.FindAll(static meta => meta.FileSize > 0 && !IsSignedList(meta)));
        (signedBatches, listIsComing) = (signed.Count, false);
        _pendingDownloadQueue.Clear();
        ulong size = 0;
        int files = 0;
        foreach (var batch in (IEnumerable<DownloadBatch>)[.. signed, .. others]) {
            _pendingDownloadQueue.Enqueue(batch);
            size += batch.BatchSize;
            files += batch.PatchMetas.Count;
        }
        currentRun = new(files, size);
        AssetLogger.ReleaseLog(string.Create(CultureInfo.InvariantCulture,
            $"[LauncherDownloader] 差异分析完成: 需要下载 {missing.Count} 个文件，总大小 {size / MiB:F2} MB，批次数: {_pendingDownloadQueue.Count}"));
        _pipeline.OnSetUpdateProgress(1, LauncherLanguage.Get("PATCH_ANALYZING_COMPLETE"),
            DownloadProgress.Fill("PATCH_ANALYZING_RESULT", missing.Count, size / MiB));
    }

    // There is nothing to fetch of it.
    static void MakeEmpty(PatchMeta meta) {
        string file = PatchArrivals.PathOf(meta.FileName);
        try {
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            File.Create(file).Dispose();
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            // The check afterwards misses it.
            AssetLogger.ReleaseLogError($"{file} can't be made: {e.Message}");
        }
    }

    static bool IsSignedList(PatchMeta meta) => meta.FileName is PatchPathRules.ManifestFileName or PatchPathRules.SignatureFileName;

    // ---- the download ----

    /// <summary>Fetches everything, and tells the pipeline when that fails. Nothing of it is still on its way when this has ended.</summary>
    public IEnumerator StartDownloadAllAssetBundle() {
        var run = currentRun;
        AssetLogger.ReleaseLog("[LauncherDownloader] StartDownloadAllAssetBundle 开始");
        if (run.Files == 0) {
            AssetLogger.ReleaseLog("[LauncherDownloader] 没有需要下载的文件");
            yield break;
        }
        if (!DiskSpaceUtils.IsEnoughDiskSpaceAvailable(run.Size, DownloadConst.SafetyThresholdBytes, true)) {
            string fault = string.Create(CultureInfo.InvariantCulture, $"[LauncherDownloader] 磁盘空间不足: 需要{run.Size / MiB:F2}MB");
            AssetLogger.ReleaseLogError(fault);
            _pipeline.ReportActionData(game_patch_down_no_space_failed, new() { ["error_msg"] = fault, ["package_size"] = run.Size });
            run.Fail(PATCH_INSUFFICIENT_DEVICE_STORAGE_SPACE, fault);
            _pipeline.AbortPipelineWithError(PATCH_INSUFFICIENT_DEVICE_STORAGE_SPACE);
            yield break;
        }
        if (run.Size > LauncherConfig.GetBuildConfig("PatchSkipCheckWifiSize", 1048576UL)) {
            yield return CheckWifi(run);
            if (_pipeline.IsPipelineAbort()) {
                AssetLogger.ReleaseLog("[LauncherDownloader] 用户跳过下载");
                yield break;
            }
        }
        _pipeline.ReportActionData(game_patch_down_start, null);
        Init();
        AssetLogger.ReleaseLog(string.Create(CultureInfo.InvariantCulture, $"[LauncherDownloader] 开始下载: {run.Files} 个文件，总大小 {run.Size / MiB:F2} MB"));
        run.HasStarted = true;
        try { yield return StartDownloadPatchFiles(run); } finally { if (run.Submitted > 0) run.Cancel(); }        // the launcher has gone in the middle
        run.IsOver = true;
        if (run.Error is not { } error) {
            AssetLogger.ReleaseLog("[LauncherDownloader] 所有文件下载完成");
            _pipeline.ReportActionData(game_patch_down_complete, null);
            yield break;
        }
        string message = "下载失败: " + error.Message;
        AssetLogger.ReleaseLogError("[LauncherDownloader] " + message);
        _pipeline.ReportActionData(game_remote_pm_down_failed, new() { ["error_msg"] = "[LauncherDownloader] " + message });
        _pipeline.ReportActionData(game_patch_down_failed, new() { ["error_msg"] = message });
        _pipeline.AbortPipelineWithError(error.Code);
    }

    // After an error nothing new begins, and what has begun may end. An interrupted update ends at once.
    IEnumerator StartDownloadPatchFiles(DownloadRun run) {
        AssetLogger.ReleaseLog($"[LauncherDownloader] 开始分批提交任务: 批次数={_pendingDownloadQueue.Count}");
        double nextTrace = Time.Real, lastSign = Time.Real;
        ulong signs = 0;
        bool isCancelled = false;
        while (run.Submitted > 0 || run.Error == null && _pendingDownloadQueue.Count > 0) {
            if (!isCancelled && (_pipeline.IsPipelinePause() || _pipeline.IsPipelineAbort())) {
                isCancelled = true;
                AssetLogger.ReleaseLog("[LauncherDownloader] Pipeline 暂停或中止");
                _pipeline.ReportActionData(game_patch_down_pause, null);
                run.Fail(PATCH_ABORT_ERROR, "Pipeline 暂停或中止");
                run.Cancel();
            }
            // Should a job ever end without word of its files, the player can try again.
            if (run.Submitted == 0 || run.Signs != signs || !run.HasNoJobs) (lastSign, signs) = (Time.Real, run.Signs);
            else if (Time.Real > lastSign + SilenceSeconds) {
                run.Fail(PATCH_DOWNLOAD_FILE_ERROR, $"{run.Submitted} jobs ended without word of their files");
                break;
            }
            if (Time.Real >= nextTrace) {
                Log.Info($"[QaPatchTrace] pending={_pendingDownloadQueue.Count} submitted={run.Submitted} "
                    + $"completed={run.Completed}/{run.Files} limit={DownloadConst.BatchLimitCount}");
                nextTrace = Time.Real + TraceSeconds;
            }
            if (listIsComing && signedBatches <= 0 && run is { Submitted: 0, Error: null }) {
                listIsComing = false;
                if (PatchArrivals.FaultOfList(RemoteVersion) is { } fault) run.Fail(PATCH_BUILD_CHECK_SUM_REMOTE_ERROR, fault);
            }
            // Nothing comes beside the signed list.
            while (run.Error == null && _pendingDownloadQueue.Count > 0 && run.Submitted < (listIsComing ? 1 : DownloadConst.BatchLimitCount)) {
                run.Submit(_pendingDownloadQueue.Dequeue());
                listIsComing = signedBatches-- > 0;
                if (_pendingDownloadQueue.Count == 0) AssetLogger.ReleaseLog($"[LauncherDownloader] 所有任务已提交，等待完成: {run.Completed}/{run.Files}");
            }
            yield return null;
        }
        AssetLogger.ReleaseLog($"[LauncherDownloader] 下载完成: {run.Completed}/{run.Files} 个文件");
    }

    // Only builds that set the switch to "false" ask.
    IEnumerator CheckWifi(DownloadRun run) {
        if (LauncherConfig.GetBuildConfig("PatchSkipCheckWifi") != "false") yield break;
        if (_eViaCarrierDataCheckResult == EViaCarrierDataCheckResult.Forbid) {
            AssetLogger.ReleaseLog("玩家禁止使用流量");
            _pipeline.AbortPipeline();
            yield break;
        }
        if (_eViaCarrierDataCheckResult == EViaCarrierDataCheckResult.Allow || App.Network != NetworkKind.Mobile) yield break;
        while (_pipeline.IsPipelinePause()) yield return null;          // there is one box, and somebody else asks
        if (_pipeline.IsPipelineAbort()) yield break;
        _pipeline.ReportActionData(game_patch_down_confirm_no_wifi, null);
        var answer = _pipeline.OnMessageBoxMsg(DownloadProgress.Fill("PATCH_NOT_WIFI_TIPS", (run.Size - run.Downloaded) / MiB),
            [LauncherLanguage.Get("BTN_OK"), LauncherLanguage.Get("BTN_CANCEL")]);
        while (answer is { IsDone: false }) yield return null;
        if (answer is { ChooseOk: true }) {
            _pipeline.ReportActionData(game_patch_down_allow_no_wifi, null);
            _eViaCarrierDataCheckResult = EViaCarrierDataCheckResult.Allow;
            yield break;
        }
        AssetLogger.ReleaseLog("玩家忽略更新");
        _pipeline.ReportActionData(game_patch_down_refuse_no_wifi, null);
        _eViaCarrierDataCheckResult = EViaCarrierDataCheckResult.Forbid;
        _pipeline.AbortPipeline();
        LauncherUtils.QuitGame();
        yield return null;                              // with which the program ends
    }

    /// <summary>Shows how far the present attempt is. It ends with that, or when another one begins.</summary>
    public IEnumerator StartUpdateSimulationCoroutine() {
        var run = currentRun;
        var progress = new DownloadProgress(_pipeline, run);
        while (!run.IsOver && run.Error == null && run == currentRun) {
            if (_pipeline.IsPipelineAbort()) {
                AssetLogger.ReleaseLog("[LauncherDownloader] Pipeline中止，停止进度监控");
                yield break;
            }
            if (!run.HasStarted || _pipeline.IsPipelinePause()) {
                yield return null;
                continue;
            }
            yield return Wait.EndOfFrame;
            progress.Update();
        }
        if (run.Error != null || run != currentRun) yield break;
        progress.Complete();
        AssetLogger.ReleaseLog("[LauncherDownloader] 下载完成");
    }

    // ---- what was installed ----

    static string RemoteVersion => string.Create(CultureInfo.InvariantCulture,
        $"{GameVersionProxy.LocalEngineVersion}.{GameVersionProxy.RemoteGameVersion}.{GameVersionProxy.RemotePatchVersion}");

    /// <summary>There is something new for the patch folder.</summary>
    public bool HasArrivals => PatchFilesQueuedThisRun > 0;

    /// <summary>Why what has come must not take the place of the installed patch; none when it may. Any thread.</summary>
    public string? FindFault() {
        var gone = outdated.ToHashSet(StringComparer.Ordinal);
        string? fault = PatchArrivals.FindFault(RemoteVersion, gone, MustExist, out var signed);
        outdated = [.. gone];
        // Nobody has signed the records of the server: what they have beside the list didn't come, and nobody misses it later.
        if (fault == null && _needDownloadMetas is { } records) {
            foreach (var (index, meta) in records)
                if (!IsSignedList(meta) && !signed!.Contains(meta.FileName)) records.Remove(index);
        }
        return fault;
    }

    /// <summary>Puts what has come in the place of the installed patch, with the records that belong to it. Throws what files throw.</summary>
    public void InstallArrivals() {
        if (HasArrivals) {
            if (SaveRecords(PatchArrivals.PathOf) is { } names) WholeFile.Write(PatchArrivals.PathOf(PatchedCache.FileName), PatchRegistryFile.Encode(names));
            PatchArrivals.Install(outdated);
        } else PatchArrivals.Clear();                   // of an update that nobody offers any more
        DropOutdatedFiles();
    }

    /// <summary>Deletes patched files of the old version that the new one has as they were shipped, or not at all.</summary>
    public void DropOutdatedFiles() {
        PatchManifestRuntime.ForgetFiles(outdated);
        foreach (string file in outdated) {
            PatchedCache.Instance.RemoveFile(file);
            try { File.Delete(RuntimeUtils.CombinationFullPatchPath(file)); }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                // Whether that matters, the check finds out.
                AssetLogger.ReleaseLogWarning($"{file} stays: {e.Message}");
            }
        }
        outdated = [];
    }

    /// <summary>Whether a file of the signed list has to lie in the patch folder now. None when a part of them comes later.</summary>
    public Func<string, bool>? MustExist {
        get {
            if (!LauncherConfig.GetBuildConfig("FirstDownloadDynamicRes").Equals("all", StringComparison.OrdinalIgnoreCase)) return null;
            var shipped = asShipped;
            return path => !shipped.Contains(FileNameCache.TryGetIndex(path));
        }
    }

    /// <summary>Records files and version. Throws when that fails; then the old version is still on record.</summary>
    public void UpdateVersion() {
        if (_needDownloadMetas is { } candidates) {
            foreach (var meta in candidates.Values) if (!IsSignedList(meta)) PatchedCache.Instance.AddFile(meta.FileName);
            PatchedCache.Instance.Save();
        }
        SaveRecords(RuntimeUtils.CombinationFullPatchPath);
        (GameVersionProxy.LocalGameVersion, GameVersionProxy.LocalPatchVersion) = (GameVersionProxy.RemoteGameVersion, GameVersionProxy.RemotePatchVersion);
    }

    // The records of all patched files, of those that come later, for whoever starts without a server, and then the version. Gives the names of the files.
    List<string>? SaveRecords(Func<string, string> pathOf) {
        var names = SavePatchedMetaInfo(pathOf);
        DownloadManager.Instance.GetPatchMetaContainer()?.SaveToPath(pathOf(PatchMetaContainer.FileName));
        WholeFile.Update(pathOf(VersionCompareWork.VersionFile), Encoding.ASCII.GetBytes(RemoteVersion));
        return names;
    }

    List<string>? SavePatchedMetaInfo(Func<string, string> pathOf) {
        if (_needDownloadMetas is not { } candidates) return null;
        string file = RuntimeUtils.CombinationFullPatchPath(PatchMetaContainer.LocalFileName);
        var gone = outdated.ToHashSet(StringComparer.Ordinal);
        var known = new PatchMetaContainer("local_pn_new", 0, candidates.Count);
        int kept = 0;
        if (File.Exists(file)) {
            var old = new PatchMetaContainer();
            old.Load(file, true, "local_pn_old");
            foreach (int index in old.PathMetaSummaries.Keys.ToArray()) {
                if (candidates.ContainsKey(index) || FileNameCache.GetFileName(index) is not { } name) continue;
                if (gone.Contains(name) || !PatchedCache.Instance.IsFilePatched(name) || old.DeserializePatchMeta(index) is not { } meta) continue;
                known.AddData(meta);
                kept++;
            }
            old.Clear();
        }
        foreach (var meta in candidates.Values)
            if (!IsSignedList(meta)) known.AddData(meta);           // those vouch for the others, and aren't on record themselves
        known.SaveToPath(pathOf(PatchMetaContainer.LocalFileName));
        AssetLogger.ReleaseLog($"[LauncherDownloader] SavePatchedMetaInfo 完成: 旧文件 {kept} 个, 新下载 {candidates.Count} 个, 总计 {known.PatchMetas.Count} 个 PatchMeta");
        return [.. known.PatchMetas.Values.Select(static meta => meta.FileName)];
    }

    /// <summary>What a failed file means for the update.</summary>
    public static AbortPipelineErrorCode GetErrorMessage(EDownloadError error) => error switch {
        EDownloadError.MergeError or EDownloadError.IOError => PATCH_WRITE_FILE_ERROR,
        EDownloadError.ChecksumError or EDownloadError.RetryFailed or EDownloadError.FileMissing or EDownloadError.Unknown => PATCH_DOWNLOAD_FILE_ERROR,
        EDownloadError.InsufficientDisk => PATCH_INSUFFICIENT_DEVICE_STORAGE_SPACE,
        EDownloadError.PermissionError => PATCH_REPLACE_FILE_ERROR,
        EDownloadError.Abort => PATCH_ABORT_ERROR,
        _ => None
    };
}
