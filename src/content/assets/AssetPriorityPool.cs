using System.Collections;

namespace Client.Content;

/// <summary>A queue by priority: the smallest first, and of equal ones the first that came. Any member can be taken out.</summary>
public sealed class AssetPriorityPool<T> : FastPriorityQueueNode, IEnumerable<T> where T : FastPriorityQueueNode {
    readonly SortedSet<int> _priorities = [];
    readonly Dictionary<int, LinkedList<T>> _pool = [];
    readonly Dictionary<T, LinkedListNode<T>> _assetToNode = [];
    readonly Stack<LinkedListNode<T>> freeNodes = [];

    public int Count => _assetToNode.Count;

    /// <summary>The next to be served.</summary>
    public T? First => _priorities.Count == 0 ? null : _pool[_priorities.Min].First!.Value;

    public void Enqueue(T asset, int priority) {
        if (!_pool.TryGetValue(priority, out var list)) _pool.Add(priority, list = new());
        if (list.Count == 0) _priorities.Add(priority);
        if (!freeNodes.TryPop(out var node)) node = new(asset);
        node.Value = asset;
        list.AddLast(node);
        (_assetToNode[asset], asset.Priority) = (node, priority);
    }

    public bool Contains(T asset) => _assetToNode.ContainsKey(asset);

    public void Remove(T asset) {
        if (!_assetToNode.Remove(asset, out var node)) return;
        var list = node.List!;
        list.Remove(node);
        node.Value = null!;
        freeNodes.Push(node);
        if (list.Count == 0) _priorities.Remove(asset.Priority);
    }

    public void Clear() {
        _priorities.Clear();
        _pool.Clear();
        _assetToNode.Clear();
    }

    /// <summary>In the order they would be served. Take nothing out meanwhile.</summary>
    public IEnumerator<T> GetEnumerator() {
        foreach (int priority in _priorities) foreach (var asset in _pool[priority]) yield return asset;
    }

    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
