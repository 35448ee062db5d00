using System.Reflection;
using Vexmoor.GPUDrivenTerrain;

namespace Client.Stage;

/// <summary>What terrains are told holds for the whole process. Whoever tells them something takes it back: tests come in any order.</summary>
static class TerrainSwitches {
    public static void Forget() {
        foreach (var one in typeof(GPUDrivenTerrainBase).GetFields(BindingFlags.Public | BindingFlags.Static))
            if (one.FieldType.IsSubclassOf(typeof(Delegate))) one.SetValue(null, null);
    }
}
