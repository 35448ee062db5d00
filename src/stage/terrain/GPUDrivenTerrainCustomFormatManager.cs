/*
 * Loads the package of each registered terrain, builds materials, textures and layer settings from
 * it, and runs the resulting controllers. RegisterGPUDrivenTerrainResources starts the loading,
 * OnPackage checks what came, and Build adds one entry to each of three lists. A terrain itself is
 * not made until Update reaches its controller. Dispose takes the terrains down, then the textures
 * they use, and lets go of packages still loading.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Format;
using Vexmoor.CustomScene.Runtime.Rendering;
using Vexmoor.GPUDrivenTerrain;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>Makes terrains out of a world's terrain file and their packages, and keeps them going.</summary>
public sealed class GPUDrivenTerrainCustomFormatManager(bool compactibleMode) : IDisposable {
    /// <summary>One for each terrain, in the order they were built.</summary>
    public readonly List<GPUDrivenTerrainController> componentControllerList = [];
    /// <summary>
    /// Build adds to all three lists together, so the same index belongs to the same terrain.
    /// </summary>
    readonly List<GPUDrivenTerrainSetterController> setterControllerList = [];
    readonly List<GPUDrivenTextureResourceManager> resourceManagerList = [];

    /// <summary>Terrains are chosen by jobs, and their baked ground is not compressed.</summary>
    public bool CompactibleMode { get; set; } = compactibleMode;
    public bool IsDisposed { get; private set; }
    /// <summary>Packages that are on their way.</summary>
    public HashSet<IVexaResHandle> OnLoadingHandles { get; } = [];
    public int TerrainCount => componentControllerList.Count;

    /// <summary>Loads the package of a terrain and builds it. The callback tells whether the package came, not whether it was sound.</summary>
    public void RegisterGPUDrivenTerrainResources(string terrainName, GPUDrivenTerrainData terrainData, Action<bool>? callback) {
        // The callback may run before CreateAssetAsync returns. Its Remove would then come before
        // the Add below, and the finished handle would stay in the set; isOver prevents that.
        bool isOver = false;
        var handle = ResMgr.Instance.CreateAssetAsync(terrainName + "_resources.asset", found => {
            isOver = true;
            OnLoadingHandles.Remove(found);
            OnPackage(found, terrainName, terrainData, callback);
        }, EVexaResType.Asset);
        if (handle != null && !isOver) OnLoadingHandles.Add(handle);
    }

    void OnPackage(IVexaResHandle handle, string terrainName, GPUDrivenTerrainData terrainData, Action<bool>? callback) {
        // A package can still arrive after Dispose. It is released without building, and the
        // callback is not told.
        if (IsDisposed) {
            Log.Info($"[GPUTerrain] GPU Resource Handle disposed: {terrainName} Because Manager Has Disposed");
            handle.Dispose();
            return;
        }
        bool hasCome = !handle.IsFailed;
        if (!hasCome) Log.Error($"Terrain asset load failed {terrainName}");
        else if (handle.GetObject<CustomAssets>() is { } package && package.Alive()) {
            // A failure while building is logged and goes no further, so the callback is still
            // told and the handle still released.
            if (IsComplete(package, terrainName)) try { AddGPUDrivenTerrain(package, terrainData); } catch (Exception e) { Log.Exception(e); }
        } else Log.Error($"Asset is not a CustomAssets: {terrainName}");
        callback.Tell(hasCome);
        handle.Dispose();
        Log.Info($"GPU Resource Handle disposed: {terrainName}");
    }

    static bool IsComplete(CustomAssets package, string terrainName) {
        bool isComplete = true;
        // Goes through the whole list instead of stopping at the first gap, so that the log names
        // all that is missing. A package without a list counts as complete.
        for (int i = 0; i < (package.assets?.Length ?? 0); i++) {
            if (package.assets![i].asset.Alive()) continue;
            Log.Error($"[GPUTerrain] Asset_{i} is null in CustomAssets: {terrainName}");
            isComplete = false;
        }
        if (!isComplete) Log.Error("[GPUTerrain] One or more assets are invalid in CustomAssets");
        return isComplete;
    }

    public void AddGPUDrivenTerrain(CustomAssets terrainCustomAssets, GPUDrivenTerrainData terrainData) {
        if (!terrainData.IsValid) {
            Log.Error("terrainAsset is null");
            return;
        }
        var resources = new GPUDrivenTextureResourceManager();
        // Until Build has put the resources into resourceManagerList nobody else would release
        // them, so a failure does it here and passes the exception on.
        try { Build(terrainCustomAssets, terrainData, resources); } catch {
            resources.Dispose();
            throw;
        }
    }

    void Build(CustomAssets terrainCustomAssets, GPUDrivenTerrainData terrainData, GPUDrivenTextureResourceManager resources) {
        // Controller and setter share one resource manager, and this class disposes it.
        var controller = new GPUDrivenTerrainController { resourceManager = resources, ForceCPUMode = CompactibleMode };
        var setter = new GPUDrivenTerrainSetterController { resourceManager = resources };
        var (render, asset) = (terrainData.terrainRenderData, terrainData.terrainAssetData);
        controller.renderParams = new() {
            boundsHeightRedundance = render.boundsHeightRedundance, evaluateNodeMode = render.evaluateNodeMode, distanceEvaluation = render.distanceEvaluation,
            screenPercentage = render.screenPercentage, localToWorldTransform = render.localToWorldTransform
        };
        // An asset with missing parts is still built: materials without a shader and null height
        // levels stay in place, to be judged when the terrain is made.
        controller.terrainAsset = new() {
            terrainName = asset.terrainName.ToString(), terrainSize = asset.terrainSize, maxLOD = asset.maxLOD,
            patchQuadNum = asset.patchQuadNum, nodePatchNum = asset.nodePatchNum,
            heightmapPixelError = asset.heightmapPixelError, quadAccuracy = asset.quadAccuracy,
            terrainMaterial = GetMaterial(asset.terrainMaterial, terrainCustomAssets, resources),
            bakedTerrainMaterial = GetMaterial(asset.bakedTerrainMaterial, terrainCustomAssets, resources),
            minMaxHeightMipmap = GetTexture2Ds(asset.minMaxHeightMipmap, terrainCustomAssets, resources, GPUDrivenTextureType.MinMaxHeightMipmap)
        };
        var layers = terrainData.terrainSetterData;
        (setter.enableColorArray, setter.enableNormalArray, setter.enableMSEArray) = (layers.enableColorArray, layers.enableNormalArray, layers.enableMSEArray);
        setter.atlasMipCount = layers.atlasMipCount;
        setter.atlasMipmaps = GetTexture2Ds(layers.atlasMipmaps, terrainCustomAssets, resources, GPUDrivenTextureType.AtlasMipmaps);
        (setter.uvScale, setter.color) = (layers.uvScale.ToWholeArray(), layers.color.ToWholeArray());
        (setter.metallic, setter.smoothness) = (layers.metallic.ToWholeArray(), layers.smoothness.ToWholeArray());
        (setter.heightWeight, setter.normalPower) = (layers.heightWeight.ToWholeArray(), layers.normalPower.ToWholeArray());
        (setter.specular, setter.hasMask) = (layers.specular.ToWholeArray(), layers.hasMask.ToWholeArray());
        (setter.heightAOStart, setter.heightAOEnd) = (layers.heightAOStart.ToWholeArray(), layers.heightAOEnd.ToWholeArray());
        (setter.normalScale, setter.useOpacityAsDensityParam) = (layers.normalScale.ToWholeArray(), layers.useOpacityAsDensityParam.ToWholeArray());
        // Settles the compute mode by ForceCPUMode and the graphics card; it makes no terrain yet.
        controller.OnEnable();
        setter.Start(controller.terrainAsset.terrainMaterial);
        setter.OnEnable();
        // The lists are filled last, so a Build that throws leaves no half-made terrain for Update
        // or Dispose to find.
        componentControllerList.Add(controller);
        setterControllerList.Add(setter);
        resourceManagerList.Add(resources);
    }

    public void Update() { foreach (var controller in componentControllerList) controller.Update(null); }

    /// <summary>False when no terrain has this name.</summary>
    public bool SetTerrainLightmapAndShadowSDF(string terrainName, Texture? lightmap, Vector4 lightmapST, Texture? shadowSDF) =>
        Named(terrainName)?.SetTerrainLightmapAndShadowSDF(lightmap, lightmapST, shadowSDF) ?? false;

    /// <summary>For the ground near the player. False when no terrain has this name.</summary>
    public bool SetTerrainHighResLightmapAndShadowSDF(string terrainName, Texture2D? lightmap, Vector4 lightmapST, Texture2D? shadowSDF, Vector4 rect) =>
        Named(terrainName)?.SetTerrainHighResLightmapAndShadowSDF(lightmap, lightmapST, shadowSDF, rect) ?? false;

    public void Dispose() {
        // Set first, so that a package arriving from now on is released by OnPackage. Terrains are
        // then removed before their materials are destroyed, and setters are disabled before the
        // textures go.
        IsDisposed = true;
        SubsceneLoadingCallback.OnTerrainDisposed.Tell();
        foreach (var controller in componentControllerList) {
            controller.OnDestroy();
            controller.terrainAsset.terrainMaterial.DestroyNow();
            controller.terrainAsset.bakedTerrainMaterial.DestroyNow();
        }
        foreach (var setter in setterControllerList) setter.OnDisable();
        foreach (var resources in resourceManagerList) resources.Dispose();
        componentControllerList.Clear();
        setterControllerList.Clear();
        resourceManagerList.Clear();
        foreach (var handle in OnLoadingHandles) handle.Dispose();
        OnLoadingHandles.Clear();
    }

    GPUDrivenTerrainController? Named(string terrainName) {
        // If two terrains share a name, the one built first is found.
        foreach (var controller in componentControllerList) if (controller.terrainAsset.terrainName == terrainName) return controller;
        return null;
    }

    static Material GetMaterial(MaterialData data, CustomAssets package, GPUDrivenTextureResourceManager resources) {
        // The result is never null: without a usable shader it is a material made with none, so
        // setter.Start and Dispose have an object to work with.
        if (!data.IsValid || data.ShaderAssetIndex < 0) return new(null);
        if (package.GetAsset<Shader>(data.ShaderAssetIndex) is not { } shader || !shader.Alive()) return new(null);
        var material = new Material(shader) { Name = "Terrain" };
        MaterialManager.SetUp(material, data, (index, name) => TextureAt(index, name, package, resources));
        return material;
    }

    static Texture2D? TextureAt(int index, string property, CustomAssets package, GPUDrivenTextureResourceManager resources) {
        // A texture already copied for this index is used again, so both materials of a terrain
        // can share it. A negative index stands for no texture and isn't logged.
        if (resources.TryGetIndexTexture(index, out var known) || index < 0) return known;
        if (package.GetAsset<Texture2D>(index) is not { } source || !source.Alive()) {
            Log.Error($"Failed to load texture asset at index {index} for material property {property}");
            return null;
        }
        var copy = GPUDrivenTextureResourceManager.CopyTexture(source);
        // Float formats can hold NaN and values outside 0 to 1, which normalised formats can't, so
        // others are not searched.
        if (property == "_HeightMap" && copy.Format is TextureFormat.R32Float or TextureFormat.Rgba16Float or TextureFormat.Rgba32Float) FillHoles(copy);
        resources.AddTexture(index, copy);
        return copy;
    }

    // Where there is no height, the ground goes on as high as before: it can be seen and stood on.
    static void FillHoles(Texture2D heights) {
        bool wasReadable = heights.IsReadable;
        heights.FetchPixels();
        // Carries the last good height along a row and on into the next; holes at the very start
        // get 0. A row of 0.4, NaN, -1, 0.5 becomes 0.4, 0.4, 0.4, 0.5, since NaN fails the range
        // test too.
        float before = 0;
        int holes = 0;
        var first = (X: 0, Y: 0, Value: 0f);
        for (int y = 0; y < heights.Height; y++)
            for (int x = 0; x < heights.Width; x++) {
                float height = heights.GetPixel(x, y).R;
                if (height is >= 0 and <= 1) before = height;
                else {
                    if (holes++ == 0) first = (x, y, height);
                    heights.SetPixel(x, y, new(before, 0, 0));
                }
            }
        // Without holes the pixels are unchanged and need no upload.
        if (holes > 0) {
            Log.Error($"\"{heights.Name}\" has {holes} places without a height from 0 to 1, the first at pixel {first.X}, {first.Y}: {first.Value}");
            heights.Upload();
        }
        // Pixels fetched just for this search are let go again; a texture that was readable before
        // stays so.
        if (!wasReadable) heights.DropPixels();
    }

    static Texture2D?[] GetTexture2Ds(
        IEnumerable<Texture2DData> textures, CustomAssets package, GPUDrivenTextureResourceManager resources, GPUDrivenTextureType type) =>
        [.. textures.Select(texture => GetTexture2D(texture, package, resources, type))];

    static Texture2D? GetTexture2D(Texture2DData data, CustomAssets package, GPUDrivenTextureResourceManager resources, GPUDrivenTextureType type) {
        // An entry without data gives null quietly, while a bad index is logged. Either way the
        // null keeps its place in the array, so later levels don't move to a wrong index.
        if (!data.IsValid) return null;
        if (data.TextureIndex < 0 || package.GetAsset<Texture2D>(data.TextureIndex) is not { } source || !source.Alive()) {
            Log.Error($"Failed to load texture asset at index {data.TextureIndex} for texture type {type}");
            return null;
        }
        // The height levels are copied without isForGpu; a terrain driven by jobs reads them
        // through MinMaxHeights.
        var texture = GPUDrivenTextureResourceManager.CopyTexture(source, isForGpu: type == GPUDrivenTextureType.AtlasMipmaps);
        // Registered by type, not by index, so TextureAt won't find this copy when a material uses
        // the same index.
        resources.AddTexture(type, texture);
        return texture;
    }
}
