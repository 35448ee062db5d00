using System.Diagnostics;
using Engine.Jobs;

namespace Engine.Native;

/// <summary>Values in native memory. A copy of this struct means the same memory, and only one of the copies is disposed.</summary>
public unsafe struct NativeArray<T> : IDisposable where T : unmanaged {
    /// <summary>Room for so many values.</summary>
    public NativeArray(int length, Lifetime lifetime = Lifetime.Permanent, bool clear = true) {
        ArgumentOutOfRangeException.ThrowIfNegative(length);
        Pointer = (T*)NativeHeap.Allocate(length * (nint)sizeof(T), lifetime, clear, 64);        // so that no two arrays share a cache line
        Length = length;
    }

    /// <summary>Memory of somebody else.</summary>
    internal NativeArray(T* pointer, int length) {
        Pointer = pointer;
        Length = length;
    }

    /// <summary>Where the values lie; none after <see cref="Dispose"/>.</summary>
    public T* Pointer { get; private set; }
    /// <summary>How many there are.</summary>
    public int Length { get; private set; }
    /// <summary>One of them; the index is checked in debug builds.</summary>
    public readonly ref T this[int index] {
        get {
            Index.Check(index, Length);
            return ref Pointer[index];
        }
    }
    /// <summary>All of them.</summary>
    public readonly Span<T> Span => new(Pointer, Length);
    /// <summary>For a loop over all values.</summary>
    public readonly Span<T>.Enumerator GetEnumerator() => Span.GetEnumerator();

    /// <summary>Gives the memory back.</summary>
    public void Dispose() {
        NativeHeap.Free(Pointer);
        this = default;
    }
    /// <summary>The same memory as values of another kind. Only one of both is disposed.</summary>
    public readonly NativeArray<TOther> As<TOther>() where TOther : unmanaged => new((TOther*)Pointer, (int)((long)Length * sizeof(T) / sizeof(TOther)));
    /// <summary>Gives the memory back as soon as the job is done.</summary>
    public JobHandle DisposeAfter(JobHandle job) {
        var freed = FreeJob.After(job, Pointer);
        this = default;
        return freed;
    }
}

static class Index {
    /// <summary>Throws in debug builds; costs nothing in others.</summary>
    [Conditional("DEBUG")]
    public static void Check(int index, int length) {
        if ((uint)index >= (uint)length) throw new IndexOutOfRangeException($"{index} of {length}");
    }
}

/// <summary>Gives up to two blocks back.</summary>
unsafe struct FreeJob : IJob {
    void* first, second;

    public static JobHandle After(JobHandle job, void* first, void* second = null) => Job.Run(new FreeJob { first = first, second = second }, job);

    public void Run() {
        NativeHeap.Free(first);
        NativeHeap.Free(second);
    }
}
