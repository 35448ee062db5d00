/*
 * Reads the text of .records files and works out where each field lies in its record. Schema.Read
 * is called for each file and only collects enums, records and fields with their types as text.
 * Schema.Place comes once after that, resolves the types and heads, and sets positions and sizes;
 * until then these are empty. What can't be understood is thrown as a SchemaError with file and
 * line.
 */
using System;
using System.Collections.Generic;
using System.Linq;

namespace Format.Generator;

sealed class SchemaError(string file, int line, string message) : Exception(message) {
    public string File => file;
    public int Line => line;
}

sealed class EnumType(string name, string[] values) {
    public string Name => name;
    public string[] Values => values;
}

enum Kind { Number, Enum, Text, Reference, Value, Array, Map }

/// <summary>Type of a field, or of what its array or map holds.</summary>
sealed class FieldType(Kind kind, string name, int size) {
    public Kind Kind => kind;
    public string Name => name;

    /// <summary>Bytes in place; 4 for everything that is reached by a position.</summary>
    public int Size { get; set; } = size;

    /// <summary>Of a reference or a value.</summary>
    public Record? Record { get; set; }

    /// <summary>Of an array, or the values of a map.</summary>
    public FieldType? Element { get; set; }
    public FieldType? Key { get; set; }
}

sealed class Field(string name, string type, string comment, int line) {
    public string Name => name;
    public string TypeText => type;
    public string Comment => comment;
    /// <summary>
    /// Kept because an unknown type shows only in Place, long after the line was read.
    /// </summary>
    public int Line => line;
    public FieldType Type { get; set; } = null!;
    public int Position { get; set; }
}

sealed class Record(string file, int line, string name, bool isValue, bool hasJobLayout, string? head, string comment) {
    public string File => file;
    public int Line => line;
    public string Name => name;
    public string Comment => comment;

    /// <summary>Stored in place, not once for all.</summary>
    public bool IsValue => isValue;
    public bool HasJobLayout => hasJobLayout;

    /// <summary>The record whose fields this one begins with.</summary>
    public string? HeadName => head;
    public Record? Head { get; set; }
    public List<Field> OwnFields { get; } = [];
    /// <summary>
    /// Fields of the head come first, through all its own heads, and keep their positions, so this
    /// record can be read as its head.
    /// </summary>
    public IEnumerable<Field> Fields => Head == null ? OwnFields : Head.Fields.Concat(OwnFields);

    /// <summary>
    /// In bytes, a multiple of 4. 0 means not placed yet.
    /// </summary>
    public int Size { get; set; }

    /// <summary>It stands in arrays, maps or other records, which need to know how to read it.</summary>
    public bool NeedsTypeInfo { get; set; }
}

/// <summary>All records, with the place of each field.</summary>
sealed class Schema {
    /// <summary>
    /// Sizes in bytes. Everything but bool is a multiple of 4, which the placing of fields relies
    /// on.
    /// </summary>
    static readonly Dictionary<string, int> s_numbers = new() {
        ["bool"] = 1, ["int"] = 4, ["uint"] = 4, ["float"] = 4,
        ["Vector2"] = 8, ["Vector3"] = 12, ["Vector4"] = 16, ["Quaternion"] = 16, ["Colour"] = 16, ["Matrix4"] = 64
    };

    public List<EnumType> Enums { get; } = [];
    public Dictionary<string, Record> Records { get; } = [];

