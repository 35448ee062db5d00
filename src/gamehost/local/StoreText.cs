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
    // No text of a record has it: line breaks are written as \n there.
    const string Change = "\r\n+ ";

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

    /// <summary>What stands among changes for a record that is gone.</summary>
    public static byte[] WriteEnd(string name) => Encoding.UTF8.GetBytes(NameOf(name) + " : null");

    static string NameOf(string name) => new BsonString(name.StartsWith('$') ? "$" + name : name).ToJson();

    /// <summary>Records that are new, or other ones now, for the end of the file.</summary>
    public static void WriteChanges(Stream file, IEnumerable<KeyValuePair<string, byte[][]>> collections) {
        file.Write(Encoding.UTF8.GetBytes(Change));
        Write(file, collections);
    }

    /// <summary>The whole file: each collection with its records.</summary>
    public static void Write(Stream file, IEnumerable<KeyValuePair<string, byte[][]>> collections) {
        ReadOnlySpan<byte> between = "{"u8;
        foreach ((string name, byte[][] records) in collections) {
            file.Write(between);
            file.Write(Encoding.UTF8.GetBytes($"\r\n  {NameOf(name)} : "));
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

    /// <summary>
    /// The state that the file tells, with all changes. The last of these may have been cut off when the machine went down; then it counts as never written,
    /// and the file has to be written anew.
    /// </summary>
    public static BsonDocument Read(string text, out bool isCut) {
        string written = text.TrimEnd('\0', ' ', '+', '\r', '\n');         // a change that was cut off at its very beginning, or has only its length
        isCut = written.Length < text.Length;
        string[] parts = written.Split(Change);
        BsonDocument state = ReadOne(parts[0]);
        for (int i = 1; i < parts.Length; i++) {
            BsonDocument change;
            try {
                change = ReadOne(parts[i]);
            } catch (Exception) when (i == parts.Length - 1) {        // the reader has many for this
                isCut = true;
                break;
            }
            foreach (BsonElement collection in change) {
                if (!state.Contains(collection.Name)) state[collection.Name] = new BsonDocument();
                BsonDocument records = state[collection.Name].AsBsonDocument;
                foreach (BsonElement record in collection.Value.AsBsonDocument) {
                    if (record.Value.IsBsonNull) records.Remove(record.Name);
                    else records[record.Name] = record.Value;
                }
            }
        }
        return state;
    }

    public static BsonDocument Read(string text) => Read(text, out _);

    static BsonDocument ReadOne(string text) {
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
