using Client.Base;
using Engine;

namespace Client.Hud;

/// <summary>Idle objects of one kind, the last one first. For the main thread.</summary>
public sealed class MObjectPool<T>(MObjectPool<T>.CreateObj creater, Action<T>? actionOnGet, Action<T>? actionOnRelease, Action<T>? actionOnDestroy)
    where T : class {
    /// <summary>Makes a new one.</summary>
    public delegate T CreateObj();

    readonly Pool<T> pool = new(() => creater(), actionOnRelease);

    /// <summary>For who empties the pool; it keeps all it gets itself.</summary>
    internal readonly Action<T>? _actionOnDestroy = actionOnDestroy;

    /// <summary>How many it has made.</summary>
    public int countAll => pool.Made;

    /// <summary>An idle one, or a new one.</summary>
    public T Get() {
        var element = pool.Take();
        actionOnGet.Tell(element);
        return element;
    }

    /// <summary>Takes one back.</summary>
    public void Release(T element) => pool.GiveBack(element);
}
