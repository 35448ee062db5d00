using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>Where the light comes from that has no lamp.</summary>
public enum AmbientKind {
    /// <summary>From the sky, whatever it looks like.</summary>
    Sky,
    /// <summary>From above, from the sides and from below in a colour each.</summary>
    Gradient,
    /// <summary>From everywhere in <see cref="SceneEnvironment.SkyColour"/>.</summary>
    Flat,
}

/// <summary>How fog grows with distance.</summary>
public enum FogKind {
    /// <summary>Evenly from start to end.</summary>
    Linear,
    /// <summary>By density.</summary>
    Exponential,
    /// <summary>By density, thin near the eye.</summary>
    Squared,
}

/// <summary>Light that was worked out when the content was made.</summary>
[Stored]
public sealed partial class Lightmap {
    /// <summary>How bright each place is.</summary>
    public Texture? Colour;
    /// <summary>From where it is lit.</summary>
    public Texture? Direction;
    /// <summary>Which mixed lights reach it.</summary>
    public Texture? ShadowMask;
    /// <summary>
    /// Its mask says when the sun reaches a place and how much of the sky is seen there: sun and sky are live, and its colours are those of lamps alone.
    /// </summary>
    public bool HoldsTimes;

    static readonly ValueName colourName = "_CustomLightmap", holdsTimes = "engine_HoldsTimes";
    static readonly ValueName directionName = "engine_LightDirection", maskName = "_CustomShadowMask", hasDirection = "engine_HasDirection";
    ShaderValues? values;
    (Texture?, Texture?, Texture?, bool, bool) given;         // to the values: they are asked for by every draw

    /// <summary>For the draws of what has this lightmap; null for an empty one.</summary>
    internal ShaderValues? Values {
        get {
            if (!Colour.Alive() && !(HoldsTimes && ShadowMask.Alive())) return null;
            bool isDirected = Direction.Alive();
            if (values != null && given == (Colour, Direction, ShadowMask, isDirected, HoldsTimes)) return values;
            if (values == null) (values = new()).SetKeyword("LIGHTMAP", true);
            given = (Colour, Direction, ShadowMask, isDirected, HoldsTimes);
            values.SetTexture(colourName, Colour);
            values.SetTexture(directionName, Direction);
            values.SetTexture(maskName, ShadowMask);
            values.SetInt(hasDirection, isDirected ? 1 : 0);
            values.SetInt(holdsTimes, HoldsTimes ? 1 : 0);
            return values;
        }
    }
}

/// <summary>Sky, sun, fog and ambient light: one in each scene that has a look of its own.</summary>
public sealed partial class SceneEnvironment : Component {
    static readonly List<SceneEnvironment> all = [];
    static SceneEnvironment? plain;

    /// <summary>The one enabled last; never none.</summary>
    public static SceneEnvironment Current {
        get {
            if (all.Count > 0) return all[^1];
            return plain.Alive() ? plain : plain = new SceneObject("Environment", null, scene: null).Add<SceneEnvironment>();
        }
    }

    /// <summary>The skybox, drawn where nothing else is; none: the background of the camera.</summary>
    [Stored] public Material? Sky { get; set; }
    /// <summary>None: the brightest directional light.</summary>
    [Stored] public Light? Sun { get; set; }
    /// <summary>Where the light comes from that has no lamp.</summary>
    [Stored] public AmbientKind Ambient { get; set; }
    /// <summary>How bright that light is.</summary>
    [Stored] public float AmbientIntensity { get; set; } = 1;
    /// <summary>Ambient light from above.</summary>
    [Stored] public Colour SkyColour { get; set; } = new(0.56f, 0.64f, 0.78f);
    /// <summary>Ambient light from the sides.</summary>
    [Stored] public Colour EquatorColour { get; set; } = new(0.48f, 0.5f, 0.55f);
    /// <summary>Ambient light from below.</summary>
    [Stored] public Colour GroundColour { get; set; } = new(0.33f, 0.31f, 0.3f);
    /// <summary>The picture of a reflection probe, which shining surfaces mirror; none: the ambient light.</summary>
    [Stored] public Texture? Reflection { get; set; }
    /// <summary>How strongly they do.</summary>
    [Stored] public float ReflectionIntensity { get; set; } = 1;
    /// <summary>Far things fade into the fog.</summary>
    [Stored] public bool Fog { get; set; }
    /// <summary>How it grows with distance.</summary>
    [Stored] public FogKind FogKind { get; set; }
    /// <summary>Its colour.</summary>
    [Stored] public Colour FogColour { get; set; } = new(0.7f, 0.75f, 0.8f);
    /// <summary>Where linear fog begins.</summary>
    [Stored] public float FogStart { get; set; }
    /// <summary>Where linear fog hides everything.</summary>
    [Stored] public float FogEnd { get; set; } = 300;
    /// <summary>How thick the other kinds are.</summary>
    [Stored] public float FogDensity { get; set; } = 0.01f;
    /// <summary>Of live shadows on surfaces with a lightmap.</summary>
    [Stored] public Colour ShadowColour { get; set; } = new(0.42f, 0.48f, 0.63f);
    /// <summary>By the index of renderers. An empty entry means: no lightmap.</summary>
    [Stored] public List<Lightmap> Lightmaps { get; set; } = [];

    /// <summary>The stored light of what moves and has no lightmap. Another set comes slowly in its place.</summary>
    [Stored] public LightProbes? Probes { get; set; }

    internal static void Forget() { all.Clear(); plain = null; }

    /// <inheritdoc/>
    protected override void OnEnabled() => all.Add(this);
    /// <inheritdoc/>
    protected override void OnDisabled() => all.Remove(this);

    /// <summary>The values of a lightmap; null when there is none.</summary>
    internal ShaderValues? LightmapValues(int index) => (uint)index < (uint)Lightmaps.Count ? Lightmaps[index]?.Values : null;

    /// <summary>The sun of this moment.</summary>
    public Light? FindSun() {
        if (Sun.Alive() && Sun.EnabledInTree) return Sun;
        Light? best = null;
        foreach (var light in Light.All)
            if (light.Kind == LightKind.Directional && (best == null || light.Brightness > best.Brightness)) best = light;
        return best;
    }
}
