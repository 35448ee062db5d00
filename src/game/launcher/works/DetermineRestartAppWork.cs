using System.Collections;
using Client.Content;

namespace Client.Game;

/// <summary>Ends the program, for the player to start it again, when the update needs that.</summary>
public class DetermineRestartAppWork(string name) : BasePatchWorkFlow(name) {
    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        if (!pipeline!.NeedRestart()) yield break;
        var answer = pipeline.OnMessageBoxMsg(LauncherLanguage.Get("PATCH_RESTART_TIPS"), [LauncherLanguage.Get("BTN_RESTART")]);
        while (answer is { IsDone: false }) yield return null;
        LauncherUtils.RestartGame();
        pipeline.AbortPipeline();
        yield return null;                              // with which the program ends
    }
}
