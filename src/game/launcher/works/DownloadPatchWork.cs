/*
 * Creates the patch folders, has the downloader work out what differs, and ends early when that
 * comes to zero bytes. Otherwise the progress display runs as a routine of its own beside the
 * download, and the work ends when both have.
 */
using System.Collections;
using Client.Content;

namespace Client.Game;

/// <summary>Downloads what differs, and shows how far it is.</summary>
public class DownloadPatchWork(string name) : BasePatchWorkFlow(name) {
    PatchPipeline _pipeline = null!;

    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        // Set before PreparePatchFolder is called, whose error path reports through this field.
        _pipeline = pipeline!;
        var downloader = LauncherDownloader.Instance;
        PreparePatchFolder();
        yield return downloader.GeneratePatchMetaThisTimeCoroutine();
        ulong size = downloader.NeedDownloadSize();
        if (size == 0) yield break;
        StartPace.Calm();                               // there is something to look at
        _pipeline.ReportActionData(ReportActionDefine.game_patch_down_size, new() { ["package_size"] = size });
        var progress = _pipeline.Host.StartRoutine(downloader.StartUpdateSimulationCoroutine());
        yield return downloader.StartDownloadAllAssetBundle();
        // The display may lag behind the finished download, so it is waited for, but not after an
        // error.
        if (!_pipeline.IsPipelineError() && progress.IsRunning) yield return progress;
    }

    /// <summary>
    /// A failure is logged and reported, and does not abort the pipeline here.
    /// </summary>
    public void PreparePatchFolder() {
        try {
            Directory.CreateDirectory(RuntimeConst.PatchPath);
            Directory.CreateDirectory(RuntimeConst.TemporaryPatchPath);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            string fault = "PreparePatchFolder failed, message: " + e.Message;
            AssetLogger.ReleaseLogError(fault);
            _pipeline.ReportActionData(ReportActionDefine.game_prepare_patch_folder_failed, new() { ["error_msg"] = fault });
        }
    }
}
