namespace Engine.Sounds;

/// <summary>A number that reaches what is wanted of it over some time, so that nothing clicks.</summary>
struct Glide(float now) {
    public const int Usual = Mixer.Rate / 50;

    public float Now = now, Wanted = now;
    public int Left;

    /// <summary>Goes there within so many frames, unless it already does.</summary>
    public void Aim(float wanted, int frames = Usual) { if (wanted != Wanted) (Wanted, Left) = (wanted, frames); }

    /// <summary>Where it is a block later.</summary>
    public float Step() {
        Now = Left <= Mixer.Block ? Wanted : Now + (Wanted - Now) * Mixer.Block / Left;
        Left = Math.Max(0, Left - Mixer.Block);
        return Now;
    }
}
