using System.Numerics;
using Engine;
using Engine.Assets;

namespace Client.Stage;

/// <summary>The light of a terrain that is a mesh.</summary>
[Stored] public sealed partial class MeshTerrainLightmapInfo { public string lightmapPath = "", shadowmaskPath = ""; public Vector4 uvst; }

/// <summary>The light of a terrain as an asset of its own.</summary>
public sealed partial class TerrainLightmapInfoScriptableViewer : Asset { [Stored] public TerrainLightmapInfo? terrainLightmapInfo; }

/// <summary>The light of all terrains of a scene in one set.</summary>
[Stored]
public sealed partial class TerrainLightmapSetData {
    public int lightmapSetID = -1;
    public List<MeshTerrainLightmapInfo> terrainLightmapInfos = [];
    public TerrainLightmapInfo? terrainLightmapInfo;
    public TerrainLightmapInfoScriptableViewer? _scriptableViewer;
}

/// <summary>The light of all terrains of a scene.</summary>
[Stored]
public sealed partial class StreamTerrainLightmapInfo {
    public List<TerrainLightmapSetData> terrainLightmapSetData = [];
    public StreamTerrainGridInfo terrainGridInfo = new();

    public void ResetData() => terrainLightmapSetData.Clear();
}

/// <summary>Holds it for <see cref="VexaLightmapsManager"/>.</summary>
[Stored]
public sealed partial class TerrainLightmapWrapper {
    public StreamTerrainLightmapInfo m_StreamTerrainLightmapInfo = new();

    public void ResetData() => m_StreamTerrainLightmapInfo.ResetData();
}
