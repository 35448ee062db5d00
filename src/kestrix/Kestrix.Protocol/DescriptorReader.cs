/*
 * Decodes a serialized schema file and links it with the generated classes into a FileDescriptor.
 * Read first registers the types of the dependencies, then ReadFile declares the file's own enums
 * and messages, and only then resolves the fields and service methods, which refer to types by
 * full name. The two dictionaries are shared by all these steps, so one reader serves one file.
 * The generated classes are matched by position, not by name.
 */
using System.Text;

namespace Kestrix.Protocol;

/// <summary>Builds a schema file's descriptor from its standard serialized record and the generated classes.</summary>
sealed class DescriptorReader {
    /// <summary>
    /// Keyed by full name without a leading dot. Adding a name twice throws.
    /// </summary>
    readonly Dictionary<string, MessageDescriptor> knownMessages = [];
    readonly Dictionary<string, EnumDescriptor> knownEnums = [];

    public static FileDescriptor Read(string base64, FileDescriptor[] dependencies, params GeneratedMessage[] code) {
        var reader = new DescriptorReader();
        foreach (FileDescriptor dependency in dependencies) reader.Know(dependency.MessageTypes);
        foreach (EnumDescriptor type in dependencies.SelectMany(file => file.EnumTypes)) reader.knownEnums.Add(type.FullName, type);
        return reader.ReadFile(Convert.FromBase64String(base64), dependencies, code);
    }

    /// <summary>
    /// Goes down into nested types, because fields may refer to these too. Top-level enums belong
    /// to the file and are added in Read.
    /// </summary>
    void Know(IEnumerable<MessageDescriptor> messages) {
        foreach (MessageDescriptor type in messages) {
            knownMessages.Add(type.FullName, type);
            foreach (EnumDescriptor nested in type.EnumTypes) knownEnums.Add(nested.FullName, nested);
            Know(type.NestedTypes);
        }
    }

    FileDescriptor ReadFile(byte[] data, FileDescriptor[] dependencies, GeneratedMessage[] code) {
        var file = new Record(data);
        string package = file.Text(2);
        EnumDescriptor[] enums = ReadEnums(file.Records(5), package);
        MessageDescriptor[] messages = DeclareMessages(file.Records(4), package, code);
        // Fields name types that may stand further down, so all types are declared first.
        ReadFields(file.Records(4), messages, code);
        ServiceDescriptor[] services = [
            .. file.Records(6).Select(service => new ServiceDescriptor(service.Text(1), [.. service.Records(2).Select(ReadMethod)]))
        ];
        return new FileDescriptor(file.Text(1), package, dependencies, messages, enums, services, data);
    }

    /// <summary>
    /// Also registers the enums under their full names. Two values with the same number in one enum
    /// would make ToDictionary throw.
    /// </summary>
    EnumDescriptor[] ReadEnums(IEnumerable<Record> records, string scope) {
        EnumDescriptor[] enums = [.. records.Select(record => new EnumDescriptor(
            $"{scope}.{record.Text(1)}", record.Records(2).ToDictionary(value => value.Number(2), value => value.Text(1))))];
        foreach (EnumDescriptor type in enums) knownEnums.Add(type.FullName, type);
        return enums;
    }

    /// <summary>
    /// The generated classes must stand in the order of the records, as code[i] is taken for the
    /// i-th one. Nested types get the outer full name as their scope: Inner in pkg.Outer becomes
    /// pkg.Outer.Inner.
    /// </summary>
    MessageDescriptor[] DeclareMessages(IEnumerable<Record> records, string scope, GeneratedMessage[] code) => [.. records.Select((record, i) => {
        var message = new MessageDescriptor($"{scope}.{record.Text(1)}", code[i]);
        message.EnumTypes = ReadEnums(record.Records(4), message.FullName);
        message.NestedTypes = DeclareMessages(record.Records(3), message.FullName, code[i].NestedTypes);
        knownMessages.Add(message.FullName, message);
        return message;
    })];

    /// <summary>
    /// Runs over the same records in the same order as DeclareMessages, so index i meets the
    /// message declared from that record.
    /// </summary>
    void ReadFields(IEnumerable<Record> records, IReadOnlyList<MessageDescriptor> messages, GeneratedMessage[] code) {
        foreach ((int i, Record record) in records.Index()) {
            // Property names are matched by the field's place in the record, not by its number.
            messages[i].Fields = [.. record.Records(2).Select((field, position) => ReadField(field, code[i].PropertyNames[position]))];
            ReadFields(record.Records(3), messages[i].NestedTypes, code[i].NestedTypes);
        }
    }

    FieldDescriptor ReadField(Record field, string propertyName) {
        const int required = 2, repeated = 3;
        var type = (FieldType)field.Number(5);
        // References are looked up without their leading dot: .pkg.Foo is found as pkg.Foo.
        string typeName = field.Text(6).TrimStart('.');
        return new FieldDescriptor(
            field.Text(1), propertyName, (uint)field.Number(3), type, field.Number(4) == required, field.Number(4) == repeated, field.Text(7),
            type == FieldType.Message ? knownMessages[typeName] : null,
            type == FieldType.Enum ? knownEnums[typeName] : null);
    }

    /// <summary>
    /// Needs the messages of this file and its dependencies to be known already; an unknown name
    /// throws.
    /// </summary>
    MethodDescriptor ReadMethod(Record method) =>
        new(method.Text(1), knownMessages[method.Text(2).TrimStart('.')], knownMessages[method.Text(3).TrimStart('.')]);

    /// <summary>A serialized record, its values found by field number.</summary>
    sealed class Record {
        readonly List<(uint Field, int Number, byte[] Bytes)> values = [];

        public Record(byte[] data) {
            var input = new CodedInput(data);
            while (input.ReadTag() is var tag and not 0) {
                // Wire type 0 is kept as a number, anything else is read as a block with a length
                // before it.
                if ((tag & 7) == 0) values.Add((tag >> 3, input.ReadInt32(), []));
                else values.Add((tag >> 3, 0, input.ReadBlock().ToArray()));
            }
        }

        /// <summary>
        /// The first value with that number, or 0 if there is none, because Find then gives a
        /// default tuple.
        /// </summary>
        public int Number(uint field) => values.Find(value => value.Field == field).Number;

        /// <summary>
        /// In that default tuple Bytes is null, so a missing text comes out empty.
        /// </summary>
        public string Text(uint field) => Encoding.UTF8.GetString(values.Find(value => value.Field == field).Bytes ?? []);

        /// <summary>
        /// Evaluated lazily: each enumeration parses the nested records anew, in their order of
        /// appearance.
        /// </summary>
        public IEnumerable<Record> Records(uint field) => values.Where(value => value.Field == field).Select(value => new Record(value.Bytes));
    }
}
