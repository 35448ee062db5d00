namespace Engine.Sounds;

/// <summary>The source of 3D sound: a place that sounds come from, with values of its own.</summary>
sealed class Emitter(SoundObject? of) {
    public readonly Dictionary<uint, float> Parameters = [];
    public readonly Dictionary<uint, uint> Choices = [];
    public SoundSend[] Sends = [];
    public Vector3 Position, Forward = Vector3.UnitZ, Up = Vector3.UnitY;

    /// <summary>Its object is disabled or gone, or the point was removed.</summary>
    public bool HasLeft = of != null;

    /// <summary>Its object was never enabled, or is just being enabled: what goes on for ever begins then.</summary>
    public bool IsAwaited { get => field || of is { EnabledInTree: true }; set; } = of != null;

    /// <summary>There will never be anything to hear.</summary>
    public bool IsGone => of != null && !of.Alive();

    /// <summary>Asks its object, which may give any place. One that has left is asked only when something new begins there.</summary>
    public void Follow(bool begins = false) {
        if (of == null || HasLeft && !(begins && of.Alive())) return;
        try { (Position, Forward, Up) = (of.Position, of.Forward, of.Up); } catch (Exception e) { Log.Exception(e, of); }
    }
}
