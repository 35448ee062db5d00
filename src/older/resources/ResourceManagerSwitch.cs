using Engine;
using Engine.Scenes;

namespace Vexmoor.ZkAsset;

/// <summary>The older resource manager works as long as this is in a scene. Without one it costs nothing.</summary>
public sealed partial class ResourceManagerSwitch : Component {
    protected override void OnCreated() => ResourceManager.Instance.Init();

    protected override void OnUpdate() {
        ResourceManager.Instance.PreUpdate();
        ResourceManager.Instance.Update(Time.RealDelta);
    }

    protected override void OnLateUpdate() => ResourceManager.Instance.UpdateEnd();
    protected override void OnDestroyed() => ResourceManager.Instance.Uninit();
}
