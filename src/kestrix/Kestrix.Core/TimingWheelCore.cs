using Kestrix.Core.IO;

namespace Kestrix.Core;

/// <summary>One half of the wheel manager.</summary>
sealed class TimingWheelCore(ulong firstId) : ITimerHalf {
    const int SlotCount = 1024;
    const long TickLength = 10 * TimeSpan.TicksPerMillisecond;

    /// <summary>As good as never, and far from the end of all numbers.</summary>
    static readonly TimeSpan longestDelay = TimeSpan.FromDays(36500);

    readonly WheelSlot[] _wheel = new WheelSlot[SlotCount];
    readonly Dictionary<ulong, WheelTimerTask> _timers = [];
    readonly List<WheelTimerTask> _readyTasks = [];
    ulong _timerId = firstId;
    long _currentTick;
    long _lastTickTime = Now;
    int _ownerThreadId;

    /// <summary>In units of 100 ns.</summary>
    static long Now => PreciseTimeSpan.FromStart.ToTimeSpan().Ticks;

    public int TotalTimerCount => _timers.Count;

    public void SetOwnerThread(int threadId) => _ownerThreadId = threadId;

    public ulong AddTimer(TimeSpan delay, TimerCallback callback) => Add(delay, false, callback);

    public ulong AddRepeatTimer(TimeSpan delay, TimerCallback callback) => Add(delay, true, callback);

    ulong Add(TimeSpan delay, bool repeat, TimerCallback callback) {
        int thread = Environment.CurrentManagedThreadId;
        if (thread != _ownerThreadId) {
            throw new InvalidOperationException($"Cannot operate timer from different thread. Owner thread: {_ownerThreadId}, Current thread: {thread}");
        }
        ulong id = _timerId;
        _timerId += 2;
        var task = new WheelTimerTask(id, TimeSpan.FromTicks(Math.Clamp(delay.Ticks, 0, longestDelay.Ticks)), repeat, callback);
        _timers.Add(id, task);
        Place(task);
        return id;
    }

    void Place(WheelTimerTask task) {
        task.Deadline = Now + task.Delay.Ticks;
        // Counted from where the wheel stands, which may be long ago. A slot's turn comes at the end of its tick.
        long ticks = Math.Max(0, (task.Deadline - _lastTickTime - 1) / TickLength);
        task.Round = (int)(ticks / SlotCount);
        task.SlotIndex = (int)((_currentTick + ticks) % SlotCount);
        _wheel[task.SlotIndex].AddFirst(task);
    }

    public bool RemoveTimer(ulong timerId) {
        if (!_timers.Remove(timerId, out WheelTimerTask? task)) return false;
        Cancel(task);
        return true;
    }

    void Cancel(WheelTimerTask task) {
        task.Cancelled = true;
        if (task.Prev != null || task.Next != null || _wheel[task.SlotIndex].Head == task) _wheel[task.SlotIndex].Remove(task);
    }

    public void RemoveAllTimer() {
        // A timer that removes all, itself included, must not come back as a repeating one.
        foreach (WheelTimerTask task in _timers.Values) task.Cancelled = true;
        Array.Clear(_wheel);
        _timers.Clear();
        _readyTasks.Clear();
    }

    /// <summary>Turns the wheel up to now and runs at most so many due timers, the earliest first; returns their number.</summary>
    public int HandleScheduledTasks(int maxHandleCount) {
        Turn();
        int ready = Math.Min(_readyTasks.Count, maxHandleCount);
        int ran = 0;
        while (ran < ready && _readyTasks.Count > 0) {
            WheelTimerTask task = _readyTasks[0];
            _readyTasks.RemoveAt(0);
            ran++;
            if (task.Run()) Place(task);
            else _timers.Remove(task.TimerId);
        }
        return ran;
    }

    void Turn() {
        long now = Now;
        long elapsed = now - _lastTickTime;
        if (elapsed < TickLength) return;
        _lastTickTime = now - elapsed % TickLength;

        for (long ticks = elapsed / TickLength; ticks > 0; ticks--, _currentTick++) {
            ref WheelSlot slot = ref _wheel[_currentTick % SlotCount];
            for (WheelTimerTask? task = slot.Head, next; task != null; task = next) {
                next = task.Next;
                if (task.Round > 0) {
                    task.Round--;
                    continue;
                }
                slot.Remove(task);
                int index = _readyTasks.BinarySearch(task, WheelTimerTaskComparer.Instance);
                _readyTasks.Insert(index < 0 ? ~index : index, task);
            }
        }
    }
}
