using System.Numerics;
using Engine;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Moves its object with a target, but only along the chosen axes of a camera; along the others it stays where it was.</summary>
public sealed partial class CA_LuaCameraFollowLock : Component {
    /// <summary>Whom it goes with.</summary>
    [Stored] public Transform? m_Target;
    /// <summary>Whose axes count.</summary>
    [Stored] public Transform? m_VirtualCameraNode;
    [Stored] public bool m_bFollowX, m_bFollowY, m_bFollowZ;
    /// <summary>How far from the target, along each axis.</summary>
    [Stored] public float m_iFollowDistanceX, m_iFollowDistanceY, m_iFollowDistanceZ;

    Vector3 m_kInitPos;

    public void SetFollowTarget(Transform? kTarget, Transform? kCameraNode) =>
        (m_Target, m_VirtualCameraNode, m_kInitPos) = (kTarget, kCameraNode, Transform.Position);

    public void ClearFollowTarget() {
        m_Target = null;
        SetFollowXYZ(false, false, false);
    }

    public void SetFollowXYZ(bool bFollowX, bool bFollowY, bool bFollowZ) => (m_bFollowX, m_bFollowY, m_bFollowZ) = (bFollowX, bFollowY, bFollowZ);

    public void SetFollowDistanceXYZ(float iFollowDistanceX, float iFollowDistanceY, float iFollowDistanceZ) =>
        (m_iFollowDistanceX, m_iFollowDistanceY, m_iFollowDistanceZ) = (iFollowDistanceX, iFollowDistanceY, iFollowDistanceZ);

    protected override void OnLateUpdate() {
        if (!m_Target.Alive() || !m_VirtualCameraNode.Alive() || !(m_bFollowX || m_bFollowY || m_bFollowZ)) return;
        Vector3 target = m_VirtualCameraNode.ToLocal(m_Target.Position), at = m_VirtualCameraNode.ToLocal(m_kInitPos);
        if (m_bFollowX) at.X = target.X + m_iFollowDistanceX;
        if (m_bFollowY) at.Y = target.Y + m_iFollowDistanceY;
        if (m_bFollowZ) at.Z = target.Z + m_iFollowDistanceZ;
        Transform.Position = m_VirtualCameraNode.ToWorld(at);
    }

    protected override void OnDestroyed() => (m_Target, m_VirtualCameraNode) = (null, null);
}
