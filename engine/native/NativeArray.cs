using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Engine.Native;

/// <summary>How long native memory lives.</summary>
public enum Lifetime {
    /// <summary>Until it is freed.</summary>
    Permanent,
    /// <summary>Freed by itself at the end of the next frame.</summary>
    Frame,
}

/// <summary>Values in native memory. A copy of this struct means the same memory, and only one of the copies is disposed.</summary>
public unsafe struct NativeArray<T> : IDisposable where T : unmanaged {
    /// <summary>Room for so many values.</summary>
    public NativeArray(int length, Lifetime lifetime = Lifetime.Permanent, bool clear = true) {
        if (lifetime != Lifetime.Permanent) throw new NotSupportedException("Frame memory");
        Pointer = (T*)NativeMemory.AlignedAlloc((nuint)Math.Max(16, (long)length * sizeof(T)), 64);
        Length = length;
        if (clear) Span.Clear();
    }

    /// <summary>Where the values lie.</summary>
    public T* Pointer { get; private set; }
    /// <summary>How many there are.</summary>
    public int Length { get; private set; }
    /// <summary>One of them; the index is checked in debug builds.</summary>
    public readonly ref T this[int index] {
        get {
            Debug.Assert((uint)index < (uint)Length);
            return ref Pointer[index];
        }
    }
    /// <summary>All of them.</summary>
    public readonly Span<T> Span => new(Pointer, Length);

    /// <summary>Gives the memory back.</summary>
    public void Dispose() {
        NativeMemory.AlignedFree(Pointer);
        Pointer = null;
        Length = 0;
    }
}
