/*
 * Blends the four components of a shader vector, each by its own channel, and writes the result to
 * the material that the base class passes in.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;

namespace UIAnimation;

/// <summary>Changes a vector of a material.</summary>
public sealed partial class UIAnimatorMaterialSetVector4() : UIAnimatorMaterialBase(4) {
    [Stored] public Vector4 InitValue, TargetValue;

    protected override void MaterialInterpolate(Material material, ValueName value, float[] args) =>
        material.SetVector(value, Vector4X.Lerp(InitValue, TargetValue, args));
    public override string GetTypeSuffix() => "MatVec4";
}
