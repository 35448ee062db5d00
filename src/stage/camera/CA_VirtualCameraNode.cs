using System.Numerics;
using Engine;
using Engine.Cameras;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>
/// The virtual cameras that scripts lead. Two of them take turns, so that new settings of "the" Lua camera are reached softly: whoever wants that calls
/// <see cref="TransitionLuaVirtualCamera"/> first. All others are known by their number in the list, from 1 on.
/// What it does with any camera by number stands in the second file, how the Lua camera is aimed in the third.
/// </summary>
public sealed partial class CA_VirtualCameraNode : Component {
    /// <summary>The cameras that every scene has.</summary>
    public enum enumVirtualCamera { VC_NONE, VC_LUA, VC_DEBUG }

    const int m_iActivePriority = 20, m_iDeActivePriority = 10;

    /// <summary>Shows the live camera, on the main one.</summary>
    [Stored] public CameraBrain? railcamBrain;
    /// <summary>The first place is that of the active Lua camera.</summary>
    [Stored] public List<VirtualCamera> cameras = [];
    /// <summary>Moves the follow point.</summary>
    [Stored] public CA_LuaCameraFollowLock? m_kLuaCameraFollowLock;
    /// <summary>The pair. The brain's first blend leads from the first to the second, its second one back.</summary>
    [Stored] public VirtualCamera? m_kLuaCamera, m_kLuaCamera2;
    /// <summary>Above the pair; leans with the roll.</summary>
    [Stored] public Transform? m_kLuaCameraRootParent;
    /// <summary>The follow point: a free place that the Lua camera can follow.</summary>
    [Stored] public Transform? m_kLuaCameraFollowDefine;

    enumVirtualCamera m_LivingVirtualCamera;
    VirtualCamera? m_kActiveLuaCamera;

    List<CameraBlend> m_kCustomBlends => railcamBrain.Alive() ? railcamBrain.Blends : [];

    /// <summary>Degrees by which the picture leans.</summary>
    public Vector3 m_fRoll { get; private set; }

    /// <summary>The one of the pair whose turn it is.</summary>
    public VirtualCamera? ActiveLuaCamera => m_kActiveLuaCamera.Alive() ? m_kActiveLuaCamera : m_kLuaCamera.Alive() ? m_kLuaCamera : null;

    protected override void OnStart() {
        if (m_LivingVirtualCamera == enumVirtualCamera.VC_NONE) LiveVirtualCamera((int)enumVirtualCamera.VC_LUA);       // a script may have chosen already
    }

    /// <summary>The next ones begin with the Lua camera, and a picture that doesn't lean.</summary>
    internal void ForgetScripts() {
        SetGlobalRoll(default);
        LiveVirtualCamera((int)enumVirtualCamera.VC_LUA);
        ClearFollowLock();
    }

    // ---- the Lua camera ----

    public SceneObject? GetLuaVirtualCamera() => ActiveLuaCamera?.SceneObject;

    /// <summary>The other one of the pair takes over as it is, within some seconds. What is set from now on is reached in that time.</summary>
    public void TransitionLuaVirtualCamera(float duration) {
        if (!m_kLuaCamera.Alive() || !m_kLuaCamera2.Alive()) return;
        ClearFollowLock();
        bool isFirst = ActiveLuaCamera == m_kLuaCamera;
        var (from, to, blend) = isFirst ? (m_kLuaCamera, m_kLuaCamera2, 0) : (m_kLuaCamera2, m_kLuaCamera, 1);
        _copyLuaVirtualCamera(from, to);
        LeaveFollowPoint(from);
        if (m_kCustomBlends.Count > blend) m_kCustomBlends[blend].Seconds = duration;
        _liveLuaVirtualCamera(to);
        (to.Priority, from.Priority) = (m_iActivePriority, m_iDeActivePriority);
    }

    // The follow point goes on with the new camera. The old one is still in the picture, and stays with the place.
    void LeaveFollowPoint(VirtualCamera camera) {
        if (!m_kLuaCameraFollowDefine.Alive() || camera.Follow != m_kLuaCameraFollowDefine) return;
        if (!leftPoint.Alive()) leftPoint = new SceneObject("Left follow point", Transform).Transform;
        leftPoint.SetPose(m_kLuaCameraFollowDefine.Position, m_kLuaCameraFollowDefine.Rotation);
        camera.Follow = leftPoint;
    }
    Transform? leftPoint;

