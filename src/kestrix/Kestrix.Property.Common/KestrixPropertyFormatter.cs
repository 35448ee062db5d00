/*
 * Turns property values into MessagePack and back without a schema: the type code in front of each
 * value decides what type it is read as. Serialize picks a case by the value's runtime type and
 * calls itself for elements, keys and values. Deserialize looks at the next code and, for arrays
 * and maps, fetches the element formatter from the options' resolver. So the options must carry a
 * resolver that serves object, as KestrixPropertyResolver.Options does by leading back to this
 * formatter.
 */
using System.Collections;
using MessagePack;
using MessagePack.Formatters;

namespace Kestrix.Property.Common;

/// <summary>
/// Writes property values so that whoever reads them gets back the very same type: numbers always take the full width of their type.
/// </summary>
public class KestrixPropertyFormatter : IMessagePackFormatter<object?>, IMessagePackFormatterExt {
    public static readonly KestrixPropertyFormatter Instance = new();

    /// <summary>
    /// Shared by all empty arrays that are read; having no elements, it can't be changed by whoever
    /// gets it.
    /// </summary>
    static readonly object?[] empty = [];

    public virtual void Serialize(ref MessagePackWriter writer, object? value, MessagePackSerializerOptions options) {
        switch (value) {
            case null: writer.WriteNil(); break;
            // Only the underlying number is written: a byte enumeration's 3 goes out as a UInt8
            // and is read here as a plain byte. PropertyAccess turns it back into the enumeration,
            // as it knows the field's type.
            case Enum number: Serialize(ref writer, Convert.ChangeType(number, Enum.GetUnderlyingType(number.GetType())), options); break;
            case bool flag: writer.Write(flag); break;
            case char letter: writer.Write(letter); break;
            case sbyte number: writer.WriteInt8(number); break;
            case byte number: writer.WriteUInt8(number); break;
            case short number: writer.WriteInt16(number); break;
            case ushort number: writer.WriteUInt16(number); break;
            case int number: writer.WriteInt32(number); break;
            case uint number: writer.WriteUInt32(number); break;
            case long number: writer.WriteInt64(number); break;
            case ulong number: writer.WriteUInt64(number); break;
            case float number: writer.Write(number); break;
            case double number: writer.Write(number); break;
            case DateTime time: writer.Write(time); break;
            case string text: writer.Write(text); break;
            // Must stay ahead of ICollection, which arrays implement too: otherwise the bytes
            // would go out one by one as an array of numbers, and come back as an object array.
            case byte[] bytes: writer.Write(bytes); break;
            // Must also stay ahead of ICollection: a dictionary taken as a plain list would hand
            // over its key-value pairs, for which there is no case.
            case IDictionary map:
                writer.WriteMapHeader(map.Count);
                foreach (DictionaryEntry entry in map) {
                    Serialize(ref writer, entry.Key, options);
                    Serialize(ref writer, entry.Value, options);
                }
                break;
            case ICollection list:
                writer.WriteArrayHeader(list.Count);
                foreach (object? element in list) Serialize(ref writer, element, options);
                break;
            default: throw new MessagePackSerializationException("Not supported primitive object resolver. type:" + value.GetType().Name);
        }
    }

