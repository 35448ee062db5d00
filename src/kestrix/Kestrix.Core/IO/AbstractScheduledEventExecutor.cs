namespace Kestrix.Core.IO;

public abstract class AbstractScheduledEventExecutor : AbstractEventExecutor {
    protected readonly PriorityQueue<IScheduledRunnable> ScheduledTaskQueue = new();

    protected virtual void CancelScheduledTasks() {
        if (ScheduledTaskQueue.Count == 0) return;
        foreach (IScheduledRunnable task in ScheduledTaskQueue.Items.ToArray()) task.Cancel();
        ScheduledTaskQueue.Clear();
    }

    /// <summary>Takes the earliest task when its time has come.</summary>
    protected IScheduledRunnable? PollScheduledTask(PreciseTimeSpan now) =>
        ScheduledTaskQueue.Peek() is { } task && task.Deadline <= now ? ScheduledTaskQueue.Dequeue() : null;
}
