using Engine;
using Engine.Scenes;

namespace Client.Audio;

/// <summary>A zone that everybody is in as long as it is enabled.</summary>
public sealed class AD_WwiseAutoCollider : Component, AD_WwiseICollider {
    public SceneObject? player => AD_WwisePlayer.globalPlayer;
    public bool isPlayerInside => EnabledInTree;

    public event AD_WwiseICollider.TriggerEnterHandler? triggerEnter;
    public event AD_WwiseICollider.TriggerExitHandler? triggerExit;

    protected override void OnEnabled() => triggerEnter.Each(one => one());
    protected override void OnDisabled() => triggerExit.Each(one => one());
}
