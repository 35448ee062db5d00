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
    // No text of a record has it: line breaks are written as \n there. StoreReader looks for it.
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
    /// Tells all records of a file, one after the other: nobody needs memory for its whole text. What a change says of a record holds from then on, and
    /// <see cref="BsonNull"/> is its end. The last change may have been cut off when the machine went down; then it counts as never written, and
    /// <paramref name="isCut"/> says that the file has to be written anew.
    /// </summary>
    public static void Read(TextReader file, Action<string, string, BsonValue> told, out bool isCut) {
        var text = new StoreReader(file);
        text.Read(told);
        isCut = text.HasRest;
        while (text.GoesOn()) {
            List<(string Collection, string Id, BsonValue Record)> change = [];
            try {
                text.Read((collection, id, record) => change.Add((collection, id, record)));
                isCut = text.HasRest;
            } catch (FormatException) when (text.IsLast()) {
                isCut = true;
                return;
            }
            foreach ((string collection, string id, BsonValue record) in change) told(collection, id, record);
        }
    }

    /// <summary>The state that a text tells, with all changes.</summary>
    public static BsonDocument Read(string text, out bool isCut) {
        BsonDocument state = [];
        Read(new StringReader(text), (collection, id, record) => {
            if (!state.Contains(collection)) state[collection] = new BsonDocument();
            if (record.IsBsonNull) state[collection].AsBsonDocument.Remove(id);
            else state[collection][id] = record;
        }, out isCut);
        return state;
    }

    public static BsonDocument Read(string text) => Read(text, out _);

    /// <summary>A name with its value.</summary>
    public static BsonElement ReadOne(string text) {
        try {
            using var reader = new Reader($"{{{text}}}");
            return BsonSerializer.Deserialize<BsonDocument>(reader).Single();
        } catch (Exception e) when (e is not OutOfMemoryException) {           // the reader has many for what it can't read
            throw new FormatException(e.Message, e);
        }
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
