using Vexmoor.CustomScene.Runtime.ResourceManagement;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>
/// Something of the world that needs other resources at each quality. Groups stay the manager's: read them until the next
/// delivery, and take handles out to keep them.
/// </summary>
public interface IQualityListener {
    /// <summary>What it needs at a level: a new group, not loaded yet.</summary>
    SubsceneResourceGroup? GetQualityResources(int quality);

    /// <summary>The first delivery. Level -1 and no group when the world has no quality yet.</summary>
    void OnQualityListenerRegistered(int quality, SubsceneResourceGroup? group);

    /// <summary>Each later delivery. The former group goes when this returns.</summary>
    void ApplyQualityResources(int quality, SubsceneResourceGroup group);
}
