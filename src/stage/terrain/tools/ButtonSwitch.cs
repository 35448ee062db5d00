/*
 * Offers in a drop-down list the kinds of terrain whose objects the scene has, and shows the
 * chosen one while hiding the others. OnStart builds the list and a matching array of kinds; each
 * change then runs SwtichComputeMode, which finds the kind by the list's index. GPU and CPU share
 * one object and differ in its compute mode.
 */
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Switches a test scene between the kinds of terrain that it has, by the drop-down list beside it.</summary>
public sealed partial class ButtonSwitch : Component {
    /// <summary>
    /// The order here is the order in the list, and the names are its texts.
    /// </summary>
    public enum TerrainType { GPU, CPU, Engine, Mesh }

    [Stored] public SceneObject? GPUDrivenTerrain, EngineTerrain, MeshTerrain;
    [Stored] public TerrainType terrainType;
    [Stored] public GPUDrivenTerrainComponent? gpuDrivenTerrainComponent;

    DropDown? list;
    TerrainType[] kinds = [];                           // in the order of the list

    protected override void OnStart() {
        list = SceneObject.Get<DropDown>();
        gpuDrivenTerrainComponent ??= GPUDrivenTerrain?.Get<GPUDrivenTerrainComponent>();
        if (list == null) return;
        // The index has to fit the shortened list: without an EngineTerrain the kinds are GPU, CPU
        // and Mesh, so Mesh is entry 2, not 3.
        kinds = [.. Enum.GetValues<TerrainType>().Where(kind =>
            kind switch { TerrainType.Engine => EngineTerrain, TerrainType.Mesh => MeshTerrain, _ => GPUDrivenTerrain } != null)];
        list.SetOptions(kinds.Select(static kind => kind.ToString()));
        if (gpuDrivenTerrainComponent != null) {
            bool isGpu = gpuDrivenTerrainComponent.terrainController.computeMode == GPUComputeMode.GPU;
            list.Value = Array.IndexOf(kinds, isGpu ? TerrainType.GPU : TerrainType.CPU);
        }
        // Added after the list has been set to the present mode, so that setting it doesn't switch
        // anything.
        list.Changed.Add(_ => SwtichComputeMode());
    }

    public void SwtichComputeMode() {
        if (list == null || gpuDrivenTerrainComponent == null || list.Value >= kinds.Length) return;
        terrainType = kinds[list.Value];
        bool isOurs = terrainType is TerrainType.GPU or TerrainType.CPU;
        Show(GPUDrivenTerrain, isOurs);
        Show(EngineTerrain, terrainType == TerrainType.Engine);
        Show(MeshTerrain, terrainType == TerrainType.Mesh);
        if (isOurs) gpuDrivenTerrainComponent.SwitchComputeMode(terrainType == TerrainType.GPU ? GPUComputeMode.GPU : GPUComputeMode.CPUInstance);
    }

    static void Show(SceneObject? terrain, bool isShown) { if (terrain.Alive()) terrain.Active = isShown; }
}
