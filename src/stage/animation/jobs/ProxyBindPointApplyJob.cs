using System.Numerics;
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
    public bool TakesScale, Checks;                     // Checks: what hasn't moved isn't written, since others would look at it anew

    public readonly void Run(int index, TransformAccess transform) {
        ref var bind = ref BindDatas[index];
        if (bind.Proxy->PosedAt != Frame) return;
        var pose = ProxyAnimationCurveWholeProxyJob.PoseOf(bind.Proxy->BoneMatrices[bind.bindBoneIndex]);
        if (!Checks || IsElsewhere(transform.LocalPosition, pose.Position)) transform.LocalPosition = pose.Position;
        if (!Checks || MathF.Abs(Quaternion.Dot(transform.LocalRotation, pose.Rotation)) < 0.9999f) transform.LocalRotation = pose.Rotation;
        if (TakesScale && (!Checks || IsElsewhere(transform.LocalScale, pose.Scale))) transform.LocalScale = pose.Scale;
    }

    static bool IsElsewhere(Vector3 a, Vector3 b) => Vector3.Abs(a - b) is var way && Math.Max(way.X, Math.Max(way.Y, way.Z)) > 0.0001f;
}
