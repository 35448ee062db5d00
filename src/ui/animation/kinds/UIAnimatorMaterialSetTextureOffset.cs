/*
 * Blends a texture's offset and tiling separately, then writes both as one shader vector.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;

namespace UIAnimation;

/// <summary>Moves and scales a texture of a material.</summary>
public sealed partial class UIAnimatorMaterialSetTextureOffset() : UIAnimatorMaterialBase(4) {
    /// <summary>
    /// Reused on each step to save allocations; the offset takes channels 0 and 1, the tiling 2 and
    /// 3.
    /// </summary>
    readonly float[] arg1 = new float[2], arg2 = new float[2];

    [Stored] public Vector2 InitOffset, TargetOffset, InitTiling, TargetTiling;

    protected override void MaterialInterpolate(Material material, ValueName value, float[] args) {
        (arg1[0], arg1[1], arg2[0], arg2[1]) = (args[0], args[1], args[2], args[3]);
        Vector2 offset = Vector2X.Lerp(InitOffset, TargetOffset, arg1), tiling = Vector2X.Lerp(InitTiling, TargetTiling, arg2);
        // Tiling goes into X and Y, the offset into Z and W.
        material.SetVector(value, new(tiling, offset.X, offset.Y));
    }

    /// <summary>
    /// The base class appends this to PropertyName, so _MainTex becomes _MainTex_ST.
    /// </summary>
    private protected override string Suffix => "_ST";
    public override string GetTypeSuffix() => "MatTexOf";
}
