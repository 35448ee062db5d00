/*
 * Lends objects out and takes them back, with one pool for each class, made at the first Get of
 * that class. Release looks the pool up by the runtime class of the object, so it goes back to
 * where Get took it from.
 */
using Client.Base;
using Engine;

namespace HotSwap;

/// <summary>Keeps objects that nobody uses, each with others of its own class.</summary>
public sealed class ObjectPoolGroup<BaseT>(Action<BaseT>? actionOnGet, Action<BaseT>? actionOnRelease) where BaseT : class {
    readonly Dictionary<Type, Pool<BaseT>> m_AllPoolMap = [];

    /// <summary>All that it has ever made.</summary>
    public int countAll { get; set; }
    public int countInactive => m_AllPoolMap.Values.Sum(static pool => pool.Count);
    public int countActive => countAll - countInactive;
    /// <summary>Classes that it has made objects of.</summary>
    public int countType => m_AllPoolMap.Count;

    public T Get<T>() where T : BaseT, new() {
        if (!m_AllPoolMap.TryGetValue(typeof(T), out var pool)) m_AllPoolMap.Add(typeof(T), pool = new(static () => new T(), actionOnRelease));
        // Has to be asked before Take, which makes a new object only when the pool is empty. Two
        // Gets and one Release of a class leave countAll 2 and countActive 1; a third Get reuses
        // the object, and countAll stays 2.
        if (pool.Count == 0) countAll++;
        var element = pool.Take();
        actionOnGet.Tell(element);
        return (T)element;
    }

    public void Release(BaseT? element) {
        if (element == null) Log.Error("element is null");
        else if (!m_AllPoolMap.TryGetValue(element.GetType(), out var pool)) Log.Error("can not find pool stack for type:" + element.GetType().FullName);
        else if (!pool.GiveBack(element)) Log.Error("Internal error. Trying to destroy object that is already released to pool.");
    }
}
