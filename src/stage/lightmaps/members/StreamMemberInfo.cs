using Engine;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>The lightmaps that a sector needs, by name.</summary>
[Stored] public sealed partial class SectorLightmapInfo { public List<string> lightmapShortPaths = [], shadowmapShortPaths = []; }

/// <summary>Knows where the light of the renderers below lies, for something that comes with the world.</summary>
public sealed partial class StreamMemberInfo : Component {
    [Stored] public List<SectorLightmapInfo> sectorLightmapInfos = [];
    [Stored] public StreamMemberLightmapDataMap childLightmapData = new();

    public void ApplyLightmap(int tid) => childLightmapData.Apply(tid);

    /// <summary>Forgets renderers that are gone.</summary>
    public void ClearEmptyMeshRenderer() {
        foreach (var renderer in childLightmapData.Keys) if (renderer is not null && !renderer.Alive()) childLightmapData.Remove(renderer);
    }
}
