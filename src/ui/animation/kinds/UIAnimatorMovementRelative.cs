/*
 * Moves an element by RelativePosition, while the base class works out both ends. The base uses
 * the stored ends only while they differ; otherwise it counts from a resting place kept for the
 * element. Each step blends between Ends and passes the result to Put, which notes it so that a
 * move by somebody else can be told apart.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace UIAnimation;

/// <summary>Moves an element by so much, from where it stands or to there.</summary>
public sealed partial class UIAnimatorMovementRelative() : UIAnimatorRelativeBase(3) {
    [Stored] public Vector3 InitialPosition, TargetPosition;
    /// <summary>How far.</summary>
    [Stored] public Vector3 RelativePosition;
    /// <summary>False: it stays at its depth.</summary>
    [Stored] public bool IncludeZ;

    private protected override Vector3 Place {
        get => RectTransform is { } rect ? new(rect.AnchoredPosition, rect.LocalPosition.Z) : Target?.Transform.LocalPosition ?? default;
        set {
            if (RectTransform is { } rect) {
                rect.AnchoredPosition = new(value.X, value.Y);
                // Read after the anchored position is set, so X and Y keep what that gave.
                if (rect.LocalPosition.Z != value.Z) rect.LocalPosition = rect.LocalPosition with { Z = value.Z };
            } else if (Target is { } o) o.Transform.LocalPosition = value;
        }
    }

    /// <summary>
    /// Static, so that these animators share one entry per element; its weak keys keep no element
    /// alive.
    /// </summary>
    static readonly ConditionalWeakTable<SceneObject, Standing> standings = [];

    private protected override ConditionalWeakTable<SceneObject, Standing> Standings => standings;
    private protected override Vector3 Way => IncludeZ ? RelativePosition : RelativePosition with { Z = 0 };
    private protected override (Vector3 From, Vector3 To) Recorded {
        get => (InitialPosition, TargetPosition);
        set => (InitialPosition, TargetPosition) = value;
    }

    protected override void Interpolate(float[] args) {
        var place = Vector3X.LerpUnclamped(Ends.From, Ends.To, args);
        // Stored ends may differ in Z, so the present depth is put back here.
        Put(IncludeZ ? place : place with { Z = Place.Z });
    }

    public override string GetTypeSuffix() => "MoveRel";
}
