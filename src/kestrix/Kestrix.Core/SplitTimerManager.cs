namespace Kestrix.Core;

/// <summary>One half of a manager's timers.</summary>
interface ITimerHalf : ITimerManager {
    /// <summary>Runs at most so much of what is due, and returns how much that was.</summary>
    int HandleScheduledTasks(int maxHandleCount);
}

/// <summary>Timers in two halves, each with a limit of its own in a tick. Odd ids belong to one, even ids to the other; new timers are odd.</summary>
public abstract class SplitTimerManager : ITimerManager, ITimerManagerTick {
    readonly ITimerHalf _internalMgr, _noOffsetMgr;

    private protected SplitTimerManager(ITimerHalf internalMgr, ITimerHalf noOffsetMgr) => (_internalMgr, _noOffsetMgr) = (internalMgr, noOffsetMgr);

    public int TotalTimerCount => _internalMgr.TotalTimerCount + _noOffsetMgr.TotalTimerCount;

    public ulong AddTimer(TimeSpan delay, TimerCallback callback) => _internalMgr.AddTimer(delay, callback);

    public ulong AddRepeatTimer(TimeSpan delay, TimerCallback callback) => _internalMgr.AddRepeatTimer(delay, callback);

    public bool RemoveTimer(ulong timerId) => (timerId % 2 == 1 ? _internalMgr : _noOffsetMgr).RemoveTimer(timerId);

    public void RemoveAllTimer() {
        _internalMgr.RemoveAllTimer();
        _noOffsetMgr.RemoveAllTimer();
    }

    public void SetOwnerThread(int threadId) {
        _internalMgr.SetOwnerThread(threadId);
        _noOffsetMgr.SetOwnerThread(threadId);
    }

    public int HandleScheduledTasks(int internalMaxHandleCount, int noOffsetMaxHandleCount) =>
        _internalMgr.HandleScheduledTasks(internalMaxHandleCount) + _noOffsetMgr.HandleScheduledTasks(noOffsetMaxHandleCount);

    public override string ToString() => GetType().Name;
}
