using System.Diagnostics;

namespace Engine.Videos;

/// <summary>Where a film is. The decoder itself tells it too seldom, and for short films wrongly. Any thread.</summary>
sealed class FilmClock {
    readonly Lock gate = new();
    double known;
    long since;                                         // 0 while it stands
    float speed = 1;
    bool isPaused;

    public double Seconds {
        get { lock (gate) return Now; }
        set { lock (gate) (known, since) = (value, since == 0 ? 0 : Stopwatch.GetTimestamp()); }
    }

    public float Speed { get { lock (gate) return speed; } set { lock (gate) { Settle(since != 0); speed = value; } } }

    /// <summary>By order of the program.</summary>
    public bool IsPaused { set { lock (gate) Settle(!(isPaused = value)); } }

    /// <summary>The decoder has data, or waits for them.</summary>
    public void Run(bool on) { lock (gate) Settle(on && !isPaused); }

    double Now => since == 0 ? known : known + Stopwatch.GetElapsedTime(since).TotalSeconds * speed;

    void Settle(bool runs) => (known, since) = (Now, runs ? Stopwatch.GetTimestamp() : 0);
}
