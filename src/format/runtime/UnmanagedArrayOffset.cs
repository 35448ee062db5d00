using System.Runtime.CompilerServices;

namespace Format;

/// <summary>The position of an array, for jobs. Only an absent array is told apart; the caller keeps indices below the length.</summary>
public readonly unsafe struct UnmanagedArrayOffset<T>(Offset offset) where T : unmanaged {
    const int Header = 8;

    public readonly int Offset = offset.Value;

    public bool IsValid() => Offset != 0;
    public int GetLength(byte* buffer) => Offset == 0 ? 0 : Unsafe.ReadUnaligned<int>(buffer + Offset);
    public T GetItem(byte* buffer, int index) => Offset == 0 ? default : Unsafe.ReadUnaligned<T>(GetItemPtr(buffer, index));
    public T* GetItemPtr(byte* buffer, int index) => Offset == 0 ? null : (T*)(buffer + Offset + Header + index * sizeof(T));
    public T* GetStorageBuffer(byte* buffer) => Offset == 0 ? null : (T*)(buffer + Offset + Header);
}
