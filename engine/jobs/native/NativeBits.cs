using Engine.Jobs;

namespace Engine.Native;

/// <summary>
/// Bits in native memory. A copy of this struct means the same bits, and only one of the copies is disposed. Several jobs may write if each keeps to 64-bit
/// words of its own.
/// </summary>
public struct NativeBits : IDisposable {
    NativeArray<ulong> words;

    /// <summary>So many bits, all off.</summary>
    public NativeBits(int length, Lifetime lifetime = Lifetime.Permanent) {
        words = new((int)(((long)length + 63) / 64), lifetime);
        Length = length;
    }

    /// <summary>How many bits there are.</summary>
    public int Length { get; private set; }
    /// <summary>The bits in words of 64, the lowest first.</summary>
    public readonly Span<ulong> Words => words.Span;
    /// <summary>One bit; the index is checked in debug builds.</summary>
    public readonly bool this[int index] {
        get {
            Index.Check(index, Length);
            return (words[index >> 6] >> index & 1) != 0;
        }
        set {
            Index.Check(index, Length);
            if (value) words[index >> 6] |= 1UL << index; else words[index >> 6] &= ~(1UL << index);
        }
    }
    /// <summary>Switches all bits on or off.</summary>
    public readonly void SetAll(bool value) {
        words.Span.Fill(value ? ulong.MaxValue : 0);
        if (value && (Length & 63) != 0) words[words.Length - 1] = (1UL << Length) - 1;        // none beyond the end
    }

    /// <summary>Gives the memory back.</summary>
    public void Dispose() {
        words.Dispose();
        Length = 0;
    }
    /// <summary>Gives the memory back as soon as the job is done.</summary>
    public JobHandle DisposeAfter(JobHandle job) {
        Length = 0;
        return words.DisposeAfter(job);
    }
}
