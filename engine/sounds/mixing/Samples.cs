namespace Engine.Sounds;

/// <summary>A whole sound in memory, in numbers of 16 bits: nobody hears more. Each channel has one more of them than frames: the first one again, for loops.</summary>
sealed class Samples {
    const float Loudest = 8;                            // what is louder is a broken sample, beside which nothing else would be left

    public static readonly Samples None = new([0], [0], 0, 0, Mixer.Rate);

    Samples(short[] left, short[] right, float scale, int frames, int rate) => (Left, Right, Scale, Frames, Rate) = (left, right, scale, frames, rate);

    public short[] Left { get; }
    /// <summary>The same as <see cref="Left"/> when there is one channel.</summary>
    public short[] Right { get; }
    /// <summary>What a step of its numbers is worth.</summary>
    public float Scale { get; }
    public int Frames { get; }
    public int Rate { get; }

    /// <summary>Any thread. Throws an <see cref="InvalidDataException"/> when this is no sound.</summary>
    public static Samples Decode(ReadOnlyMemory<byte> bytes) {
        using var file = SampleFile.Open(new MemoryStream(bytes.ToArray(), writable: false));
        var block = new float[8192 * file.Channels];
        var all = new List<float>(1 << 16);
        try {
            for (int got; (got = file.Read(block, block.Length)) > 0;) all.AddRange(block.AsSpan(0, got));
        } catch (Exception e) when (e is not (InvalidDataException or OutOfMemoryException)) { throw new InvalidDataException($"the sound is broken: {e.Message}", e); }
        int frames = all.Count / file.Channels;
        if (frames == 0) return None;
        float loudest = 1;
        for (int i = 0, at = 0; i < frames; i++, at += file.Channels) {
            Spread(all, at, file.Channels, out float l, out float r);
            loudest = float.MaxNumber(loudest, float.MaxNumber(Math.Abs(l), Math.Abs(r)));
        }
        loudest = Math.Min(loudest, Loudest);
        float scale = loudest / (loudest > 1 ? short.MaxValue : 32768);         // files of 16 bits stay as they are
        short[] left = new short[frames + 1], right = file.Channels == 1 ? left : new short[frames + 1];
        for (int i = 0, at = 0; i < frames; i++, at += file.Channels) {
            Spread(all, at, file.Channels, out float l, out float r);
            (left[i], right[i]) = (Stored(l / scale), Stored(r / scale));
        }
        (left[frames], right[frames]) = (left[0], right[0]);
        return new(left, right, scale, frames, file.Rate);
    }

    static short Stored(float steps) => (short)Math.Clamp(MathF.Round(steps), short.MinValue, short.MaxValue);

    /// <summary>Left and right of a frame; channels beyond those are heard on both sides.</summary>
    public static void Spread(IReadOnlyList<float> from, int at, int channels, out float left, out float right) {
        float l = from[at], r = from[channels > 1 ? at + 1 : at];
        for (int c = 2; c < channels; c++) { float both = from[at + c] * 0.7f; l += both; r += both; }
        (left, right) = (l, r);
    }
}
