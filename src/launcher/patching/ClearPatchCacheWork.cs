/*
 * Clears the whole patch cache at the first step of its iterator, then ends without waiting.
 */
using System.Collections;

public class ClearPatchCacheWork() : BasePatchWorkFlow(nameof(ClearPatchCacheWork)) {
    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        LauncherUtils.ClearAllPatchCache();
        yield break;
    }
}
