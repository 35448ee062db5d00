using System.Numerics;
using Format;

namespace Vexmoor.DOTSAnimation;

/// <summary>Reads curves in the memory of their file.</summary>
static unsafe class AnimationCurveEvaluator {
    /// <summary>Up to four numbers at a time. Those without a curve stay as they were given.</summary>
    public static Vector4 EvaluateCurvesBatch(
        byte* file, UnmanagedArrayOffset<AnimationCurveInfo.Unmanaged> curves, Vector4 values, float time, CurveIndexCacheShort4* cache) {
        var curve = curves.GetStorageBuffer(file);
        for (var end = curve + curves.GetLength(file); curve < end; curve++) {
            if ((uint)curve->xyzw >= 4) continue;
            var keys = curve->keys.GetStorageBuffer(file);
            ref short latest = ref ((short*)cache)[curve->xyzw];
            ((float*)&values)[curve->xyzw] = EvaluateFloatCurveWithCache(keys, curve->keys.GetLength(file), time, ref latest);
        }
        return values;
    }

    /// <summary>The value at a time; before the first key and after the last one theirs. The index tells where it was last time.</summary>
    public static float EvaluateFloatCurveWithCache(KeyframeInfo.Unmanaged* keys, int count, float time, ref short index) {
        if (count <= 0) return 0;
        if (!(time > keys[0].time)) return keys[0].value;
        if (time >= keys[count - 1].time) return keys[count - 1].value;
        int at = index;
        if ((uint)at >= (uint)count - 1 || keys[at].time > time || keys[at + 1].time <= time) {
            at++;                                       // mostly it has just gone on
            if ((uint)at >= (uint)count - 1 || keys[at].time > time || keys[at + 1].time <= time) at = Search(keys, count, time);
            index = (short)at;
        }
        return InterpolateFloatKeyframes(keys[at], keys[at + 1], time);
    }

    static int Search(KeyframeInfo.Unmanaged* keys, int count, float time) {
        int low = 0, high = count - 1;
        while (low < high) {
            int middle = (low + high) / 2;
            if (keys[middle].time > time) high = middle; else low = middle + 1;
        }
        return Math.Clamp(low - 1, 0, count - 2);
    }

    static float InterpolateFloatKeyframes(in KeyframeInfo.Unmanaged a, in KeyframeInfo.Unmanaged b, float time) {
        float length = b.time - a.time;
        float outWeight = (a.weightedMode & 2) != 0 && a.outWeight > 0 ? a.outWeight : length;
        float inWeight = (b.weightedMode & 1) != 0 && b.inWeight > 0 ? b.inWeight : length;
        float leaves = a.outTangent * outWeight, arrives = b.inTangent * inWeight;
        if (!(length > 0) || !float.IsFinite(leaves + arrives)) return a.value;        // endless tangents make a step
        float s = (time - a.time) / length, back = 1 - s;
        return ((1 + 2 * s) * a.value + s * leaves) * back * back + ((3 - 2 * s) * b.value - back * arrives) * s * s;
    }
}
