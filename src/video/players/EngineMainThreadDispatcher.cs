using Engine;
using Engine.Scenes;

namespace orvel.libvlc.Core;

/// <summary>Hands on to <see cref="MainThread"/> what workers bring, as long as the run lasts in which they began.</summary>
public sealed class EngineMainThreadDispatcher : Component {
    static EngineMainThreadDispatcher? instance;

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
    public void Enqueue(Action? action) { if (action != null) MainThread.Post(() => Run(action)); }

    void Run(Action next) {
        if (!this.Alive()) return;
        try { next(); } catch (Exception e) { Log.Error("执行主线程操作时发生异常: " + e.Message); }
    }
}
