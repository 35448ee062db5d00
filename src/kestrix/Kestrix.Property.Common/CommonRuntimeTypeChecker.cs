using System.Reflection;
using Kestrix.Logging;

namespace Kestrix.Property.Common;

public static class CommonRuntimeTypeChecker {
    const BindingFlags Declared = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    /// <summary>Whether the class's own replicated fields have types that can be replicated. The first one that has not is logged.</summary>
    public static bool CheckPropertyType(Type type) {
        foreach (PropertyDescriptor property in DeclaredProperties(type)) {
            FieldInfo field = property.Field;
            if (field.FieldType.IsGenericParameter && type.FullName?.Contains("CustomInitDataComponent") == true) {
                Log.Info($"skip generic type in {type.FullName}");
            } else if (!PropertyAttribute.IsValidType(field.FieldType)) {
                Log.Error($"fieldtype `{field.FieldType.FullName}` is not supported, type: {type.FullName}, field: {property.Name}");
                return false;
            }
        }
        return true;
    }

    internal static IEnumerable<PropertyDescriptor> DeclaredProperties(Type type) => type.GetFields(Declared)
        .OrderBy(field => field.MetadataToken).Select(TypeFieldCache.Describe).OfType<PropertyDescriptor>();

    /// <summary>Runs the check for each class of the libraries; one that cannot be loaded whole is logged and left out.</summary>
    internal static bool CheckAll(IEnumerable<Assembly> assemblies, string what, Func<Type, bool> check) {
        bool sound = true;
        foreach (Assembly assembly in assemblies) {
            try {
                foreach (Type type in assembly.GetTypes()) sound &= check(type);
            } catch (ReflectionTypeLoadException e) {
                Log.Warn($"{what}, assembly: {assembly.FullName} msg: {e.Message} {e}");
            }
        }
        return sound;
    }
}
