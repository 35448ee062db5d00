/*
 * Runs one timer's callback and, for a repeating timer, hands itself back to its manager with a
 * fresh deadline. A TimerTaskList sets Group and m_oNode when the task is added and clears the
 * node before it calls Run. Cancel unlinks a task that still waits, and keeps one that is running
 * from being scheduled again.
 */
using Kestrix.Base;
using Kestrix.Core.IO;

namespace Kestrix.Core;

/// <summary>One timer of the synchronous manager.</summary>
sealed class TimerTask(SyncTimerManagerInternal mgr, ulong tid, TimeSpan delay, bool repeat, TimerCallback callback) {
    readonly SyncTimerManagerInternal _mgr = mgr;
    readonly TimerCallback _callback = callback;
    readonly ulong _tid = tid;
    readonly TimeSpan _delay = delay;
    readonly bool _repeat = repeat;
    bool _cancelled;

    /// <summary>The entry in its group, while it waits there.</summary>
    internal LinkedListNode<TimerTask>? m_oNode;

    /// <summary>Where it waits, or waited last.</summary>
    internal TimerTaskList? Group;

    public PreciseTimeSpan Deadline { get; private set; } = PreciseTimeSpan.Deadline(delay);

    public void Run() {
        try {
            _callback(_tid);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
        // Looked at after the callback, which may have cancelled its own timer.
        if (!_repeat || _cancelled) return;
        // Counted from the end of the callback, so its running time adds to the interval.
        Deadline = PreciseTimeSpan.Deadline(_delay);
        _mgr.Schedule(this);
    }

    public void Cancel() {
        _cancelled = true;
        m_oNode?.List?.Remove(m_oNode);
        m_oNode = null;
    }
}
