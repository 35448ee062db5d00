/*
 * Blends a shader colour between two stored ends, with a share for each of its four channels, and
 * writes it to the material the base class passes in.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace UIAnimation;

/// <summary>Changes a colour of a material.</summary>
public sealed partial class UIAnimatorMaterialSetColor() : UIAnimatorMaterialBase(4) {
    [Stored] public bool hdr = true;
    [Stored] public Colour InitColor, TargetColor;

    protected override void MaterialInterpolate(Material material, ValueName value, float[] args) =>
        material.SetColour(value, ColorX.Lerp(InitColor, TargetColor, args));
    public override string GetTypeSuffix() => "MatColor";
}
