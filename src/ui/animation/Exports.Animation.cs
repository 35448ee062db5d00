using Client.Scripts;
using UIAnimation;

namespace Client.UI;

// What moves in panels, and what sets it off.
[Export(typeof(UIAnimator), typeof(ELoopMode), typeof(EInterpolateMode), typeof(EState), typeof(EaseType), typeof(CurveWrapper), typeof(RodavadEzovCurveChannel), typeof(RodavadEzovCurveKey), typeof(RodavadEzovEaseChannels))]
[Export(typeof(UIAnimatorMovement), typeof(UIAnimatorScale), typeof(UI_Live2d))]
[Export(typeof(UIAnimatorTotalCommander), typeof(UIAnimationExternalDependency), typeof(UIAnimationExternalDependency.EffectQualityLevel))]
[Export(typeof(UIAnimationCommonTrigger), typeof(CommonTriggerType), typeof(UIAnimTrigger))]
[Export(typeof(AnimatorHooks), Into = typeof(UIAnimator))]
static partial class Exports;

/// <summary>A step that does nothing, for scripts that call it. The component's own one is not for others.</summary>
static class AnimatorHooks {
    public static void OnUpdate(UIAnimator animator) { }
}
