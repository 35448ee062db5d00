using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;

namespace Format;

/// <summary>
/// Reads of plain values. Each tests once that the value lies inside the buffer; the unchecked ones leave that to the caller.
/// Files are little-endian, and nothing in them needs to be aligned.
/// </summary>
public static unsafe class UnmanagedBufferOp {
    const int TextLimit = 0x7FFF;                       // bytes

    /// <summary>How this machine stores numbers. When it is false, reads turn them round.</summary>
    public static bool IsLittleEndian => BitConverter.IsLittleEndian;

    public static byte ReadByte(Offset offset) => *Check(offset, sizeof(byte));
    public static bool ReadBool(Offset offset) => ReadByte(offset) != 0;
    public static short ReadShort(Offset offset) => (short)ReadUshortUnchecked(Check(offset, sizeof(short)));
    public static int ReadInt(Offset offset) => (int)ReadUint(offset);
    public static uint ReadUint(Offset offset) => ReadUintUnchecked(Check(offset, sizeof(uint)));
    public static long ReadLong(Offset offset) => (long)ReadUlongUnchecked(Check(offset, sizeof(long)));
    public static float ReadFloat(Offset offset) => ReadFloatUnchecked(Check(offset, sizeof(float)));

    public static byte ReadByteUnchecked(byte* place) => *place;
    public static ushort ReadUshortUnchecked(byte* place) => Own(Unsafe.ReadUnaligned<ushort>(place));
    public static uint ReadUintUnchecked(byte* place) => Own(Unsafe.ReadUnaligned<uint>(place));
    public static ulong ReadUlongUnchecked(byte* place) => Own(Unsafe.ReadUnaligned<ulong>(place));
    public static float ReadFloatUnchecked(byte* place) => BitConverter.UInt32BitsToSingle(ReadUintUnchecked(place));

    // Decided when it is compiled: on usual machines nothing is left of it.
    static ushort Own(ushort value) => IsLittleEndian ? value : ByteBufferUtils.ReverseBytes(value);
    static uint Own(uint value) => IsLittleEndian ? value : ByteBufferUtils.ReverseBytes(value);
    static ulong Own(ulong value) => IsLittleEndian ? value : ByteBufferUtils.ReverseBytes(value);

    /// <summary>A value that is made of floats only: a vector, a colour, a matrix.</summary>
    internal static T ReadFloats<T>(Offset offset) where T : unmanaged {
        var value = Unsafe.ReadUnaligned<T>(Check(offset, sizeof(T)));
        if (!IsLittleEndian) foreach (ref uint part in MemoryMarshal.Cast<T, uint>(new Span<T>(ref value))) part = ByteBufferUtils.ReverseBytes(part);
        return value;
    }

    // As an unsigned number, a position below 0 lies behind the end.
    static byte* Check(Offset offset, int size) {
        if ((ulong)(uint)offset.Value + (uint)size > (uint)offset.Length) ThrowOutOfMemory();
        return offset.Buffer + offset.Value;
    }

    [DoesNotReturn]
    internal static void ThrowOutOfMemory() => throw new IndexOutOfRangeException("Unmanaged Buffer Out of memory");

    /// <summary>An enumeration of any size.</summary>
    public static T ReadEnum<T>(Offset offset) where T : unmanaged, Enum => sizeof(T) switch {
        sizeof(byte) => Unsafe.BitCast<byte, T>(ReadByte(offset)),
        sizeof(short) => Unsafe.BitCast<short, T>(ReadShort(offset)),
        sizeof(int) => Unsafe.BitCast<int, T>(ReadInt(offset)),
        sizeof(long) => Unsafe.BitCast<long, T>(ReadLong(offset)),
        _ => throw new NotSupportedException("enum type not supported: " + typeof(T).FullName)
    };

    /// <summary>A view of what the position stored at the offset names.</summary>
    public static T ReadObject<T>(Offset offset) where T : struct, IByteBufferObject {
        var view = new T();
        view.InitBuffer(offset);
        return view;
    }

    public static string ReadStringUtf16(Offset offset) {
        int count = ReadInt(offset);
        if ((uint)count >= TextLimit) throw new FormatException();
        return Encoding.Unicode.GetString(Check(offset + sizeof(int), count), count);
    }

    /// <summary>Compares the text at the offset with UTF-16 text of a length in bytes; -1, 0 or 1.</summary>
    public static int CompareString(StringOffset offset, byte* str, int length) =>
        IsLittleEndian ? CompareStringLittleEndian(offset, str, length) : CompareStringBigEndian(offset, str, length);

    /// <summary>Unit by unit.</summary>
    public static int CompareStringLittleEndian(StringOffset offset, byte* str, int length) {
        var stored = TextOf(offset);
        int common = Math.Min(stored.Length, length) & ~1;
        int order = MemoryMarshal.Cast<byte, char>(stored[..common]).SequenceCompareTo(MemoryMarshal.Cast<byte, char>(new ReadOnlySpan<byte>(str, common)));
        return Math.Sign(order != 0 ? order : stored.Length.CompareTo(length));
    }

    /// <summary>Byte by byte.</summary>
    public static int CompareStringBigEndian(StringOffset offset, byte* str, int length) =>
        Math.Sign(TextOf(offset).SequenceCompareTo(new ReadOnlySpan<byte>(str, length)));

    static ReadOnlySpan<byte> TextOf(StringOffset offset) {
        int count = ReadInt(offset.Offset);
        if (count < 0) ThrowOutOfMemory();
        return new(Check(offset.Offset + sizeof(int), count), count);
    }
}
