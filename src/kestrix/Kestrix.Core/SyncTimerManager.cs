namespace Kestrix.Core;

/// <summary>Timers in groups of one exact deadline, the earliest group first. Odd ids belong to one half, even ids to the other.</summary>
public sealed class SyncTimerManager : ITimerManager, ITimerManagerTick {
    readonly SyncTimerManagerInternal _internalMgr = new();
    readonly SyncTimerManagerNoOffset _noOffsetMgr = new();

    public int TotalTimerCount => _internalMgr.TotalTimerCount + _noOffsetMgr.TotalTimerCount;

    public ulong AddTimer(TimeSpan delay, TimerCallback callback) => _internalMgr.AddTimer(delay, callback);

    public ulong AddRepeatTimer(TimeSpan delay, TimerCallback callback) => _internalMgr.AddRepeatTimer(delay, callback);

    public bool RemoveTimer(ulong timerId) => timerId % 2 == 1 ? _internalMgr.RemoveTimer(timerId) : _noOffsetMgr.RemoveTimer(timerId);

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

    public override string ToString() => nameof(SyncTimerManager);
}
