using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Format;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Makes materials of what files say, and shares them. Main thread only.</summary>
public sealed class MaterialManager : IDisposable {
    const string NotManaged = "Material not managed by MaterialManager", Fades = "_OCCLUDE_FADEHALF_ON";
    static readonly ValueName followed = "_Followed", glow = "_Glow", colour = "_Color";

    readonly Dictionary<MaterialKey, Material> _materialDict = new(256);
    readonly Dictionary<MaterialKey, int> _refCountDict = new(256);
    readonly Dictionary<Material, MaterialKey> _materialKeyDict = new(256);
    readonly Dictionary<Material, Material> fading = [];
    readonly List<Material> glowing = [];
    readonly Dictionary<Material, List<EngineObject?>> lacking = [];         // something was missing among these assets: other pieces may have it
    int apart;
    (MaterialKey Key, Material? Material) latest;       // thousands are asked for at once, and neighbours are mostly alike

    /// <summary>One more hold on the material of a record; none for a record that says nothing.</summary>
    public Material? CreateOrRetrieveMaterial(MaterialData materialData, CustomLightingMode lightingMode, int lightMapID, List<EngineObject?> assets) {
        if (!materialData.IsValid) return null;
        var key = new MaterialKey((ulong)materialData.MaterialID, lightMapID, lightingMode);
        ref int holds = ref CollectionsMarshal.GetValueRefOrNullRef(_refCountDict, key);
        if (!Unsafe.IsNullRef(ref holds)) {
            if (latest.Material == null || latest.Key != key) latest = (key, _materialDict[key]);
            if (lacking.Count == 0 || !lacking.TryGetValue(latest.Material!, out var among) || among == assets) {
                holds++;
                return latest.Material;
            }
            SetApart(key, latest.Material!, holds);
        }
        var made = CreateMaterial(materialData, lightingMode, assets, out bool lacks);
        if (lacks) lacking.Add(made, assets);
        _materialDict.Add(key, made);
        _refCountDict.Add(key, 1);
        _materialKeyDict.Add(made, key);
        if (made.GetVector(glow) is { X: > 0 }) glowing.Add(made);
        if (made.HasKeyword(Fades)) {
            fading.Add(made, made.Copy());
            made.SetKeyword(Fades, false);
        }
        return made;
    }

    void SetApart(MaterialKey key, Material material, int holds) {
        var own = key with { Apart = ++apart };
        _materialDict.Remove(key);
        _refCountDict.Remove(key);
        _materialDict.Add(own, material);
        _refCountDict.Add(own, holds);
        (_materialKeyDict[material], latest) = (own, default);
    }

    /// <summary>
    /// What a material becomes near the camera, where things may hide whom it follows; none for most. It takes the card longer, so that nothing
    /// has it that is far away.
    /// </summary>
    internal Material? FadingOf(Material material) => fading.GetValueOrDefault(material);

    /// <summary>Whom the camera follows; the last number is 0 while it follows nobody.</summary>
    internal void Follow(Vector4 place) { foreach (var one in fading.Values) one.SetVector(followed, place); }

    /// <summary>What glows by itself does so like the one of these that has the same shader.</summary>
    internal void GlowLike(List<Material?> these) {
        foreach (var one in these) {
            if (!one.Alive()) continue;
            foreach (var material in glowing) {
                if (material.Shader.Name != one.Shader.Name) continue;
                material.SetColour(glow, one.GetColour(glow));
                material.SetColour(colour, one.GetColour(colour));
            }
        }
    }

