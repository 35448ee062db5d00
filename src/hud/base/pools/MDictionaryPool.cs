namespace Client.Hud;

/// <summary>Lends empty dictionaries to the HUD, on the main thread.</summary>
public static class MDictionaryPool<TKey, TValue> where TKey : notnull {
    static readonly MObjectPool<Dictionary<TKey, TValue>> s_pool = new(static () => [], Clear, Clear, null);

    /// <summary>An empty dictionary.</summary>
    public static Dictionary<TKey, TValue> Get() => s_pool.Get();

    /// <summary>Takes it back, emptied.</summary>
    public static void Release(Dictionary<TKey, TValue> toRelease) => s_pool.Release(toRelease);

    static void Clear(Dictionary<TKey, TValue> map) => map.Clear();
}
