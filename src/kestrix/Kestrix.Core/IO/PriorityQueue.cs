/*
 * Keeps elements in an array-backed heap ordered by the comparer: Enqueue lifts a new element from
 * the end towards the root, and Dequeue refills the root with the last one.
 */
namespace Kestrix.Core.IO;

/// <summary>A binary heap with its smallest element in front. For one thread.</summary>
public sealed class PriorityQueue<T>(IComparer<T>? comparer = null) where T : class {
    readonly IComparer<T> comparer = comparer ?? Comparer<T>.Default;
    int count;
    T?[] items = new T?[11];

    public int Count => count;

    internal int Capacity => items.Length;

    /// <summary>The elements in heap order.</summary>
    public ReadOnlySpan<T> Items => items.AsSpan(0, count)!;

    public void Enqueue(T item) {
        // A full array of 11 grows to 24; above 64 elements it grows by half.
        if (count == items.Length) Array.Resize(ref items, count <= 64 ? 2 * count + 2 : count + count / 2);

        int index = count++;
        while (index > 0) {
            int parent = (index - 1) / 2;
            if (comparer.Compare(item, items[parent]) >= 0) break;
            items[index] = items[parent];
            index = parent;
        }
        items[index] = item;
    }

    public T? Dequeue() {
        if (count == 0) return null;
        T? first = items[0];
        T? moving = items[--count];
        // Drops the reference so that the collector can free the element, and so that Peek gives
        // null once the queue is empty.
        items[count] = null;
        if (count == 0) return first;

        int index = 0;
        for (int child = 1; child < count; child = 2 * index + 1) {
            // The smaller child must move up, or it would end below a larger one.
            if (child + 1 < count && comparer.Compare(items[child], items[child + 1]) > 0) child++;
            if (comparer.Compare(moving, items[child]) <= 0) break;
            items[index] = items[child];
            index = child;
        }
        items[index] = moving;
        return first;
    }

    public T? Peek() => items[0];

    public void Clear() {
        Array.Clear(items, 0, count);
        count = 0;
    }
}
