namespace Engine.Sounds;

/// <summary>Sums sounds, changes their loudness, and hands them on.</summary>
sealed class Bus(uint id) {
    public readonly uint Id = id;
    public readonly float[] Left = new float[Mixer.Block], Right = new float[Mixer.Block];

    // Set by the main thread.
    public volatile float Volume = 1;
    public volatile Bus? Into;
    public volatile Reverb? Reverb;
    public float Pitch = 1;                             // only read there, too

    Glide volume = new(float.NaN);

    /// <summary>What is sent to an echo is not heard a second time without it.</summary>
    public void Send(float[] left, float[] right, float level) {
        if (Reverb is { } echo) { Mixer.Add(left, echo.Left, level, level); Mixer.Add(right, echo.Right, level, level); }
        else { Mixer.Add(left, Left, level, level); Mixer.Add(right, Right, level, level); }
    }

    /// <summary>Its own loudness, then on into the next.</summary>
    public void HandOn() {
        if (float.IsNaN(volume.Now)) volume = new(Volume);
        volume.Aim(Volume);
        float from = volume.Now, to = volume.Step();
        if (Into is { } next) {
            Mixer.Add(Left, next.Left, from, to);
            Mixer.Add(Right, next.Right, from, to);
        } else for (int i = 0; i < Mixer.Block; i++) {
            float level = from + (to - from) * i / Mixer.Block;
            Left[i] *= level;
            Right[i] *= level;
        }
    }
}
