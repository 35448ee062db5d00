using System.IO.Compression;
using Kestrix.Core;

namespace Kestrix.Rpc;

/// <summary>The compression of what is sent: each piece ends with a sync flush, so that the peer can inflate it as soon as it arrives.</summary>
sealed class ZlibCompressObj : IDisposable {
    readonly PooledOutput output = new();
    readonly ZLibStream _zst;

    public ZlibCompressObj() => _zst = new ZLibStream(output, CompressionLevel.Optimal, leaveOpen: true);

    public ArraySegment<byte> Compress(ReadOnlySpan<byte> data) {
        output.Begin(data.Length + data.Length / 8 + 256);
        try {
            _zst.Write(data);
            _zst.Flush();
            return output.Take();
        } catch (Exception e) when (e is IOException or InvalidDataException) {
            output.Drop();
            return default;
        }
    }

    /// <summary>Gives back a quarter of a megabyte that the collector doesn't know of.</summary>
    public void Dispose() {
        output.Begin(256); // for the stream's last words, which nobody gets
        _zst.Dispose();
        output.Drop();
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
