using System.Collections;
using Client.Content;

namespace Client.Game;

/// <summary>Leaves an empty file in the patch folder, which says that it was filled once.</summary>
public class GenFirstFileFlagWork(string name) : BasePatchWorkFlow(name) {
    const string FlagFile = "IsFirstTag.txt";

    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        if (CommonSwitch.UseLaunchMode) GenFirstFileFlag();
        yield break;
    }

    public static void GenFirstFileFlag() {
        string file = RuntimeUtils.CombinationFullPatchPath(FlagFile);
        try { if (!File.Exists(file)) File.Create(file).Dispose(); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            // The game does without it.
            AssetLogger.ReleaseLogWarning($"{FlagFile}: {e.Message}");
        }
    }
}
