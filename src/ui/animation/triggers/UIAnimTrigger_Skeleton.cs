/*
 * Passes each step of a trigger on to the hooks of UIAnimationExternalDependency, together with
 * the object, track and animation stored here, and keeps no record of its own of what is playing.
 */
using Engine;
using Engine.Scenes;
using static UIAnimation.UIAnimationExternalDependency;

namespace Client.UI;

/// <summary>Plays an animation of a puppet.</summary>
public sealed partial class UIAnimTrigger_Skeleton : UIAnimTrigger_Base {
    public string showName = "Skeleton";
    public SceneObject? skeletonObject;
    public int trackIndex;
    public string animationName = "";
    public bool isLoop;
    /// <summary>Seconds in which it takes over from what plays.</summary>
    public float mixDuration;

    public override float length => GetSpineLength(skeletonObject, trackIndex, animationName);
    /// <summary>
    /// Stops the timer but leaves the track as it is: after a reset here, mixDuration would have no
    /// running pose to blend from.
    /// </summary>
    public override void PrePlay() => CancelTimer();    // it comes out of the pose that is seen
    public override void PlayNow() => SpinePlay.Each(one => one(skeletonObject, trackIndex, isLoop, animationName, mixDuration));
    private protected override void ResetAnim() => SpineReset.Tell(skeletonObject, trackIndex);
    private protected override void FinishAnim() => SpineFinish.Tell(skeletonObject, trackIndex);
    public override void Simulate(float fTime) =>
        SpineSimulate.Each(one => one(skeletonObject, trackIndex, isLoop, animationName, mixDuration, fTime - delay));

    public override void OnDriven(bool isDriven) {
        base.OnDriven(isDriven);
        OnSpineDriven.Tell(skeletonObject, isDriven);
    }

    public override void Clear() {
        base.Clear();
        // This hook gets no track, unlike reset and finish, so it can't tell which one this
        // trigger used.
        SpineClear.Tell(skeletonObject);
    }
}
