namespace Zk;

public static class DictionaryExtensions {
    /// <summary>Adds the pair, or replaces the value of the key.</summary>
    public static void Set<TKey, TValue>(this Dictionary<TKey, TValue> dictionary, TKey key, TValue value) where TKey : notnull => dictionary[key] = value;
}
