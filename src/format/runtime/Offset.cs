namespace Format;

/// <summary>A position in a buffer, counted from its start. 0 means none.</summary>
public unsafe struct Offset(byte* buffer, int length, int value) : IEquatable<Offset>, IComparable<Offset> {
    public byte* Buffer = buffer;
    public int Length = length;
    public int Value = value;

    public readonly bool IsValid => Buffer != null && Value != 0;
    public readonly byte* Ptr => Buffer + Value;
    public readonly Offset Base => new(Buffer, Length, 0);

    public static Offset operator +(Offset offset, int size) => new(offset.Buffer, offset.Length, offset.Value + size);

    /// <summary>The place of one of several things of equal size that lie from here on.</summary>
    internal readonly Offset Element(int first, int index, int stride) {
        long value = Value + (long)first + (long)index * stride;
        if ((ulong)value > int.MaxValue) UnmanagedBufferOp.ThrowOutOfMemory();       // a sum that wraps could point back inside
        return new(Buffer, Length, (int)value);
    }

    public void Reset() => this = default;

    public readonly void CheckThrow(int size) { if (Length < (long)Value + size) UnmanagedBufferOp.ThrowOutOfMemory(); }

    public readonly int CompareTo(Offset other) =>
        other.Buffer == Buffer ? Value.CompareTo(other.Value) : throw new ArgumentException("Buffer not equal");

    public readonly bool Equals(Offset other) => Buffer == other.Buffer && Length == other.Length && Value == other.Value;
    public override readonly bool Equals(object? obj) => obj is Offset other && Equals(other);
    public override readonly int GetHashCode() => HashCode.Combine((nint)Buffer, Length, Value);
}
