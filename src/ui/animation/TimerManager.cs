using System.Runtime.InteropServices;
using Engine;
using Engine.Scenes;

namespace UIAnimation;

/// <summary>Calls back once, after seconds of game time. For the animations of the interface; all else takes the timers of the base.</summary>
public sealed class TimerManager : Component {
    struct Waiting { public int Id, Since; public double Due; public Action? Callback; }

    static TimerManager? _instance;

    readonly List<Waiting> activeTimers = [];           // an id of 0: over
    int timerIdCounter;

    /// <summary>The one for all, on an object that outlives the scenes.</summary>
    public static TimerManager Instance {
        get {
            if (_instance.Alive()) return _instance;
            var holder = new SceneObject("TimerManager") { Scene = Scene.Persistent };
            return _instance = holder.Add<TimerManager>();
        }
    }

    /// <summary>Calls back in the first frame after the delay, at the earliest in the next one. Gives the number to cancel it by.</summary>
    public int CreateTimer(float delay, Action? callback) {
        activeTimers.Add(new() { Id = ++timerIdCounter, Since = Time.Frame, Due = Time.Game + delay, Callback = callback });
        Enabled = true;
        return timerIdCounter;
    }

    /// <summary>It never calls. Nothing happens for one that is over or unknown.</summary>
    public void CancelTimer(int id) {
        foreach (ref var timer in CollectionsMarshal.AsSpan(activeTimers))
            if (timer.Id == id) { timer = default; return; }
    }

    /// <inheritdoc/>
    protected override void OnUpdate() {
        int known = activeTimers.Count;                 // callbacks may add others
        for (int i = 0; i < known; i++) {
            var timer = activeTimers[i];
            if (timer.Id == 0 || timer.Since == Time.Frame || timer.Due > Time.Game) continue;
            activeTimers[i] = default;
            timer.Callback.Tell(this);
        }
        activeTimers.RemoveAll(static timer => timer.Id == 0);
        if (activeTimers.Count == 0) Enabled = false;
    }
}
