namespace Client.Hud;

/// <summary>Lends empty lists to the HUD, on the main thread.</summary>
public static class MListPool<T> {
    static readonly MObjectPool<List<T>> s_pool = new(static () => [], Clear, Clear, null);

    /// <summary>An empty list.</summary>
    public static List<T> Get() => s_pool.Get();

    /// <summary>Takes it back, emptied.</summary>
    public static void Release(List<T> toRelease) => s_pool.Release(toRelease);

    static void Clear(List<T> list) => list.Clear();
}
