/*
 * Keeps unmanaged items side by side in native memory that grows and shrinks by the rules of
 * DynamicList. Add, RemoveAtSwapBack and Resize may replace that memory, so a pointer taken before
 * them must be fetched again.
 */
using Engine.Native;

namespace Client.Stage;

/// <summary>The same in native memory, for jobs.</summary>
public sealed class DynamicNativeArray<T>(Lifetime allocator) : IDisposable where T : unmanaged {
    NativeArray<T> internalArray = new(DynamicList<T>.minCapacity, allocator);

    public int Count { get; private set; }

    /// <summary>All of it, also what is free.</summary>
    public NativeArray<T> InternalArray => internalArray;

    public T this[int index] {
        get => internalArray[Checked(index)];
        set => internalArray[Checked(index)] = value;
    }

    /// <summary>Gives its place.</summary>
    public int Add(T item) {
        if (Count == internalArray.Length) Resize(DynamicList<T>.Grown(Count));
        internalArray[Count] = item;
        return Count++;
    }

    public bool RemoveAtSwapBack(int index) {
        // The index is checked before Count goes down, so the last item is still valid and an
        // empty array throws unchanged.
        internalArray[Checked(index)] = internalArray[--Count];
        // Of 32 places 16 remain once Count falls to 15; below 16 it never goes.
        int less = DynamicList<T>.Shrunk(Count, internalArray.Length);
        if (less < internalArray.Length) Resize(less);
        return true;
    }

    public void Resize(int newCapacity) {
        var larger = new NativeArray<T>(newCapacity, allocator);
        internalArray.Span[..Count].CopyTo(larger.Span);
        internalArray.Dispose();
        internalArray = larger;
    }

    public void Dispose() {
        internalArray.Dispose();
        Count = 0;
    }

    int Checked(int index) => (uint)index < (uint)Count ? index : throw new IndexOutOfRangeException($"{index} of {Count}");
}
