namespace Format;

/// <summary>
/// How values of one type are stored. Implementations are empty structs, so that the views of arrays and maps
/// know sizes and reads when they are compiled.
/// </summary>
public interface ITypeInfo<T> {
    T ReadAsField(Offset offset);

    /// <summary>Bytes of a value where it is stored.</summary>
    int Size { get; }

    /// <summary>True: stored in place. False: a 4-byte position stands there.</summary>
    bool IsValueType { get; }

    /// <summary>The index of a key among sorted ones, or -1. Throws for types without an order.</summary>
    int BinarySearch(T key, Offset offset, int count);
}
