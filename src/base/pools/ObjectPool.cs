namespace Client.Base;

/// <summary>One <see cref="Pool{T}"/> for each class.</summary>
public static class ObjectPool<T> where T : class, new() {
    static readonly Pool<T> pool = new(static () => new());

    public static T GetObject() => pool.Take();

    public static void ReturnObject(T obj) => pool.GiveBack(obj);
}
