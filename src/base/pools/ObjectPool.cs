namespace Client.Base;

/// <summary>The plainest pool: a queue for one thread, without any reset of its objects.</summary>
public static class ObjectPool<T> where T : class, new() {
    static readonly Queue<T> pool = new();

    public static T GetObject() => pool.TryDequeue(out var obj) ? obj : new T();

    public static void ReturnObject(T obj) => pool.Enqueue(obj);
}
