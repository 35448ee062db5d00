namespace Vexmoor.Base;

/// <summary>Lends empty dictionaries, to one thread. Return a dictionary once and forget it.</summary>
public static class DictionaryPool<K, V> where K : notnull {
    static readonly Stack<Dictionary<K, V>> lists = new(1024);

    public static Dictionary<K, V> Pop() => Pop(16);

    /// <summary>The capacity counts for a new dictionary only.</summary>
    public static Dictionary<K, V> Pop(int capacity) => lists.TryPop(out var dic) ? dic : new Dictionary<K, V>(capacity);

    public static void Push(Dictionary<K, V>? dic) {
        if (dic == null) return;
        dic.Clear();
        lists.Push(dic);
    }
}
