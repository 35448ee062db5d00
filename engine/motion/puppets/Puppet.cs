using Engine.Assets;
using Engine.Graphics;

namespace Engine.Motion;

/// <summary>A flat jointed figure made of sprites. Its clips name bones by their names alone.</summary>
public sealed partial class Puppet : Asset {
    /// <summary>Parents first.</summary>
    [Stored] public List<PuppetBone> Bones { get; set => field = value ?? []; } = [];
    /// <summary>Drawn in this order.</summary>
    [Stored] public List<PuppetPart> Parts { get; set => field = value ?? []; } = [];
    /// <summary>What it can do.</summary>
    [Stored] public List<PuppetAnimation> Animations { get; set => field = value ?? []; } = [];

    /// <summary>An animation by its name; none when there is no such animation.</summary>
    public PuppetAnimation? Find(string animation) {
        foreach (var a in Animations) if (a.Name == animation) return a;
        return null;
    }
}

/// <summary>A joint, as it stands at rest within its parent.</summary>
[Stored] public sealed partial class PuppetBone {
    /// <summary>"" as parent: the figure itself.</summary>
    public string Name = "", Parent = "";
    /// <summary>In units of the UI.</summary>
    public Vector2 Position, Scale = Vector2.One;
    /// <summary>Counterclockwise, in degrees.</summary>
    public float Angle;
}

/// <summary>A sprite that goes with a bone.</summary>
[Stored] public sealed partial class PuppetPart {
    /// <summary>Its own name, for swaps, and that of its bone.</summary>
    public string Name = "", Bone = "";
    /// <summary>None: hidden until a swap.</summary>
    public Sprite? Sprite;
    /// <summary>Where its pivot lies, from the bone.</summary>
    public Vector2 Position;
    /// <summary>Counterclockwise, in degrees.</summary>
    public float Angle;
}

/// <summary>A clip with a name, and parts that change their sprites on the way.</summary>
[Stored] public sealed partial class PuppetAnimation {
    /// <summary>What it is played by.</summary>
    public string Name = "";
    /// <summary>Moves the bones.</summary>
    public MotionClip? Clip;
    /// <summary>In order of time.</summary>
    public List<PuppetSwap> Swaps = [];

    /// <summary>Its length in seconds.</summary>
    public float Duration => Clip.Alive() ? Clip.Duration : Swaps.Count > 0 ? Swaps[^1].Time : 0;
}

/// <summary>From a moment on a part shows another sprite; none hides it.</summary>
[Stored] public sealed partial class PuppetSwap {
    /// <summary>Seconds from the beginning.</summary>
    public float Time;
    /// <summary>The name of the part.</summary>
    public string Part = "";
    /// <summary>What it shows from then on.</summary>
    public Sprite? Sprite;
}
