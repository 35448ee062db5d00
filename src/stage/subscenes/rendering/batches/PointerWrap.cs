/*
 * Wraps a pointer in a struct, because C# takes no pointer types as generic arguments; equality
 * goes by address, not by content.
 */
namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>An address that native containers can hold and compare.</summary>
public readonly unsafe struct PointerWrap<T>(T* pointer) : IEquatable<PointerWrap<T>> where T : unmanaged {
    public readonly T* Ptr = pointer;

    public static implicit operator PointerWrap<T>(T* pointer) => new(pointer);

    public bool Equals(PointerWrap<T> other) => Ptr == other.Ptr;
    public override bool Equals(object? obj) => obj is PointerWrap<T> other && Equals(other);
    /// <summary>
    /// Keeps the lower 32 bits; Equals settles collisions.
    /// </summary>
    public override int GetHashCode() => (int)(nint)Ptr;
}
