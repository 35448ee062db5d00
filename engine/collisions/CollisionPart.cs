/*
 * Starts the colliders, lets the pointer find them by ray cast, and in the fixed step runs
 * physics, if AutoStep is on, before it looks at triggers.
 */
using Engine.Scenes;
using Engine.UI;

namespace Engine.Collisions;

/// <summary>Steps bodies and triggers, and lets the pointer find colliders.</summary>
sealed class CollisionPart : EnginePart {
    public override void Start() {
        Colliders.Start();
        PointerPart.ColliderOn = static ray => Physics.RayCast(ray, out var hit) ? hit.Collider!.SceneObject : null;
        FrameLoop.AddOwn(FrameStage.FixedStep, static () => {
            if (Physics.AutoStep) Physics.Step(Time.FixedDelta);
            Triggers.Look();
        });
    }

    public override void Stop() {
        Physics.AutoStep = false;
        Contacts.Stop();
        Triggers.Stop();
        Simulation.Reset();
        // Comes last, as it disposes the World that Contacts works with.
        Colliders.Stop();
    }
}
