using System.Buffers;
using MessagePack;

namespace Kestrix.Core;

/// <summary>
/// Each thread's own MessagePack writer. Up to 1 MiB it writes into an array that the thread keeps, so encoding allocates nothing.
/// </summary>
public static class GlobalMessagePackWriter {
    [ThreadStatic] static ScratchWriter? s_buffer;

    /// <summary>Starts anew: what the thread's last writer wrote must have been copied by now.</summary>
    public static MessagePackWriter BuildGlobalMessagePackWriter() {
        ScratchWriter buffer = s_buffer ??= new ScratchWriter();
        buffer.Reset();
        return new MessagePackWriter(buffer);
    }

    /// <summary>All that the thread's current writer has written; valid until the next one is built.</summary>
    public static ReadOnlySpan<byte> GetGlobalMessagePackWriterSpan(ref MessagePackWriter writer) {
        writer.Flush();
        return s_buffer!.Written;
    }

    /// <summary>What the thread's current writer has written, and whether all of it still lies in the kept array.</summary>
    internal static ReadOnlySpan<byte> Written(ref MessagePackWriter writer, out bool isKept) {
        ReadOnlySpan<byte> written = GetGlobalMessagePackWriterSpan(ref writer);
        isKept = s_buffer!.IsScratch;
        return written;
    }

    /// <summary>Writes into the kept array; what outgrows it goes on in pooled ones.</summary>
    sealed class ScratchWriter : IBufferWriter<byte> {
        const int Size = 1 << 20;

        readonly byte[] scratch = new byte[Size];
        byte[] buffer;
        int count;

        public ScratchWriter() => buffer = scratch;

        public bool IsScratch => buffer == scratch;

        public ReadOnlySpan<byte> Written => buffer.AsSpan(0, count);

        public void Reset() {
            Replace(scratch);
            count = 0;
        }

        void Replace(byte[] buffer) {
            if (this.buffer != scratch) IOManager.ArrayPool.Return(this.buffer);
            this.buffer = buffer;
        }

        public void Advance(int count) => this.count += count;

        public Memory<byte> GetMemory(int sizeHint = 0) {
            if (buffer.Length - count < Math.Max(1, sizeHint)) {
                byte[] larger = IOManager.ArrayPool.Rent(checked(Math.Max(2 * buffer.Length, count + sizeHint)));
                Written.CopyTo(larger);
                Replace(larger);
            }
            return buffer.AsMemory(count);
        }

        public Span<byte> GetSpan(int sizeHint = 0) => GetMemory(sizeHint).Span;
    }
}
