using System.Buffers;

namespace Kestrix.Rpc;

/// <summary>One zlib stream a direction. Neither ever ends.</summary>
public sealed class Compressor : IDisposable {
    readonly ZlibCompressObj _compressObj = new();
    readonly ZlibDecompressObj _decompressObj = new();

    /// <summary>Into a pooled array, complete enough for the peer to inflate it all. No array: failed.</summary>
    public ArraySegment<byte> Compress(ReadOnlySpan<byte> data) => _compressObj.Compress(data);

    /// <summary>Everything that can be inflated so far, in a pooled array. No array: failed.</summary>
    public ArraySegment<byte> Uncompress(ArraySegment<byte> data, ArrayPool<byte> pool) => _decompressObj.Decompress(data, pool);

    public void Dispose() {
        _compressObj.Dispose();
        _decompressObj.Dispose();
    }
}
