/*
 * Passes the event name to the play and stop hooks and keeps no record of what sounds, so reset
 * and finish both send a stop.
 */
using Engine;

using static UIAnimation.UIAnimationExternalDependency;

namespace Client.UI;

/// <summary>Plays a sound event.</summary>
public sealed partial class UIAnimTrigger_Audio : UIAnimTrigger_Base {
    public string showName = "WwiseAudio", wiseEventName = "";

    float editorTime = -1;

    public override float length => 1;
    public override void PlayNow() => PlaySound.Tell(wiseEventName, true);
    private protected override void ResetAnim() => StopSound.Tell(wiseEventName);
    private protected override void FinishAnim() => StopSound.Tell(wiseEventName);

    /// <summary>Plays each time that the moment passes its beginning.</summary>
    public override void Simulate(float fTime) {
        // With a delay of 0.5, moments 0.4, 0.6 and 0.8 play it once, at 0.6; going back to 0.3
        // stores -1, so it can play again.
        float now = fTime - delay, before = editorTime;
        editorTime = now < 0 ? -1 : now;
        if (now >= 0 && before < 0) PlaySound.Tell(wiseEventName, false);
    }
}
