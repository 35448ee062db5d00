namespace Client.Content;

/// <summary>Keeps a limited number of used objects, which reset themselves; the last that came back goes first.</summary>
public sealed class RecycleObjectPool<T>(int initialCapacity, int maxCapacity) where T : class, IRecycle, new() {
    readonly Stack<T> _pool = new(initialCapacity);

    public int CreateCount { get; private set; }

    public T Get() {
        if (_pool.TryPop(out var item)) return item;
        CreateCount++;
        return new T();
    }

    public void Recycle(T? item) {
        if (item == null) return;
        try { item.Recycle(); } catch (Exception e) {
            AssetLogger.ReleaseLogError($"[RecycleObjectPool] Error recycling object of type {typeof(T).Name}: {e.Message}\n{e.StackTrace}");
            return;
        }
        if (_pool.Count < maxCapacity) _pool.Push(item);
    }
}
