/*
 * Turns round the bytes of unsigned numbers, 0x1234 to 0x3412; UnmanagedBufferOp calls it only on
 * big-endian machines.
 */
using System.Buffers.Binary;

namespace Format;

public static class ByteBufferUtils {
    public static ushort ReverseBytes(ushort value) => BinaryPrimitives.ReverseEndianness(value);
    public static uint ReverseBytes(uint value) => BinaryPrimitives.ReverseEndianness(value);
    public static ulong ReverseBytes(ulong value) => BinaryPrimitives.ReverseEndianness(value);
}
