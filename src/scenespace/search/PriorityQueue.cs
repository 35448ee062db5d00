/*
 * Keeps its entries in one array whose first _size slots form the heap, with the lowest priority
 * in slot 0. Enqueue puts an entry at the end and lets it rise; a dequeue takes slot 0 and lets
 * the last entry sink from there. Entries of equal priority come out in no promised order. Nothing
 * here locks, so a queue belongs to one thread at a time.
 */
using System.Numerics;
using System.Runtime.CompilerServices;

namespace TqSceneSpace;

/// <summary>
/// A binary heap that hands out the lowest priority first. It only ever grows, up to a fixed limit,
/// so a queue that is used again soon allocates nothing.
/// </summary>
internal sealed class PriorityQueue<TElement, TPriority> where TPriority : struct, IComparisonOperators<TPriority, TPriority, bool> {
    public const int MAX_CAPACITY = 100000;

    private const int DEFAULT_CAPACITY = 16;

    /// <summary>
    /// The children of slot i are at 2i + 1 and 2i + 2, and neither has a lower priority than slot
    /// i.
    /// </summary>
    private Node[] _nodes;
    private int _size;

    private struct Node {
        public TElement Element;
        public TPriority Priority;
    }

    public PriorityQueue() : this(DEFAULT_CAPACITY) { }

    public PriorityQueue(int initialCapacity) {
        ArgumentOutOfRangeException.ThrowIfNegative(initialCapacity);
        _nodes = initialCapacity == 0 ? [] : new Node[initialCapacity];
    }

    public int Count => _size;

    /// <summary>
    /// Returns the room there is, which may exceed the request: asking for 20 with 16 slots doubles
    /// them to 32.
    /// </summary>
    public int EnsureCapacity(int capacity) {
        ArgumentOutOfRangeException.ThrowIfNegative(capacity);
        if (_nodes.Length < capacity) Grow(capacity);
        return _nodes.Length;
    }

    public void Enqueue(TElement element, TPriority priority) {
        // Growing comes before the count changes, so when Grow throws at the limit the queue is
        // still intact.
        if (_size == _nodes.Length) Grow(_size + 1);
        _size++;
        SiftUp(_size - 1, new Node { Element = element, Priority = priority });
    }

    /// <summary>Answers false, and leaves the queue as it is, when the limit is reached.</summary>
    public bool TryEnqueue(TElement element, TPriority priority) {
        if (_size >= MAX_CAPACITY) return false;
        Enqueue(element, priority);
        return true;
    }

    public TElement Dequeue() => DequeueWithPriority().Element;

    public (TElement Element, TPriority Priority) DequeueWithPriority() {
        if (_size == 0) throw new InvalidOperationException("Queue is empty");
        Node root = _nodes[0];
        RemoveRoot();
        return (root.Element, root.Priority);
    }

    /// <summary>Empties the queue and keeps its room.</summary>
    public void Clear() {
        if (RuntimeHelpers.IsReferenceOrContainsReferences<Node>()) Array.Clear(_nodes, 0, _size);
        _size = 0;
    }

    private void RemoveRoot() {
        // The count drops first, so that the span in SiftDown no longer includes the slot of the
        // entry being moved.
        _size--;
        Node last = _nodes[_size];
        if (RuntimeHelpers.IsReferenceOrContainsReferences<Node>()) _nodes[_size] = default;
        if (_size > 0) SiftDown(0, last);
    }

    /// <summary>
    /// Slot i is treated as a gap: higher parents move down into it, and the node is written once,
    /// where the gap ends up.
    /// </summary>
    private void SiftUp(int i, Node node) {
        Node[] nodes = _nodes;
        while (i > 0) {
            int parent = (i - 1) / 2;
            if (!(node.Priority < nodes[parent].Priority)) break;
            nodes[i] = nodes[parent];
            i = parent;
        }
        nodes[i] = node;
    }

    private void SiftDown(int i, Node node) {
        Span<Node> nodes = _nodes.AsSpan(0, _size);
        int child = 2 * i + 1;
        while (child < nodes.Length) {
            // Added, not branched on: which child is the lower one cannot be foreseen.
            if (child + 1 < nodes.Length) child += nodes[child + 1].Priority < nodes[child].Priority ? 1 : 0;
            // Comparing with the lower child suffices, because the child that moves up must not
            // exceed its sibling.
            if (!(node.Priority > nodes[child].Priority)) break;
            nodes[i] = nodes[child];
            i = child;
            child = 2 * i + 1;
        }
        nodes[i] = node;
    }

    private void Grow(int minCapacity) {
        // Doubling stops at the limit: a full array of 65536 grows to 100000, not 131072. When
        // that is full, the request for 100001 throws before anything is resized.
        int doubled = _nodes.Length == 0 ? DEFAULT_CAPACITY : Math.Min(2 * _nodes.Length, MAX_CAPACITY);
        int capacity = Math.Max(doubled, minCapacity);
        if (capacity > MAX_CAPACITY) {
            throw new InvalidOperationException(
                $"PriorityQueue capacity exceeded practical limit: requested={(long)capacity}, " +
                $"_nodes.Length={_nodes.Length}, _size={_size}, minCapacity={minCapacity}");
        }
        Array.Resize(ref _nodes, capacity);
    }
}
