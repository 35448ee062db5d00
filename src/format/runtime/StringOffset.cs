namespace Format;

/// <summary>A text in a buffer. It is decoded when it is first asked for; none reads as the empty text.</summary>
public readonly unsafe struct StringOffset(Offset offset) : IEquatable<StringOffset>, IComparable<StringOffset> {
    public readonly Offset Offset = offset;

    public bool IsValid => Offset.IsValid;

    public static implicit operator string(StringOffset offset) => offset.ToString();
    public override string ToString() => IsValid ? UnmanagedBuffer.RetrieveString(this) : "";

    /// <summary>Compares the texts in place, without decoding.</summary>
    public static bool operator ==(StringOffset offset, string? value) {
        if (!offset.IsValid) return string.IsNullOrEmpty(value);
        if (value == null) return false;
        fixed (char* text = value) return UnmanagedBufferOp.CompareString(offset, (byte*)text, value.Length * 2) == 0;
    }

    public static bool operator !=(StringOffset offset, string? value) => !(offset == value);

    /// <summary>By place, not by text.</summary>
    public int CompareTo(StringOffset other) => Offset.CompareTo(other.Offset);
    public bool Equals(StringOffset other) => Offset.Equals(other.Offset);
    public override bool Equals(object? obj) => obj is StringOffset other && Equals(other);
    public override int GetHashCode() => Offset.GetHashCode();
}
