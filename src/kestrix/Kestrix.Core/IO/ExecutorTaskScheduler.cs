namespace Kestrix.Core.IO;

/// <summary>Lets asynchronous work run and resume on the thread of one event loop.</summary>
public sealed class ExecutorTaskScheduler(IEventExecutor executor) : TaskScheduler {
    static readonly ObjectPool<TaskQueueNode> nodes = ObjectPoolManager.Instance.GetObjectPool<TaskQueueNode>();

    /// <summary>Runs the loop itself as a task, which makes this scheduler the current one for all that the loop runs.</summary>
    internal void RunLoop(Action loop) => new Task(loop).RunSynchronously(this);

    protected override void QueueTask(Task task) {
        TaskQueueNode node = nodes.Get();
        node.Set(this, task);
        executor.ExecuteAsync(node);
    }

    protected override bool TryExecuteTaskInline(Task task, bool taskWasPreviouslyQueued) =>
        !taskWasPreviouslyQueued && executor.InEventLoop && TryExecuteTask(task);

    protected override bool TryDequeue(Task task) => false;

    protected override IEnumerable<Task>? GetScheduledTasks() => null;

    sealed class TaskQueueNode : IRunnable, IResettable {
        ExecutorTaskScheduler? scheduler;
        Task? task;

        public void Set(ExecutorTaskScheduler scheduler, Task task) => (this.scheduler, this.task) = (scheduler, task);

        public bool TryReset() {
            (scheduler, task) = (null, null);
            return true;
        }

        public void Run() {
            (ExecutorTaskScheduler scheduler, Task task) = (this.scheduler!, this.task!);
            nodes.Return(this);
            scheduler.TryExecuteTask(task);
        }
    }
}
