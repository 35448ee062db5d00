using Client.Base;
using Engine;
using Engine.Cameras;
using Engine.Scenes;
using Vexmoor;

namespace Client.Stage;

/// <summary>
/// A camera to try things with: it begins where the Lua camera is, and can look at the player.
/// The values are those of the tuning tool of the scripts.
/// </summary>
public sealed partial class CA_Debug : Component {
    const double Wide = 16.0 / 9;

    /// <summary>What it looks at.</summary>
    [Stored] public Transform? targetTransform;
    /// <summary>Degrees.</summary>
    public double HorizontalFov = 1, VerticalFov = 1;

    public string cameraStatus = "";
    public Action<CA_CameraParameter>? saveCfg;
    public Action? queryCurrentDistance;
    public bool _bNeedWriteToCs = true;
    public string _sCurrentStates = "";
    public int _iId, _iControllerType, _iFocusType;
    public float _fDistance, _fNowDistance, _fDeltaXZ, _fDeltaY, _fPitch, _fYaw, _fPitchMax, _fPitchMin, _fYawMax, _fYawMin, _fFov;
    public float _fMoveSpeed, _fAutoSpeed, _fDragSpeed, _fRotateSpeed, _fInertia, _fZoomSpeed, _fZoomRangeL, _fZoomRangeR, _fZoomInLimit, _fZoomOutLimit;
    public int _iLockTargetRot;
    public Action? applyExcelParameter;
    public Action<string>? loadCfg;
    public List<string> cameraCfgNames = [];

    protected override void OnStart() {
        PinToLua();
        Enabled = false;
    }

    /// <summary>Goes to where the object "Lua" beside it is.</summary>
    public void PinToLua() {
        if (Transform.Parent?.Find("Lua") is not { } lua) return;
        Transform.SetPose(lua.Position, lua.Rotation);
        if (lua.SceneObject.Get<VirtualCamera>() is { } camera) HorizontalFov = CA_MainCamera.FovV2H(camera.FieldOfView, Wide);
        Log.Info("Pin to Lua Camera");
    }

    protected override void OnUpdate() {
        if (!targetTransform.Alive()) Lock();
        VerticalFov = CA_MainCamera.FovH2V(HorizontalFov, Wide);
    }

    /// <summary>Looks at the player, if there is exactly one.</summary>
    public void Lock() {
        if (Scene.FindTagged("Main Player") is not [{ Transform: { ChildCount: > 0 } player }]) return;
        if (player.Child(0).Find("Lookat") is not { } point) { Log.Info("Cant Find Lookat under Player"); return; }
        if (SceneObject.Get<VirtualCamera>() is not { } camera) return;
        camera.LookAt = targetTransform = point;
        Log.Info("Start Lookat");
    }

    public void RegViewConfig(List<string> inputNames) => cameraCfgNames = [.. inputNames];
}
