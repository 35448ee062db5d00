/*
 * Lends objects through Get and takes them back through Recycle, running the caller's actions
 * around an inner pool of idle ones.
 */
using Client.Base;
using Client.Content;
using Engine;

namespace Vexmoor.Runtime.Resource;

/// <summary>Keeps a limited number of used objects; the last that came back goes first.</summary>
public sealed class ObjectPool<T>(
    Func<T>? createFunc, Action<T>? actionOnRelease, Action<T>? actionOnGet, Action<T>? actionOnDestroy,
    int initialCapacity, int maxCapacity) where T : class {
    readonly Pool<T> _pool = new(createFunc ?? Make, room: initialCapacity);

    public int CreateCount => _pool.Made;

    public T Get() {
        var item = _pool.Take();
        actionOnGet.Tell(item);
        return item;
    }

    static T Make() {
        try { return Activator.CreateInstance<T>(); } catch (MissingMethodException) {
            throw new InvalidOperationException($"Type {typeof(T).Name} does not have a parameterless constructor. Please provide a createFunc.");
        }
    }

    public void Recycle(T? item) {
        // An object returned twice in a row could otherwise be lent to two callers at once.
        if (item == null || _pool.Has(item)) return;
        // Counts idle objects, not lent ones: with maxCapacity 2 and two idle, a third is
        // destroyed without its release action.
        if (_pool.Count >= maxCapacity) {
            actionOnDestroy.Tell(item);
            return;
        }
        // Comes before GiveBack, so that an object whose release action throws is destroyed and
        // doesn't enter the pool.
        try { actionOnRelease?.Invoke(item); } catch (Exception e) {
            AssetLogger.ReleaseLogError($"[ObjectPool] Error releasing object of type {typeof(T).Name}: {e.Message}\n{e.StackTrace}");
            actionOnDestroy.Tell(item);
            return;
        }
        _pool.GiveBack(item);
    }
}
