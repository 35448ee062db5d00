using System.Collections;
using System.Diagnostics.CodeAnalysis;

namespace Client.Content;

/// <summary>Most keys have one value, which is stored as it is; the others have a list of them.</summary>
public sealed class HybridMultiValueMap<TKey, TValue>(IEqualityComparer<TKey>? comparer = null)
    : IEnumerable<KeyValuePair<TKey, object>> where TKey : notnull
    where TValue : class {
    readonly Dictionary<TKey, object> _dict = new(comparer);

    public void Add(TKey key, TValue value) {
        if (!_dict.TryGetValue(key, out object? stored)) _dict.Add(key, value);
        else if (stored is TValue first) _dict[key] = new List<TValue>(4) { first, value };
        else if (stored is List<TValue> all) all.Add(value);
        else throw new InvalidOperationException("HybridMultiValueMap internal type error.");
    }

    /// <summary>Gives one value, or the list of them in the order they were added.</summary>
    public bool TryGetValues(TKey key, [NotNullWhen(true)] out object? valueOrList) => _dict.TryGetValue(key, out valueOrList);

    public void Clear() => _dict.Clear();

    public IEnumerator<KeyValuePair<TKey, object>> GetEnumerator() => _dict.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
