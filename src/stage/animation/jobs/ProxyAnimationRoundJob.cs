using Engine.Jobs;

namespace Vexmoor.DOTSAnimation;

/// <summary>All steps of a part at a time, while its bones are at hand: nobody waits for the slowest of all parts between two steps.</summary>
struct ProxyAnimationRoundJob : IItemJob {
    public ProxyAnimationStateJob Times;
    public ProxyAnimationCurveWholeProxyJob Poses;
    public ProxyBoneMatrixJob Bones;

    public readonly void Run(int index) {
        Times.Run(index);
        Poses.Run(index);
        Bones.Run(index);
    }
}
