namespace Engine.Sounds;

/// <summary>The echo of a room: eight delays that feed each other, softer with each round.</summary>
sealed class Reverb {
    const int Lines = 8;
    const float Soft = 0.35f;                           // how much of the treble each round loses

    static readonly int[] lengths = [1433, 1601, 1867, 2053, 2251, 2399, 2687, 2909];

    public readonly float[] Left = new float[Mixer.Block], Right = new float[Mixer.Block];

    readonly float[][] lines = [.. lengths.Select(static l => new float[l])];
    readonly float[] feedback = new float[Lines], dull = new float[Lines];
    readonly int[] at = new int[Lines];

    public Reverb(float seconds) {
        Seconds = seconds;
        for (int i = 0; i < Lines; i++) feedback[i] = MathF.Pow(10, -3 * lengths[i] / (Mixer.Rate * seconds));      // a thousandth is left at the end
    }

    public float Seconds { get; }

    /// <summary>Adds the echo of the sounds, and of what was sent to it.</summary>
    public void Run(float[] left, float[] right) {
        Span<float> outs = stackalloc float[Lines];
        for (int i = 0; i < Mixer.Block; i++) {
            float sum = 0;
            for (int k = 0; k < Lines; k++) {
                float heard = lines[k][at[k]] * feedback[k];
                dull[k] += (heard - dull[k]) * (1 - Soft);
                if (MathF.Abs(dull[k]) < 1e-15f) dull[k] = 0;           // such small numbers are slow
                outs[k] = dull[k];
                sum += dull[k];
            }
            float mean = sum * (2f / Lines), l = (left[i] + Left[i]) * 0.5f, r = (right[i] + Right[i]) * 0.5f;
            for (int k = 0; k < Lines; k++) {
                lines[k][at[k]] = ((k & 1) == 0 ? l : r) + outs[k] - mean;
                if (++at[k] == lines[k].Length) at[k] = 0;
            }
            left[i] += (outs[0] - outs[2] + outs[4] - outs[6]) * 0.5f;
            right[i] += (outs[1] - outs[3] + outs[5] - outs[7]) * 0.5f;
        }
        Array.Clear(Left);
        Array.Clear(Right);
    }
}
