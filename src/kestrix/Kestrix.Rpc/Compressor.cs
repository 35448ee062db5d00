using System.Buffers;

namespace Kestrix.Rpc;

/// <summary>One zlib stream a direction. Neither ever ends.</summary>
/// <param name="spares">For whoever has many: one that is hardly used takes little memory.</param>
public sealed class Compressor(bool spares = false) : IDisposable {
    readonly ZlibCompressObj _compressObj = new(spares);
    readonly ZlibDecompressObj _decompressObj = new();

    /// <summary>Into a pooled array, complete enough for the peer to inflate it all. No array: failed.</summary>
    public ArraySegment<byte> Compress(ReadOnlySpan<byte> data) => _compressObj.Compress(data);

    /// <summary>Everything that can be inflated so far, in a pooled array. No array: failed.</summary>
    public ArraySegment<byte> Uncompress(ArraySegment<byte> data, ArrayPool<byte> pool) => _decompressObj.Decompress(data, pool);

    /// <summary>About how many bytes it takes that the collector doesn't know of.</summary>
    public int Size => ZlibDecompressObj.Size + (_compressObj.IsPacking ? ZlibCompressObj.Size : 0);

    /// <summary>From time to time, so that one which spares memory sees whether it is used.</summary>
    public void Rest() => _compressObj.Rest();

    public void Dispose() {
        _compressObj.Dispose();
        _decompressObj.Dispose();
    }
}
