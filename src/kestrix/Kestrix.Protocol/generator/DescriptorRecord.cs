/*
 * Writes a parsed schema in protobuf wire format, with the field numbers of the standard
 * descriptor messages. Each record is a byte list, and a nested one is finished first, because its
 * length has to stand in front of its bytes. Base64 starts at the file and descends through
 * messages, enums and services, while Text, Record and Number append one field each and return the
 * record for chaining. Field types come from Field.Message and Field.Enum, so SchemaParser.Resolve
 * has to run before.
 */
using System;
using System.Collections.Generic;
using System.Text;

namespace Kestrix.Generator;

/// <summary>The standard serialized descriptor of a schema file, the same bytes that the protobuf compiler embeds.</summary>
sealed class DescriptorRecord {
    readonly List<byte> bytes = [];

    public static string Base64(SchemaFile file) {
        var record = new DescriptorRecord().Text(1, file.Name).Text(2, file.Package);
        foreach (string import in file.Imports) record.Text(3, import);
        foreach (Message message in file.Messages) record.Record(4, MessageRecord(message, file.Package));
        foreach (EnumType type in file.Enums) record.Record(5, EnumRecord(type));
        foreach (Service service in file.Services) record.Record(6, ServiceRecord(service, file.Package));
        record.Record(8, new DescriptorRecord().Number(16, 0)); // cc_generic_services = false
        return Convert.ToBase64String(record.bytes.ToArray());
    }

    static DescriptorRecord MessageRecord(Message message, string package) {
        var record = new DescriptorRecord().Text(1, message.Name);
        foreach (Field field in message.Fields) record.Record(2, FieldRecord(field, package));
        foreach (Message nested in message.Nested) record.Record(3, MessageRecord(nested, package));
        foreach (EnumType type in message.Enums) record.Record(4, EnumRecord(type));
        return record;
    }

    static DescriptorRecord FieldRecord(Field field, string package) {
        int label = field.Label switch { "optional" => 1, "required" => 2, _ => 3 };
        // These are the type numbers of the standard field descriptor. The last arm means uint32,
        // the one plain type left once Resolve has refused unknown names.
        int type = field.Message != null ? 11 : field.Enum != null ? 14
            : field.TypeName switch { "int64" => 3, "uint64" => 4, "int32" => 5, "bool" => 8, "string" => 9, "bytes" => 12, _ => 13 };
        var record = new DescriptorRecord().Text(1, field.Name).Number(3, field.Number).Number(4, label).Number(5, type);
        string? path = field.Message?.Path ?? field.Enum?.Path;
        // The leading dot marks a fully qualified name: Inner within Outer in package gate becomes
        // ".gate.Outer.Inner".
        if (path != null) record.Text(6, $".{package}.{path}");
        if (field.Default != null) record.Text(7, field.Default);
        return record;
    }

    static DescriptorRecord EnumRecord(EnumType type) {
        var record = new DescriptorRecord().Text(1, type.Name);
        foreach (KeyValuePair<string, int> value in type.Values) record.Record(2, new DescriptorRecord().Text(1, value.Key).Number(2, value.Value));
        return record;
    }

    static DescriptorRecord ServiceRecord(Service service, string package) {
        var record = new DescriptorRecord().Text(1, service.Name);
        foreach (Method method in service.Methods) {
            var call = new DescriptorRecord().Text(1, method.Name).Text(2, $".{package}.{method.Input}").Text(3, $".{package}.{method.Output}");
            record.Record(2, call);
        }
        return record;
    }

    DescriptorRecord Text(int field, string text) => Block(field, Encoding.UTF8.GetBytes(text));

    DescriptorRecord Record(int field, DescriptorRecord record) => Block(field, record.bytes);

    DescriptorRecord Block(int field, ICollection<byte> bytes) {
        // The key is the field number times 8 plus wire type 2, length-delimited: field 4 gives
        // 34.
        Varint((ulong)field * 8 + 2);
        Varint((ulong)bytes.Count);
        this.bytes.AddRange(bytes);
        return this;
    }

    DescriptorRecord Number(int field, long value) {
        Varint((ulong)field * 8);
        // A negative enum value is sign-extended to 64 bits and so takes ten bytes, as protobuf
        // expects.
        Varint((ulong)value);
        return this;
    }

    void Varint(ulong value) {
        // Seven bits a byte, lowest first, the high bit set while more follow: 300 becomes AC 02.
        for (; value >= 0x80; value >>= 7) bytes.Add((byte)(value | 0x80));
        bytes.Add((byte)value);
    }
}
