namespace Engine.Sounds;

/// <summary>
/// A whole sound in memory, in numbers of 16 bits: nobody hears more. Each channel has one more of them than frames: the first one again, for loops.
/// </summary>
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
        try {
            float scale = 1 / 32768f;                   // files of 16 bits stay as they are
            var read = Read(file, scale, out float loudest);
            if (loudest > 1) {
                file.Rewind();
                read = Read(file, scale = Math.Min(loudest, Loudest) / short.MaxValue, out _);
            }
            return read.Frames == 0 ? None : new(read.Left, read.Right, scale, read.Frames, file.Rate);
        } catch (Exception e) when (e is not (InvalidDataException or OutOfMemoryException)) {
            throw new InvalidDataException($"the sound is broken: {e.Message}", e);
        }
    }

    static (short[] Left, short[] Right, int Frames) Read(SampleFile file, float scale, out float loudest) {
        var block = new float[8192 * file.Channels];
        short[] left = new short[1 << 16], right = file.Channels == 1 ? left : new short[left.Length];
        int frames = 0;
        loudest = 0;
        for (int got; (got = file.Read(block, block.Length)) > 0;) {
            if (frames + got / file.Channels >= left.Length) Size(ref left, ref right, left.Length * 2);
            for (int at = 0; at + file.Channels <= got; at += file.Channels, frames++) {
                Spread(block, at, file.Channels, out float l, out float r);
                loudest = float.MaxNumber(loudest, float.MaxNumber(Math.Abs(l), Math.Abs(r)));
                (left[frames], right[frames]) = (Stored(l / scale), Stored(r / scale));
            }
        }
        Size(ref left, ref right, frames + 1);
        (left[frames], right[frames]) = (left[0], right[0]);
        return (left, right, frames);
    }

    static void Size(ref short[] left, ref short[] right, int length) {
        bool isMono = left == right;
        Array.Resize(ref left, length);
        if (isMono) right = left; else Array.Resize(ref right, length);
    }

    static short Stored(float steps) => (short)Math.Clamp(MathF.Round(steps), short.MinValue, short.MaxValue);

    /// <summary>Left and right of a frame; channels beyond those are heard on both sides.</summary>
    public static void Spread(IReadOnlyList<float> from, int at, int channels, out float left, out float right) {
        float l = from[at], r = from[channels > 1 ? at + 1 : at];
        for (int c = 2; c < channels; c++) { float both = from[at + c] * 0.7f; l += both; r += both; }
        (left, right) = (l, r);
    }
}
