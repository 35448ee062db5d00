using System.Numerics;
using Engine;

namespace UIAnimation;

/// <summary>Moves an element from one place to another.</summary>
public sealed partial class UIAnimatorMovement() : UIAnimator(3) {
    [Stored] public Vector3 InitialPosition, TargetPosition;
    /// <summary>Places of the world, not within the parent.</summary>
    [Stored] public bool UseWorldSpacePosition;
    /// <summary>False: it stays at its depth.</summary>
    [Stored] public bool IncludeZ;
    /// <summary>It begins where it stands when it is reset.</summary>
    [Stored] public bool UseSelfPosition;
    /// <summary>Where it rests.</summary>
    public Vector3 targetPos;

    /// <summary>Begins where the element stands now.</summary>
    public void RecordPostions() { if (Target is { } o) InitialPosition = UseWorldSpacePosition ? o.Transform.Position : o.Transform.LocalPosition; }

    public override void OnTargetChanged() { if (Target is { } o) targetPos = o.Transform.LocalPosition; }
    public override void OnRemove() { if (Target is { } o) o.Transform.LocalPosition = targetPos; }
    protected override void OnReset() { if (UseSelfPosition) RecordPostions(); }

    protected override void Interpolate(float[] args) {
        if (Target is not { } o) return;
        var place = Vector3X.LerpUnclamped(InitialPosition, TargetPosition, args);
        if (UseWorldSpacePosition) o.Transform.SetPosition(place, IncludeZ); else o.Transform.SetLocalPosition(place, IncludeZ);
    }
}
