using System.Numerics;
using System.Runtime.CompilerServices;
using System.Text;

namespace ZkAsset;

/// <summary>Makes the names of a stored file keys that can be looked up by their bytes as well, without a text for each question.</summary>
sealed class StoredNames : IEqualityComparer<string>, IAlternateEqualityComparer<ReadOnlySpan<byte>, string> {
    const int Usual = 256;

    public static readonly StoredNames Comparer = new();

    public bool Equals(string? a, string? b) => a == b;
    public bool Equals(ReadOnlySpan<byte> bytes, string name) => Ascii.Equals(bytes, name);

    public int GetHashCode(string name) {
        Span<byte> bytes = name.Length <= Usual ? stackalloc byte[Usual] : new byte[name.Length];
        return Hash(bytes[..Encoding.ASCII.GetBytes(name, bytes)]);
    }

    public int GetHashCode(ReadOnlySpan<byte> bytes) => Hash(bytes);

    /// <summary>Throws for bytes that are no letters of names.</summary>
    public string Create(ReadOnlySpan<byte> bytes) =>
        Ascii.IsValid(bytes) ? Encoding.ASCII.GetString(bytes) : throw new InvalidDataException($"\"{Encoding.ASCII.GetString(bytes)}\" is no name");

    /// <summary>Eight letters at once: names are long, and there are many.</summary>
    public static int Hash(ReadOnlySpan<byte> bytes) {
        ulong hash = (ulong)bytes.Length;
        if (bytes.Length < sizeof(ulong)) foreach (byte b in bytes) hash = Mix(hash, b);
        else {
            ulong last = Unsafe.ReadUnaligned<ulong>(in bytes[^sizeof(ulong)]);
            for (; bytes.Length > sizeof(ulong); bytes = bytes[sizeof(ulong)..]) hash = Mix(hash, Unsafe.ReadUnaligned<ulong>(in bytes[0]));
            hash = Mix(hash, last);
        }
        return (int)(hash ^ hash >> 32);
    }

    static ulong Mix(ulong hash, ulong next) => (BitOperations.RotateLeft(hash, 5) ^ next) * 0x9E3779B97F4A7C15;
}
