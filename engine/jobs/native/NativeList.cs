using Engine.Jobs;

namespace Engine.Native;

/// <summary>
/// A list in native memory. A copy of this struct means the same list, and only one of the copies is disposed. Items keep their address until it grows.
/// </summary>
public unsafe struct NativeList<T> : IDisposable where T : unmanaged {
    struct Body {
        public T* Items;
        public int Count, Capacity;
        public Lifetime Lifetime;
    }
    Body* body;

    /// <summary>An empty list.</summary>
    public NativeList() : this(0) { }
    /// <summary>An empty list with room for so many items.</summary>
    public NativeList(int capacity, Lifetime lifetime = Lifetime.Permanent) {
        body = (Body*)NativeHeap.Allocate(sizeof(Body), lifetime);
        body->Lifetime = lifetime;
        EnsureCapacity(capacity);
    }

    /// <summary>False before the constructor and after <see cref="Dispose"/>.</summary>
    public readonly bool IsCreated => body != null;
    /// <summary>How many items there are.</summary>
    public readonly int Count => body->Count;
    /// <summary>How many it can hold without growing.</summary>
    public readonly int Capacity => body->Capacity;
    /// <summary>Where the items lie, until the list grows.</summary>
    public readonly T* Pointer => body->Items;
    /// <summary>One item; the index is checked in debug builds.</summary>
    public readonly ref T this[int index] {
        get {
            Index.Check(index, body->Count);
            return ref body->Items[index];
        }
    }
    /// <summary>All items.</summary>
    public readonly Span<T> Span => new(body->Items, body->Count);
    /// <summary>All items for jobs, until the list grows. Dispose the list, not this.</summary>
    public readonly NativeArray<T> Array => new(body->Items, body->Count);
    /// <summary>For a loop over all items.</summary>
    public readonly Span<T>.Enumerator GetEnumerator() => Span.GetEnumerator();

    /// <summary>Adds an item at the end.</summary>
    public readonly void Add(in T item) {
        var value = item;                               // it may lie in the memory that grows
        if (body->Count == body->Capacity) Grow(body->Count + 1);
        body->Items[body->Count++] = value;
    }
    /// <summary>Adds several items at the end; they must not lie in this list.</summary>
    public readonly void AddRange(ReadOnlySpan<T> items) {
        EnsureCapacity(body->Count + items.Length);
        items.CopyTo(new(body->Items + body->Count, items.Length));
        body->Count += items.Length;
    }
    /// <summary>Puts an item before the one at the index.</summary>
    public readonly void Insert(int index, in T item) {
        Index.Check(index, body->Count + 1);
        var value = item;
        Add(value);
        Span[index..^1].CopyTo(Span[(index + 1)..]);
        body->Items[index] = value;
    }
    /// <summary>Takes an item out; those behind it move up.</summary>
    public readonly void RemoveAt(int index) => RemoveRange(index, 1);
    /// <summary>Takes several items out; those behind them move up.</summary>
    public readonly void RemoveRange(int index, int count) {
        Span[(index + count)..].CopyTo(Span[index..]);
        body->Count -= count;
    }
    /// <summary>Takes all items out and keeps the room.</summary>
    public readonly void Clear() => body->Count = 0;

    /// <summary>Makes the list this long, for instance so that a job can fill it. New items are zero unless told otherwise.</summary>
    public readonly void SetCount(int count, bool clear = true) {
        ArgumentOutOfRangeException.ThrowIfNegative(count);
        EnsureCapacity(count);
        if (clear && count > body->Count) new Span<T>(body->Items + body->Count, count - body->Count).Clear();
        body->Count = count;
    }
    /// <summary>Makes room for so many items.</summary>
    public readonly void EnsureCapacity(int capacity) { if (capacity > body->Capacity) Grow(capacity); }

    readonly void Grow(int needed) {
        int capacity = (int)Math.Min(Math.Max(needed, Math.Max(8, body->Capacity * 2L)), int.MaxValue);
        var items = (T*)NativeHeap.Allocate(capacity * (nint)sizeof(T), body->Lifetime, clear: false);
        Span.CopyTo(new(items, capacity));
        NativeHeap.Free(body->Items);
        body->Items = items;
        body->Capacity = capacity;
    }

    /// <summary>Gives the memory back.</summary>
    public void Dispose() {
        if (body == null) return;
        NativeHeap.Free(body->Items);
        NativeHeap.Free(body);
        body = null;
    }
    /// <summary>Gives the memory back as soon as the job is done.</summary>
    public JobHandle DisposeAfter(JobHandle job) {
        if (body == null) return job;
        var freed = FreeJob.After(job, body->Items, body);
        body = null;
        return freed;
    }
}
