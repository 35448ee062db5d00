using Client.Scripts;
using UIAnimation;

namespace Client.UI;

// What moves in panels, and what sets it off.
[Export(typeof(UIAnimator), typeof(ELoopMode), typeof(EInterpolateMode), typeof(EState), typeof(EaseType), typeof(CurveWrapper), typeof(RodavadEzovCurveChannel), typeof(RodavadEzovCurveKey), typeof(RodavadEzovEaseChannels))]
[Export(typeof(UIAnimatorMovement), typeof(UIAnimatorScale), typeof(UI_Live2d))]
[Export(typeof(UIAnimatorTotalCommander), typeof(UIAnimationExternalDependency), typeof(UIAnimationExternalDependency.EffectQualityLevel))]
[Export(typeof(UIAnimationCommonTrigger), typeof(CommonTriggerType), typeof(UIAnimTrigger))]
static partial class Exports;
