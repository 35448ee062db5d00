/*
 * Packs the pictures of up to sixteen layers into three texture arrays and puts them, with the
 * numbers for each layer, on the material of the object's renderer. RefreshMaterialData does this
 * on enabling and can be called again after a change. As several components may share one
 * material, the last to refresh is the one seen; the static list of enabled ones lets another take
 * over when that one is disabled. Each component destroys only the arrays it holds itself.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor.GPUDrivenTerrain;

namespace Vexmoor.MeshTerrain;

/// <summary>
/// Gives a terrain that is a usual mesh its layers of ground: their pictures, and how each of them looks.
/// All who share the material see them.
/// </summary>
public sealed partial class TerrainSetter : Component {
    const int Layers = TerrainDefines.MaxTextureCount;
    static readonly ValueName _TilingXID = "_tilingX", _TilingYID = "_tilingY", _OffsetXID = "_offsetX", _OffsetYID = "_offsetY";

    /// <summary>
    /// In all these arrays the index is the number of the layer, so one layer's values stand at the
    /// same place in each.
    /// </summary>
    [Stored] public Texture2D?[]
        sourceTextures = new Texture2D?[Layers], sourceNormalTextures = new Texture2D?[Layers], sourceMseTextures = new Texture2D?[Layers];
    /// <summary>How often a picture is repeated, and where it begins.</summary>
    [Stored] public Vector4[] uvScale = new Vector4[Layers];
    [Stored] public float[]
        metallic = new float[Layers], smoothness = new float[Layers], heightWeight = Filled(-1), normalPower = Filled(1),
        specular = new float[Layers], hasMask = new float[Layers], heightAOStart = new float[Layers], heightAOEnd = new float[Layers],
        normalScale = new float[Layers], useOpacityAsDensityParam = new float[Layers];
    [Stored] public Colour[] color = new Colour[Layers];

    /// <summary>
    /// In the order of enabling; OnDisabled searches it from the end, so the latest one left takes
    /// over.
    /// </summary>
    static readonly PerRun<List<TerrainSetter>> enabled = new(static () => []);

    Material? material;
    TextureArray? texture2DArray, normalTexture2DArray, mseTexture2DArray;

    protected override void OnCreated() => material = SceneObject.Get<Renderer>()?.Material;

    protected override void OnEnabled() {
        enabled.Value.Add(this);
        RefreshMaterialData();
    }

    /// <summary>Ground that is still there and has the same material shows its own layers again.</summary>
    protected override void OnDisabled() {
        // Taken out first, so that the search below can't find this component itself.
        enabled.Value.Remove(this);
        // Asked before the release, which sets the field to null. If another component has put its
        // own array on the material since, that one stays untouched.
        bool isShown = texture2DArray != null && material.Alive() && material.GetTexture("_SplatArr") == texture2DArray;
        ReleaseTexture2DArray();
        if (isShown) enabled.Value.FindLast(other => other.material == material)?.RefreshMaterialData();
    }

    public void RefreshMaterialData() {
        if (sourceTextures.Length == 0 || !material.Alive()) return;
        // Destroys this component's earlier arrays before their fields are overwritten, as nothing
        // else here would still hold them.
        ReleaseTexture2DArray();
        texture2DArray = GPUDrivenTerrainSetterController.SetArray2D(material, sourceTextures, "_SplatArr");
        normalTexture2DArray = GPUDrivenTerrainSetterController.SetArray2D(material, sourceNormalTextures, "_NormalArr");
        mseTexture2DArray = GPUDrivenTerrainSetterController.SetArray2D(material, sourceMseTextures, "_MSEArr");
        SetMaterialProp(material);
    }

    /// <summary>
    /// Splits each layer's vector over four arrays: (2, 3, 0.5, 0) gives tiling 2 and 3, offset 0.5
    /// and 0.
    /// </summary>
    void SetMaterialProp(Material own) {
        own.SetFloats(_TilingXID, [.. uvScale.Select(static uv => uv.X)]);
        own.SetFloats(_TilingYID, [.. uvScale.Select(static uv => uv.Y)]);
        own.SetFloats(_OffsetXID, [.. uvScale.Select(static uv => uv.Z)]);
        own.SetFloats(_OffsetYID, [.. uvScale.Select(static uv => uv.W)]);
        new LayerLook {
            Tint = color, Metallic = metallic, Smoothness = smoothness, Specular = specular, HasMask = hasMask,
            HeightWeight = heightWeight, HeightAOStart = heightAOStart, HeightAOEnd = heightAOEnd,
            NormalPower = normalPower, NormalScale = normalScale, OpacityIsDensity = useOpacityAsDensityParam
        }.PutOn(own);
    }

    /// <summary>
    /// Setting the fields to null makes a second call do nothing.
    /// </summary>
    public void ReleaseTexture2DArray() {
        foreach (var array in (ReadOnlySpan<TextureArray?>)[texture2DArray, normalTexture2DArray, mseTexture2DArray]) if (array.Alive()) array.DestroyNow();
        (texture2DArray, normalTexture2DArray, mseTexture2DArray) = (null, null, null);
    }

    static float[] Filled(float value) => [.. Enumerable.Repeat(value, Layers)];
}
