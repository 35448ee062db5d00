/*
 * Holds the tree that the parser builds from a schema and the generator reads: a file with its
 * messages, enums and services, and below them fields and methods. The parser fills the lists
 * while it reads, but Field.Message and Field.Enum stay null until Resolve, so Tag is reliable
 * only after that. Paths, property names and tags are computed from the stored parts on each call.
 * Positions are offsets into the schema text, kept for errors found after parsing.
 */
using System;
using System.Collections.Generic;
using System.Linq;

namespace Kestrix.Generator;

/// <summary>What a .proto file declares.</summary>
sealed class SchemaFile(string name) {
    public readonly string Name = name;
    public string Package = "";
    public readonly List<string> Imports = [];
    public readonly List<Message> Messages = [];
    public readonly List<EnumType> Enums = [];
    public readonly List<Service> Services = [];

    /// <summary>"client_gate.proto" has its descriptor in ClientGateReflection.</summary>
    public string Holder => Names.UpperCamel(Name.Replace(".proto", "")) + "Reflection";
}

sealed class Message(string name, Message? outer) {
    public readonly string Name = name;
    public readonly Message? Outer = outer;
    public readonly List<Field> Fields = [];
    public readonly List<Message> Nested = [];
    public readonly List<EnumType> Enums = [];

    /// <summary>
    /// Leaves the package out; DescriptorRecord puts it in front.
    /// </summary>
    public string Path => Outer == null ? Name : Outer.Path + "." + Name;
}

sealed class EnumType(string name, Message? outer) {
    public readonly string Name = name;
    public readonly List<KeyValuePair<string, int>> Values = [];

    public string Path => outer == null ? Name : outer.Path + "." + Name;
}

sealed class Field(string label, string typeName, string name, int number, string? defaultText, int position) {
    public readonly string Label = label;
    public readonly string TypeName = typeName;
    public readonly string Name = name;
    public readonly int Number = number;
    public readonly string? Default = defaultText;
    public readonly int Position = position;

    // One of the two once the type's name is resolved, none for a type of the language itself.
    public Message? Message;
    public EnumType? Enum;

    public bool IsRepeated => Label == "repeated";
    public string Property => Names.UpperCamel(Name);
    /// <summary>
    /// "session_id" has the property SessionId and the storage _sessionId.
    /// </summary>
    public string Storage => "_" + char.ToLowerInvariant(Property[0]) + Property.Substring(1);
    /// <summary>
    /// Field number times 8 plus the wire type, 2 for length-delimited and 0 for varint: as field
    /// 3, a string gives 26 and an enum 24.
    /// </summary>
    public int Tag => Number * 8 + (Message != null || TypeName is "bytes" or "string" ? 2 : 0);
}

sealed class Service(string name) {
    public readonly string Name = name;
    public readonly List<Method> Methods = [];
}

sealed class Method(string name, string input, string output, int position) {
    public readonly string Name = name;
    public readonly string Input = input;
    public readonly string Output = output;
    public readonly int Position = position;
}

static class Names {
    /// <summary>
    /// Empty words are dropped, as indexing their first letter would fail. The rest of a word keeps
    /// its case: "client__gateID" gives ClientGateID.
    /// </summary>
    public static string UpperCamel(string name) =>
        string.Concat(name.Split('_').Where(word => word != "").Select(word => char.ToUpperInvariant(word[0]) + word.Substring(1)));
}
