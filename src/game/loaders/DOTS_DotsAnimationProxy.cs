/*
 * Init gives ResMgr its implementation and fills in the settings before it initializes the
 * animation manager. UnInit releases that manager, and does nothing when there is none.
 */
using Vexmoor.DOTSAnimation;

namespace Vexmoor;

/// <summary>Starts and ends animation by jobs, for the scripts.</summary>
public static class DOTS_DotsAnimationProxy {
    public static void Init() {
        ResMgr.Instance.Init(new VexaResManagerImpl());
        (DOTSAnimationManagerSettings.Instance.allowAsyncLoading, DOTSAnimationManagerSettings.Instance.UpdateFrequencyForTest) = (true, 0);
        DOTSAnimationManager.Initialize();
    }

    public static void UnInit() => DOTSAnimationManager.Instance?.Release();
    public static void InitDelegate() { }
}
