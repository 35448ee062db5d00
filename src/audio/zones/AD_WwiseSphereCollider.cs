using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Audio;

/// <summary>A zone round its object.</summary>
public sealed partial class AD_WwiseSphereCollider : Component, AD_WwiseICollider, IDebugShapes {
    /// <summary>Whom it looks at instead of the player.</summary>
    [Stored] public SceneObject? _player;
    [Stored] public float radius = 10;
    [Stored] public Colour gizmosColor = new(0, 0.8f, 0);

    public bool isPlayerInside { get; private set; }

    public SceneObject? player => _player.Alive() ? _player : AD_WwisePlayer.globalPlayer.Alive() ? AD_WwisePlayer.globalPlayer : null;

    /// <summary>From the centre to the player.</summary>
    public Vector3 playerPos => player is { } who ? who.Transform.Position - Transform.Position : default;

    public event AD_WwiseICollider.TriggerEnterHandler? triggerEnter;
    public event AD_WwiseICollider.TriggerExitHandler? triggerExit;

    public void SetPlayer(SceneObject? obj) => _player = obj;
    public bool IsPointInSphere(Vector3 pos) => pos.Length() <= radius;

    public void TriggerEnter() => triggerEnter.Each(one => one());
    public void TriggerExit() => triggerExit.Each(one => one());

    protected override void OnUpdate() => CheckPlayerInside();
    // Its zone has ended with the object; if only the shape rests, it still has to tell when the player goes.
    protected override void OnDisabled() { if (!SceneObject.ActiveInTree) isPlayerInside = false; }

    void IDebugShapes.DrawShapes() => DebugDraw.Sphere(Transform.Position, radius, gizmosColor);

    public void CheckPlayerInside() {
        if (player == null || IsPointInSphere(playerPos) == isPlayerInside) return;
        isPlayerInside = !isPlayerInside;
        if (isPlayerInside) TriggerEnter(); else TriggerExit();
    }
}
