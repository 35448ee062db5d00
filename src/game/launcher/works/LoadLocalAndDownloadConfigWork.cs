using System.Collections;
using Client.Content;

namespace Client.Game;

/// <summary>Takes over the settings of the delivery feed, which was fetched before.</summary>
public class LoadLocalAndDownloadConfigWork(string name) : BasePatchWorkFlow(name) {
    const string FirstPackages = "FirstDownloadDynamicRes", Switch = AndroidQaCdnUpdates.Switch;

    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        pipeline!.OnLoadConfigWorkStart();
        LauncherConfig.LoadDefaultBuildConfig();
        string own = LauncherConfig.GetBuildConfig(FirstPackages);
        pipeline.SetStage(LauncherLanguage.Get("PATCH_STAGE_PREPARE"));
        pipeline.OnSetTitle(LauncherLanguage.Get("LOAD_REMOTE_CONFIG_MAIN_MSG"), LauncherLanguage.Get("LOAD_REMOTE_CONFIG_SUB_MSG"));
        if (AndroidQaCdnUpdates.PreparedConfig is not { Length: > 0 } feed || !LauncherConfig.SetBuildConfig(feed)) {
            pipeline.AbortPipelineWithError(AbortPipelineErrorCode.PATCH_LOAD_REMOTE_CONFIG_ERROR);
            yield break;
        }
        // What the game itself says holds: whether it is updated at all, and which packages come at once, in place of all. The others come while one plays.
        if (LauncherConfig.GetOwnBuildConfig(Switch) is { Length: > 0 } wanted) LauncherConfig.UpdateBuildConfig(Switch, wanted);
        LauncherConfig.UpdateBuildConfig(FirstPackages, own.Length > 0 ? own : "all");
        DownloadConst.Reload();
        DynamicResManager.Instance.ParseFirstDownloadDynamicRes();
        pipeline.OnSetUpdateProgress(1, LauncherLanguage.Get("LOAD_REMOTE_CONFIG_MAIN_MSG"), LauncherLanguage.Get("LOAD_REMOTE_CONFIG_SUB_MSG"));
        yield return null;
    }
}
