using Client.Base;
using Format;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>Makes terrains of what the files of a world say. It is not built yet: the world has no ground.</summary>
public class GPUDrivenTerrainCustomFormatManager(bool compactibleMode) : IDisposable {
    public bool CompactibleMode { get; set; } = compactibleMode;

    public void RegisterGPUDrivenTerrainResources(string terrainName, GPUDrivenTerrainData terrainData, Action<bool>? callback) =>
        callback?.Invoke(StandIn.Answer("The terrain of a world", true));

    public void Update() { }
    public virtual void Dispose() { }
}
