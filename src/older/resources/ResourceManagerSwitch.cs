using Engine;
using Engine.Scenes;

namespace Vexmoor.ZkAsset;

/// <summary>The older resource manager works as long as this is in a scene. Without one it costs nothing.</summary>
public sealed partial class ResourceManagerSwitch : Component {
    static readonly PerRun<List<ResourceManagerSwitch>> all = new(static () => []);

    // Of several scenes that have one the first keeps it going, and the last ends it.
    bool IsFirst => all.Value.FirstOrDefault() == this;

    protected override void OnCreated() {
        all.Value.Add(this);
        ResourceManager.Instance.Init();
    }

    protected override void OnUpdate() {
        if (!IsFirst) return;
        ResourceManager.Instance.PreUpdate();
        ResourceManager.Instance.Update(Time.RealDelta);
    }

    protected override void OnLateUpdate() { if (IsFirst) ResourceManager.Instance.UpdateEnd(); }

    protected override void OnDestroyed() {
        all.Value.Remove(this);
        if (all.Value.Count == 0) ResourceManager.Instance.Uninit();
    }
}
