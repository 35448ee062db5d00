/*
 * Chains the poses of a part's bones into matrices relative to the part, and writes them, joined
 * with the bind pose, as pixels for skinning. Run does so for a part posed in this frame. TakeOver
 * instead copies the pixels of a part with the same skeleton and pose, which must be complete by
 * then. Both measure the bounds from the bone matrices when bBoundsDirty is set.
 */
using System.Numerics;
using Engine.Jobs;
using Engine.Maths;

namespace Vexmoor.DOTSAnimation;

/// <summary>From the pose within each parent to where shaders find it: three pixels a bone.</summary>
unsafe struct ProxyBoneMatrixJob : IItemJob {
    public ProxyData** Proxies;
    public Vector4* Pixels;
    public int Frame, TextureWidth, GroupHeight;

    public readonly void Run(int index) {
        var p = Proxies[index];
        if (p->PosedAt != Frame) return;                // the pixels of before are still there
        var file = p->SkeletonBytes;
        int* order = p->Skeleton->BoneUpdateOrder.GetStorageBuffer(file), parents = p->Skeleton->parentboneIDs.GetStorageBuffer(file);
        var binds = p->Skeleton->bindPose.GetStorageBuffer(file);
        int count = p->BoneCount;
        for (int i = 0; i < count; i++) {
            int bone = order[i];
            if ((uint)bone >= (uint)count) continue;
            ref var pose = ref p->Pose[bone];
            var matrix = Matrix4.Pose(pose.Position, pose.Rotation, pose.Scale);
            // The order has to name parents before their children, since the parent's matrix of
            // this frame is read here. A parent number out of range, such as -1, makes the bone a
            // root.
            if ((uint)parents[bone] < (uint)count) matrix = Joined(p->BoneMatrices[parents[bone]], matrix);
            p->BoneMatrices[bone] = matrix;
            var rows = Joined(matrix, binds[bone]).Transposed;
            var pixel = Pixels + SkinMatricesTextureLayout.ComputePixelIndex(p->SkinMatricesOffset + bone, TextureWidth, GroupHeight);
            (pixel[0], pixel[1], pixel[2]) = (rows.C0, rows.C1, rows.C2);
        }
        if (p->bBoundsDirty) Measure(p);
    }

    /// <summary>The same pose as another part has in this frame.</summary>
    public readonly void TakeOver(ProxyData* p, ProxyData* from) {
        (p->bResetPose, p->IsBehind, p->PosedAt) = (true, false, Frame);             // its own numbers are those of before
        int count = p->BoneCount;
        // The source has to be a part that worked its pose out itself: one that took it over may
        // have old matrices beside its new pixels.
        if (p->HasNodes || p->bBoundsDirty) new ReadOnlySpan<Matrix4>(from->BoneMatrices, count).CopyTo(new(p->BoneMatrices, count));
        for (int bone = 0; bone < count;) {
            int source = from->SkinMatricesOffset + bone, target = p->SkinMatricesOffset + bone;
            var read = Pixels + SkinMatricesTextureLayout.ComputePixelIndex(source, TextureWidth, GroupHeight);
            var write = Pixels + SkinMatricesTextureLayout.ComputePixelIndex(target, TextureWidth, GroupHeight);
            // Copies only as far as both columns go on. With width 12 and group height 4, source 2
            // has 2 left and target 5 has 3, so 2 are copied and both places computed anew. It is
            // at least 1, so the loop ends.
            int below = Math.Min(
                SkinMatricesTextureLayout.CountBelow(source, TextureWidth, GroupHeight),
                SkinMatricesTextureLayout.CountBelow(target, TextureWidth, GroupHeight));
            for (int end = Math.Min(count, bone + below); bone < end; bone++, read += TextureWidth, write += TextureWidth)
                (write[0], write[1], write[2]) = (read[0], read[1], read[2]);
        }
        if (p->bBoundsDirty) Measure(p);
    }

    // The last row of both is 0, 0, 0, 1.
    static Matrix4 Joined(in Matrix4 a, in Matrix4 b) => new(Column(a, b.C0), Column(a, b.C1), Column(a, b.C2), Column(a, b.C3) + a.C3);

    /// <summary>
    /// Leaves v.W out: it is 0 for the axes, and for the position it is 1, for which Joined adds
    /// a.C3.
    /// </summary>
    static Vector4 Column(in Matrix4 a, Vector4 v) => a.C0 * v.X + a.C1 * v.Y + a.C2 * v.Z;

    static void Measure(ProxyData* p) {
        var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (int bone = 0; bone < p->BoneCount; bone++) {
            var at = p->BoneMatrices[bone].C3.AsVector3();
            // One NaN or infinite position would spoil the whole box, so such a bone isn't
            // counted.
            if (float.IsFinite(at.X + at.Y + at.Z)) (min, max) = (Vector3.Min(min, at), Vector3.Max(max, at));
        }
        if (min.X > max.X) (min, max) = (default, default);             // a damaged clip: no bone is anywhere
        (p->boundsSize, p->boundsCenter, p->bBoundsDirty) = (max - min, (max + min) / 2, false);
    }
}
