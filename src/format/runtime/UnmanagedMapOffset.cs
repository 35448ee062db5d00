namespace Format;

/// <summary>The position of a map in a record that jobs read.</summary>
public readonly struct UnmanagedMapOffset {
    public readonly int Offset;
}
