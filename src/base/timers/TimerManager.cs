using Engine;

namespace Vexmoor.Base;

/// <summary>Calls back after a delay: once, some times or for ever. Whoever owns the frame calls <see cref="OnTick"/>.</summary>
public class TimerManager : Singleton<TimerManager> {
    readonly List<Timer> _activeTimers = [];
    readonly List<Timer> _timersToRemove = [];
    int _nextTimerId = 1;

    public int TickOrder = -90;

    public override bool Init() => IsInited || base.Init();

    /// <summary>Adds a timer in seconds; a count of -1 repeats for ever. None without a callback.</summary>
    public Timer? AddTimer(Action? callback, float delay, int repeatCount, bool useRealTime) {
        if (callback == null) return null;
        var timer = new Timer();
        timer.Initialize(callback, Math.Max(0, delay), repeatCount, useRealTime, _nextTimerId++);
        _activeTimers.Add(timer);
        return timer;
    }

    /// <summary>The timer never fires again. Nothing happens for one that is over.</summary>
    public void RemoveTimer(Timer? timer) => timer?.Cancel();

    /// <summary>Advances all timers by one frame, and those that their callbacks add. What these add in turn waits for the next frame.</summary>
    public void OnTick() {
        if (_activeTimers.Count == 0) return;
        float scaled = Time.Delta, real = Time.RealDelta;
        _timersToRemove.Clear();
        int here = _activeTimers.Count, next = 0;
        while (next < here) Advance(_activeTimers[next++]);
        for (here = _activeTimers.Count; next < here; next++) Advance(_activeTimers[next]);
        if (_timersToRemove.Count > 0) RemoveDone();

        void Advance(Timer timer) {
            if (!timer.Update(timer.UseRealTime ? real : scaled)) _timersToRemove.Add(timer);
        }
    }

    void RemoveDone() {
        int kept = 0, done = 0;                         // both lists have the same order
        for (int i = 0; i < _activeTimers.Count; i++) {
            var timer = _activeTimers[i];
            if (done < _timersToRemove.Count && ReferenceEquals(timer, _timersToRemove[done])) done++;
            else _activeTimers[kept++] = timer;
        }
        _activeTimers.RemoveRange(kept, _activeTimers.Count - kept);
        foreach (var timer in _timersToRemove) timer.Dispose();
        _timersToRemove.Clear();
    }
}
