/*
 * Carries the arrays of layer values from the setter's controller to the material in one go. PutOn
 * writes each array under its own shader name, with index i standing for layer i throughout. As a
 * ref struct it can't be kept in a field of a class, so it lives only for the call that fills it.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>How the layers of a ground look, besides their pictures: a value for each layer.</summary>
readonly ref struct LayerLook {
    /// <summary>
    /// Being required, a property left out where the struct is built stops the compiler, so no
    /// array can be forgotten and reach PutOn as null unnoticed.
    /// </summary>
    public required Colour[] Tint { get; init; }
    public required float[] Metallic { get; init; }
    public required float[] Smoothness { get; init; }
    public required float[] Specular { get; init; }
    public required float[] HasMask { get; init; }
    public required float[] HeightWeight { get; init; }
    public required float[] HeightAOStart { get; init; }
    public required float[] HeightAOEnd { get; init; }
    public required float[] NormalPower { get; init; }
    public required float[] NormalScale { get; init; }
    public required float[] OpacityIsDensity { get; init; }

    public void PutOn(Material material) {
        // Vectors are what the material takes, so red, green, blue and alpha become x, y, z and w,
        // in the order of the layers.
        material.SetVectors("_TintColor", [.. Tint.Select(static c => new Vector4(c.R, c.G, c.B, c.A))]);
        material.SetFloats("_TerrainMetallic", Metallic);
        material.SetFloats("_TerrainSmoothness", Smoothness);
        material.SetFloats("_TerrainSpecular", Specular);
        material.SetFloats("_TerrainHasMask", HasMask);
        material.SetFloats("_TerrainHeightWeight", HeightWeight);
        material.SetFloats("_TerrainHeightAOStart", HeightAOStart);
        material.SetFloats("_TerrainHeightAOEnd", HeightAOEnd);
        material.SetFloats("_TerrainNormalPower", NormalPower);
        material.SetFloats("_TerrainNormalScale", NormalScale);
        material.SetFloats("_TerrainUseOpacityAsDensityParam", OpacityIsDensity);
    }
}
