namespace Engine.Motion;

/// <summary>
/// Three numbers over time, given by keys. The curve goes through every key and never beyond the values on both sides,
/// so a foot that stands still between two keys does stand still.
/// </summary>
sealed class KeyCurve {
    readonly List<(float Time, Vector3 Value)> keys = [];
    readonly Vector3[] slopes;
    readonly bool straight;

    /// <summary>The keys are in order of time. Two at one time make a jump. With a period it runs on from the last to the first.</summary>
    public KeyCurve(List<(float Time, Vector3 Value)> given, float period, bool straight) {
        this.straight = straight;
        if (period > 0 && given.Count > 1) {
            var (first, last) = (given[0], given[^1]);
            if (first.Time == 0 && last.Time == period) {           // the same moment: what the curve has gained goes on
                var gain = last.Value - first.Value;
                keys.Add((given[^2].Time - period, given[^2].Value - gain));
                keys.AddRange(given);
                keys.Add((given[1].Time + period, given[1].Value + gain));
            } else {
                foreach (int i in (ReadOnlySpan<int>)[given.Count - 2, given.Count - 1]) keys.Add((given[i].Time - period, given[i].Value));
                keys.AddRange(given);
                foreach (int i in (ReadOnlySpan<int>)[0, 1]) keys.Add((given[i].Time + period, given[i].Value));
            }
        } else keys.AddRange(given);

        slopes = new Vector3[keys.Count];
        for (int i = 0; i < keys.Count; i++) {
            bool before = i > 0 && keys[i].Time > keys[i - 1].Time, after = i + 1 < keys.Count && keys[i + 1].Time > keys[i].Time;
            slopes[i] = before && after ? Joined(Rise(i - 1), Rise(i), keys[i].Time - keys[i - 1].Time, keys[i + 1].Time - keys[i].Time)
                : before ? Rise(i - 1)
                : after ? Rise(i)
                : default;
        }
    }

    public Vector3 At(float time) {
        int i = keys.Count - 1;
        while (i >= 0 && keys[i].Time > time) i--;
        if (i < 0) return keys[0].Value;
        if (i == keys.Count - 1) return keys[i].Value;
        var ((t0, a), (t1, b)) = (keys[i], keys[i + 1]);
        float length = t1 - t0, t = (time - t0) / length, back = 1 - t;
        if (straight) return a + (b - a) * t;
        return a * (1 + 2 * t) * back * back + slopes[i] * length * t * back * back + b * (3 - 2 * t) * t * t - slopes[i + 1] * length * t * t * back;
    }

    Vector3 Rise(int i) => (keys[i + 1].Value - keys[i].Value) / (keys[i + 1].Time - keys[i].Time);

    // Level where it turns back; else between the two rises, nearer to the flatter one.
    static Vector3 Joined(Vector3 before, Vector3 after, float length0, float length1) {
        Vector3 slope = default;
        for (int k = 0; k < 3; k++)
            if (before[k] * after[k] > 0) {
                float w0 = 2 * length1 + length0, w1 = length1 + 2 * length0;
                slope[k] = (w0 + w1) / (w0 / before[k] + w1 / after[k]);
            }
        return slope;
    }
}
