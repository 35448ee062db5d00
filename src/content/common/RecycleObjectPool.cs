using Client.Base;

namespace Client.Content;

/// <summary>Keeps a limited number of used objects, which reset themselves; the last that came back goes first.</summary>
public sealed class RecycleObjectPool<T>(int initialCapacity, int maxCapacity) where T : class, IRecycle, new() {
    readonly Pool<T> _pool = new(static () => new(), most: maxCapacity, room: initialCapacity);

    public int CreateCount => _pool.Made;

    public T Get() => _pool.Take();

    public void Recycle(T? item) {
        if (item == null || _pool.Has(item)) return;
        try { item.Recycle(); } catch (Exception e) {
            AssetLogger.ReleaseLogError($"[RecycleObjectPool] Error recycling object of type {typeof(T).Name}: {e.Message}\n{e.StackTrace}");
            return;
        }
        _pool.GiveBack(item);
    }
}
