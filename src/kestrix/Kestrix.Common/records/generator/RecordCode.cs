using System;
using System.Collections.Generic;
using System.Linq;
using Microsoft.CodeAnalysis;

namespace Kestrix.Generator;

/// <summary>The formatter of one record or enumeration, as text, with what the resolver needs of it.</summary>
sealed class RecordCode : IEquatable<RecordCode> {
    const string Registry = "global::MessagePack.Resolvers.ResolverRegistry.Instance";
    const string Writer = "ref global::MessagePack.MessagePackWriter writer";
    const string Reader = "ref global::MessagePack.MessagePackReader reader";
    const string Options = "global::MessagePack.MessagePackSerializerOptions options";

    public string Type = "", Formatter = "", Library = "", Hint = "", Source = "";

    /// <summary>Resolver entries of the collections among the record's fields, one a line.</summary>
    public string Collections = "";

    public bool Equals(RecordCode? other) => other != null && Source == other.Source && Collections == other.Collections;
    public override bool Equals(object? other) => Equals(other as RecordCode);
    public override int GetHashCode() => Source.GetHashCode();

    public static RecordCode OfEnum(INamedTypeSymbol type) {
        string name = Full(type);
        return Create(type, $$"""
                public void Serialize({{Writer}}, {{name}} value, {{Options}}) => writer.Write((int)value);
                public {{name}} Deserialize({{Reader}}, {{Options}}) => ({{name}})reader.ReadInt32();
                public void SerializeExt({{Writer}}, object value, {{Options}}) => writer.Write((int)({{name}})value);
                public object DeserializeExt({{Reader}}, {{Options}}) => ({{name}})reader.ReadInt32();
            """, []);
    }

    public static RecordCode OfRecord(INamedTypeSymbol type) {
        Field[] fields = FieldsOf(type);
        if (fields.Length == 0) return Create(type, Empty(type), fields);
        return Create(type, fields[0].Index >= 0 ? Array(type, fields) : Map(type, fields), fields);
    }

    static string Empty(INamedTypeSymbol type) => $$"""
            public void Serialize({{Writer}}, {{Full(type)}} value, {{Options}}) {
                if (value == null) writer.WriteNil();
                else writer.WriteMapHeader(0);
            }

            public {{Full(type)}} Deserialize({{Reader}}, {{Options}}) {
                if (reader.TryReadNil()) return null;
                reader.Skip();
                return new {{Full(type)}}();
            }

        {{ByDelegation(type)}}
        """;

    static string ByDelegation(INamedTypeSymbol type) => $$"""
            public void SerializeExt({{Writer}}, object value, {{Options}}) => Serialize(ref writer, ({{Full(type)}})value, options);
            public object DeserializeExt({{Reader}}, {{Options}}) => Deserialize(ref reader, options);
        """;

    static string Array(INamedTypeSymbol type, Field[] fields) => $$"""
            public void Serialize({{Writer}}, {{Full(type)}} value, {{Options}}) {
                {{ArrayWriter(fields, field => field.Write)}}
            }

            public {{Full(type)}} Deserialize({{Reader}}, {{Options}}) {
                {{ArrayReader(type, fields, field => field.Read)}}
            }

            public void SerializeExt({{Writer}}, object record, {{Options}}) {
                var value = ({{Full(type)}})record;
                {{ArrayWriter(fields, field => field.WriteExt)}}
            }

            public object DeserializeExt({{Reader}}, {{Options}}) {
                {{ArrayReader(type, fields, field => field.ReadExt)}}
            }
        """;

    static string ArrayWriter(Field[] fields, Func<Field, string> write) => $$"""
        if (value is null) {
                    writer.WriteNil();
                    return;
                }
                writer.WriteArrayHeader({{fields.Length}});
                {{string.Join("\n        ", fields.Select(write))}}
        """;

