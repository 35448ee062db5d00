/*
 * Turns elapsed time into a share of the way, with one function for each kind of ease. The number
 * of a type picks its function from a static table, which one common signature makes possible,
 * even where a function ignores overshoot and period. Apart from the sine, the InOut forms join
 * two pieces of half height at the middle. Time isn't clamped, and duration must not be 0, since
 * the functions divide by it. The helpers at the end hold the powers, the arc and the swings.
 */
namespace UIAnimation;

/// <summary>An ease: the share of the way after some of the duration. Overshoot and period count for elastic and back eases only.</summary>
public delegate float EaseFunction(float time, float duration, float overshootOrAmplitude, float period);

/// <summary>The eases by their types.</summary>
public static class EaseManager {
    const float _PiOver2 = 1.570796f, _TwoPi = 6.283185f;

    /// <summary>
    /// The order is a contract: the number of an EaseType is the index, so an entry that is added
    /// or moved must match the enum. Linear has to stay first, because ToEaseFunction falls back on
    /// entry 0. Negative numbers become huge as uint and fall back too.
    /// </summary>
    static readonly EaseFunction[] functions = [
        Linear, InSine, OutSine, InOutSine, InQuad, OutQuad, InOutQuad, InCubic, OutCubic, InOutCubic,
        InQuart, OutQuart, InOutQuart, InQuint, OutQuint, InOutQuint,
        InExpo, OutExpo, InOutExpo, InCirc, OutCirc, InOutCirc, InElastic, OutElastic, InOutElastic,
        InBack, OutBack, InOutBack, InBounce, OutBounce, InOutBounce
    ];

    /// <summary>The function of an ease; the straight one for a type that doesn't exist.</summary>
    public static EaseFunction ToEaseFunction(EaseType type) => (uint)type < (uint)functions.Length ? functions[(int)type] : functions[0];

    /// <summary>The value of an ease. The function that is given doesn't count.</summary>
    public static float Evaluate(EaseType type, EaseFunction? customEase, float time, float duration, float overshootOrAmplitude, float period) =>
        ToEaseFunction(type)(time, duration, overshootOrAmplitude, period);

    public static float Linear(float time, float duration, float overshootOrAmplitude, float period) => time / duration;

    public static float InSine(float time, float duration, float overshootOrAmplitude, float period) => (float)(1 - Math.Cos(time / duration * _PiOver2));
    public static float OutSine(float time, float duration, float overshootOrAmplitude, float period) => (float)Math.Sin(time / duration * _PiOver2);
    /// <summary>
    /// Half a wave of the cosine, turned over and halved: after a quarter of the duration, -0.5 *
    /// (0.707 - 1) gives 0.146.
    /// </summary>
    public static float InOutSine(float time, float duration, float overshootOrAmplitude, float period) =>
        -0.5f * ((float)Math.Cos(MathF.PI * time / duration) - 1);

    public static float InQuad(float time, float duration, float overshootOrAmplitude, float period) => (time /= duration) * time;
    /// <summary>
    /// The assignment comes first, so the second time is already the share: half way, -0.5 * (0.5 -
    /// 2) gives 0.75.
    /// </summary>
    public static float OutQuad(float time, float duration, float overshootOrAmplitude, float period) => -(time /= duration) * (time - 2);
    /// <summary>
    /// Time is counted in halves of the duration, 0 to 2, and below 1 is the first half. At three
    /// quarters it is 1.5, and -0.5 * (0.5 * -1.5 - 1) gives 0.875.
    /// </summary>
    public static float InOutQuad(float time, float duration, float overshootOrAmplitude, float period) =>
        (time /= duration / 2) < 1 ? 0.5f * time * time : -0.5f * ((time - 1) * (time - 3) - 1);

    public static float InCubic(float time, float duration, float overshootOrAmplitude, float period) => Cube(time / duration);
    public static float OutCubic(float time, float duration, float overshootOrAmplitude, float period) => Cube(time / duration - 1) + 1;
    public static float InOutCubic(float time, float duration, float overshootOrAmplitude, float period) =>
        (time /= duration / 2) < 1 ? 0.5f * Cube(time) : 0.5f * (Cube(time - 2) + 2);

    public static float InQuart(float time, float duration, float overshootOrAmplitude, float period) => Fourth(time / duration);
    /// <summary>
    /// An even power loses the minus sign of time / duration - 1, so it is taken from 1, where the
    /// odd powers add 1: half way, 1 - 0.0625 gives 0.9375.
    /// </summary>
    public static float OutQuart(float time, float duration, float overshootOrAmplitude, float period) => 1 - Fourth(time / duration - 1);
    public static float InOutQuart(float time, float duration, float overshootOrAmplitude, float period) =>
        (time /= duration / 2) < 1 ? 0.5f * Fourth(time) : -0.5f * (Fourth(time - 2) - 2);

    public static float InQuint(float time, float duration, float overshootOrAmplitude, float period) => Fifth(time / duration);
    public static float OutQuint(float time, float duration, float overshootOrAmplitude, float period) => Fifth(time / duration - 1) + 1;
    public static float InOutQuint(float time, float duration, float overshootOrAmplitude, float period) =>
        (time /= duration / 2) < 1 ? 0.5f * Fifth(time) : 0.5f * (Fifth(time - 2) + 2);

