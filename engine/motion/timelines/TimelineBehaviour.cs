namespace Engine.Motion;

/// <summary>Works during one run of a timeline: one for each clip, and the mixers.</summary>
public class TimelineBehaviour {
    TimelineDirector? director;

    /// <summary>Who plays it.</summary>
    public TimelineDirector Director => director ?? throw new InvalidOperationException($"{GetType().Name} has no director yet: begin in OnStart");
    /// <summary>None for a mixer.</summary>
    public TimelineClip? Clip { get; private set; }
    /// <summary>Seconds since its start.</summary>
    public double LocalTime { get; internal set; }
    /// <summary>Seconds of its clip; of the timeline for a mixer.</summary>
    public double Duration { get; private set; }
    /// <summary>How much it counts, 0 to 1; 0 outside its clip.</summary>
    public float Weight { get; internal set; }
    /// <summary>Of a mixer: one for each clip, in the track's order.</summary>
    public TimelineBehaviour[] Inputs { get; private set; } = [];

    /// <summary>The time is inside its clip.</summary>
    internal bool IsInside;
    /// <summary>Between <see cref="OnPlay"/> and <see cref="OnPause"/>.</summary>
    internal bool IsPlaying { get; private set; }

    /// <summary>Once, when all behaviours of the run are there.</summary>
    protected virtual void OnStart() { }
    /// <summary>Its clip is entered, or the director resumes inside it.</summary>
    protected virtual void OnPlay() { }
    /// <summary>In every frame while it is active, with the target of its track.</summary>
    protected virtual void OnFrame(float delta, EngineObject? target) { }
    /// <summary>Its clip is left, or the director pauses or stops inside it.</summary>
    protected virtual void OnPause() { }
    /// <summary>Once, when the run is over.</summary>
    protected virtual void OnDestroyed() { }

    /// <summary>In place of <see cref="OnFrame"/> while the director is paused: keeps what others would change.</summary>
    internal virtual void Hold(EngineObject? target) { }

    internal void Join(TimelineDirector director, TimelineClip? clip, double duration, TimelineBehaviour[] inputs) =>
        (this.director, Clip, Duration, Inputs) = (director, clip, Math.Max(0, duration), inputs);

    internal void Start() {
        try { OnStart(); } catch (Exception e) { Log.Exception(e, director); }
    }

    internal void Play() {
        IsPlaying = true;
        try { OnPlay(); } catch (Exception e) { Log.Exception(e, director); }
    }

    internal void Frame(float delta, EngineObject? target) {
        try { OnFrame(delta, target); } catch (Exception e) { Log.Exception(e, director); }
    }

    internal void Pause() {
        IsPlaying = false;
        try { OnPause(); } catch (Exception e) { Log.Exception(e, director); }
    }

    internal void Destroy() {
        try { OnDestroyed(); } catch (Exception e) { Log.Exception(e, director); }
    }
}
