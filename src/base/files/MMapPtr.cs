/*
 * Bundles a file handle, a map address and a size into one immutable value that compares by all
 * three, with the default value Zero standing for no file at all.
 */
namespace Vexmoor.Base;

/// <summary>An open file and, if it is mapped, the address of its bytes. Owns neither.</summary>
public readonly struct MMapPtr(nint fileHandlePtr, nint mmapPtr, int size) : IEquatable<MMapPtr> {
    public static readonly MMapPtr Zero;

    public nint mmapPtr { get; } = mmapPtr;
    public nint fileHandlePtr { get; } = fileHandlePtr;
    public int size { get; } = size;

    /// <summary>
    /// A handle without a map, such as handle 5, address 0 and size 100, differs from Zero and so
    /// counts as valid.
    /// </summary>
    public bool IsInvalid => this == Zero;

    public static bool operator ==(MMapPtr a, MMapPtr b) => a.Equals(b);
    public static bool operator !=(MMapPtr a, MMapPtr b) => !a.Equals(b);

    public bool Equals(MMapPtr other) =>
        fileHandlePtr == other.fileHandlePtr && mmapPtr == other.mmapPtr && size == other.size;

    public override bool Equals(object? obj) => obj is MMapPtr other && Equals(other);
    public override int GetHashCode() => HashCode.Combine(fileHandlePtr, mmapPtr, size);
    public override string ToString() => $"MMapPtr(fdPtr: 0x{(long)fileHandlePtr:X}, mmapPtr: 0x{(long)mmapPtr:X}, size: {size})";
}
