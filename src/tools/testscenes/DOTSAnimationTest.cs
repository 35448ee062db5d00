using Client.Base;
using Client.Content;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.DOTSAnimation;

namespace Client.Tools;

/// <summary>Runs figures that are moved by jobs, in a scene of their own.</summary>
public sealed partial class DOTSAnimationTest : Component {
    /// <summary>Data of clips load beside the game; else each is there at once, and the frame waits.</summary>
    [Stored] public bool allowAsyncLoading = true;

    bool beganFiles, beganAnimation;                    // what a game has begun around it goes on

    protected override void OnCreated() {
        (beganFiles, beganAnimation) = (!NewResourceManager.Instance.IsInited, !DOTSAnimationManager.Instance.Alive());
        SceneObject.Add<CoroutineManager>();
        NewResourceManager.Instance.Init();
        _ = MemoryBufferFactory.Instance;               // begins by itself
        ToolHooks.InitAnimation.Tell();
        DOTSAnimationManagerSettings.Instance.allowAsyncLoading = allowAsyncLoading;    // the line before has switched it on
        ResMgr.Instance.Init(new VexaResManagerImpl());
    }

    protected override void OnUpdate() => NewResourceManager.Instance.Update(Time.RealDelta);

    protected override void OnDestroyed() {
        DOTSAnimationManagerSettings.Instance.allowAsyncLoading = true;
        if (beganAnimation) ToolHooks.UninitAnimation.Tell();
        if (!beganFiles) return;
        NewResourceManager.Instance.Uninit();
        if (!MemoryBufferFactory.IsDestroy()) MemoryBufferFactory.Instance.Uninit();
    }
}
