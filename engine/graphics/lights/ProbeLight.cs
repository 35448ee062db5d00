namespace Engine.Graphics;

/// <summary>Stored light at one place, as shaders read it.</summary>
public struct ProbeLight {
    /// <summary>A channel of what lamps bring: from where most of it comes, and W what comes from all sides.</summary>
    public Vector4 Red, Green, Blue;
    /// <summary>X: how much of the sky is seen. Y: how much of the baked lamps is among the stored light, so that they don't shine here once more.</summary>
    public Vector4 Reach;

    /// <summary>Under the open sky, far from all lamps: the light is as live as without probes.</summary>
    public static ProbeLight Open => new() { Reach = Vector4.UnitX };

    /// <summary>Something between two.</summary>
    public static ProbeLight Mix(in ProbeLight a, in ProbeLight b, float share) => new() {
        Red = Vector4.Lerp(a.Red, b.Red, share),
        Green = Vector4.Lerp(a.Green, b.Green, share),
        Blue = Vector4.Lerp(a.Blue, b.Blue, share),
        Reach = Vector4.Lerp(a.Reach, b.Reach, share),
    };
}
