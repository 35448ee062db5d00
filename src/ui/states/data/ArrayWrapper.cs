using MemoryPack;

namespace Client.UI;

/// <summary>The values of one property, one for each state.</summary>
[MemoryPackable]
sealed partial class ArrayWrapper<T> {
    public T?[]? items;

    public static string ToText(T?[] items) => Convert.ToBase64String(MemoryPackSerializer.Serialize(new ArrayWrapper<T> { items = items }));

    /// <summary>Throws when the text is broken.</summary>
    public static T?[] FromText(string text) {
        var wrapper = MemoryPackSerializer.Deserialize<ArrayWrapper<T>>(Convert.FromBase64String(text));
        return (wrapper ?? throw new MemoryPackSerializationException("there are no values")).items ?? [];
    }
}
