using Engine;
using Engine.Scenes;
using UIAnimation;

namespace Client.UI;

/// <summary>Plays what moves by itself: a shake, a row of pictures, a list.</summary>
public sealed partial class UIAnimTrigger_IAnim : UIAnimTrigger_Base {
    public string showName = "IUIAnimator";
    public SceneObject? iAnimObject;

    IUIAnimatorElement? _uiAnimatorElement;

    /// <summary>What it plays; none when the object has nothing of the kind.</summary>
    public IUIAnimatorElement? uiAnimatorElement =>
        !iAnimObject.Alive() ? null :
            (_uiAnimatorElement as Component).Alive() ? _uiAnimatorElement : _uiAnimatorElement = iAnimObject.Get<IUIAnimatorElement>();

    public override float length => uiAnimatorElement?.length ?? 0;
    public override void PlayNow() => uiAnimatorElement?.PlayAnim();
    private protected override void ResetAnim() => uiAnimatorElement?.ResetAnim();
    private protected override void FinishAnim() => uiAnimatorElement?.FinishAnim();
    public override void Simulate(float fTime) => uiAnimatorElement?.SimulateAnim(fTime);
}
