using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>Where light comes from.</summary>
public enum LightKind {
    /// <summary>From one side everywhere, like the sun.</summary>
    Directional,
    /// <summary>From one place to all sides.</summary>
    Point,
}

/// <summary>Whether light was worked out when the content was made.</summary>
public enum BakeKind {
    /// <summary>Worked out in each picture.</summary>
    Live,
    /// <summary>All of it lies in the lightmaps.</summary>
    Baked,
    /// <summary>Some of it lies in the lightmaps.</summary>
    Mixed,
}

/// <summary>What the lightmaps know of a light.</summary>
[Stored]
public partial struct LightBake {
    /// <summary>Whether light was worked out when the content was made.</summary>
    public BakeKind Kind;
    /// <summary>It lies in the lightmaps, so it doesn't light what has one.</summary>
    public bool IsBaked;
    /// <summary>How live and baked light were parted. 0: the shadow masks say how much is live; <see cref="ByTime"/>: from when to when.</summary>
    public int MixedMode;
    /// <summary>Its place among the lights of the probes.</summary>
    public int Probe;
    /// <summary>Its channel in the shadow masks.</summary>
    public int Channel;

    /// <summary>
    /// For a sun that moves: shadow masks have the part of its way from which on it reaches a place, the part until which it does,
    /// and how much of the sky is seen there.
    /// </summary>
    public const int ByTime = 1;
}

/// <summary>A sun or a lamp. Each view is lit by the sun and the 16 nearest lamps; only the sun casts shadows.</summary>
public sealed partial class Light : Component {
    internal static readonly List<Light> All = [];

    /// <summary>Where its light comes from.</summary>
    [Stored] public LightKind Kind { get; set; }
    /// <summary>The colour of its light.</summary>
    [Stored] public Colour Colour { get; set; } = Colour.White;
    /// <summary>How bright it is.</summary>
    [Stored] public float Intensity { get; set; } = 1;
    /// <summary>How far a lamp reaches.</summary>
    [Stored] public float Range { get; set; } = 10;
    /// <summary>A sun with shadows.</summary>
    [Stored] public bool Shadows { get; set; }
    /// <summary>What the lightmaps know of it.</summary>
    [Stored] public LightBake Bake { get; set; }

    /// <inheritdoc/>
    protected override void OnEnabled() => All.Add(this);
    /// <inheritdoc/>
    protected override void OnDisabled() => All.Remove(this);

    /// <summary>Its light as shaders calculate with it.</summary>
    internal Vector3 Linear { get { var c = Colour.Linear; return new Vector3(c.R, c.G, c.B) * Math.Max(0, Intensity); } }

    internal float Brightness => Vector3.Dot(Linear, new(0.2f, 0.7f, 0.1f));
}
