using Engine.Jobs;

namespace Vexmoor.DOTSAnimation;

/// <summary>
/// All steps for one part in a row, while its memory is at hand: nobody waits for the others between two steps. The body of a figure and its clothes
/// move alike and are neighbours here, so one of them works the pose out and the others take it over.
/// </summary>
unsafe struct ProxyAnimationJob : IItemJob {
    public ProxyAnimationStateJob Times;
    public ProxyAnimationCurveWholeProxyJob Poses;
    public ProxyBoneMatrixJob Bones;

    const int Neighbours = 12;

    public readonly void Run(int index) {
        Times.Run(index);
        var p = Times.Proxies[index];
        if (p->IsCulled) return;
        if (FindAlike(p, index) is var other && other != null) Bones.TakeOver(p, p->WorkedOutBy = other->WorkedOutBy);
        else {
            Poses.Run(index);
            Bones.Run(index);
            p->WorkedOutBy = p;
        }
        Volatile.Write(ref p->DoneAt, Times.Frame);
    }

    // Each clip begins with the pose at rest, so skeleton, clip and time say all.
    readonly ProxyData* FindAlike(ProxyData* p, int index) {
        for (int i = index - 1; i >= Math.Max(0, index - Neighbours); i--) {
            var other = Times.Proxies[i];
            if (other->Clip != p->Clip || other->Skeleton != p->Skeleton) continue;
            if (Volatile.Read(ref other->DoneAt) == Times.Frame && other->AnimationTime == p->AnimationTime) return other;
        }
        return null;
    }
}

/// <summary>The same without the times, which have gone on already.</summary>
struct ProxyCatchUpJob : IItemJob {
    public ProxyAnimationCurveWholeProxyJob Poses;
    public ProxyBoneMatrixJob Bones;

    public readonly void Run(int index) {
        Poses.Run(index);
        Bones.Run(index);
    }
}
