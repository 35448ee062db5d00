namespace Engine.Motion;

/// <summary>How far a clip has played, and which events that has passed.</summary>
struct PlayTime {
    const int MostPasses = 16;                          // of a short loop in one slow frame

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
        // One pass of a loop after the other, so that events come in the order of their moments. Those before long ago are left out.
        double length = data.Loops ? data.Duration : 0, last = length > 0 ? Math.Floor(time / length) : 0;
        for (double pass = length > 0 ? Math.Max(Math.Max(0, Math.Ceiling(from / length) - 1), last - MostPasses) : 0; pass <= last; pass++)
            foreach (var e in data.Events) if (pass * length + e.Time is var at && at <= time && (at > from || began && at == from)) round.Pass(e);
    }
}
