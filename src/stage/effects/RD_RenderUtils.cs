/*
 * Tells whether a material, or the keywords set globally, needs the depth or the colour drawn
 * earlier; one match from a fixed list of keywords is enough.
 */
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Which materials read what was drawn before them.</summary>
public sealed class RD_RenderUtils {
    static readonly string[] depthKeywords = [
        "_USE_DECAL", "_USE_SOFTPARTICLE", "_USE_SOFTPARTICLE_G", "_USE_SOFTPARTICLE_R", "_USE_SOFTPARTICLE_H",
        "_USE_SCREENTEX", "_USE_DEPTH_TEXTURE", "_USE_WATER_REFLECTION",
    ];
    /// <summary>
    /// Both names are in the depth list too, so whatever reads colour also counts as reading depth.
    /// </summary>
    static readonly string[] colourKeywords = ["_USE_SCREENTEX", "_USE_WATER_REFLECTION"];

    public static RD_RenderUtils Instance { get; } = new();

    RD_RenderUtils() { }

    public bool LocalUseDepth(Material material) => Array.Exists(depthKeywords, material.HasKeyword);
    public bool GlobalUseDepth() => Array.Exists(depthKeywords, ShaderValues.Global.HasKeyword);
    public bool LocalUseColor(Material material) => Array.Exists(colourKeywords, material.HasKeyword);
    public bool GlobalUseColor() => Array.Exists(colourKeywords, ShaderValues.Global.HasKeyword);
}
