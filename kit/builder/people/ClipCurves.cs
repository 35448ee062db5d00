/*
 * Turns a sampled motion into the bytes of an animation clip. Write reads the turn, place and
 * scale of the bones out of the raw pictures and hands Keys the values of one number at a time.
 * Keys starts with the first and last picture, and Fit adds others until the smooth way between
 * them is near enough to the pictures. The sorted dictionary keeps bone names and curves in one
 * order until both are written.
 */
using System.Numerics;
using Engine.Motion;
using Format;
using Vexmoor.DOTSAnimation;

namespace Builder;

/// <summary>A clip as jobs read it: a curve for each number of a bone's pose, with no more keys than it needs.</summary>
static unsafe class ClipCurves {
    const float Exactness = 0.0005f, Shortest = 0.001f;

    public static byte[] Write(MotionData motion, string name) {
        // With one picture the step is 0, but Keys never divides by it: a single value counts as
        // flat.
        float step = motion.PictureCount > 1 ? motion.Duration / (motion.PictureCount - 1) : 0;
        var bones = new SortedDictionary<string, BoneAnimationCurve.Source>(Comparer<string>.Create(AnimationBindings.CompareNames));
        fixed (byte* pictures = motion.Pictures) {
            var memory = pictures;
            // Absent gives null, fixed a single value and so a single key. The lists are filled at
            // once, so nothing reads the pointer after the pictures are released.
            List<AnimationCurveInfo.Source>? Curves(int place, int parts, Func<nint, Vector4> at, Vector4 still) {
                if (place == ClipTarget.Absent) return null;
                var values = place == ClipTarget.Fixed ? [still]
                    : Enumerable.Range(0, motion.PictureCount).Select(p => at((nint)memory + p * motion.PictureBytes + place)).ToArray();
                return [.. Enumerable.Range(0, parts).Select(part =>
                    new AnimationCurveInfo.Source { xyzw = part, keys = Keys([.. values.Select(v => v[part])], step, motion.Loops) })];
            }
            // A bone is known by the last name of its path; of two with the same one the later
            // stays. An empty path is left out.
            foreach (var t in motion.Targets)
                if (t.Path.Length > 0) bones[t.Path[(t.Path.LastIndexOf('/') + 1)..]] = new() {
                    quaternionCurve = Curves(t.Rotation, 4, static at => MotionData.Turn((byte*)at, (byte*)at, 0).AsVector4(), t.FixedRotation.AsVector4()),
                    positionCurve = Curves(t.Position, 3, static at => MotionData.Vector((byte*)at, (byte*)at, 0).AsVector4(), t.FixedPosition.AsVector4()),
                    scaleCurve = Curves(t.Scale, 3, static at => MotionData.Vector((byte*)at, (byte*)at, 0).AsVector4(), t.FixedScale.AsVector4())
                };
        }
        return DataFileWriter.Write(new AnimationClipInfo.Source {
            boneNames = [.. bones.Keys], curves = [.. bones.Values], time = Math.Max(motion.Duration, Shortest), clipName = name
        });
    }

    static List<KeyframeInfo.Source> Keys(float[] values, float step, bool loops) {
        int last = values.Length - 1;
        if (values.All(v => MathF.Abs(v - values[0]) < Exactness / 4)) return [new() { value = values[0] }];
        // Slopes come from neighbouring pictures, not keys, so a new key doesn't bend the other
        // sections. In a loop the last picture counts as the first, and both ends get the same
        // slope; otherwise an end uses its one neighbour.
        float Slope(int i) => loops && i is 0 || loops && i == last ? (values[1] - values[last - 1]) / (2 * step)
            : (values[Math.Min(i + 1, last)] - values[Math.Max(i - 1, 0)]) / ((Math.Min(i + 1, last) - Math.Max(i - 1, 0)) * step);
        var kept = new SortedSet<int> { 0, last };
        Fit(0, last);
        return [.. kept.Select(i => new KeyframeInfo.Source { time = i * step, value = values[i], inTangent = Slope(i), outTangent = Slope(i) })];

        // Where a smooth way between two keys is wrong, another key comes at the worst place.
        void Fit(int from, int to) {
            // 0 can mean "none", as i is at least 1. Neighbouring pictures have nothing between
            // them, which ends the splitting.
            var (worst, wrong) = (0, Exactness);
            for (int i = from + 1; i < to; i++) {
                float s = (float)(i - from) / (to - from), back = 1 - s, length = (to - from) * step;
                float way = ((1 + 2 * s) * values[from] + s * Slope(from) * length) * back * back
                    + ((3 - 2 * s) * values[to] - back * Slope(to) * length) * s * s;
                if (MathF.Abs(way - values[i]) > wrong) (worst, wrong) = (i, MathF.Abs(way - values[i]));
            }
            if (worst == 0) return;
            kept.Add(worst);
            Fit(from, worst);
            Fit(worst, to);
        }
    }
}
