/*
 * Ties the controller to the life of a component. Enabling hands it the terrain's material first,
 * or null without a terrain, because OnEnable works on what Start has stored; disabling frees its
 * textures.
 */
using Engine;
using Engine.Scenes;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Gives the terrain on the same object its layers of ground.</summary>
public sealed partial class GPUDrivenTerrainSetter : Component {
    [Stored] public GPUDrivenTerrainSetterController terrainSetterController { get; private set; } = new();

    protected override void OnEnabled() {
        terrainSetterController.Start(SceneObject.Get<GPUDrivenTerrainComponent>()?.terrainController.terrainAsset.terrainMaterial);
        terrainSetterController.OnEnable();
    }

    protected override void OnDisabled() => terrainSetterController.OnDisable();
}
