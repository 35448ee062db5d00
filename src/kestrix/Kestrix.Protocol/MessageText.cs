/*
 * Renders a message as JSON by serializing it and walking over the bytes with its descriptor, so
 * no class needs JSON code of its own. WriteMessage pairs each tag with a field and WriteValue
 * writes the value by field type, coming back to WriteMessage for nested messages. Fields absent
 * from the bytes are absent from the text.
 */
using System.Text;
using System.Text.Encodings.Web;
using System.Text.Json;

namespace Kestrix.Protocol;

/// <summary>A message as JSON, for logs and debuggers. Never read back.</summary>
static class MessageText {
    /// <summary>
    /// Keeps non-ASCII text readable in a log instead of turning it into escapes.
    /// </summary>
    static readonly JsonWriterOptions options = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    public static string Of(IMessage message) {
        using var text = new MemoryStream();
        // The inner using ends before the text is read, since disposing the writer flushes its
        // last bytes into the stream.
        using (var json = new Utf8JsonWriter(text, options)) WriteMessage(json, message.Descriptor, message.ToByteArray());
        return Encoding.UTF8.GetString(text.GetBuffer(), 0, (int)text.Length);
    }

    static void WriteMessage(Utf8JsonWriter json, MessageDescriptor type, ReadOnlySpan<byte> body) {
        var input = new CodedInput(body);
        // Tag of the list whose array is open, or 0 when none is.
        uint list = 0;
        json.WriteStartObject();
        while (input.ReadTag() is var tag and not 0) {
            FieldDescriptor? field = type.FindField(tag >> 3);
            // Unknown numbers and known ones with another wire type are left out, as their values
            // could not be read by the descriptor.
            if (field == null || field.Tag != tag) {
                input.SkipField(tag);
                continue;
            }
            // With a repeated field of tag 10, the tags 10, 10, 18 open the array once, add a
            // second element, then close it before the name of 18.
            if (tag != list) { // the elements of a list stand side by side
                if (list != 0) json.WriteEndArray();
                list = field.IsRepeated ? tag : 0;
                json.WritePropertyName(field.JsonName);
                if (field.IsRepeated) json.WriteStartArray();
            }
            WriteValue(json, field, ref input);
        }
        // A list at the end of the message has no following field to close it.
        if (list != 0) json.WriteEndArray();
        json.WriteEndObject();
    }

    static void WriteValue(Utf8JsonWriter json, FieldDescriptor field, ref CodedInput input) {
        switch (field.Type) {
            case FieldType.Bytes: json.WriteBase64StringValue(input.ReadBlock()); break;
            case FieldType.String: json.WriteStringValue(input.ReadString()); break;
            case FieldType.Message: WriteMessage(json, field.MessageType!, input.ReadBlock()); break;
            case FieldType.Bool: json.WriteBooleanValue(input.ReadBool()); break;
            case FieldType.Int32: json.WriteNumberValue(input.ReadInt32()); break;
            case FieldType.UInt32: json.WriteNumberValue(input.ReadUInt32()); break;
            case FieldType.Int64: json.WriteStringValue(input.ReadInt64().ToString()); break; // JSON numbers lose digits beyond 2^53
            case FieldType.UInt64: json.WriteStringValue(input.ReadUInt64().ToString()); break;
            case FieldType.Enum:
                int number = input.ReadInt32();
                // A number without a name in the enum is written as it is.
                if (field.EnumType!.Values.TryGetValue(number, out string? name)) json.WriteStringValue(name);
                else json.WriteNumberValue(number);
                break;
        }
    }
}
