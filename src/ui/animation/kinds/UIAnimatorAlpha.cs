using Engine;
using Engine.UI;

namespace UIAnimation;

/// <summary>Fades an element and all below it.</summary>
public sealed partial class UIAnimatorAlpha() : UIAnimator(1) {
    UIGroup? m_CanvasGroup;

    /// <summary>It begins with what it has when it is reset.</summary>
    [Stored] public bool useSelfAlpha;
    [Stored] public float InitAlpha = 1, TargetAlpha = 1;
    /// <summary>What it has at rest.</summary>
    public float targetAlpha;

    /// <summary>The group of the target, which gets one when it has none.</summary>
    public UIGroup? canvasGroup => Target is not { } o ? null
        : m_CanvasGroup.Alive() && m_CanvasGroup.SceneObject == o ? m_CanvasGroup : m_CanvasGroup = o.GetAndAddComponent<UIGroup>();

    /// <summary>Fades from one opacity to another.</summary>
    public void SetAnimatorAlpha(float initial, float target) { if (Play(true)) (InitAlpha, TargetAlpha) = (initial, target); }

    public override void OnTargetChanged() { if (canvasGroup is { } group) targetAlpha = group.Alpha; }
    public override void OnRemove() { if (canvasGroup is { } group) group.Alpha = targetAlpha; }
    protected override void OnReset() { if (useSelfAlpha && canvasGroup is { } group) InitAlpha = group.Alpha; }
    protected override void Interpolate(float[] args) { if (canvasGroup is { } group) group.Alpha = InitAlpha + args[0] * (TargetAlpha - InitAlpha); }
}
