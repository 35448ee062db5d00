using System.Numerics;
using Engine;

namespace UIAnimation;

/// <summary>Makes an element larger or smaller.</summary>
public sealed partial class UIAnimatorScale() : UIAnimator(3) {
    [Stored] public Vector3 InitialScale = Vector3.One, TargetScale = Vector3.One;
    /// <summary>It begins with what it has when it is reset.</summary>
    [Stored] public bool UseSelfScale;
    /// <summary>False: its depth stays.</summary>
    [Stored] public bool IncludeZ;
    /// <summary>What it has at rest.</summary>
    public Vector3 targetScale;

    /// <summary>Goes from one scale to another.</summary>
    public void Animate(Vector3 initial, Vector3 target) { if (Play(true)) (InitialScale, TargetScale) = (initial, target); }
    /// <summary>Goes on from the scale that it has now.</summary>
    public void ScaleTo(Vector3 target) { if (Target is { } o) Animate(o.Transform.LocalScale, target); }
    /// <summary>Begins with the scale that it has now.</summary>
    public void RecordPostions() { if (Target is { } o) InitialScale = o.Transform.LocalScale; }

    public override void OnTargetChanged() { if (Target is { } o) targetScale = o.Transform.LocalScale; }
    public override void OnRemove() { if (Target is { } o) o.Transform.LocalScale = targetScale; }
    protected override void OnReset() { if (UseSelfScale) RecordPostions(); }

    protected override void Interpolate(float[] args) {
        if (Target is not { } o) return;
        var scale = Vector3X.LerpUnclamped(InitialScale, TargetScale, args);
        o.Transform.LocalScale = IncludeZ ? scale : scale with { Z = o.Transform.LocalScale.Z };
    }
}
