using System.Collections;
using Engine;
using Engine.Scenes;

namespace Zk;

/// <summary>Runs the services' work on the main thread: at once, later, or again and again. Delays are seconds of real time.</summary>
public sealed class CoroutineRunner : Component {
    static readonly Lock _lock = new();
    static CoroutineRunner? _instance;
    static readonly PerRun<bool> isQuitting = new();      // nothing new begins in a run that ends

    public static CoroutineRunner? Instance => _instance;

    /// <summary>Adds the one runner to the services' object. Main thread.</summary>
    public static void EnsureInitialized(SceneObject sceneNode) {
        lock (_lock) {
            if (_instance != null || isQuitting.Value) return;
            _instance = sceneNode.Add<CoroutineRunner>();
            sceneNode.Scene = Scene.Persistent;
        }
    }

    /// <summary>Any thread; never inside of the call. Without a runner the action is dropped, and the log says so.</summary>
    public static void RunOnMainThread(Action? action, float delay = 0) {
        if (_instance is not { } runner) {
            Log.E("CoroutineRunner not initialized yet.");
            return;
        }
        MainThread.Post(() => { if (delay <= 0) action.Tell(); else if (runner.Alive()) runner.StartDelayTask(delay, action); });
    }

    public Routine RunCoroutine(IEnumerator routine) => StartRoutine(routine);

    public void StopRunningCoroutine(Routine routine) => routine.Stop();

    /// <summary>Without a delay the callback runs in the next frame.</summary>
    public Routine StartDelayTask(float delay, Action? callback) => StartRoutine(DelayedAction(delay, callback));

    /// <summary>Runs the callback in the next frame.</summary>
    public Routine StartUITask(Action? callback) => StartDelayTask(0, callback);

    /// <summary>Runs the action that often, the first time at once; below 0 until it is stopped.</summary>
    public Routine StartLoopTask(int times, float interval, Action? action, Action? endCallback) =>
        StartRoutine(LoopNTimes(times, interval, action, endCallback));

    static IEnumerator DelayedAction(float delay, Action? action) {
        yield return delay > 0 ? Wait.RealSeconds(delay) : null;
        action.Tell();
    }

    static IEnumerator LoopNTimes(int times, float interval, Action? action, Action? endCallback) {
        var pause = interval > 0 ? Wait.RealSeconds(interval) : null;
        for (int done = 0; times < 0 || done < times; ) {
            action.Tell();
            if (times > 0 && ++done == times) break;
            yield return pause;
        }
        endCallback.Tell();
    }

    protected override void OnQuit() => isQuitting.Value = true;

    protected override void OnDestroyed() { if (_instance == this) _instance = null; }
}
