using System.Collections;
using Client.Content;

namespace Client.Game;

public class ClearPatchCacheWork() : BasePatchWorkFlow(nameof(ClearPatchCacheWork)) {
    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        LauncherUtils.ClearAllPatchCache();
        yield break;
    }
}
