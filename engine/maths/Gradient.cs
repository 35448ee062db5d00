using System.Runtime.InteropServices;

namespace Engine.Maths;

/// <summary>A colour at a place of a gradient.</summary>
public record struct GradientKey(float Time, Colour Colour);

/// <summary>Colours that run into each other; without keys white everywhere.</summary>
public sealed class Gradient(params GradientKey[] keys) {
    /// <summary>The colours, in order of time, which usually goes from 0 to 1.</summary>
    public List<GradientKey> Keys { get; } = [.. keys.OrderBy(static key => key.Time)];

    /// <summary>The colour at a time.</summary>
    public Colour At(float time) => At(CollectionsMarshal.AsSpan(Keys), time);

    /// <summary>The same for colours that lie elsewhere, as those for jobs do.</summary>
    public static Colour At(ReadOnlySpan<GradientKey> keys, float time) {
        if (keys.Length == 0) return Colour.White;
        for (int i = 0; i < keys.Length; i++) {
            if (time >= keys[i].Time) continue;
            if (i == 0) return keys[0].Colour;
            ref readonly var from = ref keys[i - 1];
            return Colour.Lerp(from.Colour, keys[i].Colour, (time - from.Time) / (keys[i].Time - from.Time));
        }
        return keys[^1].Colour;
    }
}
