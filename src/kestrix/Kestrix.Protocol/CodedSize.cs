/*
 * Computes encoded sizes so that a buffer can be allocated exactly before CodedOutput fills it.
 * Each method must therefore agree with the matching write method there. Numbers all come down to
 * UInt64, and texts, bytes and messages to Block.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;

namespace Kestrix.Protocol;

/// <summary>How many bytes a value takes on the wire, without its tag.</summary>
public static class CodedSize {
    // One byte for every started seven bits.
    public static int UInt64(ulong value) => (BitOperations.Log2(value | 1) * 9 + 73) / 64;

    public static int UInt32(uint value) => UInt64(value);

    public static int Int64(long value) => UInt64((ulong)value);

    /// <summary>
    /// Widened with its sign as in CodedOutput.WriteInt32, so -1 counts ten bytes.
    /// </summary>
    public static int Int32(int value) => UInt64((ulong)(long)value);

    public static int Bytes(ByteString value) => Block(value.Length);

    public static int String(string value) => Block(Encoding.UTF8.GetByteCount(value));

    public static int Message(IMessage value) => Block(value.CalculateSize());

    /// <summary>
    /// Unlike the single-value methods, the list methods include the tags, since each element
    /// carries its own.
    /// </summary>
    public static int Bytes(List<ByteString> values, int tagSize) {
        int size = values.Count * tagSize;
        foreach (ByteString value in CollectionsMarshal.AsSpan(values)) size += Bytes(value);
        return size;
    }

    public static int String(List<string> values, int tagSize) {
        int size = values.Count * tagSize;
        foreach (string value in CollectionsMarshal.AsSpan(values)) size += String(value);
        return size;
    }

    public static int Message<T>(List<T> values, int tagSize) where T : class, IMessage {
        int size = values.Count * tagSize;
        foreach (T value in CollectionsMarshal.AsSpan(values)) size += Message(value);
        return size;
    }

    /// <summary>
    /// The length prefix plus the content: 200 bytes take 2 + 200 = 202, an empty block 1.
    /// </summary>
    static int Block(int length) => UInt64((ulong)length) + length;
}
