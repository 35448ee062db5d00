using MongoDB.Bson;
using MongoDB.Bson.IO;
using MongoDB.Bson.Serialization;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// A store's documents as Extended JSON. There a name like "$oid" stands for a type, and one player of that name would make the whole file
/// unreadable. So names that begin with "$" have one more of it in the text.
/// </summary>
static class StoreText {
    static readonly JsonWriterSettings s_JsonWriterSetting = new() { Indent = true, IndentChars = "  ", NewLineChars = "\r\n", OutputMode = JsonOutputMode.CanonicalExtendedJson };

    public static string Write(BsonDocument document) {
        using var text = new StringWriter();
        using var writer = new Writer(text);
        BsonSerializer.Serialize(writer, document);
        return text.ToString();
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