    /// <summary>Targets, field of view, picture offset and the settings of the body.</summary>
    public void _copyLuaVirtualCamera(VirtualCamera source, VirtualCamera target) {
        (target.Follow, target.LookAt, target.FieldOfView, target.PictureOffset) = (source.Follow, source.LookAt, source.FieldOfView, source.PictureOffset);
        if (source.Body is not FramingBody from || target.Body is not FramingBody to) return;
        (to.Distance, to.TargetOffset, to.Damping, to.UnlimitedSoftZone, to.SoftZone, to.ScreenPosition) =
            (from.Distance, from.TargetOffset, from.Damping, from.UnlimitedSoftZone, from.SoftZone, from.ScreenPosition);
    }

    /// <summary>It is the active one from now on.</summary>
    public void _liveLuaVirtualCamera(VirtualCamera luaCamera) {
        m_kActiveLuaCamera = luaCamera;
        if (cameras.Count > 0) cameras[0] = luaCamera; else cameras.Add(luaCamera);
        LeanLuaCamera();
    }

    FramingBody? Body => ActiveLuaCamera?.Body as FramingBody;

    /// <summary>Metres to what it follows.</summary>
    public void SetLuaVirtualCameraDistance(float fDistance) { if (Body is { } body) body.Distance = fDistance; }

    /// <summary>Moves only the picture: to the right, up and forward.</summary>
    public void SetLuaVirtualCameraPosOffset(float fX, float fY, float fZ) { if (ActiveLuaCamera is { } camera) camera.PictureOffset = new(fX, fY, fZ); }

    /// <summary>From the target to the point that is kept in its place.</summary>
    public void SetLuaVirtualCameraOffset(float fX, float fY, float fZ) { if (Body is { } body) body.TargetOffset = new(fX, fY, fZ); }

    public void SetLuaVirtualCameraDamping(float fX, float fY, float fZ) { if (Body is { } body) body.Damping = new(fX, fY, fZ); }

    public void SetLuaVirtualUnLimitSoftZone(bool bUnLimitSoftZone) { if (Body is { } body) body.UnlimitedSoftZone = bUnLimitSoftZone; }

    public void SetLuaVirtualCameraSoftZone(float fW, float fH) { if (Body is { } body) body.SoftZone = new(fW, fH); }

    /// <summary>Where in the picture the target is: 0 to 1 from the lower left.</summary>
    public void SetLuaVCFramingTransposerScreenOffset(float offsetX, float offsetY) { if (Body is { } body) body.ScreenPosition = new(offsetX, offsetY); }

    public void SetLuaVirtualCameraFov(float fFov) { if (ActiveLuaCamera is { } camera) camera.FieldOfView = fFov; }

    public void SetLuaVirtualCameraNearAndFarClipPlane(float fNear, float fFar) {
        if (ActiveLuaCamera is { } camera) (camera.Near, camera.Far) = (fNear, fFar);
    }

    // ---- whom it follows ----

    public Transform? GetLuaVirtualCameraFollow() => ActiveLuaCamera?.Follow;

    public void SetLuaVirtualCameraFollow(Transform? followTarget) {
        ClearFollowLock();
        if (ActiveLuaCamera is { } camera) camera.Follow = followTarget;
    }

    /// <summary>It follows the follow point, which goes there.</summary>
    public void SetLuaVirtualCameraFollowDefine(Vector3 kFollowPos) {
        ClearFollowLock();
        if (!m_kLuaCameraFollowDefine.Alive()) return;
        m_kLuaCameraFollowDefine.Position = kFollowPos;
        if (ActiveLuaCamera is { } camera) camera.Follow = m_kLuaCameraFollowDefine;
    }

    /// <summary>The follow point goes with a target along the chosen axes of the camera, if that is what the camera follows.</summary>
    public void SetFollowLock(
        Transform? kTarget, bool bFollowX, bool bFollowY, bool bFollowZ, float iFollowDistanceX, float iFollowDistanceY, float iFollowDistanceZ) {
        if (!m_kLuaCameraFollowLock.Alive() || ActiveLuaCamera is not { } camera) return;
        if (camera.Follow != m_kLuaCameraFollowDefine) { ClearFollowLock(); return; }
        m_kLuaCameraFollowLock.SetFollowDistanceXYZ(iFollowDistanceX, iFollowDistanceY, iFollowDistanceZ);
        m_kLuaCameraFollowLock.SetFollowXYZ(bFollowX, bFollowY, bFollowZ);
        m_kLuaCameraFollowLock.SetFollowTarget(kTarget, camera.Transform);
    }

    public void ClearFollowLock() {
        if (!m_kLuaCameraFollowLock.Alive()) return;
        m_kLuaCameraFollowLock.SetFollowTarget(null, null);
        m_kLuaCameraFollowLock.SetFollowXYZ(false, false, false);
        m_kLuaCameraFollowLock.SetFollowDistanceXYZ(0, 0, 0);
    }
}
