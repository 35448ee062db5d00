using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;

namespace Format;

/// <summary>
/// Reads of plain values. Each tests once that the value lies inside the buffer; the unchecked ones leave that to the caller.
/// Files, like every machine that we run on, are little-endian, and nothing in them needs to be aligned.
/// </summary>
public static unsafe class UnmanagedBufferOp {
    const int TextLimit = 0x7FFF;                       // bytes

    public static byte ReadByte(Offset offset) => Read<byte>(offset);
    public static bool ReadBool(Offset offset) => Read<byte>(offset) != 0;
    public static short ReadShort(Offset offset) => Read<short>(offset);
    public static int ReadInt(Offset offset) => Read<int>(offset);
    public static uint ReadUint(Offset offset) => Read<uint>(offset);
    public static long ReadLong(Offset offset) => Read<long>(offset);
    public static float ReadFloat(Offset offset) => Read<float>(offset);

    public static byte ReadByteUnchecked(byte* place) => *place;
    public static ushort ReadUshortUnchecked(byte* place) => Unsafe.ReadUnaligned<ushort>(place);
    public static uint ReadUintUnchecked(byte* place) => Unsafe.ReadUnaligned<uint>(place);
    public static ulong ReadUlongUnchecked(byte* place) => Unsafe.ReadUnaligned<ulong>(place);
    public static float ReadFloatUnchecked(byte* place) => Unsafe.ReadUnaligned<float>(place);

    /// <summary>A plain value of any size, a vector or a matrix too.</summary>
    internal static T Read<T>(Offset offset) where T : unmanaged => Unsafe.ReadUnaligned<T>(Check(offset, sizeof(T)));

    // As an unsigned number, a position below 0 lies behind the end.
    static byte* Check(Offset offset, int size) {
        if ((ulong)(uint)offset.Value + (uint)size > (uint)offset.Length) ThrowOutOfMemory();
        return offset.Buffer + offset.Value;
    }

    [DoesNotReturn]
    internal static void ThrowOutOfMemory() => throw new IndexOutOfRangeException("Unmanaged Buffer Out of memory");

    /// <summary>An enumeration of any size.</summary>
    public static T ReadEnum<T>(Offset offset) where T : unmanaged, Enum => Read<T>(offset);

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

    /// <summary>Compares the text at the offset with UTF-16 text of a length in bytes, unit by unit; -1, 0 or 1.</summary>
    public static int CompareString(StringOffset offset, byte* str, int length) {
        int count = ReadInt(offset.Offset);
        if (count < 0) ThrowOutOfMemory();
        byte* stored = Check(offset.Offset + sizeof(int), count);
        int common = Math.Min(count, length) & ~1;
        int order = MemoryMarshal.Cast<byte, char>(new ReadOnlySpan<byte>(stored, common))
            .SequenceCompareTo(MemoryMarshal.Cast<byte, char>(new ReadOnlySpan<byte>(str, common)));
        return Math.Sign(order != 0 ? order : count.CompareTo(length));
    }
}
