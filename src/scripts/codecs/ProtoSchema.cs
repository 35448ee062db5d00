/*
 * Turns compiled protobuf descriptions into the tables by which messages are written and read:
 * messages and enumerations by full name, fields in order and by number. Load parses into a second
 * ProtoSchema through AddFile, AddMessage, ReadField and AddEnum, copies the result over, and then
 * has Link join fields to their types. Until a type is loaded, a field's Message or Enum stays
 * null, and users must allow for that. Default supplies the value of a field that wasn't sent.
 */
using System.Globalization;
using Kestrix.Protocol;

namespace Client.Scripts;

/// <summary>What kinds a protobuf field has, by their numbers in descriptions.</summary>
enum ProtoKind {
    /// <summary>
    /// ReadField casts the number in a description straight to this enum, so the order is fixed:
    /// counting from 1, Text is 9 and SInt64 is 18.
    /// </summary>
    Double = 1, Float, Int64, UInt64, Int32, Fixed64, Fixed32, Bool, Text, Group, Message, Bytes, UInt32, Enum, SFixed32, SFixed64, SInt32, SInt64
}

sealed class ProtoField {
    public string Name = "", TypeName = "", DefaultText = "";
    public int Number, Label;
    public ProtoKind Kind;
    /// <summary>
    /// Null just while ReadField runs, which ends by filling in the syntax's own rule. It steers
    /// writing; the decoder takes both forms.
    /// </summary>
    public bool? Packed;
    /// <summary>
    /// When true, a zero value is still written, since a receiver can tell it from a missing one.
    /// </summary>
    public bool HasPresence;
    /// <summary>Found when the field is first used: its message or enumeration may be loaded later.</summary>
    public ProtoMessage? Message;
    public ProtoEnum? Enum;

    public bool IsRepeated => Label == 3;
    /// <summary>
    /// False until Link has found the entry's message.
    /// </summary>
    public bool IsMap => Message is { IsMapEntry: true };
    public bool IsPackable => Kind is not (ProtoKind.Text or ProtoKind.Bytes or ProtoKind.Message or ProtoKind.Group);
    public int Wire => Kind switch {
        ProtoKind.Double or ProtoKind.Fixed64 or ProtoKind.SFixed64 => 1,
        ProtoKind.Float or ProtoKind.Fixed32 or ProtoKind.SFixed32 => 5,
        ProtoKind.Text or ProtoKind.Bytes or ProtoKind.Message => 2,
        ProtoKind.Group => 3,
        _ => 0
    };
}

sealed class ProtoMessage(string name, bool isProto3) {
    public string Name => name;
    public bool IsProto3 => isProto3;
    public bool IsMapEntry;
    public readonly List<ProtoField> Fields = [];
    /// <summary>
    /// Holds the same objects as Fields. If two fields share a number, the later one stands here.
    /// </summary>
    public readonly Dictionary<int, ProtoField> ByNumber = [];
}

sealed class ProtoEnum {
    public readonly Dictionary<string, int> Numbers = [];
    public readonly Dictionary<int, string> Names = [];
}

/// <summary>Messages and enumerations out of compiled descriptions ("FileDescriptorSet").</summary>
sealed class ProtoSchema {
    public readonly Dictionary<string, ProtoMessage> Messages = [];
    public readonly Dictionary<string, ProtoEnum> Enums = [];

    /// <summary>A type by its name, with or without the point before it.</summary>
    public ProtoMessage Message(string name) =>
        Messages.GetValueOrDefault(name.TrimStart('.')) ?? throw new ArgumentException($"there is no message \"{name}\"");

    /// <summary>Adds all types of a description, or none when it is damaged.</summary>
    public void Load(ReadOnlySpan<byte> descriptions) {
        // Parsed apart from the live tables, so an exception half-way leaves those as they were.
        var added = new ProtoSchema();
        var reader = new CodedInput(descriptions);
        while (reader.ReadTag(out int number, out int wire) is var tag and not 0)
            if (number == 1 && wire == 2) added.AddFile(reader.ReadBlock());
            else reader.SkipField(tag);
        foreach (var (name, message) in added.Messages) Messages[name] = message;
        foreach (var (name, values) in added.Enums) Enums[name] = values;
        // Goes over the older messages as well: a field whose type was unknown until now gets it
        // here, and one whose type has just been replaced gets the new one.
        foreach (var message in Messages.Values) foreach (var field in message.Fields) Link(field);
    }

    void Link(ProtoField field) {
        if (field.Kind is ProtoKind.Message or ProtoKind.Group) field.Message = Messages.GetValueOrDefault(field.TypeName);
        else if (field.Kind == ProtoKind.Enum) field.Enum = Enums.GetValueOrDefault(field.TypeName);
    }

    void AddFile(ReadOnlySpan<byte> file) {
        string package = "", syntax = "";
        var first = new CodedInput(file);                      // the package may stand behind the messages
        while (first.ReadTag(out int number, out int wire) is var tag and not 0)
            if (wire == 2 && number == 2) package = first.ReadString();
            else if (wire == 2 && number == 12) syntax = first.ReadString();
            else first.SkipField(tag);
        // Item in package "game" is stored as "game.Item"; without a package it stays "Item".
        string prefix = package.Length == 0 ? "" : package + ".";
        var reader = new CodedInput(file);
        while (reader.ReadTag(out int number, out int wire) is var tag and not 0)
            if (wire == 2 && number == 4) AddMessage(reader.ReadBlock(), prefix, syntax == "proto3", 0);
            else if (wire == 2 && number == 5) AddEnum(reader.ReadBlock(), prefix);
            else reader.SkipField(tag);
    }

