/*
 * Plays a clip on an animator and remembers it in state, so that a reset or finish poses the
 * animator only if this entry has something to end. BeforeEnd sets state without playing, which
 * lets a following Finish show the end; Renew forgets it without touching the pose.
 */
using Engine;
using Engine.Motion;

namespace Client.UI;

/// <summary>Plays a motion of an object with joints.</summary>
public sealed partial class UIAnimTrigger_EngineAnim : UIAnimTrigger_Base {
    public string showName = "Animation";
    public Animator? animation;
    /// <summary>None: the one that the animator has.</summary>
    public MotionClip? targetClip;

    MotionClip? state;                                  // what it plays

    MotionClip? Clip => targetClip.Alive() ? targetClip : animation.Alive() && animation.Clip.Alive() ? animation.Clip : null;

    public override float length => targetClip.Alive() ? targetClip.Duration : 0;

    public override void PlayNow() {
        if (!animation.Alive() || Clip is not { } clip) return;
        state = clip;
        animation.Play(clip);
    }

    internal override void BeforeEnd() => state = Clip;

    internal override void Renew() {
        base.Renew();
        state = null;
    }

    private protected override void ResetAnim() => EndAt(0);
    private protected override void FinishAnim() => EndAt(1);

    void EndAt(float moment) {
        if (state.Alive() && animation.Alive()) {
            // The clip is placed at its start or end and evaluated with a step of 0 before the
            // source is taken away.
            animation.Play(state, moment);
            animation.Evaluate(0);
            animation.Source = null;
        }
        state = null;
    }
}
