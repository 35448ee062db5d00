/*
 * Chooses how the active Lua camera is turned and lets callers tune the aim and the framing body.
 * The Add methods put a new aim in the camera's one aim slot through Aim, and
 * SetLuaVirtualCameraAimDoNothing empties it; both then call LeanLuaCamera, because the way the
 * roll is applied depends on whether there is an aim. The setters for composer and body change
 * what is already there, and log an error if it is missing. The aim belongs to one camera of the
 * pair: TransitionLuaVirtualCamera copies the look-at target to the other one, but not the aim.
 */
using System.Numerics;
using Engine;
using Engine.Cameras;
using Engine.Scenes;

namespace Client.Stage;

// Where the Lua camera looks.
public sealed partial class CA_VirtualCameraNode {
    /// <summary>What turns the Lua camera.</summary>
    public enum VirtualCameraAimMode {
        /// <summary>
        /// Callers pass these as int, from None = 0 to DoNothing = 5, so the order must stay.
        /// </summary>
        None,
        /// <summary>Keeps the look-at target at a place of the picture.</summary>
        Composer,
        /// <summary>Looks where it is told.</summary>
        POV,
        /// <summary>Keeps the look-at target in the middle.</summary>
        HardLookAt,
        /// <summary>
        /// Leaves the camera without an aim, just as DoNothing does.
        /// </summary>
        SameAsFollow,
        /// <summary>Keeps its rotation.</summary>
        DoNothing
    }

    public void SetLuaVirtualCameraLookAt(Transform? lookAtTarget) { if (ActiveLuaCamera is { } camera) camera.LookAt = lookAtTarget; }

    public void ClearLuaVirtualCameraLookAt() => SetLuaVirtualCameraLookAt(null);

    public Transform? GetLuaVirtualCameraLookAt() => ActiveLuaCamera?.LookAt;

    /// <summary>Changes what turns it; false when that can't be.</summary>
    public bool SetLuaVirtualCameraAimMode(int aimMode) {
        // The Add methods only return null without a camera, and their results are dropped below,
        // so this check is what yields false.
        if (ActiveLuaCamera == null) { Log.Error("Active Lua Camera is null"); return false; }
        switch ((VirtualCameraAimMode)aimMode) {
            case VirtualCameraAimMode.Composer: AddLuaVirtualCameraComposer(); break;
            case VirtualCameraAimMode.POV: AddLuaVirtualCameraPOV(); break;
            case VirtualCameraAimMode.HardLookAt: AddLuaVirtualCameraHardLookAt(); break;
            // Returns at once, since the method logs its own message.
            case VirtualCameraAimMode.SameAsFollow: SetLuaVirtualCameraAimSameAsFollow(); return true;
            case VirtualCameraAimMode.DoNothing:
                SetLuaVirtualCameraAimDoNothing();
                Log.Info("Lua Virtual Camera Aim set to DoNothing mode - removed all Aim components");
                return true;
            default:
                // None (0) ends here too; an undefined number such as 9 is printed as "9".
                Log.Error($"Unknown Aim mode = {(VirtualCameraAimMode)aimMode}! Valid modes: Composer, POV, HardLookAt, SameAsFollow, DoNothing");
                return false;
        }
        Log.Info($"Lua Virtual Camera Aim set to {(VirtualCameraAimMode)aimMode} mode");
        return true;
    }

    /// <summary>
    /// Read from the aim itself, not from the last mode set: after SameAsFollow it gives DoNothing.
    /// None means no camera, or an aim of another type.
    /// </summary>
    public int GetLuaVirtualCameraAimMode() => (int)(ActiveLuaCamera switch {
        null => VirtualCameraAimMode.None,
        { Aim: null } => VirtualCameraAimMode.DoNothing,
        { Aim: Composer } => VirtualCameraAimMode.Composer,
        { Aim: FreeView } => VirtualCameraAimMode.POV,
        { Aim: HardLook } => VirtualCameraAimMode.HardLookAt,
        _ => VirtualCameraAimMode.None
    });

