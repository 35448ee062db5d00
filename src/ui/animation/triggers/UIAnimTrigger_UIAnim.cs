/*
 * Lets one trigger drive a whole commander by forwarding each step to it; with no living commander
 * the steps do nothing and the length is 0.
 */
using Engine;
using UIAnimation;

namespace Client.UI;

/// <summary>Plays the animators of an object.</summary>
public sealed partial class UIAnimTrigger_UIAnim : UIAnimTrigger_Base {
    public string showName = "Commander";
    public UIAnimatorTotalCommander? uiTotalCommander;

    UIAnimatorTotalCommander? Commander => uiTotalCommander.Alive() ? uiTotalCommander : null;

    public override float length => Commander?.GetAnimationLength() ?? 0;
    public override void PlayNow() => Commander?.PlayAll();
    private protected override void ResetAnim() => Commander?.ResetAll();
    private protected override void FinishAnim() => Commander?.FinishAll();
    /// <summary>
    /// The commander counts from the end of the delay: with a delay of 2, second 1.5 is skipped and
    /// second 3 shows its second 1.
    /// </summary>
    public override void Simulate(float fTime) { if (fTime >= delay) Commander?.SimulateAll(fTime - delay); }

    public override void OnDriven(bool isDriven) {
        base.OnDriven(isDriven);
        Commander?.OnTimeLineControl(isDriven);
    }
}
