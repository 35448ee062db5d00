using System.Collections;

namespace Format;

// Jobs follow these positions and indices without looking, every frame. So they are looked at once, when a layer is opened.

public partial struct SubsceneData : IJobData {
    readonly void IJobData.CheckForJobs() {
        if (!IsValid) return;
        var renderers = MeshRenderers;
        JobCheck.Whole(renderers);
        foreach (var renderer in renderers) {
            JobCheck.Inside(renderer.Offset, default(MeshRendererData_TypeInfo).Size);
            JobCheck.Whole(renderer.Materials);         // their number becomes that of its draws
        }
        var motions = SimpleMotions;
        JobCheck.Whole(motions);
        foreach (var motion in motions) {
            JobCheck.Inside(motion.Offset, default(SimpleMotionData_TypeInfo).Size);
            JobCheck.Whole(motion.RenderIndices);       // read in every frame, if not by jobs
            foreach (var curve in (ReadOnlySpan<AnimationCurveData>)[motion.RotationCurve, motion.MotionCurveX, motion.MotionCurveY, motion.MotionCurveZ])
                if (curve.IsValid) JobCheck.Whole(curve.Keys);
        }
        JobCheck.Whole(SHCoefficients);                 // read in place for thousands of renderers
        JobCheck.Tree(Bvh, int.MaxValue);               // the walk itself passes over renderers that don't exist
        if (Grass.IsValid) JobCheck.Grass(Grass);
    }
}

public partial struct LevelStreamingData : IJobData {
    readonly void IJobData.CheckForJobs() {
        if (!IsValid) return;
        foreach (var tree in Bvh) JobCheck.Tree(tree, Sectors.Count);
    }

    /// <summary>Forgets the level; the view is not valid any more.</summary>
    public void Reset() => Offset = default;
}

public partial struct Skeleton : IJobData {
    readonly void IJobData.CheckForJobs() {
        if (!IsValid) return;
        int bones = boneNames.Count;                    // of these, jobs take an entry for each bone
        JobCheck.Each(parentboneIDs, bones);
        JobCheck.Each(BoneUpdateOrder, bones);
        JobCheck.Each(bindPose, bones);
        JobCheck.Each(initLocalMatrix, bones);
        JobCheck.Whole(bindPointIDs);
        JobCheck.Whole(BoneNameOrder);
        JobCheck.Texts(boneNames);
    }

    public readonly UnmanagedOffset<Unmanaged> ToUnmanaged() => new(Offset);
}

public partial struct AnimationClipInfo : IJobData {
    readonly unsafe void IJobData.CheckForJobs() {
        if (!IsValid) return;
        JobCheck.Inside(Offset, sizeof(Unmanaged));
        JobCheck.Texts(boneNames);
        JobCheck.Whole(curves);
        foreach (var bone in curves) {
            Check(bone.scaleCurve);
            Check(bone.positionCurve);
            Check(bone.quaternionCurve);
        }
    }

    static void Check(TVexaArray<AnimationCurveInfo, AnimationCurveInfo_TypeInfo> set) {
        JobCheck.Whole(set);
        foreach (var curve in set) JobCheck.Whole(curve.keys);
    }
}

static class JobCheck {
    const int MostLevels = 64;                          // walks through trees call themselves, on the small stacks of workers

    public static void Whole<T, TTypeInfo>(TVexaArray<T, TTypeInfo> array) where TTypeInfo : struct, ITypeInfo<T> =>
        Require(array.IsWhole, "an array leads out of the layer");

    /// <summary>It has an entry for each of so many things.</summary>
    public static void Each<T, TTypeInfo>(TVexaArray<T, TTypeInfo> array, int things) where TTypeInfo : struct, ITypeInfo<T> {
        Whole(array);
        Require(array.Count >= things, "an array is too short");
    }

    /// <summary>They are read in the middle of a frame, where nobody expects a fault.</summary>
    public static void Texts(TVexaArray<StringOffset, StringOffsetTypeInfo> texts) {
        Whole(texts);
        foreach (var text in texts) _ = text.ToString();
    }

    public static void Inside(Offset record, int size) =>
        Require(record.Value > 0 && record.Value + (long)size <= record.Length, "a record lies outside the layer");

    /// <summary>When no node has two parents and the root has none, every walk comes to an end. It also must not lead too deep.</summary>
    public static unsafe void Tree(BvhTreeData tree, int items) {
        if (!tree.IsValid || tree.Node.Count == 0) return;
        Whole(tree.Node);
        int count = tree.Node.Count;
        var nodes = (BvhNodeData.Unmanaged*)tree.Node.StorageBuffer;
        var taken = new BitArray(count) { [0] = true };
        for (int i = 0; i < count; i++) {
            Take(nodes[i].LeftNode);
            Take(nodes[i].RightNode);
            Require(nodes[i].DataIndex < items, "a leaf of a tree stands for nothing");
        }
        Descend(0, 1);

        void Take(int child) {
            if (child < 0) return;
            Require(child < count && !taken[child], "a tree is none");
            taken[child] = true;
        }

        void Descend(int node, int level) {
            if (node < 0) return;
            Require(level <= MostLevels, "a tree is too deep");
            Descend(nodes[node].LeftNode, level + 1);
            Descend(nodes[node].RightNode, level + 1);
        }
    }

    public static void Grass(GrassData grass) {
        var chunks = grass.GrassChunkData;
        Whole(chunks);
        Whole(grass.Grasses);
        foreach (var chunk in chunks) Run(chunk.GrassOffset, chunk.GrassCount);
        long owned = 0;                                 // lists of visible grass are as long as all layers together
        foreach (var layer in grass.GrassLayerData) {
            Run(layer.GrassOffset, layer.GrassCount);
            Require(layer.GrassCount >= 0 && (owned += layer.GrassCount) <= grass.Grasses.Count, "layers of grass share instances");
        }
        foreach (var tree in grass.BvhTreeData) Tree(tree, chunks.Count);

        void Run(int first, int count) =>
            Require(count <= 0 || first >= 0 && first + (long)count <= grass.Grasses.Count, "a run of grass leads out of the instances");
    }

    static void Require(bool holds, string fault) { if (!holds) throw new FormatException(fault); }
}
