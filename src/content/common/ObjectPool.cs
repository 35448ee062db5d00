using Client.Base;
using Client.Content;
using Engine;

namespace Vexmoor.Runtime.Resource;

/// <summary>Keeps a limited number of used objects; the last that came back goes first.</summary>
public sealed class ObjectPool<T>(
    Func<T>? createFunc, Action<T>? actionOnRelease, Action<T>? actionOnGet, Action<T>? actionOnDestroy,
    int initialCapacity, int maxCapacity) where T : class {
    readonly Stack<T> _pool = new(initialCapacity);

    public int CreateCount { get; private set; }

    public T Get() {
        if (!_pool.TryPop(out var item)) {
            item = createFunc != null ? createFunc() : Make();
            CreateCount++;
        }
        actionOnGet.Tell(item);
        return item;
    }

    static T Make() {
        try { return Activator.CreateInstance<T>(); } catch (MissingMethodException) {
            throw new InvalidOperationException($"Type {typeof(T).Name} does not have a parameterless constructor. Please provide a createFunc.");
        }
    }

    public void Recycle(T? item) {
        if (item == null) return;
        if (_pool.Count >= maxCapacity) {
            actionOnDestroy.Tell(item);
            return;
        }
        try { actionOnRelease?.Invoke(item); } catch (Exception e) {
            AssetLogger.ReleaseLogError($"[ObjectPool] Error releasing object of type {typeof(T).Name}: {e.Message}\n{e.StackTrace}");
            actionOnDestroy.Tell(item);
            return;
        }
        _pool.Push(item);
    }
}
