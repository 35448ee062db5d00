/*
 * Keeps a binary heap in an array: the children of n sit at 2n + 1 and 2n + 2, and neither ranks
 * above it. Push appends and sifts up; Pop moves the last element to the top and sifts down. When
 * an element inside changes its rank, sift it or call Reorder before relying on Top.
 */
using System.Collections;

namespace Client.Navigation;

/// <summary>Keeps the element on top that the comparer ranks highest.</summary>
public sealed class SortedHeap<T>(int capacity, IComparer<T>? comparer) : IEnumerable<T> {
    readonly IComparer<T> comparer = comparer ?? Comparer<T>.Default;
    /// <summary>
    /// At least one slot, since Push doubles the length and 0 would stay 0.
    /// </summary>
    T[] heap = new T[Math.Max(1, capacity)];

    public SortedHeap() : this(16, null) { }
    public SortedHeap(int capacity) : this(capacity, null) { }
    public SortedHeap(IComparer<T>? comparer) : this(16, comparer) { }

    public int Count { get; private set; }

    public T? Top() => Count > 0 ? heap[0] : default;

    public void Push(T v) {
        if (Count == heap.Length) Array.Resize(ref heap, Count * 2);
        heap[Count] = v;
        SiftUp(Count++);
    }

    /// <summary>There must be one.</summary>
    public T Pop() {
        var top = heap[0];
        heap[0] = heap[--Count];
        // Otherwise the array would keep a popped object alive.
        heap[Count] = default!;
        if (Count > 0) SiftDown(0);
        return top;
    }

    public void SiftUp(int n) {
        var v = heap[n];
        for (int above; n > 0 && comparer.Compare(v, heap[above = (n - 1) / 2]) > 0; n = above) heap[n] = heap[above];
        heap[n] = v;
    }

    public void SiftDown(int n) {
        var v = heap[n];
        for (int child; (child = 2 * n + 1) < Count; n = child) {
            // The higher child must move up, or it would end below its lower sibling.
            if (child + 1 < Count && comparer.Compare(heap[child + 1], heap[child]) > 0) child++;
            if (comparer.Compare(v, heap[child]) >= 0) break;
            heap[n] = heap[child];
        }
        heap[n] = v;
    }

    /// <summary>After elements have changed their rank.</summary>
    public void Reorder() { for (int i = Count / 2 - 1; i >= 0; i--) SiftDown(i); }

    public void Clear() {
        Array.Clear(heap, 0, Count);
        Count = 0;
    }

    /// <summary>In the order of the heap, which is not sorted.</summary>
    public IEnumerator<T> GetEnumerator() { for (int i = 0; i < Count; i++) yield return heap[i]; }

    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
