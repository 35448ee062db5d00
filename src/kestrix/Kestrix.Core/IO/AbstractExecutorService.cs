using Kestrix.Base;

namespace Kestrix.Core.IO;

public abstract class AbstractExecutorService : IExecutor {
    static readonly ObjectPool<ActionTaskQueueNode> s_nodes = ObjectPoolManager.Instance.GetObjectPool<ActionTaskQueueNode>();

    public abstract void ExecuteAsync(IRunnable task);

    public virtual void ExecuteAsync(Action callback) {
        ActionTaskQueueNode node = s_nodes.Get();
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
                s_nodes.Return(this);
            }
        }
    }
}
