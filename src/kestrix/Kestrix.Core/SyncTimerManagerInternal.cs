using Kestrix.Core.IO;

namespace Kestrix.Core;

/// <summary>One half of the synchronous manager.</summary>
class SyncTimerManagerInternal(ulong firstId = 1) : ITimerHalf {
    ulong _timerId = firstId;
    readonly Dictionary<ulong, TimerTask> _timers = [];
    readonly Dictionary<long, TimerTaskList> _timerDeadLine2Lists = [];
    readonly PriorityQueue<TimerTaskList> _scheduledTaskQueue = new();
    int _ownerThreadId;
    int removals; // since the groups were last looked through

    public int TotalTimerCount => _timers.Count;

    public void SetOwnerThread(int threadId) => _ownerThreadId = threadId;

    public virtual ulong AddTimer(TimeSpan delay, TimerCallback callback) =>
        Add(delay, false, id => {
            RemoveTimer(id);
            callback(id);
        });

    public virtual ulong AddRepeatTimer(TimeSpan delay, TimerCallback callback) => Add(delay, true, callback);

    ulong Add(TimeSpan delay, bool repeat, TimerCallback callback) {
        int thread = Environment.CurrentManagedThreadId;
        if (thread != _ownerThreadId) {
            throw new InvalidOperationException($"Cannot add timer from different thread. Owner thread: {_ownerThreadId}, Current thread: {thread}");
        }
        ulong id = _timerId;
        _timerId += 2;
        var task = new TimerTask(this, id, delay, repeat, callback);
        _timers.Add(id, task);
        Schedule(task);
        return id;
    }

    public void Schedule(TimerTask task) {
        long deadline = task.Deadline.Ticks;
        if (!_timerDeadLine2Lists.TryGetValue(deadline, out TimerTaskList? list)) {
            list = new TimerTaskList(task.Deadline);
            _timerDeadLine2Lists.Add(deadline, list);
            _scheduledTaskQueue.Enqueue(list);
        }
        list.Add(task);
    }

    public bool RemoveTimer(ulong timerId) {
        if (!_timers.Remove(timerId, out TimerTask? task)) return false;
        bool waited = task.m_oNode != null;
        task.Cancel();
        if (waited && task.Group!.IsEmpty && ++removals > Math.Max(1000, _scheduledTaskQueue.Count / 2)) ThrowOutEmptyGroups();
        return true;
    }

    /// <summary>A removed timer leaves its group behind. That is no work, but many of them would be a burden until their time.</summary>
    void ThrowOutEmptyGroups() {
        TimerTaskList[] groups = _scheduledTaskQueue.Items.ToArray();
        _scheduledTaskQueue.Clear();
        foreach (TimerTaskList group in groups) {
            if (group.IsEmpty) _timerDeadLine2Lists.Remove(group.Deadline.Ticks);
            else _scheduledTaskQueue.Enqueue(group);
        }
        removals = 0;
    }

    public void RemoveAllTimer() {
        foreach (TimerTask task in _timers.Values) task.Cancel();
        _timers.Clear();
        // Their moments go as well, or later polls would count them as work.
        _timerDeadLine2Lists.Clear();
        _scheduledTaskQueue.Clear();
    }

    /// <summary>Runs at most so many due groups, at least one; returns their number.</summary>
    public int HandleScheduledTasks(int maxHandleCount) {
        PreciseTimeSpan now = PreciseTimeSpan.FromStart;
        int handled = 0;
        while (handled < Math.Max(1, maxHandleCount) && _scheduledTaskQueue.Peek() is { } list && list.Deadline <= now) {
            _scheduledTaskQueue.Dequeue();
            _timerDeadLine2Lists.Remove(list.Deadline.Ticks);
            if (list.IsEmpty) continue;
            list.Run();
            handled++;
        }
        return handled;
    }
}
