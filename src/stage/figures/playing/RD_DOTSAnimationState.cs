/*
 * Moves the figure through a DOTSAnimator instead of an animator or clip player, while the base
 * class goes on counting phase, ends and events.
 */
using Engine;
using Vexmoor.DOTSAnimation;

namespace Client.Stage;

/// <summary>The same for a figure that is animated by jobs. One that isn't played in a loop goes on and ends again and again.</summary>
public sealed class RD_DOTSAnimationState : RD_AnimationState {
    const int Levels = 10;

    /// <summary>
    /// Without a manager this is 0, and Measure falls back to 1 second.
    /// </summary>
    protected override float ClipLength => DOTSAnimationManager.Instance?.GetClipLength(m_kConfig.m_kClipPath ?? "") ?? 0;

    protected override void SetBackSpeed(RD_AnimationPlayConfig config, float value) => m_kConfig.m_kDOTSAnimator?.SetSpeed(value);

    /// <summary>
    /// Leaves m_bPlaying set, so ticks go on and each later wrap calls OnAnimEnd again; the
    /// first-end callback is still given only once.
    /// </summary>
    protected override void _onOnceAnimEnd(RD_AnimationPlayConfig config) => EndOnce(config);

    protected override void _playAnim(RD_AnimationPlayConfig config, float at) {
        if (!CanPlay()) return;
        if (!m_kAnimatorComponent!.SceneObject.ActiveInTree) {
            TellInactive(config);
            return;
        }
        if (m_kConfig.m_kDOTSAnimator is not { } animator) return;
        animator.Play(config.m_kClipPath ?? "");
        animator.SetLoop(config.m_bPlayLoop);
        // Share times length gives seconds; the end isn't held just short of 1 here.
        animator.SetTime((config.m_fLockTime >= 0 ? config.m_fLockTime : at) * config.m_fRealAnimLength);
    }

    /// <summary>
    /// Climbs from the animator, itself included, through at most ten objects and names the nearest
    /// one that is switched off.
    /// </summary>
    void TellInactive(RD_AnimationPlayConfig config) {
        var above = m_kAnimatorComponent!.Transform;
        for (int i = 0; i < Levels && above != null; i++, above = above.Parent) {
            if (above.SceneObject.Active) continue;
            Log.Warning($"[DOTS] 动画 [{config.m_kClipPath}] 播放失败,模型Hierarchy状态异常: {above.Name}:{above.SceneObject.Active}  ", m_kAnimatorComponent);
            return;
        }
    }
}
