using System.Buffers;
using Kestrix.Core;

namespace Kestrix.Rpc;

/// <summary>The encryption of a connection: RC4 in both directions, each with its own run of the same key stream.</summary>
public sealed class Encrypter(byte[] key) {
    readonly Rc4 _rc4EncryptEngine = new(key);
    readonly Rc4 _rc4DecryptEngine = new(key);

    /// <summary>In place.</summary>
    public void Encrypt(Span<byte> data) => _rc4EncryptEngine.Process(data, data);

    /// <summary>Into a new pooled array.</summary>
    public ArraySegment<byte> Encrypt(ReadOnlySpan<byte> input) => Process(_rc4EncryptEngine, input, IOManager.ArrayPool);

    /// <summary>Into a new pooled array.</summary>
    public ArraySegment<byte> Decrypt(ReadOnlySpan<byte> input, ArrayPool<byte> pool) => Process(_rc4DecryptEngine, input, pool);

    static ArraySegment<byte> Process(Rc4 engine, ReadOnlySpan<byte> input, ArrayPool<byte> pool) {
        byte[] output = pool.Rent(input.Length);
        engine.Process(input, output);
        return new ArraySegment<byte>(output, 0, input.Length);
    }
}
