namespace Format;

public partial struct AnimationCurveData {
    /// <summary>
    /// The value of a curve at a time, for jobs: cubic between its keys, constant before and after them, 0 without any.
    /// </summary>
    public static unsafe float Evaluate(UnmanagedOffset<Unmanaged> curve, byte* buffer, float time) {
        if (!curve.IsValid()) return 0;
        var keys = curve.GetPtr(buffer)->Keys;
        int count = keys.GetLength(buffer);
        if (count <= 0) return 0;
        var key = keys.GetStorageBuffer(buffer);
        if (time <= key[0].Time) return key[0].Value;
        if (time >= key[count - 1].Time) return key[count - 1].Value;
        for (int i = 1; i < count; i++) if (key[i].Time > time) return Between(key[i - 1], key[i], time);
        return 0;
    }

    static float Between(in KeyframeData.Unmanaged a, in KeyframeData.Unmanaged b, float time) {
        float length = b.Time - a.Time;
        if (length == 0 || !float.IsFinite(a.OutTangent) || !float.IsFinite(b.InTangent)) return a.Value;       // endless tangents make a step
        float u = (time - a.Time) / length, u2 = u * u, u3 = u2 * u;
        return (2 * u3 - 3 * u2 + 1) * a.Value + (u3 - 2 * u2 + u) * a.OutTangent * length
            + (3 * u2 - 2 * u3) * b.Value + (u3 - u2) * b.InTangent * length;
    }
}
