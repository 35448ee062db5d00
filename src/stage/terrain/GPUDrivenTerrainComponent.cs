/*
 * Passes the events of a scene component on to its controller, which makes, updates and removes
 * the terrain.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>A terrain that stands in a scene.</summary>
public sealed partial class GPUDrivenTerrainComponent : Component {
    [Stored] public GPUDrivenTerrainController terrainController { get; private set; } = new();

    /// <summary>Takes effect with the next frame.</summary>
    public void SwitchComputeMode(GPUComputeMode mode) => terrainController.computeMode = mode;

    /// <summary>
    /// The light is stored in the controller's asset, so it may be set before there is a terrain.
    /// </summary>
    public bool SetTerrainLightmapAndShadowSDF(Texture? lightmap, Vector4 lightmapST, Texture? shadowSDF) {
        terrainController.SetTerrainLightmapAndShadowSDF(lightmap, lightmapST, shadowSDF);
        return true;
    }

    protected override void OnEnabled() => terrainController.OnEnable();
    protected override void OnUpdate() => terrainController.Update(SceneObject);
    protected override void OnDisabled() => terrainController.OnDestroy();
    /// <summary>
    /// After OnDisabled this finds no terrain left and does nothing more.
    /// </summary>
    protected override void OnDestroyed() => terrainController.OnDestroy();
}
