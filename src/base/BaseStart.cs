using Engine.Scenes;
using GlobalEvent;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;

namespace Client.Base;

/// <summary>What the base does at the start, in each frame and at the end.</summary>
public static class BaseStart {
    public static void Join(AreaSteps steps) {
        steps.Add("MuliThreadJobWork.DebugError", static () => MuliThreadJobWork.DebugError = static text => GS_Debug.LogError(text));
        steps.Add("MemoryBufferFactory.Instance", static () => _ = MemoryBufferFactory.Instance);           // workers can't make it
        steps.Add("MuliThreadJobWork.Update", static () => MuliThreadJobWork.Instance.Update());
        steps.AtRestart(static () => Scene.Find<SqliteManager>(true)?.OnDestory());        // else the next ones write into a transaction of these
        steps.Add("GS_Debug.ClearLog", GS_Debug.ClearLog);
        steps.Add("GlobalEventManager.UnInit", GlobalEventManager.UnInit);
        steps.Add("MemoryBufferFactory.Uninit", static () => Scene.Find<MemoryBufferFactory>(true)?.Uninit());
    }
}
