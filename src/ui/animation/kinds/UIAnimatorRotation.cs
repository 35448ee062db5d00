using System.Numerics;
using Engine;

namespace UIAnimation;

/// <summary>Turns an element.</summary>
public sealed partial class UIAnimatorRotation() : UIAnimator(3) {
    /// <summary>Each run begins with the angles that it has then.</summary>
    [Stored] public bool useSelfRotation;
    /// <summary>Degrees.</summary>
    [Stored] public Vector3 InitialRotation_Angle, TargetRotation_Angle;
    /// <summary>The angles that it has at rest.</summary>
    public Vector3 targetRotation;

    /// <summary>Turns from one set of angles to another.</summary>
    public void Animate(Vector3 initial, Vector3 target) { if (Play(true)) (InitialRotation_Angle, TargetRotation_Angle) = (initial, target); }
    /// <summary>Turns from how it stands now.</summary>
    public void RotateTo(Vector3 target) { if (Target is { } o) Animate(o.Transform.LocalEulerAngles, target); }
    /// <summary>Begins with how it stands now.</summary>
    public void RecordRotations() { if (Target is { } o) InitialRotation_Angle = o.Transform.LocalEulerAngles; }

    public override void OnTargetChanged() { if (Target is { } o) targetRotation = o.Transform.LocalEulerAngles; }
    public override void OnRemove() { if (Target is { } o) o.Transform.LocalEulerAngles = targetRotation; }
    protected override void OnStartPlay() { if (useSelfRotation) RecordRotations(); }
    protected override void Interpolate(float[] args) {
        if (Target is { } o) o.Transform.LocalEulerAngles = Vector3X.LerpUnclamped(InitialRotation_Angle, TargetRotation_Angle, args);
    }
}
