/*
 * Writes a shader number to the material from the base class, without a clamp: from 2 to 6, a
 * share of 1.5 gives 8.
 */
using Engine;
using Engine.Graphics;

namespace UIAnimation;

/// <summary>Changes a number of a material.</summary>
public sealed partial class UIAnimatorMaterialSetFloat() : UIAnimatorMaterialBase(1) {
    [Stored] public float InitValue, TargetValue;

    protected override void MaterialInterpolate(Material material, ValueName value, float[] args) =>
        material.SetFloat(value, InitValue + args[0] * (TargetValue - InitValue));
    public override string GetTypeSuffix() => "MatFlt";
}
