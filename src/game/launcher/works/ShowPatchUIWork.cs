using System.Collections;
using Client.Content;
using Engine.Assets;
using Engine.Scenes;

namespace Client.Game;

/// <summary>Shows the launcher's screen, in the place of one that is there already.</summary>
public class ShowPatchUIWork(string name) : BasePatchWorkFlow(name) {
    const string PanelName = "LauncherUIPanel.prefab";

    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        AssetLogger.ReleaseLog("there is no LauncherUIProxy.Handler , use default in asset proxy");
        try {
            if (LauncherUIProxy.Handler != null) (pipeline as LauncherPatchPipeline)?.ReleaseScreen();
            LauncherLanguage.Load();                    // the texts may have been patched, or the language changed
            LauncherUIProxy.Handler = GetDefaultPanel(pipeline!) ?? throw new InvalidDataException($"{PanelName} is no screen for the launcher");
            LauncherUIProxy.Handler.Pipeline = pipeline;
        } catch (InvalidDataException e) {
            AssetLogger.ReleaseLogError($"[game_show_patch_ui_failed] error:{e}");
            pipeline!.AbortPipelineWithError(AbortPipelineErrorCode.PATCH_ASSETS_BROKEN);
        }
        yield return null;
    }

    /// <summary>The screen of the launcher's own assets, as a new object; none without bundles, or when it has the wrong parts.</summary>
    public static ILauncherUI? GetDefaultPanel(PatchPipeline pipeline) {
        if (!CommonSwitch.UseBundleMode) return null;
        if (LauncherAssetLoader.LoadAsset(PanelName) is not ObjectTemplate template) throw new InvalidDataException($"{PanelName} is missing, or no template");
        var panel = pipeline.LauncherPanelAsset = template.Instantiate();
        return panel.GetBelow<ILauncherUI>(true);
    }
}
