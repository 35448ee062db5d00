/*
 * Reverses the bytes of integers and reads integers out of byte arrays, without any state.
 * Reversing doesn't depend on the machine's own order, so a second call gives the old value back.
 * The reads go by the stored order alone and yield the same number on any machine.
 */
using System.Buffers.Binary;

namespace Brenk.Common;

/// <summary>Turns numbers round, byte by byte.</summary>
public static class ByteOrder {
    public static ushort byteorder_16(ushort x) => BinaryPrimitives.ReverseEndianness(x);
    public static uint byteorder_32(uint x) => BinaryPrimitives.ReverseEndianness(x);
    public static ulong byteorder_64(ulong x) => BinaryPrimitives.ReverseEndianness(x);

    /// <summary>
    /// Whatever lands on top becomes the sign: 128, which is 0x0080, turns into 0x8000, and that is
    /// -32768.
    /// </summary>
    public static short SwapEndian(short x) => BinaryPrimitives.ReverseEndianness(x);
    public static ushort SwapEndian(ushort x) => BinaryPrimitives.ReverseEndianness(x);
    public static int SwapEndian(int x) => BinaryPrimitives.ReverseEndianness(x);
    public static uint SwapEndian(uint x) => BinaryPrimitives.ReverseEndianness(x);
    public static long SwapEndian(long x) => BinaryPrimitives.ReverseEndianness(x);
    public static ulong SwapEndian(ulong x) => BinaryPrimitives.ReverseEndianness(x);

    // These are stored with their greatest byte first.
    public static short ToInt16(byte[] bytes, int start) => BinaryPrimitives.ReadInt16BigEndian(bytes.AsSpan(start));
    /// <summary>
    /// Bytes 1, 2 at start give 258; with fewer than two left it throws
    /// ArgumentOutOfRangeException.
    /// </summary>
    public static ushort ToUInt16(byte[] bytes, int start) => BinaryPrimitives.ReadUInt16BigEndian(bytes.AsSpan(start));
    public static int ToInt32(byte[] bytes, int start) => BinaryPrimitives.ReadInt32BigEndian(bytes.AsSpan(start));
    public static uint ToUInt32(byte[] bytes, int start) => BinaryPrimitives.ReadUInt32BigEndian(bytes.AsSpan(start));
    public static ulong ToUInt64(byte[] bytes, int start) => BinaryPrimitives.ReadUInt64BigEndian(bytes.AsSpan(start));
}
