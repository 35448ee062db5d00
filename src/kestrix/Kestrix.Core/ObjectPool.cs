using System.Collections.Concurrent;

namespace Kestrix.Core;

/// <summary>Keeps every object that resets. Any thread may take and return, without a lock.</summary>
public sealed class ObjectPool<T> where T : class, IResettable, new() {
    readonly ConcurrentQueue<T> _items = new();
    T? _fastItem;

    internal ObjectPool() { }

    /// <summary>A kept object, else a new one.</summary>
    public T Get() {
        T? item = _fastItem;
        if (item != null && Interlocked.CompareExchange(ref _fastItem, null, item) == item) return item;
        return _items.TryDequeue(out item) ? item : ObjectPoolManager.DefaultPooledObjectPolicy.Create<T>();
    }

    /// <summary>Resets the object and keeps it, or drops it when it refuses.</summary>
    public void Return(T obj) {
        if (!ObjectPoolManager.DefaultPooledObjectPolicy.Return(obj)) return;
        if (_fastItem != null || Interlocked.CompareExchange(ref _fastItem, obj, null) != null) _items.Enqueue(obj);
    }
}
