using Client.Base;
using Client.Content;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Tools;

/// <summary>Runs figures that are moved by jobs, in a scene of their own.</summary>
public sealed partial class DOTSAnimationTest : Component {
    /// <summary>Kept for scenes that name it: data always load beside the game here.</summary>
    [Stored] public bool allowAsyncLoading = true;

    protected override void OnCreated() {
        SceneObject.Add<CoroutineManager>();
        NewResourceManager.Instance.Init();
        MemoryBufferFactory.Instance.Init();
        ToolHooks.InitAnimation?.Invoke();
        ResMgr.Instance.Init(new VexaResManagerImpl());
    }

    protected override void OnUpdate() => NewResourceManager.Instance.Update(Time.Delta);

    protected override void OnDestroyed() {
        ToolHooks.UninitAnimation?.Invoke();
        NewResourceManager.Instance.Uninit();
        if (!MemoryBufferFactory.IsDestroy()) MemoryBufferFactory.Instance.Uninit();
    }
}
