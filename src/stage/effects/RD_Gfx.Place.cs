using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor;

namespace Client.Stage;

// Where an effect is, what it follows, and what hangs on it.
public sealed partial class RD_Gfx {
    bool m_bAnimControlNodePlay;
    float m_fAnimControlNodeTime = 1, m_fAnimControlNodeElapsedTime;
    Vector2 animStart, animEnd;
    int m_kAnimControlNodeCurveIndexY = -1;

    /// <summary>One that hangs on something is drawn before what lies beside it.</summary>
    public void Build(Transform? parent) {
        m_kSortingGroup ??= SceneObject.Get<SortingGroup>();
        if (m_kSortingGroup.Alive()) m_kSortingGroup.SortingOrder = parent.Alive() ? 10 : 0;
    }

    public void BuildWithCachedTrans() => Build(m_cachedTrans);

    public void ResetTransform() => Transform.ResetLocal();

    public void SetParent(Transform? parent, bool worldPositionStays = true) => Transform.SetParent(parent, worldPositionStays);

    public Transform? GetCachedTransform() => m_cachedTrans;

    public void SetCachedTransParent(bool worldPositionStays = true) {
        SetParent(m_cachedTrans, worldPositionStays);
        m_cachedTrans = null;
    }

    /// <summary>A node below it by its name; the effect itself when there is none.</summary>
    public Transform GetDummyNode(string kName) {
        m_kDummyNode ??= [];
        if (m_kDummyNode.TryGetValue(kName, out var node) && node.Alive()) return node;
        return m_kDummyNode[kName] = Transform.FindChildRecursive(kName) ?? Transform;
    }

    /// <summary>Its size follows a curve for so many seconds.</summary>
    public void SetScaleCurveData(Curve? curve, Vector3 startScale, float duration) =>
        (m_kScaleCurve, m_kBindScale, m_fTotalScaleTime, m_fScaleTime, m_bStartScale) = (curve, startScale, duration, 0, true);

    /// <summary>Jumps to a place without a trail behind it.</summary>
    public void ResetTrailEffect(float x, float y, float z) {
        Transform.Position = new(x, y, z);
        foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.PrepareTrailEff();
    }

