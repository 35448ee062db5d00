using System.Text;
using Kestrix.Core;

namespace Kestrix.Protocol;

/// <summary>
/// The bytes of a message field. Made by <see cref="CopyFrom(ReadOnlySpan{byte})"/> or by the reader it owns its bytes; taken from
/// the pool it is a shell, pointed at a slice of the sender's buffer until the message has been written.
/// </summary>
public sealed class ByteString : IEquatable<ByteString>, IResettable {
    public static ByteString Empty { get; } = new();

    byte[]? bytes;
    int start;
    int length;

    public static ByteString CopyFrom(ReadOnlySpan<byte> bytes) => Of(bytes.ToArray());

    public static ByteString CopyFromUtf8(string text) => Of(Encoding.UTF8.GetBytes(text));

    static ByteString Of(byte[] bytes) => bytes.Length == 0 ? Empty : new ByteString { bytes = bytes, length = bytes.Length };

    /// <summary>Points a shell from the pool at the slice, without copying.</summary>
    public static ByteString AttachPooledBytes(ByteString pooled, ArraySegment<byte> slice) {
        if (ReferenceEquals(pooled, Empty)) throw new ArgumentException("the shared empty byte string cannot be attached", nameof(pooled));
        pooled.bytes = slice.Array;
        pooled.start = slice.Offset;
        pooled.length = slice.Count;
        return pooled;
    }

    public int Length => length;

    public ReadOnlySpan<byte> Span => new(bytes, start, length);

    public ReadOnlyMemory<byte> Memory => new(bytes, start, length);

    public byte[] ToByteArray() => Span.ToArray();

    public string ToStringUtf8() => Encoding.UTF8.GetString(Span);

    public bool Equals(ByteString? other) => other != null && Span.SequenceEqual(other.Span);

    public override bool Equals(object? other) => Equals(other as ByteString);

    public override int GetHashCode() {
        var hash = new HashCode();
        hash.AddBytes(Span);
        return hash.ToHashCode();
    }

    /// <summary>Lets go of the bytes. The shared empty one stands in many messages at once, so it never enters a pool.</summary>
    public bool TryReset() {
        if (ReferenceEquals(this, Empty)) return false;
        bytes = null;
        start = length = 0;
        return true;
    }
}
