/*
 * Reads and writes arrays, lists, linked lists and dictionaries as MessagePack in two ways.
 * Serialize and Deserialize hand the whole collection to the library's own formatter, which finds
 * element formatters through the options. SerializeExt and DeserializeExt deal with nil and
 * nesting depth themselves, then call the subclass's WriteElements or ReadElements. Those handle
 * the header and pass each element to Write or Read, which ask the registry for the formatter of
 * the declared element type.
 */
using MessagePack.Resolvers;

namespace MessagePack.Formatters;

/// <summary>A collection whose elements are found by their declared type, through the options' resolver or through the registry.</summary>
public abstract class CollectionFormatterExt<TCollection>(IMessagePackFormatter<TCollection?> typed)
    : IMessagePackFormatter<TCollection?>, IMessagePackFormatterExt where TCollection : class {
    public void Serialize(ref MessagePackWriter writer, TCollection? value, MessagePackSerializerOptions options) =>
        typed.Serialize(ref writer, value, options);
    public TCollection? Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options) => typed.Deserialize(ref reader, options);

    public void SerializeExt(ref MessagePackWriter writer, object? value, MessagePackSerializerOptions options) {
        // Nil is settled here, so WriteElements gets a real collection; a value of another type
        // fails at the cast.
        if (value == null) writer.WriteNil();
        else WriteElements(ref writer, (TCollection)value, options);
    }

    public object? DeserializeExt(ref MessagePackReader reader, MessagePackSerializerOptions options) {
        if (reader.TryReadNil()) return null;
        // Throws once the nesting exceeds what the options' security allows, before any element is
        // read.
        options.Security.DepthStep(ref reader);
        TCollection value = ReadElements(ref reader, options);
        // Takes the step back, so that neighbours don't add up: [[1],[2]] reaches depth 2, not 3.
        reader.Depth--;
        return value;
    }

    protected abstract void WriteElements(ref MessagePackWriter writer, TCollection value, MessagePackSerializerOptions options);
    protected abstract TCollection ReadElements(ref MessagePackReader reader, MessagePackSerializerOptions options);

    protected static void Write<T>(ref MessagePackWriter writer, T value, MessagePackSerializerOptions options) =>
        ResolverRegistry.Instance.GetFormatterExt<T>().SerializeExt(ref writer, value, options);
    /// <summary>
    /// A null result passes for a reference or nullable type, but the cast throws for a plain value
    /// type such as int.
    /// </summary>
    protected static T Read<T>(ref MessagePackReader reader, MessagePackSerializerOptions options) =>
        (T)ResolverRegistry.Instance.GetFormatterExt<T>().DeserializeExt(ref reader, options)!;
}

public sealed class ArrayFormatterExt<T>() : CollectionFormatterExt<T[]>(new ArrayFormatter<T>()) {
    protected override void WriteElements(ref MessagePackWriter writer, T[] value, MessagePackSerializerOptions options) {
        // An empty array is a header of 0 and comes back empty, while nil comes back as null.
        writer.WriteArrayHeader(value.Length);
        foreach (T element in value) Write(ref writer, element, options);
    }

    protected override T[] ReadElements(ref MessagePackReader reader, MessagePackSerializerOptions options) {
        // The header has been checked against the bytes that are left.
        var value = new T[reader.ReadArrayHeader()];
        for (int i = 0; i < value.Length; i++) value[i] = Read<T>(ref reader, options);
        return value;
    }
}

public sealed class ListFormatterExt<T>() : CollectionFormatterExt<List<T>>(new ListFormatter<T>()) {
    protected override void WriteElements(ref MessagePackWriter writer, List<T> value, MessagePackSerializerOptions options) {
        writer.WriteArrayHeader(value.Count);
        foreach (T element in value) Write(ref writer, element, options);
    }

    protected override List<T> ReadElements(ref MessagePackReader reader, MessagePackSerializerOptions options) {
        int count = reader.ReadArrayHeader();
        var value = new List<T>(count);
        for (int i = 0; i < count; i++) value.Add(Read<T>(ref reader, options));
        return value;
    }
}

public sealed class LinkedListFormatterExt<T>() : CollectionFormatterExt<LinkedList<T>>(new LinkedListFormatter<T>()) {
    protected override void WriteElements(ref MessagePackWriter writer, LinkedList<T> value, MessagePackSerializerOptions options) {
        writer.WriteArrayHeader(value.Count);
        foreach (T element in value) Write(ref writer, element, options);
    }

    protected override LinkedList<T> ReadElements(ref MessagePackReader reader, MessagePackSerializerOptions options) {
        var value = new LinkedList<T>();
        // The header is read once, as the loop starts; AddLast keeps the order of the stream.
        for (int count = reader.ReadArrayHeader(); count > 0; count--) value.AddLast(Read<T>(ref reader, options));
        return value;
    }
}

public sealed class DictionaryFormatterExt<TKey, TValue>()
    : CollectionFormatterExt<Dictionary<TKey, TValue>>(new DictionaryFormatter<TKey, TValue>()) where TKey : notnull {
    protected override void WriteElements(ref MessagePackWriter writer, Dictionary<TKey, TValue> value, MessagePackSerializerOptions options) {
        // The header counts pairs, not values: two entries give a 2 followed by key, value, key,
        // value.
        writer.WriteMapHeader(value.Count);
        foreach ((TKey key, TValue element) in value) {
            Write(ref writer, key, options);
            Write(ref writer, element, options);
        }
    }

    protected override Dictionary<TKey, TValue> ReadElements(ref MessagePackReader reader, MessagePackSerializerOptions options) {
        int count = reader.ReadMapHeader();
        // The options' security chooses how keys are hashed and compared, so the comparer of the
        // dictionary that was written is not carried over.
        var value = new Dictionary<TKey, TValue>(count, options.Security.GetEqualityComparer<TKey>());
        // Arguments are evaluated from left to right, so the key is read before its value, as
        // WriteElements wrote them. A key that comes twice makes Add throw, and the whole read
        // fails.
        for (int i = 0; i < count; i++) value.Add(Read<TKey>(ref reader, options), Read<TValue>(ref reader, options));
        return value;
    }
}
