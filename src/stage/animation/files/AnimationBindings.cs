using Engine.Native;
using Format;

namespace Vexmoor.DOTSAnimation;

/// <summary>Which curves of a clip move which bones of a skeleton: worked out once for all who play the one on the other.</summary>
sealed unsafe class AnimationBindings : IDisposable {
    readonly Dictionary<(DataFileHandle Skeleton, DataFileHandle Clip), NativeArray<int>> known = [];

    /// <summary>
    /// For each bone the place of its curves, or -1; then for each what of it changes in the course of the clip:
    /// bits for place, turn and size.
    /// </summary>
    public int* GetOrBuild(DataFileHandle skeleton, DataFileHandle clip) {
        if (!known.TryGetValue((skeleton, clip), out var bindings)) known.Add((skeleton, clip), bindings = Build(skeleton, clip));
        return bindings.Pointer;
    }

    /// <summary>The file goes, and with it all that was worked out for it.</summary>
    public void Forget(DataFileHandle file) {
        foreach (var (pair, bindings) in known) {
            if (pair.Skeleton != file && pair.Clip != file) continue;
            bindings.Dispose();
            known.Remove(pair);
        }
    }

    public void Dispose() {
        foreach (var bindings in known.Values) bindings.Dispose();
        known.Clear();
    }

    public int Count => known.Count;
    public long Bytes => known.Values.Sum(static bindings => (long)bindings.Length * sizeof(int));

    // Both lists of names are sorted alike, so one walk finds all pairs.
    static NativeArray<int> Build(DataFileHandle skeleton, DataFileHandle clip) {
        var (bones, order, moved) = (skeleton.Skeleton.boneNames, skeleton.Skeleton.BoneNameOrder, clip.Clip.boneNames);
        var bindings = new NativeArray<int>(bones.Count * 2);
        bindings.Span[..bones.Count].Fill(-1);
        byte* file = clip.Clip.Offset.Buffer;
        var curves = ((AnimationClipInfo.Unmanaged*)clip.Clip.Offset.Ptr)->curves;
        int found = 0;
        for (int i = 0, j = 0; i < moved.Count && j < order.Count;) {
            int bone = order[j];
            int way = (uint)bone >= (uint)bones.Count ? 1 : CompareNames(moved[i], bones[bone]);
            if (way == 0) {
                bindings[bone] = i;
                if (i < curves.GetLength(file)) bindings[bones.Count + bone] = Changing(file, curves.GetStorageBuffer(file)[i]);
                found++;
            }
            if (way <= 0) i++;
            if (way >= 0) j++;
        }
        if (found == 0) DOTSDebug.LogWarning($"{clip.Path} moves no bone of {skeleton.Path}: it was made for another skeleton");
        return bindings;
    }

    static int Changing(byte* file, in BoneAnimationCurve.Unmanaged bone) =>
        (Changes(file, bone.positionCurve) ? 1 : 0) | (Changes(file, bone.quaternionCurve) ? 2 : 0) | (Changes(file, bone.scaleCurve) ? 4 : 0);

    static bool Changes(byte* file, UnmanagedArrayOffset<AnimationCurveInfo.Unmanaged> curves) {
        var curve = curves.GetStorageBuffer(file);
        for (var end = curve + curves.GetLength(file); curve < end; curve++) if (curve->keys.GetLength(file) > 1) return true;
        return false;
    }

    /// <summary>The order of bones in files: a to z count as capitals, everything else as it is.</summary>
    internal static int CompareNames(string a, string b) {
        for (int i = 0; i < Math.Min(a.Length, b.Length); i++) {
            int way = Capital(a[i]) - Capital(b[i]);
            if (way != 0) return way;
        }
        return a.Length - b.Length;
        static int Capital(char c) => c is >= 'a' and <= 'z' ? c - 32 : c;
    }
}
