/*
 * Four parabolas over time / duration make the hops; EaseInOut plays them mirrored, then straight,
 * each at half height.
 */
namespace UIAnimation;

/// <summary>A ball that comes to rest.</summary>
public static class Bounce {
    const float k = 7.5625f;

    /// <summary>
    /// Each shift is done before the second factor is read, so the shifted time is squared: half
    /// way, k * 0.0455 * 0.0455 + 0.75 gives 0.766.
    /// </summary>
    public static float EaseOut(float time, float duration, float overshootOrAmplitude, float period) => (time /= duration) switch {
        < 1 / 2.75f => k * time * time,
        < 2 / 2.75f => k * (time -= 1.5f / 2.75f) * time + 0.75f,
        < 2.5f / 2.75f => k * (time -= 2.25f / 2.75f) * time + 0.9375f,
        _ => k * (time -= 2.625f / 2.75f) * time + 0.984375f
    };

    public static float EaseInOut(float time, float duration, float overshootOrAmplitude, float period) => time < duration / 2
        ? (1 - EaseOut(duration - 2 * time, duration, overshootOrAmplitude, period)) * 0.5f
        : EaseOut(2 * time - duration, duration, overshootOrAmplitude, period) * 0.5f + 0.5f;
}
