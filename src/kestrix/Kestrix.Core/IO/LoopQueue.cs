using System.Collections.Concurrent;
using System.Diagnostics.CodeAnalysis;

namespace Kestrix.Core.IO;

/// <summary>
/// Any thread writes, one piece of work on a loop reads. Every item is either read or given to <paramref name="drop"/>, exactly once.
/// </summary>
sealed class LoopQueue<T>(IExecutor loop, Action<T> drop) {
    readonly ConcurrentQueue<T> items = new();
    volatile bool completed;
    volatile bool ended;

    /// <summary>Set when there may be something new to read, or nothing more will come.</summary>
    public LoopSignal Signal { get; } = new(loop);

    public bool IsCompleted => completed;

    public bool IsEmpty => items.IsEmpty;

    public int Count => items.Count;

    /// <summary>False when the queue is completed; the item is then still the caller's.</summary>
    public bool TryWrite(T item) {
        if (completed) return false;
        items.Enqueue(item);
        Signal.Set();
        if (ended) DropAll();
        return true;
    }

    public bool TryRead([MaybeNullWhen(false)] out T item) => items.TryDequeue(out item);

    /// <summary>Takes nothing more; what is queued can still be read.</summary>
    public void Complete() {
        completed = true;
        Signal.Set();
    }

    /// <summary>The reader reads no more: drops what is queued, and what a writer may just be adding.</summary>
    public void End() {
        completed = ended = true;
        Interlocked.MemoryBarrier();
        DropAll();
    }

    void DropAll() {
        while (items.TryDequeue(out T? item)) drop(item);
    }
}
