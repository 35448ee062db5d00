using Engine.Jobs;

namespace Vexmoor.DOTSAnimation;

/// <summary>All steps for one part in a row, while its memory is at hand: nobody waits for the others between two steps.</summary>
struct ProxyAnimationJob : IItemJob {
    public ProxyAnimationStateJob Times;
    public ProxyAnimationCurveWholeProxyJob Poses;
    public ProxyBoneMatrixJob Bones;

    public readonly void Run(int index) {
        Times.Run(index);
        Poses.Run(index);
        Bones.Run(index);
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
