using System.Collections.Concurrent;
using System.Runtime.CompilerServices;

namespace Kestrix.Core;

/// <summary>
/// Keeps every object that resets. Any thread may take and return: each has a box of its own, and only whole boxes go from one
/// thread to another.
/// </summary>
public sealed class ObjectPool<T> where T : class, IResettable, new() {
    const int BoxSize = 32;

    readonly int number = ThreadBoxes.NewNumber();
    readonly ConcurrentQueue<Slot[]> full = new(), empty = new();

    internal ObjectPool() { }

    /// <summary>A kept object, else a new one.</summary>
    public T Get() {
        Box box = Own();
        if (box.Count == 0 && !Refill(box)) return ObjectPoolManager.DefaultPooledObjectPolicy.Create<T>();
        return box.Slots[--box.Count].Item!;
    }

    /// <summary>Resets the object and keeps it, or drops it when it refuses.</summary>
    public void Return(T obj) {
        if (ObjectPoolManager.DefaultPooledObjectPolicy.Return(obj)) Keep(obj);
    }

    /// <summary>Keeps an object that was reset.</summary>
    internal void Keep(T obj) {
        Box box = Own();
        if (box.Count == BoxSize) HandOver(box);
        // Often it is still there from when it was taken, and reading costs less than telling the collector of a write.
        ref Slot slot = ref box.Slots[box.Count++];
        if (slot.Item != obj) slot.Item = obj;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    Box Own() => Unsafe.As<Box?>(ThreadBoxes.Find(number)) ?? NewBox();

    Box NewBox() {
        var box = new Box();
        ThreadBoxes.Add(number, box);
        return box;
    }

    bool Refill(Box box) {
        if (!full.TryDequeue(out Slot[]? slots)) return false;
        empty.Enqueue(box.Slots);
        (box.Slots, box.Count) = (slots, BoxSize);
        return true;
    }

    void HandOver(Box box) {
        full.Enqueue(box.Slots);
        (box.Slots, box.Count) = (empty.TryDequeue(out Slot[]? slots) ? slots : new Slot[BoxSize], 0);
    }

    // Around the reference, so that storing it checks no type.
    struct Slot {
        public T? Item;
    }

    sealed class Box {
        public Slot[] Slots = new Slot[BoxSize];
        public int Count;
    }
}

/// <summary>What each thread keeps for each pool. Not generic, since the compiler finds a thread's own data much faster then.</summary>
static class ThreadBoxes {
    static int count;
    [ThreadStatic] static object?[]? t_boxes;

    public static int NewNumber() => Interlocked.Increment(ref count) - 1;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static object? Find(int number) {
        object?[]? boxes = t_boxes;
        return boxes != null && (uint)number < (uint)boxes.Length ? boxes[number] : null;
    }

    public static void Add(int number, object box) {
        if (t_boxes == null || number >= t_boxes.Length) Array.Resize(ref t_boxes, Math.Max(number + 1, count));
        t_boxes[number] = box;
    }
}
