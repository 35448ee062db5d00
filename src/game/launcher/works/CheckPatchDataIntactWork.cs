/*
 * Asks PatchedCache which recorded files are missing, at a point in the pipeline set by the stage.
 * NotBegin does nothing, PatchStart adds the missing names to pipeline.MissingPatchedFiles, and
 * PatchEnd adds them and then aborts with PATCH_CACHE_BROKEN. A failure to look aborts at either
 * stage.
 */
using System.Collections;
using Client.Content;

namespace Client.Game;

public enum ECheckStage { NotBegin, PatchStart, PatchEnd }

/// <summary>Looks for patched files that are on record and yet missing. Before the update they are noted, to be fetched again; after it none may be.</summary>
public class CheckPatchDataIntactWork(string name, ECheckStage stage) : BasePatchWorkFlow(name) {
    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        if (stage == ECheckStage.NotBegin) yield break;
        try {
            var missing = PatchedCache.Instance.GetMissingPatchedFiles();
            // Leaving here creates no set, so MissingPatchedFiles stays null if it was null.
            // VersionCompareWork takes null to mean that nothing has to be fetched again.
            if (missing.IsEmpty) yield break;
            (pipeline!.MissingPatchedFiles ??= []).UnionWith(missing.Keys);
            if (stage == ECheckStage.PatchEnd) Fail(pipeline, $"[game_patch_end_cache_broken] CheckPatchCacheIntactWork: {missing.Count}");
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or AggregateException) {
            AssetLogger.ReleaseLogException(e);
            Fail(pipeline!, "[game_patch_end_cache_broken] GetMissingPatchedFiles error");
        }
    }

    static void Fail(PatchPipeline pipeline, string message) {
        AssetLogger.ReleaseLogError(message);
        pipeline.ReportActionData(ReportActionDefine.game_check_patch_cache_failed, new() { ["error_msg"] = message });
        pipeline.AbortPipelineWithError(AbortPipelineErrorCode.PATCH_CACHE_BROKEN);
    }
}
