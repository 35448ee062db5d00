namespace Format;

/// <summary>The position of a record, for jobs: they hold the address of the buffer once and give it to each call.</summary>
public readonly unsafe struct UnmanagedOffset<T>(Offset offset) where T : unmanaged {
    public readonly int Offset = offset.Value;

    public bool IsValid() => Offset != 0;
    public T* GetPtr(byte* buffer) => Offset == 0 ? null : (T*)(buffer + Offset);
}
