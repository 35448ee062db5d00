using Engine;

namespace Client.Hud;

/// <summary>Idle objects of one kind, the last one first. For the main thread; give each back once.</summary>
public sealed class MObjectPool<T>(MObjectPool<T>.CreateObj creater, Action<T>? actionOnGet, Action<T>? actionOnRelease, Action<T>? actionOnDestroy) {
    /// <summary>Makes a new one.</summary>
    public delegate T CreateObj();

    readonly Stack<T> _stack = new();
    readonly CreateObj _objCreater = creater;
    readonly Action<T>? _actionOnGet = actionOnGet, _actionOnRelease = actionOnRelease;

    /// <summary>For who empties the pool; it keeps all it gets itself.</summary>
    internal readonly Action<T>? _actionOnDestroy = actionOnDestroy;

    /// <summary>How many it has made.</summary>
    public int countAll { get; private set; }

    /// <summary>An idle one, or a new one.</summary>
    public T Get() {
        if (!_stack.TryPop(out var element)) {
            element = _objCreater();
            countAll++;
        }
        _actionOnGet.Tell(element);
        return element;
    }

    /// <summary>Takes one back.</summary>
    public void Release(T element) {
        _actionOnRelease.Tell(element);
        _stack.Push(element);
    }
}