    /// <summary>
    /// The power alone would begin at about 0.001, so the start is answered apart.
    /// </summary>
    public static float InExpo(float time, float duration, float overshootOrAmplitude, float period) => time == 0 ? 0 : TwoTo(10 * (time / duration - 1));
    /// <summary>
    /// Without the exact test the end would stay at about 0.999.
    /// </summary>
    public static float OutExpo(float time, float duration, float overshootOrAmplitude, float period) =>
        time == duration ? 1 : 1 - TwoTo(-10 * time / duration);
    public static float InOutExpo(float time, float duration, float overshootOrAmplitude, float period) =>
        time == 0 ? 0 : time == duration ? 1 : (time /= duration / 2) < 1 ? 0.5f * TwoTo(10 * (time - 1)) : 0.5f * (2 - TwoTo(-10 * (time - 1)));

    /// <summary>
    /// Follows a quarter of a circle: at 0.6 of the duration Arc gives 0.8, and the result is 0.2.
    /// </summary>
    public static float InCirc(float time, float duration, float overshootOrAmplitude, float period) => 1 - Arc(time / duration);
    public static float OutCirc(float time, float duration, float overshootOrAmplitude, float period) => Arc(time / duration - 1);
    public static float InOutCirc(float time, float duration, float overshootOrAmplitude, float period) =>
        (time /= duration / 2) < 1 ? -0.5f * (Arc(time) - 1) : 0.5f * (Arc(time - 2) + 1);

    /// <summary>
    /// Time becomes a share, while duration and period stay in units of time; Swing multiplies the
    /// share by the duration again. A period of 0 stands for 0.3 of the duration.
    /// </summary>
    public static float InElastic(float time, float duration, float overshootOrAmplitude, float period) {
        if (time == 0) return 0;
        if ((time /= duration) == 1) return 1;
        return -Swing(time - 1, 10, duration, overshootOrAmplitude, period == 0 ? 0.3f * duration : period);
    }

    public static float OutElastic(float time, float duration, float overshootOrAmplitude, float period) {
        if (time == 0) return 0;
        if ((time /= duration) == 1) return 1;
        // Swings round 1 and dies away: at 0.15 of the duration, with period 0 and amplitude 1, it
        // gives 0.354 + 1, well past the end.
        return Swing(time, -10, duration, overshootOrAmplitude, period == 0 ? 0.3f * duration : period) + 1;
    }

    public static float InOutElastic(float time, float duration, float overshootOrAmplitude, float period) {
        if (time == 0) return 0;
        // Counted in halves, the end is 2 and not 1.
        if ((time /= duration / 2) == 2) return 1;
        if (period == 0) period = 0.45f * duration;
        // Swing gives -1 at t = 0, so both halves meet at 0.5.
        if (time < 1) return -0.5f * Swing(time - 1, 10, duration, overshootOrAmplitude, period);
        return 0.5f * Swing(time - 1, -10, duration, overshootOrAmplitude, period) + 1;
    }

    /// <summary>
    /// The two minus signs mirror Back, so the way first dips below 0: half way, an overshoot of 2
    /// gives -0.125. An overshoot of 0 leaves the plain cubic ease.
    /// </summary>
    public static float InBack(float time, float duration, float overshootOrAmplitude, float period) => -Back(-time / duration, overshootOrAmplitude);
    public static float OutBack(float time, float duration, float overshootOrAmplitude, float period) => Back(time / duration - 1, overshootOrAmplitude) + 1;
    /// <summary>
    /// Half the height would also halve the dip, and the factor 1.525 makes up for it: with an
    /// overshoot of 2 it is about 0.128 deep, against 0.132 in InBack.
    /// </summary>
    public static float InOutBack(float time, float duration, float overshootOrAmplitude, float period) =>
        (time /= duration / 2) < 1 ? -0.5f * Back(-time, 1.525f * overshootOrAmplitude) : 0.5f * (Back(time - 2, 1.525f * overshootOrAmplitude) + 2);

    /// <summary>
    /// The bounce run backwards and turned over: half way, 1 - 0.766 gives 0.234.
    /// </summary>
    public static float InBounce(float time, float duration, float overshootOrAmplitude, float period) =>
        1 - Bounce.EaseOut(duration - time, duration, overshootOrAmplitude, period);
    public static float OutBounce(float time, float duration, float overshootOrAmplitude, float period) =>
        Bounce.EaseOut(time, duration, overshootOrAmplitude, period);
    public static float InOutBounce(float time, float duration, float overshootOrAmplitude, float period) =>
        Bounce.EaseInOut(time, duration, overshootOrAmplitude, period);

    static float Cube(float t) => t * t * t;
    static float Fourth(float t) => t * t * (t * t);
    static float Fifth(float t) => t * t * (t * t) * t;
    static float TwoTo(float power) => (float)Math.Pow(2, power);
    static float Arc(float t) => MathF.Sqrt(Math.Max(0, 1 - t * t));         // a sought time may lie a rounding beyond the end

    /// <summary>
    /// Gives -1 at t = -1 and 0 at t = 0, so OutBack, which adds 1, runs from 0 to 1. Just before t
    /// = 0 a positive overshoot outweighs the cube and lifts the value above 0.
    /// </summary>
    static float Back(float t, float overshoot) => t * t * ((overshoot + 1) * t + overshoot);

    /// <summary>
    /// A sine whose height changes by 2 to the power fall * t; callers choose t and fall so that it
    /// is full at t = 0 and shrinks away from there.
    /// </summary>
    static float Swing(float t, float fall, float duration, float amplitude, float period) {
        float shift;
        // Asin has no answer above 1, so an amplitude below 1 counts as 1. The shift makes the
        // swing -1 at t = 0, where the eases join their ends: amplitude 2 shifts by period / 12,
        // and 2 * sin(-30°) is -1.
        if (amplitude < 1) (amplitude, shift) = (1, period / 4); else shift = period / _TwoPi * (float)Math.Asin(1 / amplitude);
        return amplitude * TwoTo(fall * t) * (float)Math.Sin((t * duration - shift) * _TwoPi / period);
    }
}
