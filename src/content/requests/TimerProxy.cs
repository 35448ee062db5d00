using Vexmoor.Base;

namespace Client.Content;

/// <summary>The shared timers, which the resource manager drives.</summary>
public static class TimerProxy {
    static ITimerManager? _timerManager;

    public static void SetTimerManager(ITimerManager? timerManager) => _timerManager = timerManager;

    public static void OnTick() { if (_timerManager is { } other) other.OnTick(); else TimerManager.Instance.OnTick(); }

    /// <summary>For a scene that may have nobody else around it who drives them.</summary>
    public static void OnTickAlone() { if (!NewResourceManager.Instance.IsInited) OnTick(); }

    public static Vexmoor.Base.Timer? AddTimer(Action? callback, float delay, int repeatCount, bool useRealTime) =>
        _timerManager is { } other ? other.AddTimer(callback, delay, repeatCount, useRealTime)
            : TimerManager.Instance.AddTimer(callback, delay, repeatCount, useRealTime);

    public static void RemoveTimer(Vexmoor.Base.Timer? timer) {
        if (_timerManager is { } other) other.RemoveTimer(timer);
        else TimerManager.Instance.RemoveTimer(timer);
    }
}
