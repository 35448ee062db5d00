namespace Engine.Motion;

/// <summary>How far a clip has played, and which events that has passed.</summary>
struct PlayTime {
    double time;
    bool moved;                                         // an event exactly where playing begins still comes

    public double Seconds {
        readonly get => time;
        set => (time, moved) = (value, false);
    }

    public void Advance(MotionClip clip, double delta, PoseRound round, bool counts = true) {
        if (delta == 0) return;
        double from = time;
        bool began = !moved;
        (time, moved) = (time + delta, true);
        var data = clip.Data;
        if (!counts || delta < 0 || data.Events.Length == 0) return;
        double length = data.Loops && data.Duration > 0 ? data.Duration : 0;
        foreach (var e in data.Events) {
            // For a clip that loops: the last pass whose moment lies before the new time.
            double at = length == 0 ? e.Time : e.Time + Math.Floor((time - e.Time) / length) * length;
            if (at <= time && (at > from || began && at == from) && at >= e.Time) round.Pass(e);
        }
    }
}
