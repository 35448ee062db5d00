namespace Engine.Sounds;

/// <summary>An event that was posted, until all that it does is over.</summary>
sealed class Playing(uint id, uint eventId, Emitter? on, SoundBank? bank, Action<uint>? ended) {
    public readonly uint Id = id, Event = eventId;
    public readonly Emitter? On = on;
    public readonly SoundBank? Bank = bank;
    public readonly Action<uint>? Ended = ended;
    public SampleSource? Samples;
    public Action<uint, SampleFormat>? Format;

    /// <summary>Voices that are not over, and steps that are not due yet.</summary>
    public int Left;
}
