/*
 * Holds the state of a wheel timer, the linked list of a slot and the order in which due timers
 * run. TimingWheelCore links a task into the slot of its SlotIndex, counts Round down as the wheel
 * passes, and sorts due tasks with the comparer. It then calls Run, whose result decides whether
 * the task is placed again or forgotten.
 */
using Kestrix.Base;

namespace Kestrix.Core;

/// <summary>One timer of the wheel, linked into its slot.</summary>
sealed class WheelTimerTask(ulong timerId, TimeSpan delay, bool isRepeat, TimerCallback callback) {
    public readonly ulong TimerId = timerId;
    public readonly TimeSpan Delay = delay;
    public readonly bool IsRepeat = isRepeat;

    /// <summary>In units of 100 ns.</summary>
    public long Deadline;

    /// <summary>Whole turns of the wheel still to wait.</summary>
    public int Round;
    public int SlotIndex;
    public WheelTimerTask? Prev, Next;
    public bool Cancelled;

    readonly TimerCallback _callback = callback;

    /// <summary>True when it wants another turn.</summary>
    public bool Run() {
        // A task can be cancelled after it left its slot, while it waits among the ready ones.
        if (Cancelled) return false;
        try {
            _callback(TimerId);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
        // Read again, since the callback may have removed its own timer.
        return IsRepeat && !Cancelled;
    }
}

/// <summary>
/// A mutable struct: change it in the array or through a ref, as a copy would lose Head and Tail.
/// </summary>
struct WheelSlot {
    public WheelTimerTask? Head, Tail;

    public void AddFirst(WheelTimerTask task) {
        task.Next = Head;
        if (Head == null) Tail = task;
        else Head.Prev = task;
        Head = task;
    }

    public void Remove(WheelTimerTask task) {
        if (task.Prev == null) Head = task.Next;
        else task.Prev.Next = task.Next;
        if (task.Next == null) Tail = task.Prev;
        else task.Next.Prev = task.Prev;
        // With both links cleared, a task that isn't its slot's Head counts as unlinked, and the
        // core won't remove it twice.
        task.Prev = task.Next = null;
    }
}

sealed class WheelTimerTaskComparer : IComparer<WheelTimerTask> {
    public static readonly WheelTimerTaskComparer Instance = new();

    public int Compare(WheelTimerTask? x, WheelTimerTask? y) {
        if (x == null || y == null) return (x != null).CompareTo(y != null);
        int order = x.Deadline.CompareTo(y.Deadline);
        // Equal deadlines run in order of their ids, 1 before 3.
        return order != 0 ? order : x.TimerId.CompareTo(y.TimerId);
    }
}
