using System.Reflection;

namespace Kestrix.Property.Common;

/// <summary>
/// Marks a field that the server replicates. The flags say to whom, and whether the value is stored. On a partial property it also has
/// its setter written: a server's entities, components and nested objects then tell whoever must know of each new value.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class PropertyAttribute(uint flag) : Attribute {
    static readonly HashSet<Type> s_allowTypes = [
        typeof(ulong), typeof(long), typeof(sbyte), typeof(byte), typeof(short), typeof(ushort), typeof(int), typeof(uint),
        typeof(float), typeof(double), typeof(bool), typeof(string)
    ];
    static readonly HashSet<Type> s_allowBinaryTypes = [typeof(byte[])];

    public uint Flag { get; } = flag;

    /// <summary>Whether a replicated field may have the type.</summary>
    public static bool IsValidType(Type type) =>
        IsCustomType(type) || s_allowBinaryTypes.Contains(type) || s_allowTypes.Contains(type) || type.IsEnum && Enum.GetUnderlyingType(type) != typeof(ulong);

    /// <summary>A value of its own, not a container. Says more types than <see cref="IsValidType"/> lets through.</summary>
    public static bool IsPrimitive(FieldInfo field) => field.FieldType.IsPrimitive || field.FieldType.IsEnum || IsBytes(field) || IsString(field);

    public static bool IsFloat(FieldInfo field) => field.FieldType == typeof(float);
    public static bool IsBytes(FieldInfo field) => field.FieldType == typeof(byte[]);
    public static bool IsULong(FieldInfo field) => field.FieldType == typeof(ulong);
    public static bool IsUInt(FieldInfo field) => field.FieldType == typeof(uint);
    public static bool IsInt(FieldInfo field) => field.FieldType == typeof(int);
    public static bool IsUShort(FieldInfo field) => field.FieldType == typeof(ushort);
    public static bool IsShort(FieldInfo field) => field.FieldType == typeof(short);
    public static bool IsByte(FieldInfo field) => field.FieldType == typeof(byte);
    public static bool IsSByte(FieldInfo field) => field.FieldType == typeof(sbyte);
    public static bool IsString(FieldInfo field) => field.FieldType == typeof(string);
    public static bool IsEnum(FieldInfo field) => field.FieldType.IsEnum;

    public static bool IsCustomObject(Type type) => type.IsAssignableTo(typeof(ICustomObjectClient));
    public static bool IsCustomDict(Type type) => type.IsAssignableTo(typeof(ICustomDictClient));
    public static bool IsCustomList(Type type) => type.IsAssignableTo(typeof(ICustomListClient));
    public static bool IsCustomTypeClient(Type type) => type.IsAssignableTo(typeof(ICustomTypeClient));
    public static bool IsCustomTypeServer(Type type) => type.IsAssignableTo(typeof(ICustomTypeServer));
    public static bool IsCustomType(Type type) => IsCustomTypeServer(type) || IsCustomTypeClient(type);
}

/// <summary>Marks a method that runs when one of the named properties has changed.</summary>
[AttributeUsage(AttributeTargets.Method, AllowMultiple = true)]
public sealed class PropertyCallbackAttribute(params string[] paths) : Attribute {
    /// <summary>Field names joined by dots, seen from the entity or component; "*" stands for any element of a dictionary or list.</summary>
    public string[] Paths { get; } = paths;
}
