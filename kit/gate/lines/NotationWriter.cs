/*
 * Turns a message into one line of notation, leaving out unset fields and empty lists. Write goes
 * through the descriptor's fields and calls Value for each value or list item; Value picks the
 * form by the value's type and comes back to Write for a message within a message. Bytes are tried
 * as typed(...), then as pack(...), and otherwise shown as text or hex. Long ones are cut and end
 * in their length, a form that can't be read back.
 */
using System.Buffers;
using System.Collections;
using System.Globalization;
using System.Text;
using Kestrix.Protocol;
using MessagePack;

namespace Gate;

/// <summary>
/// Writes messages the way <see cref="NotationReader"/> reads them, so that a line of traffic can be copied into a script:
/// <c>methodName="OnWelcome" parameters=pack("hello", 42)</c>.
/// </summary>
static class NotationWriter {
    const int LongestShown = 64;

    // Bytes that hold MessagePack values one after the other.
    static readonly HashSet<string> packed = ["parameters", "params", "value", "options", "onlineInfo", "gates", "reconnectInfo"];

    public static string Write(IMessage message) {
        var text = new StringBuilder();
        foreach (FieldDescriptor field in message.Descriptor.Fields) {
            Type type = message.GetType();
            // A Has property exists only where a field knows whether it was set. Without this look
            // an unset one could be written with its default, as if it had been sent.
            if (type.GetProperty("Has" + field.PropertyName) is { } has && !(bool)has.GetValue(message)!) continue;
            object? value = type.GetProperty(field.PropertyName)!.GetValue(message);
            if (value is null or IList { Count: 0 }) continue;
            if (text.Length > 0) text.Append(' ');
            text.Append(field.Name).Append('=');
            if (value is IList list) text.Append('[').AppendJoin(", ", list.Cast<object>().Select(item => Value(message, field, item))).Append(']');
            else text.Append(Value(message, field, value));
        }
        return text.ToString();
    }

    /// <summary>
    /// The order of the cases counts: typed(...) has to come before pack(...), since "parameters"
    /// fits both. Bytes 01 00 00 00 0A 0B give typed(1, 0x0A0B). When Packed gives null, the bytes
    /// go on to the plain form. Enums are IFormattable, too, and give their names.
    /// </summary>
    static string Value(IMessage message, FieldDescriptor field, object value) => value switch {
        IMessage part => "{" + Write(part) + "}",
        string text => Quote(text),
        bool flag => flag ? "true" : "false",
        ByteString bytes when message is EntityMessage { HasMethodName: false } && field.Name == "parameters" && bytes.Length >= 4 =>
            $"typed({BitConverter.ToUInt32(bytes.Span)}, {Bytes(bytes.Span[4..])})",
        ByteString bytes when IsPacked(message, field.Name) && Packed(bytes.Memory) is { } values => values,
        ByteString bytes => Bytes(bytes.Span),
        IFormattable number => number.ToString(null, CultureInfo.InvariantCulture),
        _ => value.ToString()!,
    };

    /// <summary>What a property's change is about also comes as such values, unlike other things that travel the same way.</summary>
    static bool IsPacked(IMessage message, string field) =>
        packed.Contains(field) || field == "name" && message is PropertySyncClientMessage { Optype: not (0 or 7 or 8) };

    static string Bytes(ReadOnlySpan<byte> bytes) {
        if (!bytes.ContainsAnyExceptInRange((byte)0x20, (byte)0x7E))
            return bytes.Length <= LongestShown
                ? Quote(Encoding.ASCII.GetString(bytes))
                : $"{Quote(Encoding.ASCII.GetString(bytes[..LongestShown]))}... ({bytes.Length} bytes)";
        return bytes.Length <= LongestShown / 2
            ? "0x" + Convert.ToHexString(bytes)
            : $"0x{Convert.ToHexString(bytes[..(LongestShown / 4)])}... ({bytes.Length} bytes)";
    }

    /// <summary>None when the bytes are no MessagePack values.</summary>
    static string? Packed(ReadOnlyMemory<byte> bytes) {
        // Ordinary text can be valid MessagePack as well: "hi" would come out as pack(104, 105).
        // That is why Value asks only for fields that IsPacked knows.
        var reader = new MessagePackReader(bytes);
        var values = new List<string>();
        try {
            while (!reader.End) values.Add(PackedValue(ref reader, 0));
        } catch (Exception e) when (e is MessagePackSerializationException or EndOfStreamException or OverflowException or ArgumentOutOfRangeException) {
            return null;
        }
        string text = $"pack({string.Join(", ", values)})";
        return text.Length <= LongestShown * 4 ? text : null;
    }

    static string PackedValue(ref MessagePackReader reader, int depth) {
        // Deep nesting could overflow the stack, which no catch can stop; this exception is caught
        // in Packed, which then gives null.
        if (depth > 32) throw new MessagePackSerializationException("nested too deeply");
        switch (reader.NextMessagePackType) {
            case MessagePackType.Nil: reader.ReadNil(); return "null";
            case MessagePackType.Boolean: return reader.ReadBoolean() ? "true" : "false";
            case MessagePackType.Integer:
                return reader.NextCode == MessagePackCode.UInt64
                    ? reader.ReadUInt64().ToString(CultureInfo.InvariantCulture)
                    : reader.ReadInt64().ToString(CultureInfo.InvariantCulture);
            // At least one decimal is written, so 1 gives 1.0 and is read back as a double, not as
            // a whole number.
            case MessagePackType.Float: return reader.ReadDouble().ToString("0.0###############", CultureInfo.InvariantCulture);
            case MessagePackType.String: return Quote(reader.ReadString()!);
            case MessagePackType.Binary: return Bytes(reader.ReadBytes()!.Value.ToArray());
            case MessagePackType.Array:
                var items = new List<string>();
                for (int left = reader.ReadArrayHeader(); left > 0; left--) items.Add(PackedValue(ref reader, depth + 1));
                return $"[{string.Join(", ", items)}]";
            case MessagePackType.Map:
                var pairs = new List<string>();
                for (int left = reader.ReadMapHeader(); left > 0; left--)
                    pairs.Add($"{PackedValue(ref reader, depth + 1)}: {PackedValue(ref reader, depth + 1)}");
                return $"{{{string.Join(", ", pairs)}}}";
            default: throw new MessagePackSerializationException("extensions have no text form");
        }
    }

    /// <summary>
    /// Backslashes go first, or those put before quotes would be doubled, and the reader would end
    /// the text at the quote.
    /// </summary>
    static string Quote(string text) => $"\"{text.Replace("\\", "\\\\").Replace("\"", "\\\"").Replace("\n", "\\n").Replace("\r", "\\r")}\"";
}
