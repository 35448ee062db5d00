using System.Buffers;

namespace Kestrix.GameHost.AOI.Buffers;

/// <summary>
/// Keeps up to so many objects for one thread. It makes none: who gets nothing makes a new one, and gives it back empty.
/// </summary>
sealed class ObjectPool<T>(int capacity) {
    readonly int _capacity = capacity;
    readonly T?[] _pool = ArrayPool<T?>.Shared.Rent(capacity);
    int _count;

    public T? Rent() {
        if (_count < 1) return default;
        T? obj = _pool[--_count];
        _pool[_count] = default;
        return obj;
    }

    public void Return(T obj) {
        if (_count < _capacity) _pool[_count++] = obj;
    }
}
