using Kestrix.Base;

namespace Kestrix.Core.IO;

public abstract class AbstractExecutorService : IExecutor {
    static readonly ObjectPool<ActionTaskQueueNode> nodes = ObjectPoolManager.Instance.GetObjectPool<ActionTaskQueueNode>();

    public abstract void ExecuteAsync(IRunnable task);

    public virtual void ExecuteAsync(Action callback) {
        ActionTaskQueueNode node = nodes.Get();
        node.SetAction(callback);
        ExecuteAsync(node);
    }

    /// <summary>Carries one callback through the queue.</summary>
    sealed class ActionTaskQueueNode : IRunnable, IResettable {
        Action? action;

        public void SetAction(Action callback) => action = callback;

        public bool TryReset() {
            action = null;
            return true;
        }

        public void Run() {
            try {
                action?.Invoke();
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            } finally {
                nodes.Return(this);
            }
        }
    }
}
