using Client.Base;
using Client.Scripts;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Video;

/// <summary>What the films do at the start, in each frame and at the end.</summary>
public static class VideoStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        steps.Add("VideoManager.Init", static () => VideoManager.Instance.Init());
        steps.AtRestart(static () => Scene.Find<VideoManager>()?.ForgetScripts());
        steps.AtSceneEnd(static () => Scene.Find<VideoManager>()?.StopEnded());
    }
}
