using Engine;
using Engine.Cameras;
using Engine.Graphics;

namespace UIAnimation;

/// <summary>Changes how wide a camera sees.</summary>
public sealed partial class UIAnimatorCameraFov() : UIAnimator(1) {
    Camera? m_Camera;
    bool bStart;

    /// <summary>It begins with what the camera has when it first plays.</summary>
    [Stored] public bool useSelfFov;
    [Stored] public float InitFov, TargetFov;
    /// <summary>What the camera has at rest.</summary>
    public float targetFov;

    /// <summary>That of the target.</summary>
    public Camera? camera => Target is not { } o ? null : m_Camera.Alive() && m_Camera.SceneObject == o ? m_Camera : m_Camera = o.Get<Camera>();

    public override void OnTargetChanged() { if (camera is { } c) targetFov = c.FieldOfView; }
    public override void OnRemove() { if (camera is { } c) c.FieldOfView = targetFov; }
    protected override void Interpolate(float[] args) { if (camera is { } c) c.FieldOfView = InitFov + args[0] * (TargetFov - InitFov); }
    public override string GetTypeSuffix() => "CamFov";

    protected override void OnStartPlay() {
        if (!bStart && useSelfFov && camera is { } c) InitFov = c.FieldOfView;
        bStart = true;
    }
}
