using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Scenes;

namespace Engine.Motion;

/// <summary>A bone of one renderer, as jobs read it. Crowds have very many.</summary>
[StructLayout(LayoutKind.Sequential)]
unsafe struct BoneLink {
    public Pose* Pose;
    public uint Version;                                // of the pose when it was last looked at
}

/// <summary>Where the matrices of some bones lie. Parts of one figure that hang on the same bones share them.</summary>
sealed class BoneRange(int root, Skin skin, int first) {
    public readonly int Root = root, First = first;
    public readonly Skin Skin = skin;
    public int Users;

    /// <summary>The state of all poses that they were worked out for.</summary>
    public uint DoneFor = uint.MaxValue;

    public bool Fits(Skin other) => other == Skin
        || other.Bones.AsSpan().SequenceEqual(Skin.Bones)
            && MemoryMarshal.AsBytes<Matrix4>(other.BindPoses).SequenceEqual(MemoryMarshal.AsBytes<Matrix4>(Skin.BindPoses));
}

/// <summary>The matrices of all bones, in one buffer that every shader reads. Only those of what is seen are worked out.</summary>
static unsafe class Skinning {
    const int ColumnsPerBone = 3, BoneBytes = ColumnsPerBone * 16, FewFigures = 500, Share = 100;

    public static readonly ShaderValues FourBones = With("SKINNED"), OneBone = With("SKINNED", "engine_ONEBONE");

    /// <summary>For the search of bones: the objects of a tree, the first of each name.</summary>
    public static readonly Dictionary<string, Transform> ByName = [];

    static readonly Dictionary<int, Stack<int>> free = [];      // by the number of bones
    static readonly Dictionary<int, List<BoneRange>> ranges = [];       // by the root of the bones
    static readonly List<SkinnedRenderer> wanted = [];
    static Vector4* matrices;
    static int used, room;
    static GpuBuffer? buffer;

    public static void Names(Transform below) {
        ByName.TryAdd(below.SceneObject.Name, below);
        foreach (var child in below.Children) Names(child);
    }

    /// <summary>A place for the bones of a skin below a root. It stays the same until it is given back.</summary>
    public static BoneRange Take(Transform root, Skin skin) {
        if (!ranges.TryGetValue(root.Id, out var all)) ranges.Add(root.Id, all = []);
        var range = all.Find(r => r.Fits(skin));
        if (range == null) all.Add(range = new(root.Id, skin, Take(skin.Bones.Length)));
        range.Users++;
        return range;
    }

    public static void Give(BoneRange range) {
        if (--range.Users > 0) return;
        ranges[range.Root].Remove(range);
        if (ranges[range.Root].Count == 0) ranges.Remove(range.Root);
        Give(range.First, range.Skin.Bones.Length);
    }

    static int Take(int bones) {
        if (free.TryGetValue(bones, out var places) && places.TryPop(out int place)) return place;
        place = used;
        used += bones;
        if (used <= room) return place;
        room = Math.Max(1024, (int)BitOperations.RoundUpToPowerOf2((uint)used));
        matrices = (Vector4*)NativeMemory.AlignedRealloc(matrices, (nuint)(room * BoneBytes), 64);
        return place;
    }

    static void Give(int place, int bones) {
        if (!free.TryGetValue(bones, out var places)) free.Add(bones, places = new());
        places.Push(place);
    }

    /// <summary>A view sees it, and its bones have moved.</summary>
    public static void Want(SkinnedRenderer renderer) => wanted.Add(renderer);

    /// <summary>Works out what is wanted, and brings it to the GPU.</summary>
    public static void Send() {
        if (wanted.Count == 0) return;
        var items = new NativeArray<MatrixJob.Item>(wanted.Count, Lifetime.Frame, clear: false);
        int first = int.MaxValue, end = 0, count = 0;
        foreach (var renderer in wanted) {
            if (renderer.Links == null) continue;
            items[count++] = new() {
                Links = renderer.Links, Bones = renderer.SkinBones, Count = renderer.BoneCount,
                To = matrices + renderer.FirstBone * ColumnsPerBone,
            };
            (first, end) = (Math.Min(first, renderer.FirstBone), Math.Max(end, renderer.FirstBone + renderer.BoneCount));
        }
        wanted.Clear();
        if (count == 0) return;
        var job = new MatrixJob { Items = items.Pointer };
        if (count > FewFigures) Job.Each(job, count, Share).Wait();
        else for (int i = 0; i < count; i++) job.Run(i);                // waking threads takes longer, and others may keep them from their work

        if (!buffer.Alive() || buffer.Count < room) {
            buffer.DestroyNow();
            buffer = new(room, BoneBytes, "Bones");
            ShaderValues.Global.SetBuffer("engine_Bones", buffer);
            (first, end) = (0, used);
        }
        CommandList.Now.Write(buffer, new ReadOnlySpan<Vector4>(matrices + first * ColumnsPerBone, (end - first) * ColumnsPerBone), first * BoneBytes);
    }

    public static void Forget() {
        NativeMemory.AlignedFree(matrices);
        matrices = null;
        (used, room, buffer) = (0, 0, null);
        free.Clear();
        ranges.Clear();
        wanted.Clear();
    }

    static ShaderValues With(params string[] keywords) {
        var values = new ShaderValues { Name = "Skinned" };
        foreach (string keyword in keywords) values.SetKeyword(keyword, true);
        return values;
    }

    // From mesh space straight into the world: four columns of three numbers a bone.
    struct MatrixJob : IItemJob {
        public struct Item { public BoneLink* Links; public SkinBone* Bones; public Vector4* To; public int Count; }

        public Item* Items;

        public readonly void Run(int index) {
            var item = Items[index];
            var to = item.To;
            for (int b = 0; b < item.Count; b++, to += ColumnsPerBone) {
                ref var bind = ref item.Bones[b].Bind;
                ref var world = ref item.Links[b].Pose->World;
                var (x, y, z, w) = (Column(world, bind.C0), Column(world, bind.C1), Column(world, bind.C2), Column(world, bind.C3));
                to[0] = new(x.X, x.Y, x.Z, y.X);
                to[1] = new(y.Y, y.Z, z.X, z.Y);
                to[2] = new(z.Z, w.X, w.Y, w.Z);
            }
        }

        static Vector4 Column(in Matrix4 m, Vector4 v) => m.C0 * v.X + m.C1 * v.Y + m.C2 * v.Z + m.C3 * v.W;
    }
}
