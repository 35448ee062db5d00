using Client.Base;
using Client.Scripts;

namespace Client.Audio;

/// <summary>What the game's sound does at the start, in each frame and at the end.</summary>
public static class AudioStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        steps.Add("AudioManager.Init", static () => AudioManager.Instance.Init());
        steps.Add("AudioManager.Update", AudioManager.Update);
        steps.AtRestart(AD_WwiseManager.Instance.ForgetScripts);
        steps.Add("AudioManager.Uninit", static () => AudioManager.Instance.Uninit());
    }
}
