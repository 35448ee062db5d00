using Engine.Assets;

namespace Engine.Motion;

/// <summary>A stretch of a track. Own clips derive from it.</summary>
[Stored]
public partial class TimelineClip {
    /// <summary>Seconds.</summary>
    public double Start, Duration;
    /// <summary>Seconds in which its weight rises and falls.</summary>
    public float EaseIn, EaseOut;
    /// <summary>The track says what it means.</summary>
    public Asset? Content;
    /// <summary>A name in the director's table; the track says what it means.</summary>
    public string Target = "";

    /// <summary>Makes what works while the clip runs.</summary>
    protected virtual TimelineBehaviour CreateBehaviour(TimelineDirector director) => new();

    internal TimelineBehaviour MakeBehaviour(TimelineDirector director) => CreateBehaviour(director);
}
