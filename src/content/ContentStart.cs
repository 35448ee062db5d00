/*
 * Hands the work of the content area to AreaSteps as named delegates; only the health check is
 * installed directly, before them. Each delegate fetches its manager when it runs, not when it is
 * added, so Join itself creates none of them.
 */
using Client.Base;
using Engine.Assets;
using Engine.Scenes;

namespace Client.Content;

/// <summary>What files, bundles and assets do at the start, in each frame and at the end.</summary>
public static class ContentStart {
    public static void Join(AreaSteps steps) {
        BaseContentHealth.Install();
        steps.Add("UT_PrefabPoolManager.Init", static () => UT_PrefabPoolManager.Instance.Init());
        steps.AtRestart(static () => DynamicResManager.Instance.ForgetGroups());
        // One delegate reads the flag, the other writes a given value back, so that a changed
        // setting can be undone.
        steps.Keep(static () => DownloadConst.SequenceDownloadEnabled, static first => DownloadConst.SequenceDownloadEnabled = first);

        steps.Add("NewResourceManager.PreUpdate", static () => NewResourceManager.Instance.PreUpdate());
        steps.Add("UT_PrefabPoolManager.UpdateLogic", static () => UT_PrefabPoolManager.Instance.UpdateLogic());
        steps.Add("NewResourceManager.UpdateEnd", static () => NewResourceManager.Instance.UpdateEnd());

        steps.Add("Asset.UnloadUnused", static () => Asset.UnloadUnused());
        steps.Add("NewResourceManager.Uninit", static () => NewResourceManager.Instance.Uninit());
        steps.Add("CdnNetManager.Uninit", static () => CdnNetManager.Instance.Uninit());
        steps.Add("VersionManager.Uninit", static () => VersionManager.Instance.Uninit());
        // Searches the scene instead of using Instance, so nothing happens when no pool manager is
        // found.
        steps.Add("UT_PrefabPoolManager.UnInit", static () => Scene.Find<UT_PrefabPoolManager>(true)?.UnInit());
    }
}
