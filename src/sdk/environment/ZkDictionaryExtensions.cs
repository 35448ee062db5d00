namespace Zk;

public static class ZkDictionaryExtensions {
    /// <summary>A new dictionary with the pairs of both; those of the second win.</summary>
    public static Dictionary<TKey, TValue> MergeWith<TKey, TValue>(this Dictionary<TKey, TValue> dict1, Dictionary<TKey, TValue>? dict2) where TKey : notnull {
        var merged = new Dictionary<TKey, TValue>(dict1, dict1.Comparer);
        foreach (var (key, value) in dict2 ?? []) merged[key] = value;
        return merged;
    }
}
