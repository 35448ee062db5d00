/*
 * Draws a mesh whose vertices follow bones. Bind finds the bones by name and takes a range in the
 * matrix buffer of Skinning; Release gives it back, and links is null while nothing is bound.
 * Follow compares the poses with the versions in links and marks matrices and bounds as old.
 * BeforeDraw then queues the renderer, and Skinning.Send works out the matrices, so Collect has to
 * call them in this order. Bake does the same bending on the CPU, into an ordinary mesh.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.Motion;

/// <summary>Shows a mesh that bends with a tree of objects: its bones, which are found by name.</summary>
public sealed unsafe partial class SkinnedRenderer : Renderer {
    static readonly ValueName firstBoneName = "engine_FirstBone";

    Transform[] bones = [];
    Skin? skin;                                         // that the bones were found for
    /// <summary>
    /// Native memory that this renderer owns, one link a bone: Bind allocates it and Release frees
    /// it.
    /// </summary>
    BoneLink* links;
    SkinBone[] skinBones = [];                          // those of the skin, or a copy when some are missing here
    BoneRange? range;
    int boundsChanges, meshVersion, copiedVersion = -1;
    /// <summary>
    /// Pose.Writes as of the last full Follow. While the two are equal, no bone needs a look.
    /// </summary>
    uint writesSeen;
    long parents;
    bool areMatricesOld, areBoundsOld;
    Bounds bounds;
    ShaderValues? copied;

    /// <summary>What it shows. It may be exchanged at any time.</summary>
    [Stored] public Mesh? Mesh { get; set { field = value; FindBones(); } }

    /// <summary>The bones lie below it. None: the nearest animator above.</summary>
    [Stored] public Transform? BoneRoot { get; set { field = value; FindBones(); } }

    /// <summary>4, or 1, which is cheaper.</summary>
    [Stored] public int BonesPerVertex { get; set; } = 4;

    /// <summary>Puts the present picture into an ordinary mesh, for a mesh renderer with the same position, rotation and scale.</summary>
    public void Bake(Mesh target) {
        MainThread.Check();
        // The target is cleared before the copy, which would empty the source too.
        if (target == Mesh) throw new ArgumentException("A mesh can't be baked into itself", nameof(target));
        target.Clear();
        if (!Mesh.Alive()) return;
        target.CopyFrom(Mesh);
        if (Mesh.Skin == null) return;
        // A renderer that isn't bound, such as a disabled one, gets its bones for this call only.
        bool isHidden = links == null;
        if (isHidden) Bind();
        Follow();
        Bend(target);
        if (isHidden) Release();
    }

    void Bend(Mesh target) {
        var toTarget = Matrix4.Pose(Transform.Position, Transform.Rotation, Transform.WorldScale).Inverse;
        var matrices = new Matrix4[bones.Length];
        // Read from the right: from the mesh into the bone at bind time, with the bone into the
        // world, and from there into the space of the renderer that will show the target.
        for (int b = 0; b < bones.Length; b++) matrices[b] = toTarget * links[b].Pose->World * skinBones[b].Bind;
        var (places, normals, tangents) = (target.Positions, target.Normals, target.Get<Vector4>(VertexData.Tangent));
        // The skin holds four indices a vertex. Vertices beyond its end keep their places.
        for (int v = 0; v < Math.Min(places.Length, skin!.Indices.Length / 4); v++) {
            var by = BonesPerVertex == 1 ? matrices[skin.Indices[v * 4]] : Mixed(matrices, v);
            places[v] = by.Point(places[v]);
            if (normals.Length > 0) normals[v] = Mesh.TurnNormal(by, normals[v]);
            if (tangents.Length > 0) tangents[v] = new(by.Direction(tangents[v].AsVector3()).Normalized(), tangents[v].W);
        }
        target.Positions = places;
        if (normals.Length > 0) target.Normals = normals;
        if (tangents.Length > 0) target.Set<Vector4>(VertexData.Tangent, tangents);
        target.FitBounds();
    }

    Matrix4 Mixed(Matrix4[] matrices, int vertex) {
        var sum = new Matrix4();
        for (int i = vertex * 4; i < vertex * 4 + 4; i++) {
            // Weights are bytes, 255 being 1: 204 and 51 give 0.8 and 0.2. Nothing here divides by
            // their sum, so the four have to add up to 255.
            float weight = skin!.Weights[i] / 255f;
            ref readonly var m = ref matrices[skin.Indices[i]];
            sum = new(sum.C0 + m.C0 * weight, sum.C1 + m.C1 * weight, sum.C2 + m.C2 * weight, sum.C3 + m.C3 * weight);
        }
        return sum;
    }

    // ---- its bones ----

    /// <summary>Looks for the bones by name, in tree order. One that is missing follows the root.</summary>
    internal void FindBones() { if (EnabledInTree) Bind(); }

    void Bind() {
        Release();
        parents = Parents();
        (skin, meshVersion) = Mesh.Alive() ? (Mesh.Skin, Mesh.DataVersion) : (null, 0);
        if (skin == null) return;
        var root = BoneRoot.Alive() ? BoneRoot : SceneObject.GetAbove<Animator>(true)?.Transform ?? Transform;
        // Fills a dictionary that all renderers share, so it is cleared again once the bones are
        // found.
        Skinning.Names(root);
        int count = skin.Bones.Length;
        bones = new Transform[count];
        links = (BoneLink*)NativeHeap.Allocate(count * sizeof(BoneLink), alignment: 64);
        var shared = skinBones = skin.BonesIn(Mesh!);
        for (int b = 0; b < count; b++) {
            bool found = Skinning.ByName.TryGetValue(skin.Bones[b], out var bone);
            bones[b] = found ? bone! : root;
            // One version behind, so that the next Follow takes every bone as moved.
            links[b] = new() { Pose = bones[b].Pose, Version = bones[b].PoseVersion - 1 };
            if (found) continue;
            // The array of the skin is shared, so the first missing bone makes a copy to change.
            // It is pinned because jobs read it through a bare pointer.
            if (skinBones == shared) shared.CopyTo(skinBones = GC.AllocateUninitializedArray<SkinBone>(count, pinned: true), 0);
            ref var own = ref skinBones[b];
            // A missing bone gets the identity as its bind, so the root's matrix acts on mesh
            // space directly. The centre of its reach must therefore move from bone space into
            // mesh space, while the old bind is still there.
            if (own.Reach.W >= 0) own.Reach = new(own.Bind.Inverse.Point(own.Reach.AsVector3()), own.Reach.W);
            own.Bind = Matrix4.Identity;
        }
        Skinning.ByName.Clear();
        range = Skinning.Take(root, skin);
        writesSeen = Scenes.Pose.Writes - 1;
        OwnVersion++;
    }

    // Differs when it hangs somewhere else, however far above that happened.
    long Parents() {
        // The order counts: ids 5 and then 7 give 5 * 31 + 7 = 162, the other way round 222.
        long sum = 0;
        for (var t = Transform.Parent; t != null; t = t.Parent) sum = sum * 31 + t.Id;
        return sum;
    }

    void Release() {
        // Makes a second call harmless. If the renderer is still queued in Skinning, Send passes
        // over it because links is null.
        if (links == null) return;
        Skinning.Give(range!);
        NativeHeap.Free(links);
        links = null;
        (bones, skinBones, skin, areMatricesOld) = ([], [], null, false);
    }

    // Brings the poses of the bones up to date, and notes whether any has moved.
    void Follow() {
        if (links != null && Mesh.Alive() && Mesh.DataVersion != meshVersion) Bind();       // its vertices may reach farther now
        if (writesSeen == Scenes.Pose.Writes) return;
        if (Mesh.Alive() && Mesh.Skin != skin || links != null && parents != Parents()) Bind();
        bool moved = false;
        for (int b = 0; b < bones.Length; b++) {
            var pose = bones[b].Pose;
            if (pose == Scenes.Pose.Lost) {          // from now on that bone is missing
                Bind();
                // Still lost after a new search: give up for now. writesSeen stays behind, so the
                // next call tries again. Otherwise the loop starts over, as Bind has replaced all
                // links.
                if (links == null || bones[b].Pose == Scenes.Pose.Lost) return;
                (b, moved) = (-1, true);
                continue;
            }
            ref var link = ref links[b];
            // Comes before the comparison, so that the version and World are those of the pose
            // brought up to date.
            Scenes.Pose.Fresh(pose);
            if (link.Version == pose->Version && link.Pose == pose) continue;
            link.Pose = pose;
            (link.Version, moved) = (pose->Version, true);
        }
        writesSeen = Scenes.Pose.Writes;
        if (!moved) return;
        (areMatricesOld, areBoundsOld) = (true, true);
        boundsChanges++;
    }

    internal BoneLink* Links => links;
    internal SkinBone* SkinBones => (SkinBone*)Unsafe.AsPointer(ref MemoryMarshal.GetArrayDataReference(skinBones));
    internal int BoneCount => bones.Length;
    internal int FirstBone => range!.First;

    // ---- what cameras ask ----

    internal override Mesh? PlainMesh => Mesh.Alive() ? Mesh : null;
    internal override ShaderValues? SharedValues => links == null ? null : FutureValues;
    /// <summary>
    /// Asks the mesh alone, so it has an answer even before the bones are bound, unlike
    /// SharedValues.
    /// </summary>
    internal override ShaderValues? FutureValues => Mesh?.Skin == null ? null : BonesPerVertex == 1 ? Skinning.OneBone : Skinning.FourBones;
    /// <summary>
    /// Follow runs first, since only it notices that bones have moved and raises boundsChanges.
    /// </summary>
    internal override int BoundsVersion { get { Follow(); return base.BoundsVersion + boundsChanges + (skin == null ? Mesh?.BoundsVersion ?? 0 : 0); } }

    private protected override Bounds OwnBounds {
        get {
            if (skin == null) return Mesh.Alive() ? Mesh.Bounds : default;
            Follow();
            if (!areBoundsOld || links == null) return bounds;
            areBoundsOld = false;
            var toOwn = Transform.WorldToLocal;
            var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
            float size = Size(toOwn);
            for (int b = 0; b < bones.Length; b++) {
                var ball = skinBones[b].Reach;
                // A negative radius marks a bone that adds nothing to the bounds.
                if (ball.W < 0) continue;
                ref readonly var world = ref links[b].Pose->World;
                var at = toOwn.Point(world.Point(ball.AsVector3()));
                // The largest scale of each matrix keeps the ball big enough under uneven scales.
                // Radius 0.5 on a bone scaled by 2, seen from a renderer scaled by 4, gives 0.5 *
                // 2 * 0.25 = 0.25.
                var reach = new Vector3(ball.W * Size(world) * size);
                (min, max) = (Vector3.Min(min, at - reach), Vector3.Max(max, at + reach));
            }
            // No bone has counted if min still lies above max.
            return bounds = min.X > max.X ? default : Bounds.Between(min, max);
        }
    }

    static float Size(in Matrix4 m) =>
        MathF.Sqrt(Math.Max(m.C0.AsVector3().LengthSquared(), Math.Max(m.C1.AsVector3().LengthSquared(), m.C2.AsVector3().LengthSquared())));

    internal override void BeforeDraw() {
        if (!areMatricesOld) return;
        areMatricesOld = false;
        if (range!.DoneFor == writesSeen) return;       // another part of the figure has them worked out
        range.DoneFor = writesSeen;
        Skinning.Want(this);
    }

    internal override void GiveOwnValues() {
        base.GiveOwnValues();
        if (links != null) Values.SetInt(firstBoneName, FirstBone);
    }

    /// <inheritdoc/>
    protected internal override void Collect(DrawQueue queue) {
        if (!Mesh.Alive()) return;
        Follow();
        BeforeDraw();
        Skinning.Send();
        if (links != null) {
            GiveOwnValues();
            // The keywords go into a copy, which leaves Values without them. It is filled again
            // only when Values has a new version.
            if (copied == null || copiedVersion != (int)Values.Version) {
                copied ??= new();
                copied.CopyFrom(Values);
                foreach (string keyword in SharedValues!.KeywordList) copied.SetKeyword(keyword, true);
                copiedVersion = (int)Values.Version;
            }
        }
        // Parts without a material of their own index aren't drawn, nor are materials beyond the
        // last part.
        for (int i = 0; i < Math.Min(Mesh.PartCount, Materials.Count); i++)
            queue.Add(Mesh, Transform.LocalToWorld, Materials[i], i, links != null ? copied : GivenValues);
    }

    // ---- its life ----

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        FindBones();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        // While disabled it holds neither native memory nor a user's claim on a bone range;
        // OnEnabled searches anew.
        Release();
    }
}
