using Client.Base;
using Client.Scripts;
using Engine;
using Engine.Scenes;
using TqSceneSpace;

namespace Client.Navigation;

/// <summary>What the ways through the world do at the start, in each frame and at the end.</summary>
public static class NavigationStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        SpaceLog.SetLogger(new TqSceneSpaceLogger());
        SpaceCommon.CheckMainThreadCallback = static () => MainThread.IsCurrent;
        steps.Add("PF_AStar.UpdateEveryFrame", static () => PF_AStar.UpdateEveryFrame(Time.Delta));
        steps.AtRestart(static () => {
            Scene.Find<PF_AStar>(true)?.ForgetScripts();
            TqSpace.ForgetScripts();
            PF_NavMesh.ForgetScripts();
        });
        steps.Keep(static () => PF_NavMesh.enabled, PF_NavMesh.SetEnable);
        steps.AtEnd(static () => Scene.Find<PF_AStar>(true)?.Uninit());
    }
}
