using System.Collections.Concurrent;
using System.Reflection;

namespace Kestrix.Property.Common;

/// <summary>One replicated field.</summary>
public sealed class PropertyDescriptor(FieldInfo field, PropertyAttribute property) {
    PropertyAccess? _access;

    public FieldInfo Field { get; } = field;

    public PropertyAttribute Property { get; } = property;

    /// <summary>Reads and writes the field without reflection. Compiled on first use.</summary>
    public PropertyAccess Access => _access ??= PropertyAccess.Of(Field);
}

/// <summary>The replicated fields of one class, its own first, then those of its bases.</summary>
public sealed class TypeProperties {
    readonly Dictionary<string, PropertyDescriptor> _byName = [];

    public List<PropertyDescriptor> PropertDiscriptors { get; } = [];

    internal void Add(PropertyDescriptor descriptor) {
        PropertDiscriptors.Add(descriptor);
        _byName.TryAdd(descriptor.Field.Name, descriptor);
    }

    public PropertyDescriptor? Find(ReadOnlySpan<char> name) => _byName.GetAlternateLookup<ReadOnlySpan<char>>().TryGetValue(name, out PropertyDescriptor? found) ? found : null;
}

public static class TypeFieldCache {
    static readonly ConcurrentDictionary<Type, TypeProperties> s_typeProperitesCache = new();

    public static TypeProperties GetTypeProperties(Type type) => s_typeProperitesCache.GetOrAdd(type, PreBuildTypeProperties);

    static TypeProperties PreBuildTypeProperties(Type type) {
        var properties = new TypeProperties();
        foreach (FieldInfo field in ReflectionUtil.GetAllInstanceFields(type)) {
            if (field.GetCustomAttribute<PropertyAttribute>() is { } attribute) properties.Add(new PropertyDescriptor(field, attribute));
        }
        return properties;
    }
}
