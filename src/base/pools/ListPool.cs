using System.Collections.Concurrent;

namespace Vexmoor.Base;

/// <summary>
/// Lends empty lists. Each thread has a small store of its own, so that taking and returning needs no
/// lock; what does not fit there is shared. Return a list once and forget it.
/// </summary>
public static class ListPool<T> {
    const int MaxPerThread = 8;
    const int MaxKeepCapacity = 1024;

    static readonly ConcurrentBag<List<T>> s_Global = [];
    [ThreadStatic] static Stack<List<T>>? t_Local;

    /// <summary>An empty list with room for at least that many elements.</summary>
    public static List<T> Pop(int capacity = 16) {
        var local = t_Local ??= new Stack<List<T>>(MaxPerThread);
        if (!local.TryPop(out var list) && !s_Global.TryTake(out list)) return capacity >= 1 ? new List<T>(capacity) : [];
        if (capacity > 0 && list.Capacity < capacity) list.Capacity = capacity;
        return list;
    }

    /// <summary>Takes the list back, emptied. Very large ones are let go.</summary>
    public static void Push(List<T>? list) {
        if (list == null) return;
        list.Clear();
        if (list.Capacity > MaxKeepCapacity) return;
        var local = t_Local ??= new Stack<List<T>>(MaxPerThread);
        if (local.Count < MaxPerThread) local.Push(list);
        else s_Global.Add(list);
    }
}
