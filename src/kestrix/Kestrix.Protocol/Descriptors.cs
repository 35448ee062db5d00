namespace Kestrix.Protocol;

/// <summary>A schema file: what stands in it, in declaration order.</summary>
public sealed record FileDescriptor(
    string Name,
    string Package,
    IReadOnlyList<FileDescriptor> Dependencies,
    IReadOnlyList<MessageDescriptor> MessageTypes,
    IReadOnlyList<EnumDescriptor> EnumTypes,
    IReadOnlyList<ServiceDescriptor> Services,
    ReadOnlyMemory<byte> SerializedData);

public sealed class MessageDescriptor(string fullName, GeneratedMessage code) {
    public string FullName { get; } = fullName;

    public string Name => FullName[(FullName.LastIndexOf('.') + 1)..];

    public Type ClrType => code.ClrType;

    public MessageParser Parser => code.Parser;

    /// <summary>In the order of their numbers.</summary>
    public IReadOnlyList<FieldDescriptor> Fields { get; internal set; } = [];

    public IReadOnlyList<MessageDescriptor> NestedTypes { get; internal set; } = [];

    public IReadOnlyList<EnumDescriptor> EnumTypes { get; internal set; } = [];

    public FieldDescriptor? FindField(uint number) {
        foreach (FieldDescriptor field in Fields) if (field.Number == number) return field;
        return null;
    }
}

/// <summary>Numbers as in the standard descriptor record.</summary>
public enum FieldType { Int64 = 3, UInt64 = 4, Int32 = 5, Bool = 8, String = 9, Message = 11, Bytes = 12, UInt32 = 13, Enum = 14 }

public sealed record FieldDescriptor(
    string Name,
    string PropertyName,
    uint Number,
    FieldType Type,
    bool IsRequired,
    bool IsRepeated,
    string DefaultValue,
    MessageDescriptor? MessageType,
    EnumDescriptor? EnumType) {
    public uint Tag { get; } = Number * 8 + (Type is FieldType.Bytes or FieldType.String or FieldType.Message ? 2U : 0U);

    /// <summary>lowerCamelCase, as in the JSON form of a message.</summary>
    public string JsonName { get; } = Name[0] + PropertyName[1..];
}

public sealed record EnumDescriptor(string FullName, IReadOnlyDictionary<int, string> Values);

/// <summary>The index of a method on the wire is its position here plus 1.</summary>
public sealed record ServiceDescriptor(string Name, IReadOnlyList<MethodDescriptor> Methods);

public sealed record MethodDescriptor(string Name, MessageDescriptor InputType, MessageDescriptor OutputType);

/// <summary>What the generated code adds to a message's descriptor.</summary>
public sealed record GeneratedMessage(Type ClrType, MessageParser Parser, string[] PropertyNames, params GeneratedMessage[] NestedTypes);