    void AddMessage(ReadOnlySpan<byte> bytes, string prefix, bool isProto3, int level) {
        // Nested messages call this again, and a damaged description could nest until the process
        // runs out of stack, which can't be caught.
        if (level > CodecModules.MostLevels) throw new InvalidDataException("the messages lie too deep in each other");
        // The name is looked for first, since nested types need it as their prefix and it may
        // stand behind them.
        var names = new CodedInput(bytes);
        string name = prefix;
        while (names.ReadTag(out int number, out int wire) is var tag and not 0)
            if (wire == 2 && number == 1) name = prefix + names.ReadString();
            else names.SkipField(tag);
        var message = new ProtoMessage(name, isProto3);
        Messages[name] = message;
        var reader = new CodedInput(bytes);
        while (reader.ReadTag(out int number, out int wire) is var tag and not 0)
            switch (wire == 2 ? number : 0) {
                case 2:
                    var field = ReadField(reader.ReadBlock(), isProto3);
                    message.Fields.Add(field);
                    message.ByNumber[field.Number] = field;
                    break;
                case 3: AddMessage(reader.ReadBlock(), name + ".", isProto3, level + 1); break;
                case 4: AddEnum(reader.ReadBlock(), name + "."); break;
                case 7: message.IsMapEntry = Option(reader.ReadBlock(), 7) ?? false; break;
                default: reader.SkipField(tag); break;
            }
    }

    static ProtoField ReadField(ReadOnlySpan<byte> bytes, bool isProto3) {
        var field = new ProtoField { HasPresence = !isProto3 };
        var reader = new CodedInput(bytes);
        while (reader.ReadTag(out int number, out int wire) is var tag and not 0)
            switch ((number, wire)) {
                case (1, 2): field.Name = reader.ReadString(); break;
                case (3, 0): field.Number = (int)reader.ReadUInt64(); break;
                case (4, 0): field.Label = (int)reader.ReadUInt64(); break;
                case (5, 0): field.Kind = (ProtoKind)reader.ReadUInt64(); break;
                case (6, 2): field.TypeName = reader.ReadString().TrimStart('.'); break;
                case (7, 2): field.DefaultText = reader.ReadString(); break;
                case (8, 2): field.Packed = Option(reader.ReadBlock(), 2); break;
                // The index itself isn't needed, but it must be read to reach the following field.
                case (9, 0): field.HasPresence = true; reader.ReadUInt64(); break;      // one of several
                // Or-ed in, so that a false here can't undo the true set by field 9.
                case (17, 0): field.HasPresence |= reader.ReadUInt64() != 0; break;
                default: reader.SkipField(tag); break;
            }
        // Has to wait for the end of the loop, so that an explicit option wins. Without one,
        // proto3 fields are packed and others aren't.
        field.Packed ??= isProto3;
        return field;
    }

    void AddEnum(ReadOnlySpan<byte> bytes, string prefix) {
        var values = new ProtoEnum();
        var reader = new CodedInput(bytes);
        while (reader.ReadTag(out int number, out int wire) is var tag and not 0) {
            if (wire != 2 || number is not (1 or 2)) { reader.SkipField(tag); continue; }
            // Name and values may come in either order, as both lead to the same object.
            if (number == 1) { Enums[prefix + reader.ReadString()] = values; continue; }
            var value = new CodedInput(reader.ReadBlock());
            string name = "";
            int at = 0;
            while (value.ReadTag(out int part, out int partWire) is var partTag and not 0)
                if (part == 1 && partWire == 2) name = value.ReadString();
                else if (part == 2 && partWire == 0) at = (int)value.ReadUInt64();
                else value.SkipField(partTag);
            values.Numbers[name] = at;
            // Two names may share a number. With A = 1 and B = 1, both names give 1, while 1 gives
            // A, the first.
            values.Names.TryAdd(at, name);
        }
    }

    /// <summary>
    /// Null when the option is absent, which lets ReadField tell that from an explicit false. If it
    /// comes several times, the last counts.
    /// </summary>
    static bool? Option(ReadOnlySpan<byte> options, int wanted) {
        bool? found = null;
        var reader = new CodedInput(options);
        while (reader.ReadTag(out int number, out int wire) is var tag and not 0)
            if (number == wanted && wire == 0) found = reader.ReadUInt64() != 0;
            else reader.SkipField(tag);
        return found;
    }

    /// <summary>The value of a field that was not sent, as a number, text, or true and false.</summary>
    public static object Default(ProtoField field) => field.Kind switch {
        ProtoKind.Text or ProtoKind.Bytes => field.DefaultText,
        ProtoKind.Bool => field.DefaultText == "true",
        ProtoKind.Double or ProtoKind.Float => double.TryParse(field.DefaultText, CultureInfo.InvariantCulture, out double number) ? number : 0.0,
        ProtoKind.Enum => field.DefaultText.Length > 0 ? field.DefaultText : field.Enum?.Names.GetValueOrDefault(0) ?? (object)0,
        _ => long.TryParse(field.DefaultText, CultureInfo.InvariantCulture, out long whole) ? whole : 0L
    };
}
