using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>By how much the pictures of a terrain are made smaller.</summary>
public enum DownSamplingType { Default = 1, DownSampling1x, DownSampling2x = 4 }

/// <summary>How fine a picture is made.</summary>
public enum TextureQualityType { High, Medium, Low }

/// <summary>How a terrain is to be written, for maker's tools that do so.</summary>
public sealed partial class GPUDrivenTerrainExport : Component {
    static readonly ValueName[] checkBlend = ["TerrainCheckBlendTex1", "TerrainCheckBlendTex2"];

    [Stored] public string terrainName = "";
    [Stored] public uint quadAccuracy = 1;
    [Stored] public DownSamplingType downSampling = DownSamplingType.Default;
    [Stored] public bool exportSplatTexture, useCustomShader, debuggerBlendLayer,
        exportLightmap, exportCustomFormat = true, bakeLightmapShadow, exportBake, exportAtlas;
    [Stored] public Shader? Layer4Shader, Layer8Shader, bakedShader;
    [Stored] public TextureQualityType shadowSDFQuality;
    [Stored] public List<Texture2D> shadowMasks = [];
    [Stored] public int bakeQuality = 1, atlasMipCount = 5, splatTextureSize = 512;
    [Stored] public float evaluationFactor = 1;

    public void SetShadowMaskList(List<Texture2D> list) => shadowMasks = list;

    // Grounds of maker's tools have no maps of layers here that could be shown.
    protected override void OnUpdate() { foreach (var name in checkBlend) ShaderValues.Global.SetTexture(name, null); }
}

/// <summary>More of the same.</summary>
public sealed partial class GPUDrivenTerrainExportEXT : Component {
    [Stored] public float evaluationFactor = 1;
    [Stored] public uint quadAccuracy = 2;
}
