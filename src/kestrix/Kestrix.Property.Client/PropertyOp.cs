namespace Kestrix.Property.Client;

/// <summary>What happens to a container. 0, 7 and 8 are taken: messages with these numbers are no changes.</summary>
public static class PropertyOp {
    /// <summary>Data: a field's name and its new value.</summary>
    public const byte SET = 1;

    /// <summary>Data: key and value of a dictionary, the value alone for the end of a list.</summary>
    public const byte ADD = 2;

    /// <summary>Data: key or index.</summary>
    public const byte REMOVE = 3;

    /// <summary>Data: key or index, and the new value.</summary>
    public const byte MODIFY = 4;

    /// <summary>Data: index and value.</summary>
    public const byte INSERT = 5;

    /// <summary>No data.</summary>
    public const byte CLEAR = 6;
}
