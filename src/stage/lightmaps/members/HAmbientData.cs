using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Sky, ambient light, reflections and fog that belong to one set of lightmaps. Bounces, halos and flares are kept for the tools alone.</summary>
public sealed partial class HAmbientData : Asset {
    static readonly Colour grey = new(0.5f, 0.5f, 0.5f);

    [Stored] public Material? skybox;
    [Stored] public Light? sun;
    [Stored] public Colour subtractiveShadowColor;
    [Stored] public float reflectionIntensity;
    [Stored] public int reflectionBounces, defaultReflectionResolution;
    [Stored] public bool fog;
    [Stored] public Colour fogColor;
    [Stored] public FogKind fogMode;
    [Stored] public float fogStartDistance, fogEndDistance, fogDensity, haloStrength, flareFadeSpeed, flareStrength;
    [Stored] public AmbientKind ambientMode = AmbientKind.Gradient;
    [Stored] public Colour ambientSkyColor = grey, ambientEquatorColor = grey, ambientGroundColor = grey;
    [Stored] public float ambientIntensity = 1;
    /// <summary>1: a picture of the scene's own.</summary>
    [Stored] public int reflectionMode = 1;

    /// <summary>Gives the scene this look.</summary>
    public void ApplySettings() {
        var to = SceneEnvironment.Current;
        (to.Sky, to.Sun, to.ShadowColour) = (skybox, sun, subtractiveShadowColor);
        (to.Ambient, to.SkyColour, to.EquatorColour, to.GroundColour, to.AmbientIntensity, to.ReflectionIntensity) = (ambientMode, ambientSkyColor, ambientEquatorColor, ambientGroundColor, ambientIntensity, reflectionIntensity);
        (to.Fog, to.FogColour, to.FogKind, to.FogStart, to.FogEnd, to.FogDensity) = (fog, fogColor, fogMode, fogStartDistance, fogEndDistance, fogDensity);
    }

    /// <summary>Takes over the look that the scene has.</summary>
    public void GetSettings() {
        var from = SceneEnvironment.Current;
        (skybox, sun, subtractiveShadowColor) = (from.Sky, from.Sun, from.ShadowColour);
        (ambientMode, ambientSkyColor, ambientEquatorColor, ambientGroundColor, ambientIntensity, reflectionIntensity) = (from.Ambient, from.SkyColour, from.EquatorColour, from.GroundColour, from.AmbientIntensity, from.ReflectionIntensity);
        (fog, fogColor, fogMode, fogStartDistance, fogEndDistance, fogDensity) = (from.Fog, from.FogColour, from.FogKind, from.FogStart, from.FogEnd, from.FogDensity);
    }
}
