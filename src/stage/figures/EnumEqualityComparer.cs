/*
 * Reads the memory of an enumeration value as an int, without boxing, and rests both equality and
 * hash code on that number.
 */
using System.Runtime.CompilerServices;

namespace Client.Stage;

/// <summary>Compares values of an enumeration by their numbers.</summary>
public sealed class EnumEqualityComparer<TEnum> : IEqualityComparer<TEnum> where TEnum : struct, Enum {
    public static EnumEqualityComparer<TEnum> Instance { get; } = new();

    public bool Equals(TEnum x, TEnum y) => GetHashCode(x) == GetHashCode(y);

    public int GetHashCode(TEnum x) => Unsafe.As<TEnum, int>(ref x);
}
