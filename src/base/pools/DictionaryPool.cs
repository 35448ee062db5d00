using Client.Base;

namespace Vexmoor.Base;

/// <summary>Lends empty dictionaries, to one thread.</summary>
public static class DictionaryPool<K, V> where K : notnull {
    static readonly Pool<Dictionary<K, V>> pool = new(static () => new(16), static dic => dic.Clear());

    public static Dictionary<K, V> Pop() => pool.Take();

    /// <summary>The capacity counts for a new dictionary only.</summary>
    public static Dictionary<K, V> Pop(int capacity) => pool.TakeIdle() ?? new(capacity);

    public static void Push(Dictionary<K, V>? dic) { if (dic != null) pool.GiveBack(dic); }
}
