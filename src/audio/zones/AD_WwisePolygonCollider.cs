using Engine;

namespace Client.Audio;

/// <summary>A zone over an area of the ground.</summary>
public sealed class AD_WwisePolygonCollider : AD_WwisePolygon, AD_WwiseICollider {
    public bool isPlayerInside { get; private set; }

    public event AD_WwiseICollider.TriggerEnterHandler? triggerEnter;
    public event AD_WwiseICollider.TriggerExitHandler? triggerExit;

    public void TriggerEnter() => triggerEnter.Each(one => one());
    public void TriggerExit() => triggerExit.Each(one => one());

    protected override void OnUpdate() => CheckPlayerInside();
    // Its zone has ended with the object; if only the shape rests, it still has to tell when the player goes.
    protected override void OnDisabled() { if (!SceneObject.ActiveInTree) isPlayerInside = false; }

    public void CheckPlayerInside() {
        if (player == null || IsPointInPolygon(playerPos, playerHeight) == isPlayerInside) return;
        isPlayerInside = !isPlayerInside;               // first: a handler that fails isn't called again in each frame
        if (isPlayerInside) TriggerEnter(); else TriggerExit();
    }
}
