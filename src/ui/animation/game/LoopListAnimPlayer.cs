using Engine;
using Engine.Scenes;
using UIAnimation;

namespace Client.UI;

/// <summary>Lets the rows of the list beside it come in one after another.</summary>
public sealed partial class LoopListAnimPlayer : Component, IUIAnimatorElement {
    [Stored] public CommonTriggerType triggerType = CommonTriggerType.Custom1;
    [Stored] public LoopList? loopList;

    LoopList? List => loopList.Alive() ? loopList : loopList = SceneObject.Get<LoopList>();

    public float length => 1;
    public void PlayAnim() => List?.PlayAnim(triggerType);
    public void FinishAnim() => List?.FinishAnim(false);
    public void ResetAnim() { }
    public void SimulateAnim(float time) { }
}