    static Material CreateMaterial(MaterialData data, CustomLightingMode lightingMode, List<EngineObject?> assets, out bool lacks) {
        var shader = AssetAt<Shader>(assets, data.ShaderAssetIndex);
        if (shader == null) Log.Error($"Cant't find shader: {data.ShaderName}");        // it gets the one that nobody overlooks
        var material = new Material(shader) { Name = $"{data.ShaderName} {data.MaterialID}" };
        bool lacksTexture = false;
        SetUp(material, data, (index, _) => {
            var texture = AssetAt<Texture>(assets, index);
            lacksTexture |= texture == null && index >= 0;
            return texture;
        });
        lacks = lacksTexture || shader == null;
        bool isLightMapped = lightingMode == CustomLightingMode.LightMap;
        material.SetKeyword("LIGHTMAP_ON", isLightMapped);
        material.SetKeyword("LIGHTMAP", isLightMapped);             // by which the engine's own shaders go
        material.SetKeyword("_VEXA_CUSTOM_RENDERING", true);
        material.SetKeyword("_VEXA_SHADOWMASK_COMBINED", true);
        SetLight(material, Asset.BuiltIn<Texture2D>("White"), null);
        return material;
    }

    /// <summary>Gives a new material what its record says. Some builders leave out a map that would be empty.</summary>
    internal static void SetUp(Material material, MaterialData data, Func<int, string, Texture?> textureAt) {
        if (data.RenderQueue >= 0) material.Queue = data.RenderQueue;
        foreach (var (name, texture) in data.HasTextureProperties ? data.TextureProperties : default) {
            var found = textureAt(texture.TextureIndex, name.ToString());
            if (found.Alive()) material.SetTexture(name.ToString(), found);
        }
        foreach (var (name, value) in data.HasVectorProperties ? data.VectorProperties : default) material.SetVector(name.ToString(), value);
        foreach (var (name, value) in data.HasFloatProperties ? data.FloatProperties : default) material.SetFloat(name.ToString(), value);
        foreach (var (name, scale) in data.HasTextureScales ? data.TextureScales : default) Place(material, name, scale, null);
        foreach (var (name, offset) in data.HasTextureOffsets ? data.TextureOffsets : default) Place(material, name, null, offset);
        foreach (var keyword in data.Keywords) material.SetKeyword(keyword, true);
    }

    // How a texture lies on the surface: its scale, then its offset.
    static void Place(Material material, StringOffset texture, Vector2? scale, Vector2? offset) {
        ValueName name = texture + "_ST";
        var now = material.GetVector(name);
        var (s, o) = (scale ?? new(now.X, now.Y), offset ?? new(now.Z, now.W));
        material.SetVector(name, new(s, o.X, o.Y));
    }

    static T? AssetAt<T>(List<EngineObject?> assets, int index) where T : Asset =>
        index >= 0 && index < assets.Count && assets[index] is T asset && asset.Alive() ? asset : null;

    /// <summary>Where the light of a material and what stays live of it are stored.</summary>
    internal static void SetLight(Material material, Texture? lightmap, Texture? shadowMask) {
        material.SetTexture(PropertyIDs.VexaLightmap, lightmap);
        material.SetTexture(PropertyIDs.VexaShadowMask, shadowMask);
    }

    /// <summary>Gives one hold back. With the last one the material goes.</summary>
    public void ReleaseMaterial(Material material) =>
        Release(_materialKeyDict.TryGetValue(material, out var key) ? key : throw new ArgumentException(NotManaged));

    /// <summary>The same, by what it was asked for with.</summary>
    public void ReleaseMaterial(ulong materialID, int lightMapID, CustomLightingMode lightingMode) => Release(new(materialID, lightMapID, lightingMode));

    void Release(MaterialKey key) {
        ref int holds = ref CollectionsMarshal.GetValueRefOrNullRef(_refCountDict, key);
        if (Unsafe.IsNullRef(ref holds)) throw new ArgumentException(NotManaged);
        if (--holds > 0) return;
        latest = default;
        _refCountDict.Remove(key);
        if (!_materialDict.Remove(key, out var material)) return;
        _materialKeyDict.Remove(material);
        lacking.Remove(material);
        glowing.Remove(material);
        if (fading.Remove(material, out var twin)) twin.Destroy();
        material.Destroy();
    }

    public void Dispose() {
        foreach (var material in _materialDict.Values) material.Destroy();
        foreach (var material in fading.Values) material.Destroy();
        fading.Clear();
        glowing.Clear();
        lacking.Clear();
        latest = default;
        _materialDict.Clear();
        _refCountDict.Clear();
        _materialKeyDict.Clear();
    }
}
