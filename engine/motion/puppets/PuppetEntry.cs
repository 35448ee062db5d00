namespace Engine.Motion;

/// <summary>What plays on a track of a puppet.</summary>
public sealed class PuppetEntry {
    internal readonly PuppetAnimation Source;
    internal PuppetEntry? From, Next;                   // what it fades from, which may itself still be fading; what follows it
    internal double Begins;                             // as the next one: the time of the one before
    internal float Faded;

    internal PuppetEntry(PuppetAnimation source, bool loops, int times) => (Source, Loops, Times) = (source, loops, Math.Max(1, times));

    /// <summary>The name of the animation.</summary>
    public string Animation => Source.Name;
    /// <summary>Begins again at its end.</summary>
    public bool Loops { get; }
    /// <summary>How often it plays when it doesn't loop.</summary>
    public int Times { get; }
    /// <summary>The length of the animation in seconds.</summary>
    public float End => Source.Duration;
    /// <summary>Seconds that it has played; they run on past the end.</summary>
    public double Time { get; set => field = Calc.Finite(value, field); }
    /// <summary>Seconds in which it takes over from the one before.</summary>
    public float Fade { get; set; }

    /// <summary>The moment of the animation that it shows.</summary>
    internal double Moment => Time <= 0 || End <= 0 ? 0 : !Loops && Time >= Length || Time == End ? End : Time % End;

    /// <summary>Seconds until what was queued behind it may begin, or until its next full pass.</summary>
    internal double Length => !Loops ? (double)End * Times : End > 0 ? Math.Max(1, Math.Ceiling(Time / End)) * End : 0;

    /// <summary>How much of it shows already.</summary>
    internal float Share => From == null || Fade <= 0 ? 1 : Math.Clamp(Faded / Fade, 0, 1);

    internal void Advance(float delta) {
        Time += delta;
        if (From == null) return;
        Faded += delta;
        From.Advance(delta);
        if (Fade <= 0) From = null;                     // else it goes with the picture that ends the fade
    }
}
