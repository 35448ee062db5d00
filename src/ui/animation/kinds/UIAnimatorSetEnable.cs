using Engine;
using Engine.Maths;

namespace UIAnimation;

/// <summary>Switches an object on or off on the way: it is on from 0.99 upwards.</summary>
public sealed partial class UIAnimatorSetEnable() : UIAnimator(1) {
    [Stored] public float InitEnable, TargetEnable;
    /// <summary>Whether it is on at rest.</summary>
    public bool targetEnable;

    public override void OnTargetChanged() { if (Target is { } o) targetEnable = o.Active; }
    public override void OnRemove() { if (Target is { } o) o.Active = targetEnable; }
    protected override void Interpolate(float[] args) { if (Target is { } o) o.Active = Calc.Lerp(InitEnable, TargetEnable, args[0]) >= 0.99f; }
    public override string GetTypeSuffix() => "Enable";
}
