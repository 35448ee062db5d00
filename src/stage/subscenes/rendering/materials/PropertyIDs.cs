/*
 * Looks up the numbers of shader names once, in static fields that the layouts and materials
 * share.
 */
using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>What shaders read of scenery, for each instance and from its material.</summary>
public static class PropertyIDs {
    public static readonly int ObjectToWorld = Shader.IdOf("engine_ObjectToWorld");
    public static readonly int WorldToObject = Shader.IdOf("engine_WorldToObject");
    /// <summary>
    /// ShaderMetaDataRegistry adds this only to the light-mapped layout, behind the two matrices,
    /// at byte 96.
    /// </summary>
    public static readonly int LightmapST = Shader.IdOf("engine_LightmapST");
    public static readonly int SHCoefficients = Shader.IdOf("engine_SHCoefficients");
    /// <summary>
    /// MaterialManager.SetLight sets this and the mask on the whole material.
    /// </summary>
    public static readonly int VexaLightmap = Shader.IdOf("_CustomLightmap");
    public static readonly int VexaShadowMask = Shader.IdOf("_CustomShadowMask");
}
