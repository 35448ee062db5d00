namespace Engine.Sounds;

/// <summary>Brings samples to a voice block by block, on the mixer's thread.</summary>
abstract class Feed {
    public const int Ended = -1;

    public int Rate { get; protected set; } = Mixer.Rate;

    /// <summary>Writes up to a block of frames, from index 1 on; gives their count, 0 when none are there yet, or <see cref="Ended"/>.</summary>
    public abstract int Next(float[] left, float[] right);

    /// <summary>The voice is over.</summary>
    public virtual void End() { }
}

/// <summary>Samples that somebody else makes while they are heard.</summary>
sealed class InputFeed(uint playing, SampleSource samples, Action<uint, SampleFormat>? format) : Feed {
    float[][]? channels;

    public override int Next(float[] left, float[] right) {
        try {
            if (channels == null) {
                var wanted = new SampleFormat();
                format.Tell(playing, wanted);
                if (wanted.Channels is < 1 or > 64 || wanted.SampleRate is < 1000 or > 384_000)
                    throw new InvalidDataException($"{wanted.Channels} channels at {wanted.SampleRate} Hz are no sound");
                Rate = wanted.SampleRate;
                channels = new float[wanted.Channels][];
                for (int i = 0; i < channels.Length; i++) channels[i] = new float[Mixer.Block];
            }
            for (int i = 0; i < channels.Length; i++) if (!samples(playing, i, channels[i])) return Ended;
        } catch (Exception e) {
            Log.Exception(e);
            return Ended;
        }
        channels[0].CopyTo(left, 1);
        channels[Math.Min(1, channels.Length - 1)].CopyTo(right, 1);
        for (int c = 2; c < channels.Length; c++)
            for (int i = 0; i < Mixer.Block; i++) { float both = channels[c][i] * 0.7f; left[i + 1] += both; right[i + 1] += both; }
        return Mixer.Block;
    }
}
