using System.Numerics;
using Engine;

namespace UIAnimation;

/// <summary>Turns an element by so much, from how it stands or to there.</summary>
public sealed partial class UIAnimatorRotationRelative() : UIAnimatorRelativeBase(3) {
    [Stored] public Vector3 InitialRotation, TargetRotation;
    /// <summary>How far, in degrees.</summary>
    [Stored] public Vector3 RelativeRotation;

    Vector3 Angles { get => Target?.Transform.LocalEulerAngles ?? default; set { if (Target is { } o) o.Transform.LocalEulerAngles = value; } }

    private protected override bool IsUnknown => InitialRotation == TargetRotation && RelativeRotation != default;

    public override void RecordPostions() {
        Vector3 here = Angles, there = here + RelativeRotation;
        (InitialRotation, TargetRotation) = CurrentPosAsTarget ? (there, here) : (here, there);
    }

    public override void RelativeMoveReset() => Angles = CurrentPosAsTarget ? TargetRotation : InitialRotation;
    protected override void Interpolate(float[] args) => Angles = Vector3X.LerpUnclamped(InitialRotation, TargetRotation, args);
    public override string GetTypeSuffix() => "RotRel";
}