    static string ArrayReader(INamedTypeSymbol type, Field[] fields, Func<Field, string> read) => $$"""
        if (reader.TryReadNil()) return null;
                options.Security.DepthStep(ref reader);
                int count = reader.ReadArrayHeader();
                var value = new {{Full(type)}}();
                for (int i = 0; i < count; i++) {
                    switch (i) {
                        {{string.Join("\n                ", fields.Select(field => $"case {field.Index}: {read(field)} break;"))}}
                        default: reader.Skip(); break;
                    }
                }
                reader.Depth--;
                return value;
        """;

    static string Map(INamedTypeSymbol type, Field[] fields) => $$"""
            {{string.Join("\n    ", fields.Select(
                field => $"public static global::System.ReadOnlySpan<byte> GetSpan_{field.Name}() => [{KeyBytes(field.Key)}];"))}}

            public void Serialize({{Writer}}, {{Full(type)}} value, {{Options}}) {
                if (value is null) {
                    writer.WriteNil();
                    return;
                }
                writer.WriteMapHeader({{fields.Length}});
                {{string.Join("\n        ", fields.Select(field => $"writer.WriteRaw(GetSpan_{field.Name}()); {field.Write}"))}}
            }

            public {{Full(type)}} Deserialize({{Reader}}, {{Options}}) {
                if (reader.TryReadNil()) return null;
                options.Security.DepthStep(ref reader);
                int count = reader.ReadMapHeader();
                var value = new {{Full(type)}}();
                for (int i = 0; i < count; i++) {
                    global::System.ReadOnlySpan<byte> key = global::MessagePack.Internal.CodeGenHelpers.ReadStringSpan(ref reader);
                    switch (key.Length) {
                        {{string.Join("\n                ", fields.GroupBy(field => field.Key.Length).Select(Candidates))}}
                    }
                    reader.Skip();
                }
                reader.Depth--;
                return value;
            }

        {{ByDelegation(type)}}
        """;

    static string Candidates(IGrouping<int, Field> fields) => $"case {fields.Key}:" + string.Concat(fields.Select(field => $$"""

                            if (global::System.MemoryExtensions.SequenceEqual(key, "{{field.Key}}"u8)) { {{field.Read}} continue; }
        """)) + "\n                    break;";

    static string KeyBytes(string key) => $"0x{0xA0 + key.Length:X2}, " + string.Join(", ", key.Select(letter => $"(byte)'{letter}'"));

    static RecordCode Create(INamedTypeSymbol type, string body, Field[] fields) {
        string space = type.ContainingNamespace.ToDisplayString();
        string library = space.StartsWith("Kestrix.Client", StringComparison.Ordinal) ? "KestrixClient"
            : space.StartsWith("Kestrix.GameHost", StringComparison.Ordinal) ? "KestrixGameHost"
            : "KestrixCommon";
        string name = (type.ContainingType == null ? "" : type.ContainingType.Name + "_") + type.Name + "Formatter";
        return new RecordCode {
            Type = Full(type),
            Formatter = $"global::{library}.Formatters.{space}.{name}",
            Library = library,
            Hint = $"{space}.{name}.g.cs",
            Collections = string.Join("\n", fields.SelectMany(field => CollectionEntries(field.Type))),
            Source = $$"""
                // <auto-generated/>
                #nullable disable
                namespace {{library}}.Formatters.{{space}};

                public sealed class {{name}} : global::MessagePack.Formatters.IMessagePackFormatter<{{Full(type)}}>,
                    global::MessagePack.Formatters.IMessagePackFormatterExt {
                {{body}}
                }

                """,
        };
    }

    /// <summary>Collections that the serializer itself has no ready formatter for.</summary>
    static IEnumerable<string> CollectionEntries(ITypeSymbol type) {
        string formatter;
        ITypeSymbol[] inner;
        if (type is IArrayTypeSymbol array) {
            if (array.ElementType.SpecialType is not (SpecialType.None or SpecialType.System_Object)) yield break;
            formatter = "ArrayFormatterExt";
            inner = [array.ElementType];
        } else if (type is INamedTypeSymbol { Name: "Dictionary" or "LinkedList" or "List" } collection) {
            formatter = collection.Name + "FormatterExt";
            inner = collection.TypeArguments.ToArray();
        } else {
            yield break;
        }
        foreach (string entry in inner.SelectMany(CollectionEntries)) yield return entry;
        yield return $"[typeof({Full(type)})] = static () => new global::MessagePack.Formatters.{formatter}<{string.Join(", ", inner.Select(Full))}>(),";
    }

