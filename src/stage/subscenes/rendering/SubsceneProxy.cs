using Vexmoor.CustomScene.Runtime.ResourceManagement;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>What is drawn of one piece of a world.</summary>
public class SubsceneProxy(Subscene subscene) {
    public Subscene Subscene { get; } = subscene;
    public void ApplyQualityResources(int quality, SubsceneResourceGroup group) { }
}
