/*
 * Collects bytes in a pooled buffer that all callers share through Instance. Each read of Instance
 * discards what was written before, so a user takes it once and keeps the reference. The order is
 * then GetMemory or GetSpan, filling, Advance by the bytes filled, and GetFlushedSpan before the
 * next reset.
 */
using System.Buffers;

namespace Kestrix.Common;

/// <summary>One growing buffer for the whole process, for one user at a time on one thread.</summary>
public sealed class CachedBufferWritter : IBufferWriter<byte>, IDisposable {
    const int s_defaultBufferSize = 65536;

    static readonly CachedBufferWritter _instance = new();
    static readonly MemoryPool<byte> _pool = MemoryPool<byte>.Shared;

    IMemoryOwner<byte>? _memoryManager;
    int _commitedBytes;

    /// <summary>The buffer, empty again.</summary>
    public static CachedBufferWritter Instance {
        get {
            _instance.Reset();
            return _instance;
        }
    }

    public void Reset() {
        _commitedBytes = 0;
        _memoryManager ??= _pool.Rent(s_defaultBufferSize);
    }

    public void Advance(int count) {
        if (count < 0 || count > (_memoryManager?.Memory.Length ?? 0) - _commitedBytes) throw new ArgumentOutOfRangeException(nameof(count));
        _commitedBytes += count;
    }

    public Memory<byte> GetMemory(int sizeHint = 0) {
        // Counts the committed bytes too: with 65,000 committed and a hint of 1,000, 66,000 are
        // needed and a larger buffer is rented. A hint of 0 asks for one byte.
        int needed = Math.Max(_commitedBytes + Math.Max(sizeHint, 1), s_defaultBufferSize);
        if (_memoryManager == null || _memoryManager.Memory.Length < needed) {
            IMemoryOwner<byte> larger = _pool.Rent(needed);
            // Must precede Dispose, which gives the old buffer back to the pool. Memory handed out
            // earlier still points there.
            GetFlushedSpan().CopyTo(larger.Memory.Span);
            _memoryManager?.Dispose();
            _memoryManager = larger;
        }
        return _memoryManager.Memory[_commitedBytes..];
    }

    public Span<byte> GetSpan(int sizeHint = 0) => GetMemory(sizeHint).Span;

    /// <summary>What has been written so far.</summary>
    public ReadOnlySpan<byte> GetFlushedSpan() => _memoryManager == null ? default : _memoryManager.Memory.Span[.._commitedBytes];

    public void Dispose() {
        _memoryManager?.Dispose();
        _memoryManager = null;
        _commitedBytes = 0;
    }
}
