/*
 * Copies one set's look to and from the scene. ApplySettings writes the stored fields into
 * SceneEnvironment.Current, and GetSettings reads the same fifteen values back, so capturing and
 * then applying restores them. The two methods mirror each other line by line: a setting added to
 * one has to be added to the other, or it is lost on the way.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Sky, ambient light, reflections and fog that belong to one set of lightmaps. Bounces, halos and flares are kept for the tools alone.</summary>
public sealed partial class HAmbientData : Asset {
    /// <summary>
    /// Shared start value of the three ambient colours, so that an asset which was never filled
    /// gives an even mid grey from all directions.
    /// </summary>
    static readonly Colour grey = new(0.5f, 0.5f, 0.5f);

    [Stored] public Material? skybox;
    [Stored] public Light? sun;
    [Stored] public Colour subtractiveShadowColor;
    [Stored] public float reflectionIntensity;
    /// <summary>
    /// Neither ApplySettings nor GetSettings touches these two, so capturing a scene leaves them as
    /// they were.
    /// </summary>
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
        // Looked up on each call, so the values go to whichever environment is current at that
        // moment.
        var to = SceneEnvironment.Current;
        // A null skybox or sun is written as well, and so replaces what the scene had.
        to.Sky = skybox;
        to.Sun = sun;
        to.ShadowColour = subtractiveShadowColor;
        to.Ambient = ambientMode;
        to.SkyColour = ambientSkyColor;
        to.EquatorColour = ambientEquatorColor;
        to.GroundColour = ambientGroundColor;
        to.AmbientIntensity = ambientIntensity;
        to.ReflectionIntensity = reflectionIntensity;
        to.Fog = fog;
        to.FogColour = fogColor;
        to.FogKind = fogMode;
        to.FogStart = fogStartDistance;
        to.FogEnd = fogEndDistance;
        to.FogDensity = fogDensity;
    }

    /// <summary>Takes over the look that the scene has.</summary>
    public void GetSettings() {
        var from = SceneEnvironment.Current;
        skybox = from.Sky;
        sun = from.Sun;
        subtractiveShadowColor = from.ShadowColour;
        ambientMode = from.Ambient;
        ambientSkyColor = from.SkyColour;
        ambientEquatorColor = from.EquatorColour;
        ambientGroundColor = from.GroundColour;
        ambientIntensity = from.AmbientIntensity;
        reflectionIntensity = from.ReflectionIntensity;
        fog = from.Fog;
        fogColor = from.FogColour;
        fogMode = from.FogKind;
        fogStartDistance = from.FogStart;
        fogEndDistance = from.FogEnd;
        fogDensity = from.FogDensity;
    }
}
