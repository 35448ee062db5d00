using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Switches a test scene between kinds of terrain, by the drop-down list beside it.</summary>
public sealed partial class ButtonSwitch : Component {
    public enum TerrainType { GPU, CPU, Engine, Mesh }

    [Stored] public SceneObject? GPUDrivenTerrain, EngineTerrain, MeshTerrain;
    [Stored] public TerrainType terrainType;
    [Stored] public GPUDrivenTerrainComponent? gpuDrivenTerrainComponent;

    DropDown? list;

    protected override void OnStart() {
        list = SceneObject.Get<DropDown>();
        gpuDrivenTerrainComponent ??= GPUDrivenTerrain?.Get<GPUDrivenTerrainComponent>();
        if (list == null) return;
        if (gpuDrivenTerrainComponent != null) list.Value = (int)(gpuDrivenTerrainComponent.terrainController.computeMode == GPUComputeMode.GPU ? TerrainType.GPU : TerrainType.CPU);
        list.Changed.Add(_ => SwtichComputeMode());
    }

    public void SwtichComputeMode() {
        if (list == null || gpuDrivenTerrainComponent == null) return;
        terrainType = (TerrainType)list.Value;
        bool isOurs = terrainType is TerrainType.GPU or TerrainType.CPU;
        Show(GPUDrivenTerrain, isOurs);
        Show(EngineTerrain, terrainType == TerrainType.Engine);
        Show(MeshTerrain, terrainType == TerrainType.Mesh);
        if (isOurs) gpuDrivenTerrainComponent.SwitchComputeMode(terrainType == TerrainType.GPU ? GPUComputeMode.GPU : GPUComputeMode.CPUInstance);
    }

    static void Show(SceneObject? terrain, bool isShown) { if (terrain.Alive()) terrain.Active = isShown; }
}
