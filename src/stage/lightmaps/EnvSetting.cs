using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>
/// Sky, ambient light, reflections and fog of a scene, as <see cref="SC_MultiLightmap"/> keeps them. Bounces, halos and flares are kept
/// for the tools alone.
/// </summary>
[Stored]
public partial struct EnvSetting() {
    public Material? m_kSkyboxMaterial;
    public Light? m_kSunSource;
    public Colour m_kRealtimeShadowColor;
    public AmbientKind m_eAmbientMode;
    public Colour m_eAmbientSkyColor, m_eAmbientEquatorColor, m_eAmbientGroundColor;
    public float m_fAmbientIntensity = 1;
    /// <summary>1: shining surfaces mirror the picture that is given, else the ambient light.</summary>
    public int m_eDefaultReflectionMode;
    public Texture? m_kCustomReflection;
    public float m_fReflectionIntensity = 1;
    public int m_iReflectionBounces, m_fDefaultReflectionResolution;
    public bool m_bFog;
    public Colour m_kFogColor;
    public FogKind m_eFogMode;
    public float m_fFogStartDistance, m_fFogEndDisatnce, m_fFogDensity, m_fHaloStrength, m_fFlareFadeSpeed, m_fFlareStrength;

    public readonly void Apply() {
        var to = SceneEnvironment.Current;
        to.Sky = m_kSkyboxMaterial;
        to.Sun = m_kSunSource;
        to.ShadowColour = m_kRealtimeShadowColor;
        to.Ambient = m_eAmbientMode;
        to.SkyColour = m_eAmbientSkyColor;
        to.EquatorColour = m_eAmbientEquatorColor;
        to.GroundColour = m_eAmbientGroundColor;
        to.AmbientIntensity = m_fAmbientIntensity;
        to.Reflection = m_eDefaultReflectionMode == 1 ? m_kCustomReflection : null;
        to.ReflectionIntensity = m_fReflectionIntensity;
        to.Fog = m_bFog;
        to.FogColour = m_kFogColor;
        to.FogKind = m_eFogMode;
        to.FogStart = m_fFogStartDistance;
        to.FogEnd = m_fFogEndDisatnce;
        to.FogDensity = m_fFogDensity;
    }
}
