namespace Kestrix.Core;

public delegate void TimerCallback(ulong timerId);

/// <summary>Timers of one thread; they fire only when that thread ticks the manager.</summary>
public interface ITimerManager {
    /// <summary>Fires once; returns the timer's id.</summary>
    ulong AddTimer(TimeSpan delay, TimerCallback callback);

    /// <summary>Fires after every delay until removed.</summary>
    ulong AddRepeatTimer(TimeSpan delay, TimerCallback callback);

    /// <summary>False when no such timer lives.</summary>
    bool RemoveTimer(ulong timerId);

    void RemoveAllTimer();

    int TotalTimerCount { get; }

    void SetOwnerThread(int threadId);
}

public interface ITimerManagerTick {
    /// <summary>Runs what is due, within the limits, and returns how much that was.</summary>
    int HandleScheduledTasks(int internalMaxHandleCount, int noOffsetMaxHandleCount);
}
