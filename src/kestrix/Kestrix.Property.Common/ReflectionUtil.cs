using System.Reflection;

namespace Kestrix.Property.Common;

/// <summary>The members of a class and of its bases: the most derived class first, each in the order of declaration.</summary>
public static class ReflectionUtil {
    const BindingFlags Declared = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    public static IEnumerable<FieldInfo> GetAllInstanceFields(Type? type) =>
        Chain(type).SelectMany(level => level.GetFields(Declared).OrderBy(field => field.MetadataToken));

    public static IEnumerable<MethodInfo> GetAllInstanceMethods(Type? type) =>
        Chain(type).SelectMany(level => level.GetMethods(Declared).OrderBy(method => method.MetadataToken));

    /// <summary>As one writes it in code.</summary>
    public static string NameOf(Type type) =>
        type.IsGenericType ? $"{type.Name.Split('`')[0]}<{string.Join(", ", type.GetGenericArguments().Select(NameOf))}>" : type.Name;

    static IEnumerable<Type> Chain(Type? type) {
        for (; type != null; type = type.BaseType) yield return type;
    }
}
