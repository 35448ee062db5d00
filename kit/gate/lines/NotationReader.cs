/*
 * Turns text into a message by following the message's own descriptor: ReadFields looks each name
 * up, ReadValue reads what stands behind it by the field's type, and reflection puts it into the
 * message. ReadBytes and ReadPacked read the notation for bytes and build on ReadList, ReadText
 * and ReadWord. One reader serves one text: its methods share the position in it, and each goes on
 * where the last one stopped. Mistakes it recognizes become a NotationException for whoever wrote
 * the text.
 */
using System.Buffers;
using System.Buffers.Binary;
using System.Collections;
using System.Globalization;
using System.Reflection;
using System.Text;
using Kestrix.Protocol;
using MessagePack;

namespace Gate;

/// <summary>
/// Reads the fields of a message from text: <c>methodName="OnWelcome" parameters=pack("hello", 42)</c>.
/// Bytes are a "text", 0x0A0B, pack(MessagePack values) or typed(game message type, bytes); $name is a field of the call being answered.
/// </summary>
sealed class NotationReader(string text, IMessage? call) {
    const int MostLevels = 32; // as many as the writer shows

    int at;

    public static IMessage Read(MessageDescriptor type, string text, IMessage? call) {
        IMessage message = type.Parser.ParseFrom([]);
        // Peek gives '\0' at the end of the text, so the outermost message ends there, while one
        // within another ends at its '}'.
        new NotationReader(text, call).ReadFields(message, '\0');
        return message;
    }

    /// <summary>Bytes alone, as they may stand behind a field's name.</summary>
    public static byte[] Bytes(string text) => ((EntityMessage)Read(EntityMessage.Descriptor, "parameters=" + text, null)).Parameters.ToByteArray();

    /// <summary>
    /// Fields need no comma between them. A name that comes twice replaces a single value but adds
    /// to a list. When the text stops before the closing bracket, Peek gives '\0' instead, and
    /// ReadWord throws.
    /// </summary>
    void ReadFields(IMessage message, char end) {
        while (Peek() != end) {
            string name = ReadWord();
            MessageDescriptor type = message.Descriptor;
            if (type.Fields.FirstOrDefault(field => field.Name == name) is not { } field) {
                string known = type.Fields.Count == 0 ? "It has none at all." : $"It has {string.Join(", ", type.Fields.Select(field => field.Name))}.";
                throw new NotationException($"{type.Name} has no field '{name}'. {known}");
            }
            Expect('=');
            PropertyInfo property = type.ClrType.GetProperty(field.PropertyName)!;
            if (!field.IsRepeated) {
                property.SetValue(message, ReadValue(field, property.PropertyType));
                continue;
            }
            var list = (IList)property.GetValue(message)!;
            Expect('[');
            ReadList(']', () => list.Add(ReadValue(field, property.PropertyType.GenericTypeArguments[0])));
        }
    }

    object ReadValue(FieldDescriptor field, Type type) {
        if (TryTake('$')) return ReadCallField(type);
        switch (field.Type) {
            case FieldType.Bytes: return ByteString.CopyFrom(ReadBytes());
            case FieldType.String: return ReadText();
            case FieldType.Message:
                IMessage part = field.MessageType!.Parser.ParseFrom([]);
                Expect('{');
                ReadFields(part, '}');
                Expect('}');
                return part;
        }
        // What is left are numbers, bools and enums. Enum.Parse takes a number as well as a name,
        // even one that no name belongs to.
        string word = ReadWord();
        try {
            return type.IsEnum ? Enum.Parse(type, word) : Convert.ChangeType(word, type, CultureInfo.InvariantCulture);
        } catch (Exception e) when (e is FormatException or OverflowException or ArgumentException) {
            string hint = type.IsEnum ? "It can be " + string.Join(", ", Enum.GetNames(type))
                : field.Type == FieldType.Bool ? "It is true or false" : "It is a whole number";
            throw new NotationException($"'{word}' is no value for {field.Name}. {hint}.");
        }
    }

    object ReadCallField(Type type) {
        string name = ReadWord();
        if (call == null) throw new NotationException($"${name} stands for a field of the call being answered; here is none.");
        FieldDescriptor field = call.Descriptor.Fields.FirstOrDefault(field => field.Name == name)
            ?? throw new NotationException($"The call is a {call.Descriptor.Name}, which has no field '{name}'.");
        object? value = call.GetType().GetProperty(field.PropertyName)!.GetValue(call);
        // The types must be the same, as nothing is converted: an int can't fill a long, and a
        // whole list can't stand for one of its items. A field without a value is refused, too.
        return value?.GetType() == type ? value : throw new NotationException($"${name} is not of the right type here.");
    }

