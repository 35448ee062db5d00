using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>All terrains that are drawn. The render feature reaches them through this.</summary>
public sealed class GPUDrivenTerrainManager : TerrainSingleton<GPUDrivenTerrainManager> {
    bool inited;
    List<GPUDrivenTerrainBase>? terrains;

    public bool Inited => inited;

    /// <summary>The kernels that choose nodes and patches; set by the render feature.</summary>
    public ComputeProgram? TerrainBuildCS { get; set; }

    /// <summary>Makes a terrain, which is drawn from now on if its asset is sound: then it is enabled.</summary>
    public GPUDrivenTerrainBase Add(
        GPUDrivenTerrainAsset asset, ref GPUComputeMode computeMode, GPUDrivenTextureResourceManager? resourceManager, SceneObject? node) {
        if (!inited) (terrains, inited) = ([], true);
        computeMode = GPUDrivenTerrainBase.SelectedComputeMode.Ask(computeMode);
        if (computeMode == GPUComputeMode.GPU && !(Gpu.IsPresent && TerrainBuildCS.Alive())) {
            Log.Warning("There are no kernels for terrains: jobs choose what is drawn");
            computeMode = GPUComputeMode.CPUInstance;
        }
        GPUDrivenTerrainBase terrain = computeMode == GPUComputeMode.GPU
            ? new GPUDrivenTerrain(asset, computeMode)
            : new GPUDrivenTerrainCPUMock(asset, computeMode);
        if (!terrain.enable) {
            Log.Info("newTerrain is not enable");
            return terrain;
        }
        Log.Info("newTerrain add");
        terrain.EnsureTerrainMaterial();
        terrains!.Add(terrain);
        return terrain;
    }

    public void Remove(GPUDrivenTerrainBase terrain) { if (inited) RemoveByIndex(terrains!.IndexOf(terrain)); }

    public void RemoveByIndex(int index) {
        if (terrains == null || (uint)index >= (uint)terrains.Count) return;
        terrains[index].Dispose();
        terrains.RemoveAt(index);
    }

    /// <summary>All baked ground is baked again, once.</summary>
    public void RefreshBakeOnce() { foreach (var terrain in terrains ?? []) terrain.refreshBakeOnce = true; }

    public void RuntimeBake(RenderView view) {
        foreach (var terrain in terrains ?? []) try { terrain.RuntimeBake(view); } catch (Exception e) { Log.Exception(e); }        // the others go on
    }

    public void ScheduleBuildPatchJob() { foreach (var terrain in terrains ?? []) terrain.ScheduleBuildPatchJob(); }

    public void Render(RenderView view, CommandList commands) { foreach (var terrain in terrains ?? []) terrain.Render(view, commands); }

    public override void Dispose() {
        base.Dispose();
        inited = false;
        foreach (var terrain in terrains ?? []) terrain.Dispose();
        terrains = null;
    }

    /// <summary>Begins anew: nothing is drawn any more.</summary>
    public void Create() { if (inited) Dispose(); }

    /// <summary>Destroys what is still there.</summary>
    public static void SafeDestoryObject(EngineObject? engineObject) { if (engineObject.Alive()) engineObject.DestroyNow(); }
}
