namespace Kestrix.Core;

/// <summary>Timers on a wheel of 1024 slots of 10 ms: adding and removing cost the same however many there are.</summary>
public sealed class TimingWheelTimerManager : ITimerManager, ITimerManagerTick {
    readonly TimingWheelCore _internalMgr = new(1);
    readonly TimingWheelCore _noOffsetMgr = new(2);

    public int TotalTimerCount => _internalMgr.TotalTimerCount + _noOffsetMgr.TotalTimerCount;

    public ulong AddTimer(TimeSpan delay, TimerCallback callback) => _internalMgr.Add(delay, false, callback);

    public ulong AddRepeatTimer(TimeSpan delay, TimerCallback callback) => _internalMgr.Add(delay, true, callback);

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

    public override string ToString() => nameof(TimingWheelTimerManager);
}
