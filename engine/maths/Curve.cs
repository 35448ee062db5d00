using System.Runtime.InteropServices;

namespace Engine.Maths;

/// <summary>What a curve does outside its keys.</summary>
public enum CurveWrap {
    /// <summary>Keeps the value of the outermost key.</summary>
    Hold,
    /// <summary>Begins again.</summary>
    Repeat,
    /// <summary>Runs back and forth.</summary>
    PingPong
}

/// <summary>A value over time, through keys with slopes; without keys 0 everywhere.</summary>
public sealed class Curve(params CurveKey[] keys) {
    /// <summary>The points, in order of time.</summary>
    public List<CurveKey> Keys { get; } = [.. keys.OrderBy(static key => key.Time)];
    /// <summary>What it does before the first key.</summary>
    public CurveWrap Before { get; set; }
    /// <summary>What it does after the last key.</summary>
    public CurveWrap After { get; set; }

    /// <summary>The value at a time.</summary>
    public float At(float time) => At(CollectionsMarshal.AsSpan(Keys), time, Before, After);

    /// <summary>The same for keys that lie elsewhere, as those for jobs do.</summary>
    public static float At(ReadOnlySpan<CurveKey> keys, float time, CurveWrap before = CurveWrap.Hold, CurveWrap after = CurveWrap.Hold) {
        if (keys.Length == 0) return 0;
        ref readonly var first = ref keys[0];
        ref readonly var last = ref keys[^1];
        if (time < first.Time) time = Wrap(time, first.Time, last.Time, before);
        else if (time > last.Time) time = Wrap(time, first.Time, last.Time, after);
        if (!(time > first.Time)) return first.Value;
        if (time >= last.Time) return last.Value;

        int low = 0, high = keys.Length - 1;                // keys[low].Time <= time < keys[high].Time
        while (high - low > 1) {
            int middle = (low + high) / 2;
            if (keys[middle].Time <= time) low = middle; else high = middle;
        }
        return Between(keys[low], keys[high], time);
    }

    static float Wrap(float time, float first, float last, CurveWrap wrap) {
        float length = last - first;
        if (wrap == CurveWrap.Hold || !(length > 0) || !float.IsFinite(time)) return time;
        float rounds = (time - first) / length, whole = MathF.Floor(rounds), part = (rounds - whole) * length;
        return wrap == CurveWrap.PingPong && whole % 2 != 0 ? last - part : first + part;
    }

    static float Between(in CurveKey a, in CurveKey b, float time) {
        if (!float.IsFinite(a.OutTangent) || !float.IsFinite(b.InTangent)) return a.Value;
        float length = b.Time - a.Time, t = (time - a.Time) / length;
        float weightA = 1 / 3f, weightB = 1 / 3f;
        if (((a.Weighted & 2) | (b.Weighted & 1)) != 0) {
            if ((a.Weighted & 2) != 0) weightA = Calc.Clamp(a.OutWeight, 0, 1);
            if ((b.Weighted & 1) != 0) weightB = Calc.Clamp(b.InWeight, 0, 1);
            t = Place(t, weightA, 1 - weightB);
        }
        float s = 1 - t;
        float handleA = a.Value + a.OutTangent * length * weightA, handleB = b.Value - b.InTangent * length * weightB;
        return s * s * s * a.Value + 3 * s * s * t * handleA + 3 * s * t * t * handleB + t * t * t * b.Value;
    }

    // Weights bend the time axis too: finds where on the curve the wanted time lies.
    static float Place(float wanted, float handleA, float handleB) {
        float low = 0, high = 1, t = wanted;
        for (int i = 0; i < 32; i++) {
            float s = 1 - t, error = 3 * s * s * t * handleA + 3 * s * t * t * handleB + t * t * t - wanted;
            if (MathF.Abs(error) < 1e-7f) break;
            if (error > 0) high = t; else low = t;
            float slope = 3 * s * s * handleA + 6 * s * t * (handleB - handleA) + 3 * t * t * (1 - handleB);
            float next = t - error / slope;
            t = next > low && next < high ? next : (low + high) / 2;
        }
        return t;
    }

    /// <summary>A straight line between two points.</summary>
    public static Curve Line(float time0, float value0, float time1, float value1) {
        float slope = time1 != time0 ? (value1 - value0) / (time1 - time0) : 0;
        return new(new CurveKey(time0, value0, slope, slope), new CurveKey(time1, value1, slope, slope));
    }
    /// <summary>A soft start and a soft end between two points.</summary>
    public static Curve EaseInOut(float time0, float value0, float time1, float value1) => new(new CurveKey(time0, value0), new CurveKey(time1, value1));
}