    static string Full(ITypeSymbol type) => type.WithNullableAnnotation(NullableAnnotation.None).ToDisplayString(SymbolDisplayFormat.FullyQualifiedFormat);

    /// <summary>The record's own fields, then those of its base; numbered ones by their number.</summary>
    static Field[] FieldsOf(INamedTypeSymbol type) {
        var fields = new List<Field>();
        for (INamedTypeSymbol? level = type; level is { SpecialType: SpecialType.None }; level = level.BaseType) {
            foreach (ISymbol member in level.GetMembers()) {
                if (member.IsStatic || member.DeclaredAccessibility != Accessibility.Public || Has(member, "IgnoreMemberAttribute")) continue;
                ITypeSymbol? kind = member is IFieldSymbol { IsConst: false } field ? field.Type : member is IPropertySymbol property ? property.Type : null;
                if (kind != null) fields.Add(new Field(member, kind));
            }
        }
        return fields.OrderBy(field => field.Index).ToArray();
    }

    static bool Has(ISymbol member, string attribute) => member.GetAttributes().Any(found => found.AttributeClass?.Name == attribute);

    sealed class Field {
        public readonly string Name, Key;
        public readonly int Index = -1;
        public readonly ITypeSymbol Type;
        readonly string _type;

        public Field(ISymbol member, ITypeSymbol type) {
            Name = Key = member.Name;
            Type = type;
            _type = Full(type);
            object? key = member.GetAttributes().FirstOrDefault(found => found.AttributeClass?.Name == "KeyAttribute")?.ConstructorArguments[0].Value;
            if (key is int index) Index = index;
            if (key is string text) Key = text;
        }

        string? Number => Type.SpecialType switch {
            SpecialType.System_Byte => "UInt8",
            SpecialType.System_UInt16 => "UInt16",
            SpecialType.System_UInt32 => "UInt32",
            SpecialType.System_UInt64 => "UInt64",
            SpecialType.System_Int32 => "Int32",
            SpecialType.System_Int64 => "Int64",
            _ => null,
        };

        bool IsPlain => Number != null || Type.SpecialType is SpecialType.System_Boolean or SpecialType.System_String || IsBytes;
        bool IsBytes => Type is IArrayTypeSymbol { ElementType.SpecialType: SpecialType.System_Byte };

        public string Write => IsPlain
            ? $"writer.Write(value.{Name});"
            : $"{Formatter}.Serialize(ref writer, value.{Name}, options);";

        public string Read => !IsPlain
            ? $"value.{Name} = {Formatter}.Deserialize(ref reader, options);"
            : IsBytes ? $"value.{Name} = global::MessagePack.MessagePackBytes.Read(ref reader);"
            : $"value.{Name} = reader.Read{PlainName}();";

        string PlainName => Type.SpecialType == SpecialType.System_Byte ? "Byte" : Number ?? Type.SpecialType.ToString().Substring("System_".Length);
        string Formatter => $"global::MessagePack.FormatterResolverExtensions.GetFormatterWithVerify<{_type}>(options.Resolver)";

        // By a type known only at run time, numbers take their full width.
        public string WriteExt => Number != null ? $"writer.Write{Number}(value.{Name});"
            : IsPlain ? Write : $"{Registry}.GetFormatterExt<{_type}>().SerializeExt(ref writer, value.{Name}, options);";

        public string ReadExt => IsPlain ? Read : $"value.{Name} = ({_type}){Registry}.GetFormatterExt<{_type}>().DeserializeExt(ref reader, options);";
    }
}
