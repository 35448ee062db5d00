using Engine.UI;

namespace Engine.Collisions;

/// <summary>Lets the pointer find colliders, and forgets them at the end.</summary>
sealed class CollisionPart : EnginePart {
    public override void Start() => PointerPart.ColliderOn = static ray => Physics.RayCast(ray, out var hit) ? hit.Collider!.SceneObject : null;

    public override void Stop() => ColliderSet.Forget();
}
