namespace Kestrix.Core;

/// <summary>One pool per type for the whole process, made on first use and kept until the process ends.</summary>
public sealed class ObjectPoolManager {
    public static ObjectPoolManager Instance { get; } = new();

    ObjectPoolManager() { }

    public ObjectPool<T> GetObjectPool<T>() where T : class, IResettable, new() => PoolOf<T>.Pool;

    static class PoolOf<T> where T : class, IResettable, new() {
        public static readonly ObjectPool<T> Pool = new();
    }

    internal static class DefaultPooledObjectPolicy {
        public static T Create<T>() where T : class, IResettable, new() => new();

        public static bool Return<T>(T obj) where T : class, IResettable, new() => obj.TryReset();
    }
}
