using System.Collections;
using Client.Content;
using Engine;

namespace Client.Game;

/// <summary>The update at the start of the program: its chain of works, what follows a failure, and how the player is asked.</summary>
public abstract class LauncherPatchPipeline : PatchPipeline {
    public const int MAX_TRY_COUNT = 3;

    /// <summary>After a failure the player went on without the update.</summary>
    public static bool LauncherPatchSkipped { get; private set; }

    static long _hotUpdateStartTime;

    int _tryCount;                                      // failures of this run, whatever work had them

    static long Now => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();
    static ILauncherUI? Screen => LauncherUIProxy.Handler;

    public override void Start(Action<bool, AbortPipelineErrorCode>? complete) {
        LaunchStage = ELaunchStage.Launching;
        LauncherPatchSkipped = false;
        base.Start(complete);
    }

    // ---- the chains ----

    /// <summary>The chain of the update itself. A game that isn't to be updated may still have to learn which files come later.</summary>
    public BasePatchWorkFlow InternalInit() {
        AssetLogger.ReleaseLog($"CommonSwitch.UseLaunchMode: {CommonSwitch.UseLaunchMode}, LauncherConfig.SkipUpdate: {LauncherConfig.SkipUpdate}");
        var head = new BasePatchWorkFlow("root");
        var config = new LoadLocalAndDownloadConfigWork(nameof(LoadLocalAndDownloadConfigWork));
        if (CommonSwitch.UseLaunchMode && !LauncherConfig.SkipUpdate)
            head.Distributed(config)
                .Distributed(new GetUpdateMutexWork(nameof(GetUpdateMutexWork)))
                .Distributed(new CheckPatchDataIntactWork(nameof(CheckPatchDataIntactWork), ECheckStage.PatchStart))
                .Distributed(new VersionCompareWork(nameof(VersionCompareWork)))
                .Distributed(new CalculatePatchMetaWork(nameof(CalculatePatchMetaWork)).SetOnError(InitWorkFlow, true))
                .Distributed(new DownloadPatchWork(nameof(DownloadPatchWork)).SetOnError(InitWorkFlow, true))
                .Distributed(new RefreshLocalDataWork(nameof(RefreshLocalDataWork)).SetOnError(InitWorkFlow, true))
                .Distributed(new GenFirstFileFlagWork(nameof(GenFirstFileFlagWork)))
                .Distributed(new DetermineRestartAppWork(nameof(DetermineRestartAppWork)))
                .Distributed(new ReleaseUpdateMutexWork(nameof(ReleaseUpdateMutexWork)))
                .Distributed(new CheckPatchDataIntactWork(nameof(CheckPatchDataIntactWork), ECheckStage.PatchEnd).SetOnError(InitWorkFlow, true));
        else if (CommonSwitch.UseBundleMode && !LauncherConfig.FullAssets)
            head.Distributed(config)
                .Distributed(new VersionCompareWork(nameof(VersionCompareWork)))
                .Distributed(new CalculatePatchMetaWork(nameof(CalculatePatchMetaWork)));
        return head;
    }

    /// <summary>The chain that starts over without any patch.</summary>
    public BasePatchWorkFlow RepairInit() {
        var head = new BasePatchWorkFlow("root");
        head.Distributed(new ClearPatchCacheWork()).Distributed(new ShowPatchUIWork("ShowLauncherUIWork")).Distributed(InternalInit());
        return head;
    }

    // ---- running them ----

    public override IEnumerator StartWorkInternal(BasePatchWorkFlow head) {
        for (BasePatchWorkFlow? work = head; work != null;) {
            (_error, _errMsg) = (AbortPipelineErrorCode.None, "");
            var steps = Host.StartRoutine(work.StartWork(this));
            if (steps.IsRunning) yield return steps;
            if (steps.Error != null) _error = AbortPipelineErrorCode.PATCH_ABORT_ERROR;
            while (IsPipelinePause()) yield return null;
            if (!IsPipelineError()) {
                work = work.NextWork;
                continue;
            }

            // Another try doesn't mend an update that is faulty itself.
            bool isFaulty = _error == AbortPipelineErrorCode.PATCH_BUILD_CHECK_SUM_REMOTE_ERROR;
            if (isFaulty || _tryCount >= MAX_TRY_COUNT || work.AllowShowError || _error == AbortPipelineErrorCode.PATCH_DOWNLOAD_FILE_ERROR) {
                if (!isFaulty && _tryCount >= MAX_TRY_COUNT) _errMsg = LauncherLanguage.Get("PATCH_ERROR_AND_SKIP_TIPS");
                var answer = Launcher.AsksNobody ? null : ShowErrorMsg();
                if (answer == null) break;              // nobody can be asked, so the error ends it
                while (!answer.IsDone) yield return null;
                if (!answer.ChooseOk) {
                    AbortPipeline();
                    LauncherPatchSkipped = true;
                    AndroidQaCdnUpdates.KeepInstalled();
                    work = work.NextWork;               // those that follow do nothing
                    continue;
                }
                OnLoadConfigWorkStart();
                yield return AndroidQaCdnUpdates.PrepareAgain();
            }
            _tryCount++;
            work = RetryWork(work);
        }
        yield return OnPatchEnd();
    }

