using Vexmoor.Base;

namespace GlobalEvent;

/// <summary>One object pool for each index, made when its first object is asked for.</summary>
public sealed class ArrayObjectPoolFactory<T> where T : class {
    readonly SceneNodePool?[] _pools;

    ArrayObjectPoolFactory(int arraySize) => _pools = new SceneNodePool?[arraySize];

    public static ArrayObjectPoolFactory<T> New(int arraySize) => new(arraySize);

    /// <summary>A used or new object of that class. One beyond the array is always new and never pooled.</summary>
    public T? Get(int index, Type type) {
        if ((uint)index >= (uint)_pools.Length) return Activator.CreateInstance(type) as T;
        return (_pools[index] ??= new SceneNodePool(type)).GetObject() as T;
    }

    public void Return(int index, T obj) {
        if ((uint)index < (uint)_pools.Length) _pools[index]?.PushItem(obj);
    }

    public void Destroy() {
        foreach (var pool in _pools) pool?.RemoveAll();
        Array.Clear(_pools);
    }
}
