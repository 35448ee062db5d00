/*
 * Fills a terrain's material either from one atlas with a chain of mips or from texture arrays
 * with a slice for each layer, and adds the values of the layers. Start stores the material and
 * has to run before OnEnable, whose RefreshMaterialData chooses between SetAtlas and
 * TryToCreate2DArray and then calls SetMaterialProp. The atlas and the arrays are made here and
 * destroyed in OnDisable, while the single atlas levels can be released once they are copied. The
 * controller refreshed last stays in a static field, through which the developers' view gets its
 * levels.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Puts the layers of ground on a terrain's material: their pictures, and how each of them looks.</summary>
[Stored]
public partial class GPUDrivenTerrainSetterController {
    const int Layers = 16;
    static readonly ValueName splatAtlas = "_SplatAtlas", mipmapCtrl = "_MipmapCtrl";
    static readonly ValueName _TilingOffsetID = "_tilingOffset";

    /// <summary>For the developers' view of the atlas, while that is wanted.</summary>
    public static Texture2D?[]? GlobalAtlasMipmaps => EnableAtlasPreviewUI.Ask(false) ? latest?.TakeLevels() : null;
    static GPUDrivenTerrainSetterController? latest;    // the view may open long after the terrain was made

    public bool enableColorArray = true, enableNormalArray, enableMSEArray;
    public Texture2D?[] sourceTextures = new Texture2D?[Layers], sourceNormalTextures = new Texture2D?[Layers], sourceMseTextures = new Texture2D?[Layers];
    /// <summary>The pictures of all layers in one, each texture half as large as the one before.</summary>
    public Texture2D?[]? atlasMipmaps = new Texture2D?[8];
    /// <summary>
    /// How many entries of atlasMipmaps go into the atlas, counted from the largest. Zero means
    /// that there is no atlas; more than the array holds makes RefreshMaterialData throw.
    /// </summary>
    public int atlasMipCount;
    public Vector4[] uvScale = new Vector4[Layers];
    /// <summary>
    /// Index i belongs to layer i in each of these. Normal power starts at 1 and height weight at
    /// -1, the others at 0.
    /// </summary>
    public float[]
        metallic = new float[Layers], smoothness = new float[Layers], specular = new float[Layers], hasMask = new float[Layers],
        normalPower = Filled(1), normalScale = new float[Layers],
        heightWeight = Filled(-1), heightAOStart = new float[Layers], heightAOEnd = new float[Layers],
        useOpacityAsDensityParam = new float[Layers];
    public Colour[] color = new Colour[Layers];

    internal GPUDrivenTextureResourceManager? resourceManager;
    /// <summary>
    /// Made and destroyed by this class, unlike the material, which is handed in and only written
    /// to.
    /// </summary>
    Texture2D? atlas;
    TextureArray? texture2DArray, normalTexture2DArray, mseTexture2DArray;
    Material? material;
    string? shaderName;

    public void Start(Material? terrainMaterial) {
        material = terrainMaterial;
        // Stays null until a living material has come, and RefreshMaterialData does nothing as
        // long as it is null.
        if (material.Alive()) shaderName = material.Shader.Name;
    }

    public void OnEnable() => RefreshMaterialData();

    public void OnDisable() {
        // Another terrain may have refreshed since, and its place in the view must not be cleared
        // by this one.
        if (latest == this) latest = null;
        GPUDrivenTerrainManager.SafeDestoryObject(atlas);
        atlas = null;
        ReleaseTexture2DArray();
    }

    public void RefreshMaterialData() {
        if (!material.Alive() || shaderName == null) return;
        // Only the colour textures count here: with none of them alive the atlas is tried,
        // whatever the shader is called and even if normal textures are there.
        if (shaderName.Contains("Base/GPUDrivenTerrainAtlas") || !sourceTextures.Any(static t => t.Alive())) {
            int levels = atlasMipmaps?.Length ?? 0;
            if (atlasMipCount > levels) throw new InvalidDataException($"A terrain claims an atlas of {atlasMipCount} levels and has {levels}");
            // The last level stands for all of them. Once the levels have been released it is
            // dead, so a further refresh leaves the present atlas alone instead of building one
            // from nothing. The test for zero comes first, or the index would be -1.
            if (atlasMipCount > 0 && atlasMipmaps![atlasMipCount - 1].Alive()) SetAtlas();
        } else TryToCreate2DArray();
        SetMaterialProp();
        _SyncGlobalAtlasMipmapsIfEnabled(this);
    }

    public void SetAtlas() {
        if (atlasMipmaps is not [{ } first, ..] || !first.Alive() || atlasMipCount == 0) {
            Log.Error("没有导出图集");
            return;
        }
        GPUDrivenTerrainManager.SafeDestoryObject(atlas);
        // The first level sets size and format, so level i has to measure the first one's size
        // halved i times to fill mip i.
        atlas = Texture2D.OnGpu(first.Width, first.Height, first.Format, atlasMipCount, linear: true);
        (atlas.Name, atlas.Filter, atlas.Wrap) = ("TerrainAtlas", TextureFilter.Trilinear, TextureWrap.Clamp);
        for (int i = 0; i < atlas.MipCount; i++)
            if (atlasMipmaps[i] is { } level && level.Alive())
                CommandList.Now.Copy(level, new(0, 0, level.Width, level.Height), atlas, 0, 0, targetMip: i);
        material!.SetTexture(splatAtlas, atlas);
        material.SetFloat(mipmapCtrl, 0.0125f);
        // This has to follow the copies, which read the single levels. While the view wants them
        // they stay; without a resource manager nothing is released here.
        if (!EnableAtlasPreviewUI.Ask(false)) resourceManager?.ReleaseTexturesByType(GPUDrivenTextureType.AtlasMipmaps);
    }

    // They went when the atlas had them all, so they come out of that again.
    Texture2D?[]? TakeLevels() {
        // Levels still alive are kept, so repeated calls copy nothing anew. Without a living atlas
        // the array is returned as it stands.
        for (int i = 0; atlas.Alive() && i < atlas.MipCount; i++) {
            if (atlasMipmaps![i].Alive()) continue;
            // Each mip halves the size, but never below one pixel: of an atlas 1024 wide, level 3
            // is 128 wide.
            var level = Texture2D.OnGpu(Math.Max(1, atlas.Width >> i), Math.Max(1, atlas.Height >> i), atlas.Format, linear: true);
            CommandList.Now.Copy(atlas, new(0, 0, level.Width, level.Height), level, 0, 0, sourceMip: i);
            // The manager owns the new level from here on, so that it goes with the others of its
            // type or when the manager is disposed.
            resourceManager?.AddTexture(GPUDrivenTextureType.AtlasMipmaps, level);
            atlasMipmaps[i] = level;
        }
        return atlasMipmaps;
    }

    public void TryToCreate2DArray() {
        ReleaseTexture2DArray();
        texture2DArray = enableColorArray ? SetArray2D(material!, sourceTextures, "_SplatArr") : null;
        normalTexture2DArray = enableNormalArray ? SetArray2D(material!, sourceNormalTextures, "_NormalArr") : null;
        mseTexture2DArray = enableMSEArray ? SetArray2D(material!, sourceMseTextures, "_MSEArr") : null;
        // The width of a slice in pixels, taken from the colour array alone; without that array
        // the material keeps its former value.
        if (texture2DArray != null) material!.SetFloat("_SplatSize", texture2DArray.Width);
    }

    // A slot that is empty, or unlike the first one, shows the first one.
    internal static TextureArray? SetArray2D(Material material, Texture2D?[] sources, string propertyName) {
        if (sources is not [{ } first, ..] || !first.Alive()) {
            // Layer 0 is known to be unusable here, so the result is -1 or above 0. The warning
            // comes only if another layer has a texture that is now not shown.
            int other = Array.FindIndex(sources, static s => s.Alive());
            if (other > 0) Log.Warning($"{propertyName}: layer 0 has no texture, so layer {other} and all others aren't shown either", material);
            return null;
        }
        var slots = new Texture2D[sources.Length];
        for (int i = 0; i < sources.Length; i++) {
            var source = sources[i];
            // Slices of an array share one size, format and mip count, so a texture that differs
            // in any of these can't go in.
            bool fits = source.Alive()
                && (source.Width, source.Height, source.Format, source.MipCount) == (first.Width, first.Height, first.Format, first.MipCount);
            if (!fits && source.Alive()) {
                string size = $"{source.Width} x {source.Height} pixels in {source.Format}";
                Log.Warning($"{propertyName} {i}: \"{source.Name}\" has {size}, the first layer {first.Width} x {first.Height} in {first.Format}", source);
            }
            slots[i] = fits ? source! : first;
        }
        var array = TextureArray.Of(slots);
        (array.Filter, array.Wrap) = (TextureFilter.Bilinear, TextureWrap.Repeat);
        material.SetTexture(propertyName, array);
        return array;
    }

    public void SetMaterialProp() {
        if (!material.Alive()) return;
        material.SetVectors(_TilingOffsetID, uvScale);
        new LayerLook {
            Tint = color, Metallic = metallic, Smoothness = smoothness, Specular = specular, HasMask = hasMask,
            HeightWeight = heightWeight, HeightAOStart = heightAOStart, HeightAOEnd = heightAOEnd,
            NormalPower = normalPower, NormalScale = normalScale, OpacityIsDensity = useOpacityAsDensityParam
        }.PutOn(material);
        // Most grounds neither shine nor are rough, and are drawn faster then.
        float[][] surface = [metallic, smoothness, specular, hasMask, normalScale];
        // One value above 0 in any layer is enough: a single smoothness of 0.2 switches the
        // keyword on, and arrays full of zeros leave it off. Normal power is not among them, as
        // its default of 1 would switch it on for every terrain.
        material.SetKeyword("_LAYER_SURFACE", surface.Any(static values => Array.Exists(values, static value => value > 0)));
    }

    /// <summary>Set by the developers' view: whether it wants to see the atlas.</summary>
    public static Func<bool>? EnableAtlasPreviewUI { get; set; }

    /// <summary>
    /// Stores the controller whether or not the view is open; the question whether it is wanted is
    /// put in GlobalAtlasMipmaps.
    /// </summary>
    public static void _SyncGlobalAtlasMipmapsIfEnabled(GPUDrivenTerrainSetterController controller) => latest = controller;

    public void ReleaseTexture2DArray() {
        GPUDrivenTerrainManager.SafeDestoryObject(texture2DArray);
        GPUDrivenTerrainManager.SafeDestoryObject(normalTexture2DArray);
        GPUDrivenTerrainManager.SafeDestoryObject(mseTexture2DArray);
        (texture2DArray, normalTexture2DArray, mseTexture2DArray) = (null, null, null);
    }

    static float[] Filled(float value) => [.. Enumerable.Repeat(value, Layers)];
}
