namespace Client.Older;

/// <summary>First in, first out, in one array that doubles when it is full. For one thread at a time.</summary>
public sealed class CircularQueue<T>(int initialCapacity) {
    T?[] kArray = new T?[Math.Max(1, initialCapacity)];
    int iHead, iTail, iCount;

    public bool IsEmpty => iCount == 0;
    public int Count => iCount;
    public int Capacity => kArray.Length;

    public void Enqueue(T item) {
        if (iCount == kArray.Length) ExpandCapacity();
        kArray[iTail] = item;
        iTail = (iTail + 1) % kArray.Length;
        iCount++;
    }

    /// <summary>The oldest one; the default when there is none.</summary>
    public T? Dequeue() {
        TryDequeue(out var item);
        return item;
    }

    public bool TryDequeue(out T? Item) {
        Item = Peek();
        if (iCount == 0) return false;
        kArray[iHead] = default;
        iHead = (iHead + 1) % kArray.Length;
        iCount--;
        return true;
    }

    /// <summary>The oldest one, which stays; the default when there is none.</summary>
    public T? Peek() => iCount == 0 ? default : kArray[iHead];

    void ExpandCapacity() {
        var larger = new T?[kArray.Length * 2];
        for (int i = 0; i < iCount; i++) larger[i] = kArray[(iHead + i) % kArray.Length];
        (kArray, iHead, iTail) = (larger, 0, iCount);
    }
}
