using System.Buffers;
using System.IO.Compression;

namespace Kestrix.Rpc;

/// <summary>The receiving zlib stream. A block may end anywhere in it; the next one goes on there.</summary>
sealed class ZlibDecompressObj : IDisposable {
    /// <summary>About how many bytes zlib takes that the collector doesn't know of.</summary>
    public const int Size = 18 << 10;

    readonly Source source = new();
    readonly ZLibStream _zst;

    public ZlibDecompressObj() => _zst = new ZLibStream(source, CompressionMode.Decompress, leaveOpen: true);

    public ArraySegment<byte> Decompress(ArraySegment<byte> data, ArrayPool<byte> pool) {
        byte[] output = pool.Rent(Math.Max(1, 3 * data.Count));
        int count = 0;
        source.Feed(data);
        try {
            while (_zst.Read(output, count, output.Length - count) is > 0 and int read) {
                count += read;
                if (count == output.Length) output = Grow(output, pool);
            }
        } catch (Exception e) when (e is InvalidDataException or IOException) { // the latter for a stream that asks for a dictionary
            pool.Return(output);
            return default;
        }
        if (source.RanDry) return new ArraySegment<byte>(output, 0, count);

        // It stopped without asking for more: the peer ended a stream that never ends.
        pool.Return(output);
        return default;
    }

    public void Dispose() => _zst.Dispose();

    static byte[] Grow(byte[] output, ArrayPool<byte> pool) {
        byte[] larger = pool.Rent(output.Length + Math.Max(1024, output.Length / 2));
        output.CopyTo(larger, 0);
        pool.Return(output);
        return larger;
    }

    /// <summary>Gives zlib the block at hand and then says, for now, that there is no more.</summary>
    sealed class Source : Stream {
        ArraySegment<byte> data;

        public bool RanDry { get; private set; }

        public void Feed(ArraySegment<byte> data) => (this.data, RanDry) = (data, false);

        public override int Read(Span<byte> buffer) {
            int count = Math.Min(buffer.Length, data.Count);
            data.AsSpan(0, count).CopyTo(buffer);
            data = data.Slice(count);
            RanDry |= count == 0;
            return count;
        }

        public override int Read(byte[] buffer, int offset, int count) => Read(buffer.AsSpan(offset, count));

        public override bool CanRead => true;
        public override bool CanSeek => false;
        public override bool CanWrite => false;
        public override long Length => throw new NotSupportedException();
        public override long Position { get => throw new NotSupportedException(); set => throw new NotSupportedException(); }
        public override void Flush() { }
        public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();
        public override void SetLength(long value) => throw new NotSupportedException();
        public override void Write(byte[] buffer, int offset, int count) => throw new NotSupportedException();
    }
}
