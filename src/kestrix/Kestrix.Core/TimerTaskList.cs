/*
 * Keeps the timers of one deadline in a linked list and runs them from the front. Each task holds
 * its own node, so it can leave the list without a search.
 */
using Kestrix.Core.IO;

namespace Kestrix.Core;

/// <summary>The timers of one exact deadline, in the order added.</summary>
sealed class TimerTaskList(PreciseTimeSpan deadline) : IScheduledRunnable {
    readonly LinkedList<TimerTask> Tasks = new();

    public PreciseTimeSpan Deadline { get; } = deadline;

    public bool IsEmpty => Tasks.Count == 0;

    public void Add(TimerTask task) {
        task.Group = this;
        task.m_oNode = Tasks.AddLast(task);
    }

    public void Run() {
        // Takes the first one anew each time, since a callback may cancel other tasks here.
        while (Tasks.First is { } node) {
            Tasks.RemoveFirst();
            node.Value.m_oNode = null;
            node.Value.Run();
        }
    }

    /// <summary>
    /// Ends because each task's Cancel takes its own node out of this list.
    /// </summary>
    public bool Cancel() {
        while (Tasks.First is { } node) node.Value.Cancel();
        return true;
    }

    public int CompareTo(IScheduledRunnable? other) => other == null ? 1 : Deadline.CompareTo(other.Deadline);
}
