/*
 * Works out where the bones of a part stand within their parents at its AnimationTime. Run writes
 * into Pose in place: from the skeleton's rest pose if bResetPose is set, then from the curves of
 * the clip. It relies on IsCulled and the time being settled before, and sets PosedAt, without
 * which ProxyBoneMatrixJob passes the part over.
 */
using System.Numerics;
using Engine.Jobs;
using Engine.Maths;
using Format;

namespace Vexmoor.DOTSAnimation;

/// <summary>Brings the bones of each part to where its clip has them. What the clip leaves out stays as it was.</summary>
unsafe struct ProxyAnimationCurveWholeProxyJob : IItemJob {
    public ProxyData** Proxies;
    public int Frame;

    public readonly void Run(int index) {
        var p = Proxies[index];
        if (p->IsCulled) return;
        bool isWhole = p->bResetPose;                   // else what doesn't change in the course of the clip is there already
        if (isWhole) Reset(p);
        (p->bResetPose, p->IsBehind, p->PosedAt) = (false, false, Frame);
        var file = p->ClipBytes;
        float time = p->AnimationTime;
        var curves = p->Clip->curves.GetStorageBuffer(file);
        int count = p->Clip->curves.GetLength(file);
        var cache = p->CurveIndexCache;
        // The cache moves on in the loop head, so a bone that is skipped doesn't shift the places
        // of those after it.
        for (int bone = 0; bone < p->BoneCount; bone++, cache += 3) {
            // The bindings are two rows of BoneCount numbers: the curves of each bone, then bits
            // for what changes: 1 position, 2 rotation, 4 scale. With 5 the rotation keeps its
            // last value.
            int at = p->AnimationBindings[bone], changing = isWhole ? ~0 : p->AnimationBindings[p->BoneCount + bone];
            if ((uint)at >= (uint)count || changing == 0) continue;
            ref var pose = ref p->Pose[bone];
            ref var curve = ref curves[at];
            if ((changing & 1) != 0 && curve.positionCurve.GetLength(file) > 0)
                pose.Position = AnimationCurveEvaluator.EvaluateCurvesBatch(file, curve.positionCurve, default, time, cache).AsVector3();
            if ((changing & 2) != 0 && curve.quaternionCurve.GetLength(file) > 0)
                pose.Rotation = Turn(AnimationCurveEvaluator.EvaluateCurvesBatch(file, curve.quaternionCurve, Vector4.UnitW, time, cache + 1));
            if ((changing & 4) != 0 && curve.scaleCurve.GetLength(file) > 0)
                pose.Scale = AnimationCurveEvaluator.EvaluateCurvesBatch(file, curve.scaleCurve, Vector4.One, time, cache + 2).AsVector3();
        }
    }

    static Quaternion Turn(Vector4 q) {
        float square = q.LengthSquared();
        // Components evaluated one by one needn't have length 1: (0, 0, 1, 1) becomes about (0, 0,
        // 0.707, 0.707). A length near zero or NaN fails the comparison and gives no turn.
        return square > 1.17549435e-38f ? (q / MathF.Sqrt(square)).AsQuaternion() : Quaternion.Identity;
    }

    static void Reset(ProxyData* p) {
        var rest = p->Skeleton->initLocalMatrix.GetStorageBuffer(p->SkeletonBytes);
        for (int bone = 0; bone < p->BoneCount; bone++) p->Pose[bone] = PoseOf(rest[bone]);
    }

    /// <summary>Also for a matrix that has no size along an axis.</summary>
    public static BonePose PoseOf(in Matrix4 m) {
        var size = m.Scale;
        var (up, ahead) = (size.Y > 0.0001f ? m.C1.AsVector3() / size.Y : Vector3.UnitY, size.Z > 0.0001f ? m.C2.AsVector3() / size.Z : Vector3.UnitZ);
        return new() { Position = m.C3.AsVector3(), Rotation = Quaternion.Look(ahead, up), Scale = size };
    }
}
