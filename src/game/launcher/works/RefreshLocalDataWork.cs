/*
 * Runs the end of an update in a fixed order: check the arrivals, install them, verify the
 * installed files, then record the version. Each step starts only if the one before it succeeded,
 * and a failure aborts the pipeline, so the new version is not written for content that failed a
 * check.
 */
using System.Collections;
using Client.Content;
using Vexmoor.Runtime.NewRuntimeSystem;
using static Client.Game.AbortPipelineErrorCode;

namespace Client.Game;

/// <summary>
/// Has everything that was downloaded checked against the signed list.
/// Only then it takes the place of what players have, and the new version is recorded.
/// </summary>
public class RefreshLocalDataWork(string name) : BasePatchWorkFlow(name) {
    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        var downloader = LauncherDownloader.Instance;
        if (downloader.HasArrivals) {
            // Runs on a pool thread, while the loop below lets frames go on.
            var check = Task.Run(downloader.FindFault);
            while (!check.IsCompleted) yield return null;
            if (check.Result is { } fault) {
                AssetLogger.ReleaseLogError("The update is refused: " + fault);
                pipeline!.AbortPipelineWithError(PATCH_BUILD_CHECK_SUM_REMOTE_ERROR);
                yield break;
            }
        }
        if (!Try(pipeline!, downloader.InstallArrivals)) yield break;
        bool isVerified = false;
        yield return PatchManifestRuntime.VerifyAfterDownload(downloader.PatchFilesQueuedThisRun, ok => isVerified = ok, downloader.MustExist);
        if (!isVerified) {
            pipeline!.AbortPipelineWithError(PATCH_DOWNLOAD_FILE_ERROR);
            yield break;
        }
        // The version is written first and the manifest committed after it. If one step throws,
        // those after it are skipped.
        Try(pipeline!, () => {
            downloader.UpdateVersion();
            PatchManifestRuntime.CommitAfterVersionWritten();
            downloader.Uninit();
        });
    }

    /// <summary>
    /// Turns file, access and argument errors into a report, an abort and false; other exceptions
    /// pass through.
    /// </summary>
    static bool Try(PatchPipeline pipeline, Action step) {
        try {
            step();
            return true;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException) {
            AssetLogger.ReleaseLogError(e.Message);
            pipeline.ReportActionData(ReportActionDefine.game_refresh_local_version_failed, new() { ["error_msg"] = e.Message });
            pipeline.AbortPipelineWithError(e, PATCH_REPLACE_FILE_ERROR);
            return false;
        }
    }
}
