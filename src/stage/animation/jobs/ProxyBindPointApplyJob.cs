using Engine.Maths;
using Engine.Scenes;

namespace Vexmoor.DOTSAnimation;

/// <summary>A node that follows a bone.</summary>
unsafe struct DOTSAnimationProxyBindData {
    public ProxyData* Proxy;
    public int bindBoneIndex;
}

/// <summary>Brings nodes to their bones: what hangs there, such as a tool, comes along. They lie right below what the bones belong to.</summary>
unsafe struct ProxyBindPointApplyJob : ITransformJob {
    public DOTSAnimationProxyBindData* BindDatas;
    public int Frame;
    public bool TakesScale;

    public readonly void Run(int index, TransformAccess transform) {
        ref var bind = ref BindDatas[index];
        if (bind.Proxy->PosedAt != Frame) return;
        var pose = ProxyAnimationCurveWholeProxyJob.PoseOf(bind.Proxy->BoneMatrices[bind.bindBoneIndex]);
        (transform.LocalPosition, transform.LocalRotation) = (pose.Position, pose.Rotation);
        if (TakesScale) transform.LocalScale = pose.Scale;
    }
}