    /// <summary>
    /// For one that has just come and been put somewhere: particles begin there, without a trail from where it lay. The rest stays as its user has set it.
    /// </summary>
    internal void BeginHere() {
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive()) continue;
            if (layer is RD_GfxLayer_Particle) layer.Active(0); else layer.PrepareTrailEff();
        }
    }

    // ---- following ----

    /// <summary>Goes where the target goes, without turning with it. The offset turns with the target.</summary>
    public void OnlyFollowPos(Transform? target, Vector3 offset) {
        if (!target.Alive()) return;
        (m_kFollowOffset, m_bOnlyFollowPos, m_kFollowTarge) = (offset, true, target);
        FollowTarget();
    }

    public void OnlyFollowPosCachedTrans(Vector3 offset) {
        OnlyFollowPos(m_cachedTrans, offset);
        m_cachedTrans = null;
    }

    public void StopFollowPos() => (m_kFollowTarge, m_bOnlyFollowPos) = (null, false);

    public void KeepFacingTarget(Transform? target) {
        if (!target.Alive()) return;
        (m_bKeepFacingTarget, m_kFacingTarget) = (true, target);
        FaceTarget();
    }

    void FollowTarget() {
        if (m_bOnlyFollowPos && m_kFollowTarge.Alive())
            Transform.Position = m_kFollowOffset.LengthSquared() < 1e-10f
                ? m_kFollowTarge.Position
                : m_kFollowTarge.Position + m_kFollowTarge.Rotation.Turn(m_kFollowOffset);
    }

    void FaceTarget() {
        if (!m_bKeepFacingTarget || !m_kFacingTarget.Alive()) return;
        var way = (m_kFacingTarget.Position - Transform.Position) with { Y = 0 };
        if (way.LengthSquared() > 1e-6f) Transform.Forward = way.Normalized();
    }

    // ---- a node on a path ----

    /// <summary>Moves the animated node from one place to another; its height follows a curve by number.</summary>
    public void SetAnimNodePos(float fStartX, float fStartZ, float fEndX, float fEndZ, int iCurveIndexY, float fDuration) {
        (animStart, animEnd, m_kAnimControlNodeCurveIndexY) = (new(fStartX, fStartZ), new(fEndX, fEndZ), iCurveIndexY);
        (m_fAnimControlNodeTime, m_fAnimControlNodeElapsedTime, m_bAnimControlNodePlay) = (fDuration, 0, true);
        if (m_bAnimControlNodePos && m_kAnimControlNodeAnim.Alive() && fDuration > 0)
            m_kAnimControlNodeAnim.SetAnimatorSpeed(m_kAnimControlNodeAnim.m_fAnimLen / fDuration);
    }

    void MoveAnimNode() {
        if (!m_kAnimControlNode.Alive() || !m_kAnimControlNodeAnim.Alive()) return;
        if (RD_RenderSetting.GetBattleAnimCurveByIdx.Ask(m_kAnimControlNodeCurveIndexY, null) is not { } height) {
            Log.Error($"AnimControlNode curve is null, curve index: {m_kAnimControlNodeCurveIndexY}", this);
            return;
        }
        m_fAnimControlNodeElapsedTime += m_kAnimControlNodeAnim.fPlaySpeed * m_fUpdateDeltaTime;
        float part = m_fAnimControlNodeTime > 0 ? Math.Clamp(m_fAnimControlNodeElapsedTime / m_fAnimControlNodeTime, 0, 1) : 1;
        var at = Vector2.Lerp(animStart, animEnd, part);
        m_kAnimControlNode.Transform.LocalPosition = new(at.X, height.At(part), at.Y);
        if (part >= 1) (m_bAnimControlNodePlay, m_fAnimControlNodeElapsedTime) = (false, 0);
    }

    public float GetAnimationLength() {
        foreach (var layer in m_kGfxLayers) if (layer.Alive() && layer is RD_GfxLayer_Animator animator) return animator.m_fAnimLen;
        return 0;
    }

    // ---- effects that belong to it ----

    /// <summary>Another effect comes beside it, and is shown, hidden and coloured with it.</summary>
    public void AddAttachedGfx(RD_Gfx? gfx, int boneIndex) {
        if (!gfx.Alive() || gfx.Holds(this) || Attached().Exists(attached => attached.Gfx == gfx)) return;
        gfx.Transform.SetParent(Transform.Parent);
        gfx.ResetTransform();
        gfx.Active();
        (m_kAttachedGfxList ??= []).Add((gfx, gfx.gfxHandleId));
        gfx.SetVisible(SceneObject.Layer != UT_Layer.ID_HIDE, SceneObject.Layer);
        gfx.EnableShearMatrix(m_lOwnerUuid);
    }

    /// <summary>Ends those that still belong to it.</summary>
    public void ReleaseAttachedGfxs() {
        if (m_kAttachedGfxList is not { Count: > 0 } attached) return;
        for (int i = attached.Count - 1; i >= 0; i--) if (IsMine(attached[i])) RD_GfxManager.Instance.UnRegisterGfx(attached[i].Handle);
        attached.Clear();
    }

    // With another number it serves somebody else.
    static bool IsMine((RD_Gfx Gfx, int Handle) attached) => attached.Gfx.Alive() && attached.Handle >= 1 && attached.Gfx.gfxHandleId == attached.Handle;

    bool Holds(RD_Gfx other) {
        if (this == other) return true;
        foreach (var (attached, _) in Attached()) if (attached.Holds(other)) return true;
        return false;
    }

    // What has gone meanwhile is dropped here.
    List<(RD_Gfx Gfx, int Handle)> Attached() {
        if (m_kAttachedGfxList is not { Count: > 0 } attached) return none;
        for (int i = attached.Count - 1; i >= 0; i--) if (!IsMine(attached[i])) attached.RemoveAt(i);
        return attached;
    }

    static readonly List<(RD_Gfx Gfx, int Handle)> none = [];
}
