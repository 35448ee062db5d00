using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using ZkQS;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>The owner's side of a terrain: has its asset and settings, makes it, and makes it again when it is gone.</summary>
[Stored]
public partial class GPUDrivenTerrainController {
    const int LeastGroupThreads = 256;

    public GPUComputeMode computeMode;
    public GPUDrivenTerrainRenderParams renderParams = new();
    public GPUDrivenTerrainAsset terrainAsset = new();
    /// <summary>Always with jobs, and baked ground stays uncompressed.</summary>
    public bool ForceCPUMode;

    internal GPUDrivenTextureResourceManager? resourceManager;
    internal GPUDrivenTerrainBase? terrain;
    // What no terrain could be made of.
    (GPUComputeMode, GPUDrivenTerrainAsset, Material?, Texture2D?[]?, Texture2D?, Vector3, (int, int, int, uint))? refused;

    /// <summary>Chooses who selects what is drawn: the graphics card, if it is able and strong enough.</summary>
    public void OnEnable() {
        computeMode = !ForceCPUMode && Gpu.IsPresent && Gpu.Limit(GpuLimit.GroupThreads) >= LeastGroupThreads && Gpu.Limit(GpuLimit.VertexBuffers) >= 1
            && QS_DevicesLevel.GetInstance()._hardwareGradeAdeviceType > QualityGradeType.Middle ? GPUComputeMode.GPU : GPUComputeMode.CPUInstance;
        if (ForceCPUMode) GPUDrivenTerrainBase.EnableASTC = static () => false;
    }

    /// <summary>
    /// Each frame: the terrain is there, and of the wanted kind. An asset that can't be drawn is tried again when something of
    /// it has changed.
    /// </summary>
    public void Update(SceneObject? node) {
        if (terrain != null && terrain.computeMode != computeMode) OnDestroy();
        if (terrain is { enable: true } && GPUDrivenTerrainManager.Instance is { Inited: true }) return;
        if (refused != null && refused == Wanted) return;
        AddCurrentTerrian(node);
        refused = terrain is { enable: false } ? Wanted : null;
    }

    (GPUComputeMode, GPUDrivenTerrainAsset, Material?, Texture2D?[]?, Texture2D?, Vector3, (int, int, int, uint)) Wanted => (
        computeMode, terrainAsset, terrainAsset.terrainMaterial,
        terrainAsset.minMaxHeightMipmap, terrainAsset.minMaxHeightMipmap is [var first, ..] ? first : null,
        terrainAsset.terrainSize, (terrainAsset.maxLOD, terrainAsset.patchQuadNum, terrainAsset.nodePatchNum, terrainAsset.quadAccuracy));

    public void AddCurrentTerrian(SceneObject? node) {
        if (GPUDrivenTerrainManager.Instance is not { } manager) return;
        if (terrain != null) manager.Remove(terrain);
        terrain = manager.Add(terrainAsset, ref computeMode, resourceManager, node);
        ApplySettings();
    }

    public void OnDestroy() {
        if (terrain is { enable: true }) GPUDrivenTerrainManager.Instance?.Remove(terrain);
        terrain = null;
    }

    public void ApplySettings() { if (terrain is { enable: true }) terrain.ApplySettings(renderParams); }

    public bool SetTerrainLightmapAndShadowSDF(Texture? lightmap, Vector4 lightmapST, Texture? shadowSDF) {
        (terrainAsset.terrainLightmap, terrainAsset.terrainLightmapST, terrainAsset.terrainShadowSDF) = (lightmap, lightmapST, shadowSDF);
        if (terrain is { enable: true }) terrain.InitRenderMPB();
        return true;
    }

    public bool SetTerrainHighResLightmapAndShadowSDF(Texture2D? lightmap, Vector4 lightmapST, Texture2D? shadow, Vector4 rect) {
        (terrainAsset.highResLightMap, terrainAsset.highResLightmapST) = (lightmap, lightmapST);
        (terrainAsset.highResShadowTex, terrainAsset.highResLightmapRect) = (shadow, rect);
        if (terrain is { enable: true }) terrain.InitRenderMPB();
        return true;
    }

    public GPUDrivenTerrainBase? GetTerrainBase() => terrain;
}
