using System.Text;
using MongoDB.Bson;
using MongoDB.Bson.IO;
using MongoDB.Bson.Serialization;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// A store's documents as Extended JSON. There a name like "$oid" stands for a type, and one player of that name would make the whole file
/// unreadable. So names that begin with "$" have one more of it in the text.
/// </summary>
static class StoreText {
    static readonly JsonWriterSettings s_JsonWriterSetting = new() {
        Indent = true, IndentChars = "  ", NewLineChars = "\r\n", OutputMode = JsonOutputMode.CanonicalExtendedJson,
    };

    /// <summary>A record with its name, as it stands in a collection.</summary>
    public static byte[] WriteRecord(string name, BsonDocument record) {
        using var text = new StringWriter();
        using (var writer = new Writer(text)) {
            writer.WriteStartDocument();
            writer.WriteName(name);
            BsonSerializer.Serialize(writer, record);
            writer.WriteEndDocument();
        }
        // Without the braces around it; a line break within a text is written as \n, so these are all between the lines.
        return Encoding.UTF8.GetBytes(text.ToString()[1..^1].Trim().Replace("\r\n", "\r\n  "));
    }

    /// <summary>The whole file: each collection with its records.</summary>
    public static void Write(Stream file, IEnumerable<KeyValuePair<string, byte[][]>> collections) {
        ReadOnlySpan<byte> between = "{"u8;
        foreach ((string name, byte[][] records) in collections) {
            file.Write(between);
            file.Write(Encoding.UTF8.GetBytes($"\r\n  {new BsonString(name.StartsWith('$') ? "$" + name : name).ToJson()} : "));
            ReadOnlySpan<byte> before = "{\r\n    "u8;
            foreach (byte[] record in records) {
                file.Write(before);
                file.Write(record);
                before = ",\r\n    "u8;
            }
            file.Write(records.Length == 0 ? "{}"u8 : "\r\n  }"u8);
            between = ","u8;
        }
        file.Write(between == "{"u8 ? "{}"u8 : "\r\n}"u8);
    }

    public static BsonDocument Read(string text) {
        using var reader = new Reader(text);
        BsonDocument document = BsonSerializer.Deserialize<BsonDocument>(reader);
        return reader.IsAtEndOfFile() ? document : throw new FormatException("there is more than one document");
    }

    sealed class Writer(TextWriter text) : JsonWriter(text, s_JsonWriterSetting) {
        public override void WriteName(string name) => base.WriteName(name.StartsWith('$') ? "$" + name : name);
    }

    sealed class Reader(string text) : JsonReader(text) {
        public override string ReadName(INameDecoder nameDecoder) {
            string name = base.ReadName(nameDecoder);
            return name.StartsWith("$$", StringComparison.Ordinal) ? name[1..] : name;
        }
    }
}
