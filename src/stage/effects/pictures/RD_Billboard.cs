/*
 * In each update turns the object towards the camera, or in the upright mode sets only its yaw,
 * taken from the camera or the player.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Turns its object to the camera.</summary>
public sealed partial class RD_Billboard : Component {
    public enum BillboardType {
        BT_FACE_CAMERA,
        /// <summary>Only round the upright.</summary>
        BT_FACE_CAMERA_Y
    }

    [Stored] public BillboardType m_eBillboardType;
    /// <summary>It turns as the player does, not as the camera.</summary>
    [Stored] public bool bUsePlayerDirection;

    public Transform? m_kGameCamera;

    /// <summary>
    /// A camera assigned beforehand is kept. While none is alive, ForceUpdate falls back to
    /// Camera.Main without storing it.
    /// </summary>
    protected override void OnEnabled() { if (!m_kGameCamera.Alive()) m_kGameCamera = RD_RenderSetting.GetMainCamerTr.Ask(null); }

    protected override void OnUpdate() => ForceUpdate();

    public void ForceUpdate() {
        var target = m_kGameCamera.Alive() ? m_kGameCamera : Camera.Main?.Transform;
        if (m_eBillboardType == BillboardType.BT_FACE_CAMERA_Y) {
            // The yaw is copied, not worked out from positions, so billboards stay parallel
            // wherever they stand. Without a target it becomes 0.
            float yaw = (bUsePlayerDirection ? RD_RenderSetting.GetPlayerTr.Ask(null) : target)?.EulerAngles.Y ?? 0;
            Transform.EulerAngles = Transform.EulerAngles with { Y = yaw };
        } else if (target != null) Transform.Rotation = Quaternion.Look(target.Position - Transform.Position, Vector3.UnitY);
    }
}
