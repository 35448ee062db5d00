using Engine.Assets;

namespace Engine.Motion;

/// <summary>Moves transforms over time: those below an animator's object, by their paths.</summary>
public sealed class MotionClip : Asset {
    internal MotionClip(MotionData data) => Data = data;

    /// <summary>Seconds from the first picture to the last.</summary>
    public float Duration => Data.Duration;

    /// <summary>Begins again at its end; any other clip holds its last picture.</summary>
    public bool Loops => Data.Loops;

    internal MotionData Data { get; }

    /// <summary>Its missing transforms were told once.</summary>
    internal bool HasWarned;
}