    public void Read(string file, string text) {
        Record? open = null;
        // Comment of the last line without words, which becomes that of the next record. A blank
        // line in between empties it.
        string above = "";
        string[] lines = text.Split('\n');
        for (int i = 0; i < lines.Length; i++) {
            string[] halves = lines[i].Split(['#'], 2);
            string comment = halves.Length > 1 ? halves[1].Trim() : "";
            string[] words = halves[0].Split([' ', '\t', '\r'], StringSplitOptions.RemoveEmptyEntries);
            if (words.Length == 0) {
                above = comment;
            } else if (words[0] == "}") {
                open = null;
            } else if (open != null) {
                if (words.Length < 2) throw new SchemaError(file, i, "A field is a type and a name");
                // The last word is the name and the rest is the type: "map string int names" is a
                // field names of type "map string int". Single spaces join the words, as TypeOf
                // splits at them.
                open.OwnFields.Add(new Field(words[words.Length - 1], string.Join(" ", words.Take(words.Length - 1)), comment, i));
            } else if (words[0] == "enum") {
                // Skips "enum", the name and "{". An enum stands on one line and opens nothing, so
                // the next line is read afresh.
                Enums.Add(new EnumType(words[1], [.. words.Skip(3).TakeWhile(word => word != "}")]));
            } else {
                bool job = words[0] == "job";
                string[] rest = [.. words.Skip(job ? 1 : 0)];
                if (rest.Length < 3 || rest[0] is not ("record" or "value") || rest[rest.Length - 1] != "{")
                    throw new SchemaError(file, i, "Expected a record, a value or an enum");
                open = new Record(file, i, rest[1], rest[0] == "value", job, rest[2] == ":" ? rest[3] : null, above);
                Records.Add(open.Name, open);
            }
        }
    }

    public void Place() {
        foreach (Record record in Records.Values) Place(record);
        // Runs when all types are known. A record counts when an array or map holds it, even by
        // reference, or when it is a value within another record; a plain reference to it is not
        // enough.
        foreach (FieldType type in Records.Values.SelectMany(record => record.Fields).Select(field => field.Type))
            if ((type.Element ?? (type.Kind == Kind.Value ? type : null))?.Record is { } record) record.NeedsTypeInfo = true;
    }

    void Place(Record record) {
        // Already placed, perhaps on behalf of a record that needed its size earlier. So the order
        // of records in the files doesn't matter.
        if (record.Size > 0) return;
        int at = 0;
        if (record.HeadName != null) {
            record.Head = Find(record.HeadName) ?? throw new SchemaError(record.File, record.Line, $"There is no record {record.HeadName}");
            Place(record.Head);
            at = record.Head.Size;
        }
        foreach (Field field in record.OwnFields) {
            field.Type = TypeOf(record, field, field.TypeText);
            // A bool takes the next free byte, larger types start at a multiple of 4: bool, bool,
            // int lie at 0, 1 and 4, which makes a size of 8.
            if (field.Type.Size > 1) at = Aligned(at);
            field.Position = at;
            at += field.Type.Size;
        }
        record.Size = Aligned(at);
    }

    FieldType TypeOf(Record owner, Field field, string text) {
        // The ending is looked at before "map", so "map string int[]" is an array of maps, and
        // "int[][]" an array of int[].
        if (text.EndsWith("[]", StringComparison.Ordinal))
            return new FieldType(Kind.Array, text, 4) { Element = TypeOf(owner, field, text.Substring(0, text.Length - 2)) };
        if (text.StartsWith("map ", StringComparison.Ordinal)) {
            string[] words = text.Split(' ');
            return new FieldType(Kind.Map, text, 4) { Key = TypeOf(owner, field, words[1]), Element = TypeOf(owner, field, words[2]) };
        }
        if (text == "string") return new FieldType(Kind.Text, text, 4);
        if (s_numbers.TryGetValue(text, out int size)) return new FieldType(Kind.Number, text, size);
        if (Enums.Any(type => type.Name == text)) return new FieldType(Kind.Enum, text, 4);
        Record record = Find(text) ?? throw new SchemaError(owner.File, field.Line, $"There is no type {text}");
        // A reference takes 4 bytes whatever it leads to, so its record need not be placed here,
        // and records may refer to each other in a circle.
        if (!record.IsValue) return new FieldType(Kind.Reference, text, 4) { Record = record };
        // A value lies in place, so its size must be known before the owner's next field gets a
        // position.
        Place(record);
        return new FieldType(Kind.Value, text, record.Size) { Record = record };
    }

    Record? Find(string name) => Records.TryGetValue(name, out Record record) ? record : null;

    /// <summary>
    /// Up to the next multiple of 4: 5 becomes 8, and 8 stays 8.
    /// </summary>
    static int Aligned(int position) => (position + 3) & ~3;
}
