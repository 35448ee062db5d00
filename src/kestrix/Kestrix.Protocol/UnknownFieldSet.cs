/*
 * Collects raw field bytes in one growing array of which only the first length bytes count. Append
 * makes the set on the first non-empty input, so null stands for no unknown fields, and equality
 * and hash look at the used bytes alone.
 */
namespace Kestrix.Protocol;

/// <summary>Fields that a message class does not know, kept exactly as they came and written back behind the known ones.</summary>
public sealed class UnknownFieldSet : IEquatable<UnknownFieldSet> {
    byte[] fields = [];
    int length;

    public int Length => length;

    public ReadOnlySpan<byte> Span => new(fields, 0, length);

    public static UnknownFieldSet? Append(UnknownFieldSet? set, ReadOnlySpan<byte> fields) {
        if (fields.IsEmpty) return set;
        set ??= new UnknownFieldSet();
        int length = set.length + fields.Length;
        // The first append allocates exactly what it needs; later growth at least doubles the used
        // length: 10 bytes plus 3 give an array of 20.
        if (length > set.fields.Length) Array.Resize(ref set.fields, set.length == 0 ? length : Math.Max(length, set.length * 2));
        fields.CopyTo(set.fields.AsSpan(set.length));
        set.length = length;
        return set;
    }

    public static UnknownFieldSet? Append(UnknownFieldSet? set, UnknownFieldSet? other) => other == null ? set : Append(set, other.Span);

    public bool Equals(UnknownFieldSet? other) => other != null && Span.SequenceEqual(other.Span);

    public override bool Equals(object? other) => Equals(other as UnknownFieldSet);

    public override int GetHashCode() {
        var hash = new HashCode();
        hash.AddBytes(Span);
        return hash.ToHashCode();
    }
}
