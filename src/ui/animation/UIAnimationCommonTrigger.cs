using Engine.Scenes;

namespace Client.UI;

/// <summary>Starts animations when something happens to an element.</summary>
public partial class UIAnimationCommonTrigger : Component {
    /// <summary>Plays what belongs to a kind of trigger.</summary>
    public void PlayAll(int triggerType) { }
    /// <summary>Puts it back to the beginning.</summary>
    public void ResetAll(int triggerType) { }
    /// <summary>Puts it to its end.</summary>
    public void FinishAll(int triggerType) { }
}
