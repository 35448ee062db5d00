using System.Collections.Concurrent;
using System.Reflection;

namespace Kestrix.Property.Common;

/// <summary>One replicated field, or the one behind a replicated property.</summary>
public sealed class PropertyDescriptor(FieldInfo field, PropertyAttribute property, PropertyInfo? front = null) {
    PropertyAccess? access;

    public FieldInfo Field { get; } = field;

    /// <summary>What peers, stores and callbacks know it by.</summary>
    public string Name { get; } = front?.Name ?? field.Name;

    public bool IsPublic { get; } = front?.GetMethod?.IsPublic ?? field.IsPublic;

    public PropertyAttribute Property { get; } = property;

    /// <summary>Reads and writes the field without reflection. Compiled on first use.</summary>
    public PropertyAccess Access => access ??= PropertyAccess.Of(Field);
}

/// <summary>The replicated fields of one class, its own first, then those of its bases.</summary>
public sealed class TypeProperties {
    readonly Dictionary<string, PropertyDescriptor> byName = [];

    public List<PropertyDescriptor> PropertDiscriptors { get; } = [];

    internal void Add(PropertyDescriptor descriptor) {
        PropertDiscriptors.Add(descriptor);
        byName.TryAdd(descriptor.Name, descriptor);
    }

    public PropertyDescriptor? Find(ReadOnlySpan<char> name) =>
        byName.GetAlternateLookup<ReadOnlySpan<char>>().TryGetValue(name, out PropertyDescriptor? found) ? found : null;
}

public static class TypeFieldCache {
    static readonly ConcurrentDictionary<Type, TypeProperties> s_typeProperitesCache = new();

    public static TypeProperties GetTypeProperties(Type type) => s_typeProperitesCache.GetOrAdd(type, PreBuildTypeProperties);

    static TypeProperties PreBuildTypeProperties(Type type) {
        var properties = new TypeProperties();
        foreach (FieldInfo field in ReflectionUtil.GetAllInstanceFields(type)) {
            if (Describe(field) is { } property) properties.Add(property);
        }
        return properties;
    }

    /// <summary>None for a field that isn't replicated.</summary>
    internal static PropertyDescriptor? Describe(FieldInfo field) {
        if (field.GetCustomAttribute<PropertyAttribute>() is { } attribute) return new PropertyDescriptor(field, attribute);
        if (FrontOf(field) is { } front && front.GetCustomAttribute<PropertyAttribute>() is { } onProperty)
            return new PropertyDescriptor(field, onProperty, front);
        return null;
    }

    /// <summary>The property that the compiler has made the field for; it names it after the property, in angle brackets.</summary>
    static PropertyInfo? FrontOf(FieldInfo field) => field.Name[0] == '<' && field.Name.IndexOf('>') is > 1 and int end
        ? field.DeclaringType!.GetProperty(field.Name[1..end], BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly)
        : null;
}
