/*
 * Destroys the launcher's screen and unloads its assets before the patch cache is deleted, because
 * both may come from patched files. A frame passes after each half of that, and a failed deletion
 * aborts with PATCH_REPLACE_FILE_ERROR.
 */
using System.Collections;
using Client.Content;
using Engine;
using Engine.Assets;

namespace Client.Game;

/// <summary>Takes everything away that was patched, and the screen that may have come from there.</summary>
public class ClearPatchCacheWork(string name) : BasePatchWorkFlow(name) {
    public ClearPatchCacheWork() : this(nameof(ClearPatchCacheWork)) { }

    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        pipeline!.LauncherPanelAsset.Destroy();
        // Cleared so that nothing reaches the destroyed panel through the pipeline.
        pipeline.LauncherPanelAsset = null;
        yield return null;
        LauncherAssetLoader.UnloadAssets();
        ContentBundles.OpenAnew();
        yield return null;
        try { LauncherUtils.ClearAllPatchCache(); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            pipeline.AbortPipelineWithError(AbortPipelineErrorCode.PATCH_REPLACE_FILE_ERROR);
        }
    }
}
