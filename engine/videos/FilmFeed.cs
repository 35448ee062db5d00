using Engine.Sounds;

namespace Engine.Videos;

/// <summary>Plays the sound of a film through the mixer.</summary>
sealed class FilmFeed(FilmSamples samples) : Feed {
    float[] block = [];

    /// <summary>The samples stay for others.</summary>
    public volatile bool IsMuted;

    /// <summary>How loud.</summary>
    public volatile float Gain = 1;

    /// <summary>Set by both sides: the film is closed, or the mixer has let go of it.</summary>
    public volatile bool IsOver;

    public override int Next(float[] left, float[] right) {
        if (IsOver) return Ended;
        int channels = samples.Channels;
        if (IsMuted || channels == 0) return 0;
        Rate = samples.Rate;
        if (block.Length != Mixer.Block * channels) block = new float[Mixer.Block * channels];
        int got = samples.Play(block);
        float gain = Gain;
        for (int i = 0; i < got; i++) {
            Samples.Spread(block, i * channels, channels, out left[i + 1], out right[i + 1]);
            if (gain != 1) (left[i + 1], right[i + 1]) = (left[i + 1] * gain, right[i + 1] * gain);
        }
        return got;
    }

    public override void End() => IsOver = true;
}
