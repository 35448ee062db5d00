using Kestrix.Logging;

namespace Kestrix.Core.IO;

public abstract class AbstractEventExecutor : AbstractExecutorService, IEventExecutor {
    public abstract bool InEventLoop { get; }

    protected void SetCurrentExecutor() => ExecutionEnvironment.SetCurrentExecutor(this);

    /// <summary>Runs the task; a failure is logged and the loop goes on.</summary>
    protected static void SafeExecute(IRunnable task) {
        try {
            task.Run();
        } catch (Exception e) {
            Log.Warn($"A task raised an exception. Task: {task}, msg: {e.Message}, {e}");
        }
    }
}
