using System.Buffers;

namespace Kestrix.Rpc;

/// <summary>
/// Converts the byte stream of one connection, frame borders aside: sending compresses, then encrypts; receiving decrypts, then inflates.
/// Each direction runs on from its first byte to its last and is used by one thread.
/// </summary>
public sealed class Convertor : IDisposable {
    Encrypter? _encrypter;
    Compressor? _compressor;

    public void Dispose() => _compressor?.Dispose();

    public void SetCompress(bool spares = false) => _compressor = new Compressor(spares);

    /// <summary>See <see cref="Compressor.Size"/>.</summary>
    public int Size => _compressor?.Size ?? 0;

    /// <summary>See <see cref="Compressor.Rest"/>.</summary>
    public void Rest() => _compressor?.Rest();

    public void SetEncryptKey(byte[] encryptKey) => _encrypter = new Encrypter(encryptKey);

    /// <summary>The input stays the caller's; the output, when it is another array, is pooled and becomes the caller's.</summary>
    public bool ConvertOutputData(byte[] input, int start, int count, out byte[] output, out int outStart, out int outCount) {
        var converted = new ArraySegment<byte>(input, start, count);
        if (_compressor != null) converted = _compressor.Compress(converted);
        if (_encrypter != null && converted.Array != null) {
            if (converted.Array == input) converted = _encrypter.Encrypt((ReadOnlySpan<byte>)converted);
            else _encrypter.Encrypt((Span<byte>)converted);
        }
        (output, outStart, outCount) = (converted.Array ?? input, converted.Offset, converted.Count);
        return converted.Array != null;
    }

    /// <summary>Without an array the stream is broken; with one it may hold no byte yet.</summary>
    public ArraySegment<byte> ConvertInputData(byte[] input, int inputLength, ArrayPool<byte> pool) {
        var plain = new ArraySegment<byte>(input, 0, inputLength);
        if (_encrypter != null) plain = _encrypter.Decrypt(plain, pool);
        if (_compressor == null) return plain;
        try {
            return _compressor.Uncompress(plain, pool);
        } finally {
            if (plain.Array != input) pool.Return(plain.Array!);
        }
    }
}
