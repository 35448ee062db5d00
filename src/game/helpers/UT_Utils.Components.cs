/*
 * Looks up a rigid body and sets physics components from plain numbers.
 */
using Engine.Collisions;
using Engine.Scenes;

namespace Client.Game;

// Single settings of components.
public static partial class UT_Utils {
    public static RigidBody? GetComponent_Rigidbody(SceneObject go) => go.Get<RigidBody>();

    public static void SetCapsuleColliderParam(CapsuleCollider collider, float fYCenter, float fRadio, float fHeight) {
        collider.Radius = fRadio;
        collider.Height = fHeight;
        collider.Centre = new(0, fYCenter, 0);
    }

    /// <summary>
    /// Each call also turns gravity on and lifts frozen axes, whatever was set before. Only an
    /// isKinematic of 1 makes the body kinematic; 2 does not.
    /// </summary>
    public static void SetRigidBodyParam(RigidBody body, float fMass, float fDrag, int isKinematic) {
        body.UseGravity = true;
        body.IsKinematic = isKinematic == 1;
        body.Mass = fMass;
        body.LinearDrag = fDrag;
        body.Frozen = BodyAxes.None;
    }
}
