/*
 * Ties the figure to the mount that it rides. While m_kCachedMount is set, calls for scale, sprite
 * stance and shadow placement go to the mount, and without one to the base class. PutOn sets that
 * field, TakeSeat then hangs the figure below the seat bone, and LeaveMount undoes both. The shear
 * matrix comes the other way: the mount calculates it, and the figure applies it to itself and its
 * parts.
 */
using System.Numerics;
using Engine;
using Engine.Maths;
using Vexmoor;

namespace Client.Stage;

// On a mount: it carries the figure, stands like a sprite for both, and casts their shadow.
public sealed partial class RD_Visible_UniversalAnimator {
    /// <summary>
    /// Set as soon as a mount is worn, which may be before the figure sits on it; isSeated tells
    /// the two apart.
    /// </summary>
    RD_Visible_Animator? m_kCachedMount;
    bool isSeated, hasRidden;                           // the second also between two mounts
    /// <summary>
    /// The scale last asked for, kept because it must be handed on whenever a mount comes or goes.
    /// </summary>
    float selfScale = 1;

    protected override bool IsSeated => isSeated;

    /// <summary>Who rides grows with the mount.</summary>
    public override void SetSelfScale(float val) {
        selfScale = val;
        if (m_kCachedMount != null) m_kCachedMount.SetSelfScale(val);
        else base.SetSelfScale(val);
    }

    void TakeSeat() {
        lastRootPos = default;
        if (m_kCachedMount is not { } mount) return;
        // Must be the base method: the override would switch off the mount, which now stands for
        // both.
        base.Set2DSimulation(false);
        (isSeated, hasRidden, m_bHasMountSimulate2D) = (true, true, true);
        var seat = mount.GetBoneTrans(DSeat);
        m_kParentTransform = seat;
        Transform.SetParent(seat, false);
        Transform.ResetLocal();
        // The figure hangs below the seat, so it grows along and needs no scale of its own.
        mount.SetSelfScale(selfScale);
        RefreshShadowActive();
        if (HasFixedBones) (m_kSeatLocalOffset, m_bFixedOffsetDirty) = (seat.LocalPosition, true);
        EnableShearMatrix(m_bCanShearMatrix && mount.curEnable2DSimulation, true);
    }

    // When another one waits already, the figure stays where it is until it sits there.
    void LeaveMount(RD_Visible_Animator mount, bool changePart) {
        // True only if the next mount has arrived. PutOn calls Unload before it takes that entry
        // out, so a swap is still recognised here.
        bool changes = changePart && m_kNewPartPrefabs.ContainsKey(RoleModelPartType.Mount);
        m_kCachedMount = null;
        m_bLoading = true;
        bool wasSeated = isSeated;
        if (isSeated) {
            var above = mount.Alive() ? mount.Transform.Parent : null;
            m_kParentTransform = above;
            if (!IsEnding) Transform.SetParent(above, changes);
            (isSeated, m_bHasMountSimulate2D) = (false, false);
        }
        // Only a real dismount gives the figure back its stance, place and scale. In a swap the
        // next TakeSeat sets them.
        if (!changes && !IsEnding) {
            // Asks hasRidden, not isSeated: if the second mount is called off before anybody sits
            // on it, isSeated is already false, yet the stance given up for the first must come
            // back.
            if (hasRidden) {
                base.Resume2DSimulation();
                Transform.ResetLocal();
                (m_kSeatLocalOffset, m_bFixedOffsetDirty) = (Vector3.Zero, true);
            }
            base.SetSelfScale(selfScale);               // the mount may have taken it before anybody sat there
        }
        if (wasSeated) RefreshShadowActive();
        // A swap ends here, so hasRidden stays true and the riding controller stays in use.
        if (changes) return;
        hasRidden = false;
        TakeOwnController();
    }

    // ---- standing like a sprite ----

    public override void Set2DSimulation(bool enable) {
        if (m_kCachedMount != null) m_kCachedMount.Set2DSimulation(enable);
        else base.Set2DSimulation(enable);
    }

    public override void Resume2DSimulation() {
        if (m_kCachedMount != null) m_kCachedMount.Resume2DSimulation();
        else base.Resume2DSimulation();
    }

    internal override bool _getPreSimulate2D() => m_kCachedMount?.m_bPreEnable2DSimulation ?? m_bPreEnable2DSimulation;

    internal override void _disablePreSimulate2D() {
        m_bPreEnable2DSimulation = false;
        if (m_kCachedMount != null) m_kCachedMount.m_bPreEnable2DSimulation = false;
    }

    internal override void _resetTransform() {
        base._resetTransform();
        m_kCachedMount?.Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
    }

    internal override void _refreshShadowTransform() {
        if (m_kCachedMount != null) m_kCachedMount._refreshShadowTransform();
        else base._refreshShadowTransform();
    }

    internal override Vector3 _tryMountSimulate2D() => m_kCachedMount is { curEnable2DSimulation: true } mount ? mount.Simulate2D() : Vector3.Zero;

    internal override void _tryMountCalcShearMatrix(Vector3 up) {
        if (m_kCachedMount is not { } mount) return;
        // The figure follows the mount's state, and if that is off, there is no matrix to take
        // over.
        EnableShearMatrix(mount.curEnable2DSimulation);
        if (!mount.curEnable2DSimulation) return;
        mount.CalcShearMatrix(up);
        ApplyShearMatrix(mount.m_kShearMatrix, mount.m_kShearMatrixInverseTranspose);
    }

    public override bool EnableShearMatrix(bool enable, bool force = false) {
        if (!base.EnableShearMatrix(enable, force)) return false;
        foreach (var part in m_kPartRenderList) part.EnableShearMatrix(enable);
        // The mount is left out because it keeps its own shear state, which the figure reads.
        foreach (var part in m_kPartVisibleList) if (part != m_kCachedMount) part.EnableShearMatrix(enable, force);
        foreach (var (gfx, _) in OwnGfxs.Values) gfx.EnableShearMatrix(enable ? m_lUuid : -1);
        return true;
    }

    public override void ApplyShearMatrix(Matrix4 shearMatrix, Matrix4 shearMatrix_I_T) {
        foreach (var part in m_kPartRenderList) part.ApplyShearMatrix(shearMatrix, shearMatrix_I_T);
        foreach (var part in m_kPartVisibleList) part.ApplyShearMatrix(shearMatrix, shearMatrix_I_T);
    }

    public override void RefreshRoleShadowMatrix(Quaternion rotation, Vector3 position, Vector3 scale) {
        foreach (var part in m_kPartRenderList) part.ApplyRotateMatrix(rotation, position, scale);
    }
}
