using System.Collections;
using Client.Content;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Game;

/// <summary>Has everything that was downloaded checked against the signed list, and only then records the new version.</summary>
public class RefreshLocalDataWork(string name) : BasePatchWorkFlow(name) {
    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        var downloader = LauncherDownloader.Instance;
        downloader.DropOutdatedFiles();
        bool isVerified = false;
        yield return PatchManifestRuntime.VerifyAfterDownload(downloader.PatchFilesQueuedThisRun, ok => isVerified = ok, downloader.MustExist);
        if (!isVerified) {
            pipeline!.AbortPipelineWithError(AbortPipelineErrorCode.PATCH_DOWNLOAD_FILE_ERROR);
            yield break;
        }
        try {
            downloader.UpdateVersion();
            PatchManifestRuntime.CommitAfterVersionWritten();
            downloader.Uninit();
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException) {
            AssetLogger.ReleaseLogError(e.Message);
            pipeline!.ReportActionData(ReportActionDefine.game_refresh_local_version_failed, new() { ["error_msg"] = e.Message });
            pipeline.AbortPipelineWithError(AbortPipelineErrorCode.PATCH_REPLACE_FILE_ERROR);
        }
    }
}
