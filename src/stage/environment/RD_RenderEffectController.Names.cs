/*
 * Holds the names by which the controller reaches shader values and keywords, so that each
 * spelling stands in one place. The private names serve mostly the materials for the last steps of
 * the picture, while the ids in GlobalShaderKeyWords go partly to those materials and partly out
 * through values. The ids are looked up by string once, before their first use, and callers then
 * pass plain numbers. The string decides what is reached, not the field: WindFactor writes
 * _WaveFactor, and RadialBlurIntensity writes _RadialBlurRange.
 */
using Engine.Graphics;

namespace Client.Stage;

public sealed partial class RD_RenderEffectController {
    /// <summary>
    /// SetKeyword takes these as strings: fog and clouds through values, blur and bloom on the post
    /// effect material. The last two also name a number on that material, so the constants feed the
    /// fields below too, and keyword and number can't drift apart.
    /// </summary>
    const string FogKeyword = "ENABLE_FOG", CloudKeyword = "_ENABLE_CLOUD_SHADOW", RadialBlurSwitch = "RADIALBLUR_ON", BloomSwitch = "BLOOM_ON";

    /// <summary>
    /// Vignette is a number only, without a keyword beside it. HueSatConP is a vector of the colour
    /// material with the saturation in Y: SetSaturation replaces Y, by -100 for grey, keeps the
    /// other three and then sets IsDirty to 1. Whoever changes that vector elsewhere has to keep
    /// this order.
    /// </summary>
    static readonly ValueName IsDirty = "_IsDirty", HueSatConP = "_HueSatConP", Vignette = "VIGNETTE_ON";
    /// <summary>
    /// The number half of what Switch sets: with bloom on, BLOOM_ON becomes 1 and the keyword of
    /// the same name is enabled; off gives 0 and disables it.
    /// </summary>
    static readonly ValueName BloomOn = BloomSwitch, RadialBlurOn = RadialBlurSwitch;

    /// <summary>Names of values that shaders of the game share, as numbers.</summary>
    public static class GlobalShaderKeyWords {
        /// <summary>Colours of a place.</summary>
        public static int
            ShadowCorrectColor = Shader.IdOf("_GlobalShadowCorrectColor"),
            SceneColor = Shader.IdOf("_SceneColor"),
            PlayerLightColor = Shader.IdOf("_PlayerLightColor"),
            FinalIntensity = Shader.IdOf("_FinalIntensity"),
            Saturation = Shader.IdOf("_Saturation"),
            IndirectLightScale = Shader.IdOf("_IndirectLightScale");

        /// <summary>The dark round somebody blinded.</summary>
        public static int
            MainPlayerPos = Shader.IdOf("_MainPlayerPos"), BlindDistance = Shader.IdOf("_BlindDistance"), BlindEnable = Shader.IdOf("_BlindEnable"),
            BlindDistanceSoft = Shader.IdOf("_BlindDistanceSoft"), BlindDarken = Shader.IdOf("_BlindDarken");

        /// <summary>Shadows of clouds, and wind.</summary>
        public static int
            CloudTexUVTillingOffset = Shader.IdOf("_CloudTexUVTillingOffset"), CloudTexSpeedDarkness = Shader.IdOf("_CloudTexSpeedDarkness"),
            CloudShadowTex = Shader.IdOf("_CloudShadowTex"), CloudShadowColor = Shader.IdOf("_CloudShadowColor"),
            GlobalWindParams = Shader.IdOf("_GlobalWindParams"), WindFactor = Shader.IdOf("_WaveFactor");

        /// <summary>Fog.</summary>
        public static int
            FogColor = Shader.IdOf("_fogColor"),
            FogDensity = Shader.IdOf("_fogDensity"),
            FogHeightFalloff = Shader.IdOf("_fogHeightFalloff"),
            FogHeightFalloffSecond = Shader.IdOf("_fogHeightFalloffSecond"),
            FogHeightOffset = Shader.IdOf("_fogHeightOffset"),
            FogHeightStartDistance = Shader.IdOf("_fogStartDistance"),
            DistanceFogTexture = Shader.IdOf("_DistanceFogTexture"),
            HeightFogTexture = Shader.IdOf("_HeightFogTexture"),
            DensityFalloff = Shader.IdOf("_DensityFalloff"),
            BaseDensity = Shader.IdOf("_BaseDensity"),
            Height = Shader.IdOf("_Height"),
            FogEndDistance = Shader.IdOf("_FogEndDistance");

        /// <summary>Glow and blur of the whole picture.</summary>
        public static int
            BloomMode = Shader.IdOf("_BloomMode"),
            BloomMaxIterations = Shader.IdOf("_BloomMaxIterations"),
            HighPerformance = Shader.IdOf("_HighPerformance"),
            BloomScatter = Shader.IdOf("_BloomScatter"),
            RadialBlurON = Shader.IdOf(RadialBlurSwitch),
            RadialBlurWorldPos = Shader.IdOf("_RBWorldPos"),
            RadialBlurIntensity = Shader.IdOf("_RadialBlurRange");

        /// <summary>Lamps of the game's own.</summary>
        public static int
            IsFakerLight = Shader.IdOf("_IsFakerLight"),
            FakerLightCount = Shader.IdOf("_FakerLightCount"),
            FakerLightPositionIntensity = Shader.IdOf("_FakerLightPositionIntensity"),
            FakerLightColorRange = Shader.IdOf("_FakerLightColorRange"),
            FakerLightSmoothStepRange = Shader.IdOf("_FakerLightSmoothStepRange");

        /// <summary>Effects, and how much is left of a model that fades: 1 all, 0 nothing.</summary>
        public static int
            OccludeFadeHalfIntansity = Shader.IdOf("_Occlude_FadeHalf_Intansity"),
            EnableGfxShowInSceneRange = Shader.IdOf("_EnableShowInSceneRange"),
            GfxShowRangeInScene = Shader.IdOf("_ShowRangeInScene"),
            UseFXHeight = Shader.IdOf("_Use_FX_Height"),
            FXHeightColor = Shader.IdOf("_FXHeightColor"),
            FXHeightValue = Shader.IdOf("_FXHeightValue");
    }
}
