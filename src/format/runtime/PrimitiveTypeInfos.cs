/*
 * Tells arrays and maps how to read and search numbers and texts. Each search hands its own struct
 * to SearchUtils, which reads keys through it.
 */
namespace Format;

public readonly struct IntTypeInfo : ITypeInfo<int> {
    public int Size => sizeof(int);
    public bool IsValueType => true;
    public int ReadAsField(Offset offset) => UnmanagedBufferOp.ReadInt(offset);
    public int BinarySearch(int key, Offset offset, int count) => SearchUtils.BinarySearch(key, this, offset, count);
}

public readonly struct UintTypeInfo : ITypeInfo<uint> {
    public int Size => sizeof(uint);
    public bool IsValueType => true;
    public uint ReadAsField(Offset offset) => UnmanagedBufferOp.ReadUint(offset);
    public int BinarySearch(uint key, Offset offset, int count) => SearchUtils.BinarySearch(key, this, offset, count);
}

public readonly struct FloatTypeInfo : ITypeInfo<float> {
    public int Size => sizeof(float);
    public bool IsValueType => true;
    public float ReadAsField(Offset offset) => UnmanagedBufferOp.ReadFloat(offset);
    /// <summary>
    /// CompareTo puts NaN below all numbers and equal to itself, so sorted keys must follow that
    /// order.
    /// </summary>
    public int BinarySearch(float key, Offset offset, int count) => SearchUtils.BinarySearch(key, this, offset, count);
}

public readonly struct StringOffsetTypeInfo : ITypeInfo<StringOffset> {
    public int Size => sizeof(int);
    public bool IsValueType => false;
    /// <summary>
    /// An invalid offset gives the default, which reads as the empty text.
    /// </summary>
    public StringOffset ReadAsField(Offset offset) => offset.IsValid ? ReadAsFieldImpl(offset) : default;
    /// <summary>
    /// Keys are compared by position; a key from another buffer makes CompareTo throw once an entry
    /// is compared.
    /// </summary>
    public int BinarySearch(StringOffset key, Offset offset, int count) => SearchUtils.BinarySearch(key, this, offset, count);

    /// <summary>
    /// Reads only the position; the text behind it is checked when it is decoded or compared.
    /// </summary>
    public static unsafe StringOffset ReadAsFieldImpl(Offset offset) => new(new Offset(offset.Buffer, offset.Length, UnmanagedBufferOp.ReadInt(offset)));
}
