/*
 * Runs the behaviours of a timeline through one playing. The constructor makes a lane for each
 * track and sorts the markers of the tracks into one list. The director calls Start once, then in
 * its frames Step, or Hold while paused, and End last. Each Step has the lanes work out which
 * clips are inside, and from that follow the calls of Pause, Play and Frame.
 */
namespace Engine.Motion;

/// <summary>A timeline being played once, from its first frame to its end.</summary>
sealed class TimelineRun {
    readonly TimelineDirector director;
    readonly TimelineLane[] lanes;
    readonly TimelineMarker[] markers;                  // by their time
    readonly List<IMarkerReceiver> receivers = [];

    public TimelineRun(TimelineDirector director, Timeline timeline) {
        this.director = director;
        Duration = timeline.Duration;
        lanes = new TimelineLane[timeline.Tracks.Count];
        for (int i = 0; i < lanes.Length; i++) lanes[i] = new(timeline.Tracks[i], director, Duration);
        markers = [.. timeline.Tracks.SelectMany(static t => t.Markers).OrderBy(static m => m.Time)];
    }

    public double Duration { get; }

    public void Start() {
        foreach (var lane in lanes) {
            foreach (var clip in lane.Clips) clip.Start();
            lane.Mixer?.Start();
        }
    }

    /// <summary>One frame, from one moment to another. After a jump the moment that it led to belongs to the frame.</summary>
    public void Step(double from, double now, bool jumped, float delta) {
        // Every lane is placed before any callback runs, so that callbacks find times and weights
        // of the same moment.
        foreach (var lane in lanes) lane.Place(now, now >= Duration);
        // Clips that are left pause before Resume plays those that are entered, across all lanes.
        foreach (var lane in lanes) foreach (var clip in lane.Clips) if (clip.IsPlaying && !clip.IsInside) clip.Pause();
        Resume();
        foreach (var lane in lanes) {
            // Clips go before their mixer, which can then use what they worked out in this frame.
            foreach (var clip in lane.Clips) if (clip.IsInside) clip.Frame(delta, lane.Target(director));
            lane.Mixer?.Frame(delta, lane.Target(director));
        }
        // From 1.0 to 1.5 a marker at 1.5 is told but one at 1.0 is not, since the frame before
        // had it. After a jump no frame had it, so the start counts too.
        foreach (var marker in markers) if (marker.Time <= now && (marker.Time > from || jumped && marker.Time == from)) Tell(marker);
    }

    /// <summary>A frame while paused.</summary>
    public void Hold() {
        foreach (var lane in lanes) if (lane.Mixer is { IsInside: true } mixer) mixer.Hold(lane.Target(director));
    }

    public void Pause() {
        foreach (var lane in lanes) {
            foreach (var clip in lane.Clips) if (clip.IsPlaying) clip.Pause();
            if (lane.Mixer is { IsPlaying: true } mixer) mixer.Pause();
        }
    }

    public void Resume() {
        foreach (var lane in lanes) {
            foreach (var clip in lane.Clips) if (!clip.IsPlaying && clip.IsInside) clip.Play();
            if (lane.Mixer is { IsPlaying: false, IsInside: true } mixer) mixer.Play();
        }
    }

    public void End() {
        Pause();
        foreach (var lane in lanes) {
            foreach (var clip in lane.Clips) clip.Destroy();
            lane.Mixer?.Destroy();
        }
    }

    void Tell(TimelineMarker marker) {
        // Checked for each marker, because a receiver of the one before may have destroyed the
        // director.
        if (!director.Alive()) return;
        foreach (var receiver in director.SceneObject.GetAll(receivers))
            try { if (receiver is not EngineObject { IsGone: true }) receiver.OnMarker(marker); } catch (Exception e) { Log.Exception(e, director); }
    }
}
