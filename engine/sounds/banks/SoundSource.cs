namespace Engine.Sounds;

/// <summary>A sound of an event with everything that holds for it; what it is nested in is worked in.</summary>
sealed record SoundSource {
    public string? File;                                // none: samples that somebody makes
    public float Volume = 1, Pitch = 1, Range;
    public bool Loops, IsStreamed;
    public uint Bus = Sound.Master;
    public SoundCurve[] Curves = [];
}

/// <summary>How a parameter changes a loudness or a pitch.</summary>
sealed record SoundCurve(uint By, Curve? Volume, Curve? Pitch);

/// <summary>Picks the source when a sound starts: one of several at random, or the one that a group has chosen.</summary>
sealed record SoundPick(SoundSource? Source, uint By, uint[] Choices, SoundPick[] Items) {
    int last = -1;

    /// <summary>Any of them, but never the same one twice running.</summary>
    public int Any() {
        if (Items.Length < 2) return 0;
        int at = Random.Shared.Next(last < 0 ? Items.Length : Items.Length - 1);
        return last = last >= 0 && at >= last ? at + 1 : at;
    }

    public IEnumerable<SoundSource> All => Source != null ? [Source] : Items.SelectMany(static i => i.All);
}

/// <summary>What an event does.</summary>
enum SoundVerb { Play, Stop, Set }

/// <summary>One step of an event.</summary>
sealed record SoundAction(SoundVerb Verb, float Delay, float Fade) {
    public SoundPick? Play;
    public uint Target;                                 // the event to stop, the group or parameter to set
    public uint Choice;
    public float? Value;                                // set: a parameter
}

/// <summary>A bus as a bank describes it.</summary>
sealed record BusPlan(uint Into, float Reverb, SoundCurve[] Curves);
