namespace Client.Stage;

/// <summary>A list in which the last item takes the place of one that goes. It gives memory back when it is less than half full.</summary>
public sealed class DynamicList<T> {
    internal const int minCapacity = 16;

    readonly List<T> internalList = new(minCapacity);

    public int Count => internalList.Count;

    public T this[int index] => internalList[index];

    /// <summary>Gives its place.</summary>
    public int Add(T item) {
        if (Count == internalList.Capacity) internalList.Capacity = Grown(Count);
        internalList.Add(item);
        return Count - 1;
    }

    public void RemoveAtSwapBack(int index) {
        internalList[index] = internalList[^1];
        internalList.RemoveAt(Count - 1);
        if (Shrunk(Count, internalList.Capacity) is var less && less < internalList.Capacity) internalList.Capacity = less;
    }

    public void Clear() => internalList.Clear();

    internal static int Grown(int capacity) => Math.Max(minCapacity, 2 * capacity);

    internal static int Shrunk(int count, int capacity) => count < capacity / 2 ? Math.Max(minCapacity, capacity / 2) : capacity;
}
