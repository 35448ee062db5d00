using System.Collections.Concurrent;
using Client.Base;
using Engine;
using Engine.Scenes;

namespace orvel.libvlc.Core;

/// <summary>Runs what workers hand over, in the next frame and in its order.</summary>
public sealed class EngineMainThreadDispatcher : Component {
    static EngineMainThreadDispatcher? instance;

    readonly ConcurrentQueue<Action> actions = [];

    /// <summary>The first use belongs to the main thread.</summary>
    public static EngineMainThreadDispatcher Instance {
        get {
            if (instance.Alive()) return instance;
            if ((instance = Scene.Find<EngineMainThreadDispatcher>()) != null) return instance;
            var holder = new SceneObject("EngineMainThreadDispatcher");
            instance = holder.Add<EngineMainThreadDispatcher>();
            holder.Scene = Scene.Persistent;
            return instance;
        }
    }

    /// <summary>Any thread.</summary>
    public void Enqueue(Action? action) { if (action != null) actions.Enqueue(action); }

    protected override void OnUpdate() {
        foreach (var next in actions.Round())
            try { next(); } catch (Exception e) { Log.Error("执行主线程操作时发生异常: " + e.Message); }
    }
}