    /// <summary>
    /// Replaces even an existing composer, so offsets and damping set on that one are gone.
    /// </summary>
    public Composer? AddLuaVirtualCameraComposer() => Aim(new Composer());

    /// <summary>It goes on looking where it looks now, until it is told otherwise.</summary>
    public FreeView? AddLuaVirtualCameraPOV() {
        if (ActiveLuaCamera is not { } camera) return null;
        var now = camera.Transform.EulerAngles;
        // Brings the pitch into -180 to 180: 350 becomes -10, while 10 stays 10.
        return Aim(new FreeView { Yaw = now.Y, Pitch = MathF.IEEERemainder(now.X, 360) });
    }

    public HardLook? AddLuaVirtualCameraHardLookAt() => Aim(new HardLook());

    /// <summary>
    /// The aim must be in place before LeanLuaCamera, which gives the picture the roll only if it
    /// finds one.
    /// </summary>
    T? Aim<T>(T aim) where T : CameraAim {
        if (ActiveLuaCamera is not { } camera) return null;
        camera.Aim = aim;
        LeanLuaCamera();
        return aim;
    }

    public Composer? GetLuaVirtualCameraComposer() => ActiveLuaCamera?.Aim as Composer;

    public FreeView? GetLuaVirtualCameraPOV() => ActiveLuaCamera?.Aim as FreeView;

    public HardLook? GetLuaVirtualCameraHardLookAt() => ActiveLuaCamera?.Aim as HardLook;

    public void SetLuaVirtualCameraAimSameAsFollow() {
        SetLuaVirtualCameraAimDoNothing();
        // Without a camera the call above has already logged an error, so success isn't reported.
        if (ActiveLuaCamera != null) Log.Info("Lua Virtual Camera Aim set to SameAsFollow mode");
    }

    public void SetLuaVirtualCameraAimDoNothing() {
        if (ActiveLuaCamera is not { } camera) { Log.Error("Active Lua Camera is null"); return; }
        camera.Aim = null;
        // With no aim the picture's own rotation is reset, and only the parent of the pair leans
        // it.
        LeanLuaCamera();
    }

    public void RemoveAllAimComponents() => SetLuaVirtualCameraAimDoNothing();

    public void SetLuaVirtualCameraComposerTrackedObjectOffset(float fX, float fY, float fZ) {
        if (ToldComposer() is { } composer) composer.TargetOffset = new(fX, fY, fZ);
    }

    public void SetLuaVirtualCameraComposerScreenPosition(float screenX, float screenY) {
        if (ToldComposer() is { } composer) composer.ScreenPosition = new(screenX, screenY);
    }

    public void SetLuaVirtualCameraComposerDamping(float horizontalDamping, float verticalDamping) {
        if (ToldComposer() is { } composer) (composer.HorizontalDamping, composer.VerticalDamping) = (horizontalDamping, verticalDamping);
    }

    Composer? ToldComposer() {
        if (GetLuaVirtualCameraComposer() is { } composer) return composer;
        Log.Error("Lua Virtual Camera does not have a Composer component. Please add one first.");
        return null;
    }

    // ---- the point of the target that it frames ----

    public FramingBody? GetLuaVirtualCameraBody() => Body;

    /// <summary>
    /// Sets the same value as SetLuaVirtualCameraOffset, but logs the outcome.
    /// </summary>
    public void SetLuaVirtualCameraBodyTrackedObjectOffset(float fX, float fY, float fZ) {
        if (ToldBody() is not { } body) return;
        body.TargetOffset = new(fX, fY, fZ);
        Log.Info($"Set Body TrackedObjectOffset to ({fX}, {fY}, {fZ})");
    }

    /// <summary>
    /// Zero also when there is no framing body; only the logged error tells the two apart.
    /// </summary>
    public Vector3 GetLuaVirtualCameraBodyTrackedObjectOffset() => ToldBody()?.TargetOffset ?? default;

    FramingBody? ToldBody() {
        if (Body is { } body) return body;
        Log.Error("Lua Virtual Camera does not have a FramingTransposer (Body) component.");
        return null;
    }
}