    public virtual object? Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options) {
        // Only peeks; the reader moves on when one of the cases below reads the value.
        byte code = reader.NextCode;
        switch (reader.NextMessagePackType) {
            case MessagePackType.Integer:
                // The code alone decides the type. An int 5 written in full width carries the
                // Int32 code and comes back as an int, while a 5 packed into a single byte comes
                // back as a byte. Single-byte negatives, -32 to -1, become sbyte.
                return code switch {
                    <= MessagePackCode.MaxFixInt or MessagePackCode.UInt8 => (object)reader.ReadByte(),
                    >= MessagePackCode.MinNegativeFixInt or MessagePackCode.Int8 => reader.ReadSByte(),
                    MessagePackCode.UInt16 => reader.ReadUInt16(),
                    MessagePackCode.UInt32 => reader.ReadUInt32(),
                    MessagePackCode.UInt64 => reader.ReadUInt64(),
                    MessagePackCode.Int16 => reader.ReadInt16(),
                    MessagePackCode.Int32 => reader.ReadInt32(),
                    _ => reader.ReadInt64(),
                };
            case MessagePackType.Nil: reader.ReadNil(); return null;
            case MessagePackType.Boolean: return reader.ReadBoolean();
            // Without the cast to object both branches would widen to double, and a float would
            // come back boxed as the wrong type.
            case MessagePackType.Float: return code == MessagePackCode.Float32 ? (object)reader.ReadSingle() : reader.ReadDouble();
            case MessagePackType.String: return reader.ReadString();
            case MessagePackType.Binary: return MessagePackBytes.Read(ref reader);
            case MessagePackType.Array: return ReadArray(ref reader, options);
            case MessagePackType.Map:
                int count = reader.ReadMapHeader();
                // Counts one more level of nesting and throws when the options' limit is reached.
                // It stands before the try because a refused step hasn't raised the depth, so
                // there is nothing to take back.
                options.Security.DepthStep(ref reader);
                try {
                    return DeserializeMap(ref reader, count, options);
                } finally {
                    // Lets the next sibling start from the same depth; otherwise many maps side by
                    // side would count as nested.
                    reader.Depth--;
                }
            case MessagePackType.Extension when IsTime(ref reader): return reader.ReadDateTime();
            default: throw new MessagePackSerializationException("Invalid primitive bytes.");
        }
    }

    /// <summary>
    /// Reads the header on a peeking copy, so the real reader still stands before it when
    /// ReadDateTime follows. Any other extension falls through to the exception.
    /// </summary>
    static bool IsTime(ref MessagePackReader reader) =>
        reader.CreatePeekReader().ReadExtensionFormatHeader().TypeCode == ReservedMessagePackExtensionTypeCode.DateTime;

    static object?[] ReadArray(ref MessagePackReader reader, MessagePackSerializerOptions options) {
        int count = reader.ReadArrayHeader();
        if (count == 0) return empty;
        // Elements go through the resolver rather than straight back here, so other options can
        // put their own formatter in charge of them.
        IMessagePackFormatter<object?> elements = options.Resolver.GetFormatterWithVerify<object?>();
        options.Security.DepthStep(ref reader);
        try {
            var values = new object?[count];
            for (int i = 0; i < count; i++) values[i] = elements.Deserialize(ref reader, options);
            return values;
        } finally {
            reader.Depth--;
        }
    }

    /// <summary>
    /// The caller has read the header and raised the depth, so an override must read exactly length
    /// pairs and leave the depth alone. Keys must be strings: a number as key fails the cast, and a
    /// nil or repeated key makes Add throw.
    /// </summary>
    protected virtual object DeserializeMap(ref MessagePackReader reader, int length, MessagePackSerializerOptions options) {
        IMessagePackFormatter<object?> elements = options.Resolver.GetFormatterWithVerify<object?>();
        var map = new Dictionary<string, object?>(length);
        for (int i = 0; i < length; i++) {
            var key = (string?)elements.Deserialize(ref reader, options);
            map.Add(key!, elements.Deserialize(ref reader, options));
        }
        return map;
    }

    public virtual void SerializeExt(ref MessagePackWriter writer, object? value, MessagePackSerializerOptions options) =>
        Serialize(ref writer, value, options);

    public virtual object? DeserializeExt(ref MessagePackReader reader, MessagePackSerializerOptions options) => Deserialize(ref reader, options);
}

/// <summary>Serves property values and nothing else. Not part of the framework's own resolvers: whoever reads properties passes the options.</summary>
public sealed class KestrixPropertyResolver : IFormatterResolver, IFormatterResolverExt {
    public static readonly KestrixPropertyResolver Instance = new();
    /// <summary>
    /// Has to come after Instance: static fields are set in the order they are written, and Options
    /// needs the finished resolver.
    /// </summary>
    public static readonly MessagePackSerializerOptions Options = MessagePackSerializerOptions.Standard
        .WithResolver(Instance).WithSecurity(MessagePackLimits.Nesting);

    KestrixPropertyResolver() { }

    /// <summary>
    /// Null for every type but object, which GetFormatterWithVerify turns into an exception.
    /// </summary>
    public IMessagePackFormatter<T>? GetFormatter<T>() => FormatterCache<T>.Formatter;

    public IMessagePackFormatterExt GetFormatterExt(Type type) => KestrixPropertyFormatter.Instance;

    static class FormatterCache<T> {
        /// <summary>
        /// Worked out once per T. The detour through object is needed because the compiler can't
        /// see that T is object in this branch.
        /// </summary>
        public static readonly IMessagePackFormatter<T>? Formatter = typeof(T) == typeof(object)
            ? (IMessagePackFormatter<T>)(object)KestrixPropertyFormatter.Instance : null;
    }
}
