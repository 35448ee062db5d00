namespace Engine.Sounds;

/// <summary>An event that was posted, until all that it does is over. Then the next one may use it.</summary>
sealed class Playing {
    public uint Id, Event;
    public Emitter? On;
    public SoundBank? Bank;
    public Action<uint>? Ended;
    public SampleSource? Samples;
    public Action<uint, SampleFormat>? Format;
    public ICanEnd? By;                                 // scripts, which it ends with

    /// <summary>Voices that are not over, and steps that are not due yet.</summary>
    public int Left;
}