    /// <summary>
    /// The level counts typed within typed; the values in pack start their own count at 0. Only
    /// ReadValue knows '$', so it can't stand inside either of them.
    /// </summary>
    byte[] ReadBytes(int level = 0) {
        if (level > MostLevels) throw new NotationException($"Values may be nested {MostLevels} levels deep.");
        if (Peek() == '"') return Encoding.UTF8.GetBytes(ReadText());
        string word = ReadWord();
        if (word.StartsWith("0x", StringComparison.Ordinal)) return Hex(word);
        var output = new ArrayBufferWriter<byte>();
        switch (word) {
            case "pack":
                Expect('(');
                // The values follow one another with no array around them: pack(1, "a") gives 01
                // A1 61.
                ReadList(')', () => output.Write(ReadPacked(0)));
                return output.WrittenSpan.ToArray();
            case "typed":
                Expect('(');
                string type = ReadWord();
                if (!uint.TryParse(type, CultureInfo.InvariantCulture, out uint number)) throw new NotationException($"'{type}' is no message type.");
                // The number takes four bytes, lowest first, and the rest follows: typed(1,
                // 0x0A0B) gives 01 00 00 00 0A 0B, and typed(1) the first four alone.
                BinaryPrimitives.WriteUInt32LittleEndian(output.GetSpan(4), number);
                output.Advance(4);
                TryTake(',');
                if (Peek() != ')') output.Write(ReadBytes(level + 1));
                Expect(')');
                return output.WrittenSpan.ToArray();
            default: throw new NotationException($"'{word}' is no bytes. Write \"text\", 0x0A0B, pack(1, \"two\") or typed(1, 0x0A0B).");
        }
    }

    /// <summary>One MessagePack value.</summary>
    byte[] ReadPacked(int level) {
        if (level > MostLevels) throw new NotationException($"Values may be nested {MostLevels} levels deep.");
        var output = new ArrayBufferWriter<byte>();
        var writer = new MessagePackWriter(output);
        if (Peek() == '"') {
            writer.Write(ReadText());
        } else if (TryTake('[')) {
            // Items are packed one by one and kept, because the header needs their number, which
            // is known only at the closing bracket.
            var items = new List<byte[]>();
            ReadList(']', () => items.Add(ReadPacked(level + 1)));
            writer.WriteArrayHeader(items.Count);
            foreach (byte[] item in items) writer.WriteRaw(item);
        } else if (TryTake('{')) {
            var pairs = new List<byte[]>();
            ReadList('}', () => {
                pairs.Add(ReadPacked(level + 1));
                Expect(':');
                pairs.Add(ReadPacked(level + 1));
            });
            writer.WriteMapHeader(pairs.Count / 2);
            foreach (byte[] item in pairs) writer.WriteRaw(item);
        } else {
            // The order of the tries decides the type: 1 becomes an integer, 18446744073709551615
            // is too large for a long and goes on to ulong, 1.0 and 1e3 become doubles.
            string word = ReadWord();
            if (word == "null") writer.WriteNil();
            else if (word is "true" or "false") writer.Write(word == "true");
            else if (word.StartsWith("0x", StringComparison.Ordinal)) writer.Write(Hex(word));
            else if (long.TryParse(word, CultureInfo.InvariantCulture, out long whole)) writer.Write(whole);
            else if (ulong.TryParse(word, CultureInfo.InvariantCulture, out ulong large)) writer.Write(large);
            else if (double.TryParse(word, CultureInfo.InvariantCulture, out double number)) writer.Write(number);
            else throw new NotationException($"'{word}' is no value. Write 1, 1.5, true, null, \"text\", 0x0A0B, [a list] or {{\"a\": map}}.");
        }
        // The writer holds bytes back until Flush; without it the output would lack them.
        writer.Flush();
        return output.WrittenSpan.ToArray();
    }

    static byte[] Hex(string word) {
        try {
            return Convert.FromHexString(word.AsSpan(2));
        } catch (FormatException) {
            throw new NotationException($"'{word}' must have two digits for each byte.");
        }
    }

    /// <summary>
    /// The caller has taken the opening bracket. A comma must stand between items and may follow
    /// the last, so [1, 2,] has two. At the end of the text the closing bracket is asked for, so
    /// that the message names it.
    /// </summary>
    void ReadList(char end, Action readItem) {
        while (!TryTake(end)) {
            readItem();
            if (Peek() != end) Expect(Peek() == '\0' ? end : ',');
        }
    }

    string ReadText() {
        Expect('"');
        var value = new StringBuilder();
        for (; at < text.Length; at++) {
            char c = text[at];
            if (c == '"') {
                at++;
                return value.ToString();
            }
            // Only n and r have a meaning of their own; other characters stand for themselves,
            // which is how quotes and backslashes get in.
            if (c == '\\' && at + 1 < text.Length) c = text[++at] switch { 'n' => '\n', 'r' => '\r', var other => other };
            value.Append(c);
        }
        throw new NotationException("A text has no closing quote.");
    }

    string ReadWord() {
        // Called only to skip white space, so that the word starts at its first character.
        Peek();
        int start = at;
        while (at < text.Length && (char.IsLetterOrDigit(text[at]) || text[at] is '_' or '.' or '-' or '+')) at++;
        return at > start ? text[start..at]
            : throw new NotationException(at == text.Length ? "Something is missing at the end." : $"'{text[at..]}' is not understood.");
    }

    char Peek() {
        while (at < text.Length && char.IsWhiteSpace(text[at])) at++;
        return at < text.Length ? text[at] : '\0';
    }

    bool TryTake(char c) {
        if (Peek() != c) return false;
        at++;
        return true;
    }

    void Expect(char c) {
        if (!TryTake(c)) throw new NotationException(at == text.Length ? $"'{c}' is missing at the end." : $"'{c}' expected before '{text[at..]}'.");
    }
}