    /// <summary>What a retry begins with: the work itself, or the chain that it names.</summary>
    public static BasePatchWorkFlow? RetryWork(BasePatchWorkFlow work) {
        if (!work.ExistErrorAction) return work;
        work.OnError();
        return work.NextWork;
    }

    // ---- begin and end ----

    public override void OnPatchBegin() {
        _hotUpdateStartTime = Now;
        ReportActionData(ReportActionDefine.game_hotupdate_start, null);
        DownloadManager.Instance.Uninit();              // of a game that has come back to its launcher
        RuntimeUtils.IsLauncherStage = true;
        try {
            PatchedCache.Instance.Init();
            LauncherAssetLoader.ForgetList();           // it may have been read before anybody knew which patches count
            DynamicResManager.Instance.Init();
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { AssetLogger.ReleaseLogError($"[OnPatchBegin]{e}"); }
    }

    public override IEnumerator OnPatchEnd() {
        // All may have been patched since they were read.
        DynamicResManager.Instance.Uninit();
        AssetMetaMapper.Instance.Uninit();
        Tq5Manifest.Forget();
        ReportActionData(ReportActionDefine.game_hotupdate_done, new() { ["duration"] = Now - _hotUpdateStartTime });
        LaunchStage = ELaunchStage.LaunchEnd;
        if (LauncherUIProxy.AutoRelease) ReleaseScreen();
        if (!IsPipelineError() || LauncherPatchSkipped) StartGameProxy.StartGame();
        yield return base.OnPatchEnd();
    }

    internal void ReleaseScreen() {
        Screen?.DestroySelf();
        LauncherUIProxy.Handler = null;
        LauncherPanelAsset.Destroy();
        LauncherPanelAsset = null;
        LauncherAssetLoader.UnloadAssets();
    }

    // ---- what the player sees ----

    /// <summary>Tells the error, and asks whether to try again or to play with what is installed.</summary>
    public MessageBoxRequest? ShowErrorMsg() =>
        OnMessageBoxMsg(_errMsg.Length > 0 ? _errMsg : LauncherLanguage.Get(KeyOf(_error)),
            [LauncherLanguage.Get("BTN_RETRY"), LauncherLanguage.Get("BTN_IGNORE")]);

    static string KeyOf(AbortPipelineErrorCode error) => error switch {
        AbortPipelineErrorCode.PATCH_INSUFFICIENT_DEVICE_STORAGE_SPACE => "PATCH_INSUFFICIENT_DEVICE_STORAGE_SPACE_ERROR",
        AbortPipelineErrorCode.PATCH_CACHE_BROKEN => "PATCH_CLIENT_FILE_MISSING_TIPS_1",
        _ => error.ToString()
    };

    public override void ReportActionData(ReportActionDefine actionId, Dictionary<string, object>? table) =>
        StartGameProxy.ReportHotUpdateData(actionId, table);

    public override void OnSetUpdateProgress(float progress, string mainTitle, string subTitle) => Screen?.SetUpdateProgress(progress, mainTitle, subTitle);
    public override void SetStage(string stage) => Screen?.SetStage(stage);
    public override void OnSetTitle(string mainTitle, string subTitle) => Screen?.SetTitle(mainTitle, subTitle);
    public override MessageBoxRequest? OnMessageBoxMsg(string message, string[] buttons) => Screen?.DoWaitForShowMsg(message, buttons);
    public override MessageBoxRequest? OnAppUpdateBoxMsg(string message, string[] buttons) => Screen?.DoWaitForShowAppUpdateMsg(message, buttons);
    public override void OnLoadConfigWorkStart() =>
        OnSetTitle(LauncherLanguage.Get("LOAD_REMOTE_CONFIG_MAIN_MSG"), LauncherLanguage.Get("LOAD_REMOTE_CONFIG_SUB_MSG"));

    public override void OnSetVersion(uint gameVersion, uint patchVersion, uint serverGameVersion, uint serverPatchVersion) {
        Screen?.SetLocalGameVersionAndResVersion(gameVersion, patchVersion);
        Screen?.SetRemoteGameVersionAndResVersion(serverGameVersion, serverPatchVersion);
    }
}
