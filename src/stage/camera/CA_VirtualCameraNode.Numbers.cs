using System.Numerics;
using Engine;
using Engine.Cameras;
using Engine.Scenes;

namespace Client.Stage;

// Any camera of the list, by its number.
public sealed partial class CA_VirtualCameraNode {
    /// <summary>Shows this camera from now on; the brain blends to it.</summary>
    public void LiveVirtualCamera(int intType) {
        if (intType == (int)m_LivingVirtualCamera) return;
        m_LivingVirtualCamera = (enumVirtualCamera)intType;
        if (GetVirtualCamera(intType) is not { } chosen) return;
        foreach (var camera in cameras) if (camera.Alive()) camera.Priority = m_iDeActivePriority;
        chosen.Priority = m_iActivePriority;
        SetGlobalRoll(m_fRoll);
    }

    public enumVirtualCamera GetWhichIsLive() => m_LivingVirtualCamera;

    /// <summary>None when there is no such number.</summary>
    public VirtualCamera? GetVirtualCamera(int type) => type > 0 && type <= cameras.Count && cameras[type - 1].Alive() ? cameras[type - 1] : null;

    public SceneObject? GetVirtualCameraGo(int type) => GetVirtualCamera(type)?.SceneObject;

    public void SetFollowTarget(int type, Transform? target) {
        ClearFollowLock();
        if (GetVirtualCamera(type) is { } camera) camera.Follow = target;
    }

    public void ClearFollowTarget(int type) => SetFollowTarget(type, null);

    public void SetLookAtTarget(int type, Transform? target) { if (GetVirtualCamera(type) is { } camera) camera.LookAt = target; }

    public void ClearLookAtTarget(int type) => SetLookAtTarget(type, null);

    /// <summary>Where in the picture the target is, from the middle.</summary>
    public void SetFramingTransposerScreenOffset(int type, float offsetX, float offsetY) {
        if (GetVirtualCamera(type) is not { } camera) Log.Error($"[CamOffset] type={type} cm=null");
        else if (camera.Body is not FramingBody body) Log.Error($"[CamOffset] type={type} cm={camera.SceneObject.Name} missing FramingTransposer");
        else body.ScreenPosition = new(0.5f + offsetX, 0.5f + offsetY);
    }

    public void SetFramingTransposerDistance(int type, float distance) { if (GetVirtualCamera(type)?.Body is FramingBody body) body.Distance = distance; }

    public float GetVerticalFOV(int type) => GetVirtualCamera(type)?.FieldOfView ?? 0;

    public float GetHorizontalFOV(int type) => GetVirtualCamera(type) is { } camera ? (float)CA_MainCamera.FovV2H(camera.FieldOfView, camera.Aspect) : 0;

    /// <summary>Leans the picture of whichever camera is live.</summary>
    public void SetGlobalRoll(Vector3 roll) {
        m_fRoll = roll;
        if (m_LivingVirtualCamera == enumVirtualCamera.VC_LUA) LeanLuaCamera();
        else if (GetVirtualCamera((int)m_LivingVirtualCamera) is { } camera) camera.PictureRotation = roll;
    }

    void LeanLuaCamera() {
        if (m_kLuaCameraRootParent.Alive()) m_kLuaCameraRootParent.LocalEulerAngles = m_fRoll;
        // One that is aimed looks where it is told, however what is above it leans.
        foreach (var one in new[] { m_kLuaCamera, m_kLuaCamera2 }) if (one.Alive()) one.PictureRotation = one.Aim != null ? m_fRoll : default;
    }

    /// <summary>How the picture goes over to another camera, where nothing else is said for the two.</summary>
    public void ResetDefaultBlend(BlendStyle style) { if (railcamBrain.Alive()) railcamBrain.DefaultBlend.Style = style; }
}
