namespace Engine.Maths;

/// <summary>Random numbers that follow from a seed.</summary>
public sealed class RandomSource(uint seed) {
    /// <summary>The one for everybody; begins differently in every run.</summary>
    public static RandomSource Shared { get; } = new((uint)Random.Shared.Next());

    /// <summary>Where it stands: keep it, and set it to get the same numbers again.</summary>
    public ulong State { get; set; } = seed;

    uint Next() {
        ulong mixed = State = unchecked(State + 0x9E3779B97F4A7C15);
        mixed = unchecked((mixed ^ mixed >> 30) * 0xBF58476D1CE4E5B9);
        mixed = unchecked((mixed ^ mixed >> 27) * 0x94D049BB133111EB);
        return (uint)(mixed >> 32);
    }

    /// <summary>A number between both, and both can come.</summary>
    public float Range(float min, float max) {
        float part = (Next() >> 8) / (float)0xFFFFFF;
        return min * (1 - part) + max * part;
    }

    /// <summary>A whole number from min up to max, without max itself.</summary>
    public int Range(int min, int max) {
        long size = (long)max - min;
        int step = (int)(uint)((ulong)Math.Abs(size) * Next() >> 32);
        return unchecked(size < 0 ? min - step : min + step);
    }
}
