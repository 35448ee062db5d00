using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

// Questions to the world, and small things that scripts do to its objects.
public static partial class RD_Utils {
    const float ProbeHeight = 300, ProbeDepth = 500, PickDistance = 1000;
    const int GroundMask = 1 << 6;

    /// <summary>Where the ground was last asked for.</summary>
    public static Vector3 PICK;

    /// <summary>The height of the ground; 0 where there is none between 300 and -200 metres.</summary>
    public static float GetTerrainHeight(float fLocationX, float fLocationZ) {
        PICK = new(fLocationX, ProbeHeight, fLocationZ);
        return Physics.RayCast(new(PICK, -Vector3.UnitY), out var hit, ProbeDepth, GroundMask) ? hit.Point.Y : 0;
    }

    /// <summary>What lies under a point of the screen, in layers by number.</summary>
    public static Vector3? PickPointFromScreen(float fPosX, float fPosY, List<int> kSceneLayerList) {
        if (Camera.Main is not { } camera) return null;
        int mask = 0;
        foreach (int layer in kSceneLayerList) mask |= 1 << layer;
        return Physics.RayCast(camera.ScreenRay(new(fPosX, fPosY)), out var hit, PickDistance, mask) ? hit.Point : null;
    }

    /// <summary>Also for its children, but not deeper.</summary>
    public static void SetSceneNodeLayer(SceneObject? kObj, int eLayer) {
        if (!kObj.Alive()) return;
        kObj.Layer = eLayer;
        for (int i = 0; i < kObj.Transform.ChildCount; i++) kObj.Transform.Child(i).SceneObject.Layer = eLayer;
    }

    public static void ResetTransformLocal(Transform kTran) =>
        (kTran.LocalPosition, kTran.LocalRotation, kTran.LocalScale) = (Vector3.Zero, Quaternion.Identity, Vector3.One);

    public static void AlignTransform(Transform kAlignOrg, Transform kTrans) => kTrans.SetPose(kAlignOrg.Position, kAlignOrg.Rotation);

    public static void ClearRigidBodyAllForce(RigidBody kRig) => (kRig.Velocity, kRig.AngularVelocity) = (Vector3.Zero, Vector3.Zero);

    public static Vector3 RotatePosition(Transform kTrans, float x, float y, float z) => kTrans.Rotation.Turn(new(x, y, z));

    public static void PlayScaleTintAnim_1Time(Transform kTransform, float fMaxScale, float fTotalPlayedTime) => kTransform.LocalScale = Vector3.One;
}
