using Engine;
using Engine.Scenes;

namespace Client.Sdk;

/// <summary>Runs actions on the main thread, at once or later, and others on workers. An action that fails holds up none of the rest.</summary>
public sealed class Loom : Component {
    public const int maxThreads = 8;

    static readonly SemaphoreSlim free = new(maxThreads);
    static Loom? _current;

    readonly Lock access = new();
    readonly List<DelayedQueueItem> _delayed = [];
    readonly List<Action> _currentDelayed = [];

    readonly record struct DelayedQueueItem(double Time, Action Action);

    /// <summary>Called in every frame.</summary>
    public static event Action? onRegisterUpdate;

    /// <summary>The one that runs; it is made when there is none.</summary>
    public static Loom? Current { get { Initialize(); return _current; } }

    /// <summary>Main thread, once the program runs.</summary>
    public static void Initialize() {
        if (!_current.Alive() && App.IsStarted && MainThread.IsCurrent) new SceneObject("Loom") { Scene = Scene.Persistent }.Add<Loom>();
    }

    /// <summary>Runs the action in the next frame, or that many seconds later. Any thread.</summary>
    public static void QueueOnMainThread(Action action, float time = 0) {
        if (Current is not { } loom) { Log.Error("There is no Loom yet that could bring work to the main thread"); return; }
        if (time == 0) MainThread.Post(action); else lock (loom.access) loom._delayed.Add(new(Time.Game + time, action));
    }

    /// <summary>Runs the action on a worker; it waits its turn while eight others run. Any thread.</summary>
    public static async void RunAsync(Action a) {
        await free.WaitAsync().ConfigureAwait(false);
        try { await Task.Run(a).ConfigureAwait(false); } catch (Exception e) { Log.Exception(e); } finally { free.Release(); }
    }

    protected override void OnEnabled() => _current = this;

    protected override void OnDisabled() { if (_current == this) _current = null; }

    protected override void OnUpdate() {
        lock (access) {
            int left = 0;
            for (int i = 0; i < _delayed.Count; i++) {
                if (Time.Game > _delayed[i].Time) _currentDelayed.Add(_delayed[i].Action);
                else _delayed[left++] = _delayed[i];
            }
            _delayed.RemoveRange(left, _delayed.Count - left);
        }
        onRegisterUpdate.Tell();
        foreach (var action in _currentDelayed) action.Tell();
        _currentDelayed.Clear();
    }
}
