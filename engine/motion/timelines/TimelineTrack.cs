namespace Engine.Motion;

/// <summary>Drives one target by its clips. Own tracks derive from it.</summary>
[Stored]
public abstract partial class TimelineTrack {
    /// <summary>Unique in its timeline; the director finds its target by it. Empty: it has none.</summary>
    public string Name = "";
    /// <summary>In any order. Where two overlap, the one that starts later comes in over the other.</summary>
    public List<TimelineClip> Clips = [];
    /// <summary>Told to the director's object when they are passed.</summary>
    public List<TimelineMarker> Markers = [];

    /// <summary>Makes what brings the clips together, if the track needs that.</summary>
    protected virtual TimelineBehaviour? CreateMixer(TimelineDirector director, int clipCount) => null;

    internal TimelineBehaviour? MakeMixer(TimelineDirector director) => CreateMixer(director, Clips.Count);
}
