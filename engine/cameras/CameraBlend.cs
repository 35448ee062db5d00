namespace Engine.Cameras;

/// <summary>How one picture goes over to another. In means arriving at the new camera, out leaving the old one.</summary>
public enum BlendStyle {
    /// <summary>At once.</summary>
    Cut,
    /// <summary>Soft start and soft end.</summary>
    EaseInOut,
    /// <summary>Soft end.</summary>
    EaseIn,
    /// <summary>Soft start.</summary>
    EaseOut,
    /// <summary>Late and fast.</summary>
    HardIn,
    /// <summary>Early and fast.</summary>
    HardOut,
    /// <summary>Even.</summary>
    Linear,
    /// <summary>By the curve.</summary>
    Custom
}

/// <summary>Style and time of a change between two virtual cameras.</summary>
[Stored]
public sealed partial class CameraBlend {
    /// <summary>The pair it is for; not used in the default blend.</summary>
    public VirtualCamera? From, To;
    /// <summary>How it goes.</summary>
    public BlendStyle Style = BlendStyle.EaseInOut;
    /// <summary>How long it takes.</summary>
    public float Seconds = 2;
    /// <summary>For <see cref="BlendStyle.Custom"/>, from (0, 0) to (1, 1).</summary>
    public Curve? Curve;

    internal static float Share(BlendStyle style, Curve? curve, float t) => style switch {
        BlendStyle.EaseInOut => t * t * (3 - 2 * t),
        BlendStyle.EaseIn => 1 - (1 - t) * (1 - t),
        BlendStyle.EaseOut => t * t,
        BlendStyle.HardIn => t * t * t,
        BlendStyle.HardOut => 1 - (1 - t) * (1 - t) * (1 - t),
        BlendStyle.Custom when curve != null => curve.At(t),
        _ => t
    };
}
