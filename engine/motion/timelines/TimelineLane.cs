namespace Engine.Motion;

/// <summary>One track during a run: works out which clips are active, and how much each counts.</summary>
sealed class TimelineLane {
    struct Span { public double Start, End, Rise, Fall; public TimelineBehaviour Behaviour; }

    readonly Span[] spans;                              // by their start
    readonly string name;
    int place;                                          // where the target was found last

    public readonly TimelineBehaviour[] Clips;
    public readonly TimelineBehaviour? Mixer;

    public TimelineLane(TimelineTrack track, TimelineDirector director, double duration) {
        name = track.Name;
        Clips = new TimelineBehaviour[track.Clips.Count];
        spans = new Span[Clips.Length];
        for (int i = 0; i < Clips.Length; i++) {
            var clip = track.Clips[i];
            Clips[i] = Make(() => clip.MakeBehaviour(director), director) ?? new();
            Clips[i].Join(director, clip, clip.Duration, []);
            spans[i] = new() { Start = clip.Start, End = clip.Start + Clips[i].Duration, Rise = clip.EaseIn, Fall = clip.EaseOut, Behaviour = Clips[i] };
        }
        spans = [.. spans.OrderBy(static s => s.Start)];
        for (int i = 0; i < spans.Length; i++)
            for (int j = 0; j < i; j++)
                if (spans[j].End > spans[i].Start && spans[j].End <= spans[i].End)
                    (spans[i].Rise, spans[j].Fall) = (spans[j].End - spans[i].Start, 0);        // one goes over into the other
        Mixer = Make(() => track.MakeMixer(director), director);
        Mixer?.Join(director, null, duration, Clips);
    }

    public EngineObject? Target(TimelineDirector director) => director.FindTarget(name, ref place);

    /// <summary>Times and weights of all for a moment. In the last frame of the timeline the end of a clip belongs to it.</summary>
    public void Place(double now, bool isLast) {
        float left = 1;                                 // what later clips leave to those below them
        for (int i = spans.Length - 1; i >= 0; i--) {
            ref readonly var span = ref spans[i];
            var behaviour = span.Behaviour;
            behaviour.IsInside = span.Start <= now && (now < span.End || isLast && now == span.End);
            behaviour.LocalTime = now >= span.End ? behaviour.Duration : Math.Max(0, now - span.Start);
            float own = behaviour.IsInside ? Math.Min(Ease(now - span.Start, span.Rise), Ease(span.End - now, span.Fall)) : 0;
            behaviour.Weight = own * left;
            left *= 1 - own;
        }
        if (Mixer != null) (Mixer.IsInside, Mixer.LocalTime, Mixer.Weight) = (true, now, 1);
    }

    static float Ease(double passed, double length) {
        if (passed >= length) return 1;
        float way = (float)(passed / length);
        return way * way * (3 - 2 * way);
    }

    static TimelineBehaviour? Make(Func<TimelineBehaviour?> make, TimelineDirector director) {
        try { return make(); } catch (Exception e) { Log.Exception(e, director); return null; }
    }
}
