namespace Client.Base;

/// <summary>Keeps the entries that were used last; the least recently used go when it is full.</summary>
public sealed class LRUCache<TKey, TValue>(int maxCapacity = 30) where TKey : notnull {
    readonly int _maxCapacity = maxCapacity;
    readonly Dictionary<TKey, LinkedListNode<(TKey Key, TValue Value)>> _map = [];
    readonly LinkedList<(TKey Key, TValue Value)> _lruList = new();

    /// <summary>Finds an entry and makes it the most recently used.</summary>
    public bool TryGetValue(TKey key, out TValue? value) {
        if (!_map.TryGetValue(key, out var node)) {
            value = default;
            return false;
        }
        _lruList.Remove(node);
        _lruList.AddLast(node);
        value = node.Value.Value;
        return true;
    }

    /// <summary>Stores or replaces an entry as the most recently used.</summary>
    public void Set(TKey key, TValue value) {
        if (_map.Remove(key, out var old)) _lruList.Remove(old);
        _map[key] = _lruList.AddLast((key, value));
        while (_map.Count > _maxCapacity) {
            _map.Remove(_lruList.First!.Value.Key);
            _lruList.RemoveFirst();
        }
    }

    public void Clear() {
        _map.Clear();
        _lruList.Clear();
    }
}
