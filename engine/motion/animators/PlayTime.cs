namespace Engine.Motion;

/// <summary>How far a clip has played, and each animation event that it has passed.</summary>
struct PlayTime {
    const int MostPasses = 16;                          // of a short loop in one slow frame
    const double Longest = 1e9;                         // seconds; much later a frame would no longer move it

    double time;
    bool moved;                                         // an event exactly where playing begins still comes

    public double Seconds {
        readonly get => time;
        set => (time, moved) = (Calc.Finite(value, time), false);
    }

    public void Advance(MotionClip clip, double delta, PoseRound round, bool counts = true) {
        if (delta == 0 || !double.IsFinite(delta)) return;
        double from = time;
        bool began = !moved;
        (time, moved) = (time + delta, true);
        var data = clip.Data;
        if (Math.Abs(time) > Longest) time = data.Moment(time);
        if (!counts || delta < 0 || data.Events.Length == 0) return;
        // One pass of a loop after the other, so that events come in the order of their moments. Those before long ago are left out.
        double length = data.Loops ? data.Duration : 0, last = length > 0 ? Math.Floor(time / length) : 0;
        double first = length > 0 ? Math.Max(Math.Max(0, Math.Ceiling(from / length) - 1), last - MostPasses) : 0;
        for (int i = 0, passes = (int)(last - first); i <= passes; i++)
            foreach (var e in data.Events) if ((first + i) * length + e.Time is var at && at <= time && (at > from || began && at == from)) round.Pass(e);
    }
}
