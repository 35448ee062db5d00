using System.IO.Compression;
using Kestrix.Core;

namespace Kestrix.Rpc;

/// <summary>
/// The compression of what is sent: each piece ends with a sync flush, so that the peer can inflate it as soon as it arrives. One for many lines spares memory:
/// zlib's is only there while its line has much to say, and little goes as it is, in blocks of the same stream.
/// </summary>
sealed class ZlibCompressObj(bool spares) : IDisposable {
    /// <summary>About how many bytes zlib takes that the collector doesn't know of.</summary>
    public const int Size = 230 << 10;

    const int Little = 1024;                            // bytes from one rest to the next

    readonly PooledOutput output = new();
    Stream? _zst;
    bool hasBegun;
    long lately;

    public bool IsPacking => _zst != null;

    public ArraySegment<byte> Compress(ReadOnlySpan<byte> data) {
        output.Begin(data.Length + data.Length / 8 + 256);
        lately += data.Length;
        try {
            if (spares && !hasBegun) output.Write([0x78, 0x9C]);
            hasBegun = true;
            if (spares && _zst == null && lately <= Little) {
                ushort length = (ushort)data.Length, inverse = (ushort)~length;
                output.Write([0, (byte)length, (byte)(length >> 8), (byte)inverse, (byte)(inverse >> 8)]);
                output.Write(data);
                output.Write([0, 0, 0, 0xFF, 0xFF]);    // as a sync flush ends
                return output.Take();
            }
            _zst ??= spares ? new DeflateStream(output, CompressionLevel.Optimal, leaveOpen: true)
                : new ZLibStream(output, CompressionLevel.Optimal, leaveOpen: true);
            _zst.Write(data);
            _zst.Flush();
            return output.Take();
        } catch (Exception e) when (e is IOException or InvalidDataException) {
            output.Drop();
            return default;
        }
    }

    /// <summary>From time to time: gives zlib's memory back when there was little to say since the last one.</summary>
    public void Rest() {
        if (spares && lately <= Little) Dispose();
        lately = 0;
    }

    /// <summary>Gives back what the collector doesn't know of.</summary>
    public void Dispose() {
        if (_zst == null) return;
        output.Begin(256); // for the stream's last words, which nobody gets
        _zst.Dispose();
        output.Drop();
        _zst = null;
    }

    /// <summary>Collects what zlib gives in one pooled array, which grows when it must.</summary>
    sealed class PooledOutput : Stream {
        byte[] data = [];
        int count;

        public void Begin(int capacity) => (data, count) = (IOManager.ArrayPool.Rent(capacity), 0);

        public ArraySegment<byte> Take() => new(data, 0, count);

        public void Drop() => IOManager.ArrayPool.Return(data);

        public override void Write(ReadOnlySpan<byte> buffer) {
            if (data.Length - count < buffer.Length) {
                byte[] larger = IOManager.ArrayPool.Rent(count + buffer.Length + Math.Max(1024, data.Length / 4));
                data.AsSpan(0, count).CopyTo(larger);
                IOManager.ArrayPool.Return(data);
                data = larger;
            }
            buffer.CopyTo(data.AsSpan(count));
            count += buffer.Length;
        }

        public override void Write(byte[] buffer, int offset, int count) => Write(buffer.AsSpan(offset, count));

        public override void Flush() { }

        public override bool CanRead => false;
        public override bool CanSeek => false;
        public override bool CanWrite => true;
        public override long Length => throw new NotSupportedException();
        public override long Position { get => throw new NotSupportedException(); set => throw new NotSupportedException(); }
        public override int Read(byte[] buffer, int offset, int count) => throw new NotSupportedException();
        public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();
        public override void SetLength(long value) => throw new NotSupportedException();
    }
}
