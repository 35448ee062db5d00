/*
 * Tells arrays and maps how wide each engine value is and how to read it. All reads end in
 * UnmanagedBufferOp.ReadFloats, which checks the bounds once for the whole value and, on
 * big-endian machines, turns each float round by itself. The values have no order, so a search by
 * key throws, while reading by index works.
 */
using System.Numerics;
using Engine.Maths;

namespace Format;

// The engine's small values lie in files as they lie in memory: plain floats, matrices column by column.

public readonly struct Engine_Vector2_TypeInfo : ITypeInfo<Vector2> {
    /// <summary>
    /// Two floats. Arrays use this as their stride, so element 3 lies 8 + 3 * 8 = 32 bytes after
    /// the start of the array.
    /// </summary>
    public int Size => 8;
    public bool IsValueType => true;
    public Vector2 ReadAsField(Offset offset) => ReadAsFieldImpl(offset);
    /// <summary>
    /// Static, so that a single field can be read without an instance of the type info.
    /// </summary>
    public static Vector2 ReadAsFieldImpl(Offset offset) => UnmanagedBufferOp.ReadFloats<Vector2>(offset);
    public int BinarySearch(Vector2 key, Offset offset, int count) => throw new NotSupportedException();
}

public readonly struct Engine_Vector3_TypeInfo : ITypeInfo<Vector3> {
    /// <summary>
    /// Three floats without padding: array elements start 8, 20 and 32 bytes after the start of the
    /// array.
    /// </summary>
    public int Size => 12;
    public bool IsValueType => true;
    public Vector3 ReadAsField(Offset offset) => ReadAsFieldImpl(offset);
    public static Vector3 ReadAsFieldImpl(Offset offset) => UnmanagedBufferOp.ReadFloats<Vector3>(offset);
    public int BinarySearch(Vector3 key, Offset offset, int count) => throw new NotSupportedException();
}

public readonly struct Engine_Vector4_TypeInfo : ITypeInfo<Vector4> {
    public int Size => 16;
    public bool IsValueType => true;
    public Vector4 ReadAsField(Offset offset) => ReadAsFieldImpl(offset);
    public static Vector4 ReadAsFieldImpl(Offset offset) => UnmanagedBufferOp.ReadFloats<Vector4>(offset);
    public int BinarySearch(Vector4 key, Offset offset, int count) => throw new NotSupportedException();
}

public readonly struct Engine_Quaternion_TypeInfo : ITypeInfo<Quaternion> {
    public int Size => 16;
    public bool IsValueType => true;
    public Quaternion ReadAsField(Offset offset) => ReadAsFieldImpl(offset);
    public static Quaternion ReadAsFieldImpl(Offset offset) => UnmanagedBufferOp.ReadFloats<Quaternion>(offset);
    public int BinarySearch(Quaternion key, Offset offset, int count) => throw new NotSupportedException();
}

public readonly struct Engine_Color_TypeInfo : ITypeInfo<Colour> {
    /// <summary>
    /// Four floats, not four packed bytes.
    /// </summary>
    public int Size => 16;
    public bool IsValueType => true;
    public Colour ReadAsField(Offset offset) => ReadAsFieldImpl(offset);
    public static Colour ReadAsFieldImpl(Offset offset) => UnmanagedBufferOp.ReadFloats<Colour>(offset);
    public int BinarySearch(Colour key, Offset offset, int count) => throw new NotSupportedException();
}

public readonly struct Engine_Matrix4x4_TypeInfo : ITypeInfo<Matrix4> {
    /// <summary>
    /// Sixteen floats. ReadFloats checks and reads sizeof(Matrix4) bytes, so this number must stay
    /// equal to it, or elements would overlap or leave gaps.
    /// </summary>
    public int Size => 64;
    public bool IsValueType => true;
    public Matrix4 ReadAsField(Offset offset) => ReadAsFieldImpl(offset);
    public static Matrix4 ReadAsFieldImpl(Offset offset) => UnmanagedBufferOp.ReadFloats<Matrix4>(offset);
    public int BinarySearch(Matrix4 key, Offset offset, int count) => throw new NotSupportedException();
}
