/*
 * Names that tie the C# code to the grass shaders: GrassRenderer sets them for each material, save
 * Walker and Reach, which the render feature sets globally, and Far, which is read from the
 * material.
 */
using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>What shaders of grass read.</summary>
static class GrassShaderPropertyId {
    public static readonly ValueName
        GrassDataTexture = "_GrassDataTexture", TerrainXY = "_TerrainXY",
        Lightmap = "_CustomLightmap", LightmapST = "_LmST", ShadowMask = "_CustomShadowMask",
        HighResLightmap = "_HighResLightmap", HighResShadowMask = "_HighResShadowmask",
        HighResLightmapST = "_HighResLightmapST", HighResUVRect = "_HighResUVRect",
        VisibilityBuffer = "GrassVisibilityBuffer", VisibleOffset = "_GrassVisibleOffset", Walker = "_GrassWalker", Reach = "_GrassReach", Far = "_GrassFar";
}
