/*
 * Supplies the rotation side of a relative animation: the element's local Euler angles as Place,
 * the offset in degrees as Way and the stored pair of ends as Recorded. Interpolate blends between
 * the inherited Ends and hands the result to Put.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Scenes;

namespace UIAnimation;

/// <summary>Turns an element by so much, from how it stands or to there.</summary>
public sealed partial class UIAnimatorRotationRelative() : UIAnimatorRelativeBase(3) {
    [Stored] public Vector3 InitialRotation, TargetRotation;
    /// <summary>How far, in degrees.</summary>
    [Stored] public Vector3 RelativeRotation;

    private protected override Vector3 Place {
        // Without a target it reads as zero angles, and setting it does nothing.
        get => Target?.Transform.LocalEulerAngles ?? default;
        set { if (Target is { } o) o.Transform.LocalEulerAngles = value; }
    }
    /// <summary>
    /// Shared by all instances; its weak keys don't keep a scene object alive.
    /// </summary>
    static readonly ConditionalWeakTable<SceneObject, Standing> standings = [];

    private protected override ConditionalWeakTable<SceneObject, Standing> Standings => standings;
    private protected override Vector3 Way => RelativeRotation;
    private protected override (Vector3 From, Vector3 To) Recorded {
        get => (InitialRotation, TargetRotation);
        set => (InitialRotation, TargetRotation) = value;
    }

    protected override void Interpolate(float[] args) => Put(Vector3X.LerpUnclamped(Ends.From, Ends.To, args));
    public override string GetTypeSuffix() => "RotRel";
}
