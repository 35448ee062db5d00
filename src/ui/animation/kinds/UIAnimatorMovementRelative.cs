using System.Numerics;
using Engine;
using Engine.UI;

namespace UIAnimation;

/// <summary>Moves an element by so much, from where it stands or to there.</summary>
public sealed partial class UIAnimatorMovementRelative() : UIAnimatorRelativeBase(3) {
    [Stored] public Vector3 InitialPosition, TargetPosition;
    /// <summary>How far.</summary>
    [Stored] public Vector3 RelativePosition;
    /// <summary>False: it stays at its depth.</summary>
    [Stored] public bool IncludeZ;

    Vector3 Place {
        get => RectTransform is { } rect ? new(rect.AnchoredPosition, rect.LocalPosition.Z) : Target?.Transform.LocalPosition ?? default;
        set {
            if (RectTransform is { } rect) {
                rect.AnchoredPosition = new(value.X, value.Y);
                if (rect.LocalPosition.Z != value.Z) rect.LocalPosition = rect.LocalPosition with { Z = value.Z };
            } else if (Target is { } o) o.Transform.LocalPosition = value;
        }
    }

    private protected override bool IsUnknown => InitialPosition == TargetPosition && RelativePosition != default;

    public override void RecordPostions() {
        var here = Place;
        var there = here + (IncludeZ ? RelativePosition : RelativePosition with { Z = 0 });
        (InitialPosition, TargetPosition) = CurrentPosAsTarget ? (there, here) : (here, there);
    }

    public override void RelativeMoveReset() => Place = CurrentPosAsTarget ? TargetPosition : InitialPosition;

    protected override void Interpolate(float[] args) {
        var place = Vector3X.LerpUnclamped(InitialPosition, TargetPosition, args);
        Place = IncludeZ ? place : place with { Z = Place.Z };
    }

    public override string GetTypeSuffix() => "MoveRel";
}
