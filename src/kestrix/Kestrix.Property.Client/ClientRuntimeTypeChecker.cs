/*
 * Checks by reflection that the fields of client types are declared soundly and that the paths in
 * their callback attributes lead somewhere. CheckClientDefinitions runs the type pass first and
 * the callback pass only if that one succeeds. Both give CommonRuntimeTypeChecker.CheckAll a test
 * for a single type, which answers true for types it is not concerned with. The callback test
 * walks each path from the type to its leaf and compares the method's parameters with the types
 * found there. Findings go to the log.
 */
using System.Diagnostics;
using System.Reflection;
using Kestrix.Logging;
using Kestrix.Property.Common;

namespace Kestrix.Property.Client;

/// <summary>Finds mistakes in the declarations of replicated fields and their callbacks before there is any entity.</summary>
public static class ClientRuntimeTypeChecker {
    /// <summary>Where a callback's path leads. There is a key type only when the path ends with "*".</summary>
    public sealed record PathNodeContext(Type? KeyType, Type ParentType, Type LeafType);

    public static bool IsClientEntityOrClientComponent(Type type) =>
        type.IsAssignableTo(typeof(IPropertyEntityClient)) || type.IsAssignableTo(typeof(IPropertyComponentClient));

    public static bool CheckClientDefinitions(IReadOnlyCollection<Assembly> assemblies) => CheckPropertyTypes(assemblies) && CheckPropertyCallbacks(assemblies);

    public static bool CheckPropertyTypes(IReadOnlyCollection<Assembly> assemblies) {
        long start = Stopwatch.GetTimestamp();
        bool sound = CommonRuntimeTypeChecker.CheckAll(assemblies, "check client definition", type => {
            // IsSubclassOf is false for CustomObject itself, so only classes derived from it are
            // checked.
            if (!IsClientEntityOrClientComponent(type) && !type.IsSubclassOf(typeof(CustomObject))) return true;
            Log.Info($"check property defs, type: {type.FullName}");
            return CommonRuntimeTypeChecker.CheckPropertyType(type);
        });
        Log.Info($"check definition cost time: {Stopwatch.GetElapsedTime(start)}");
        return sound;
    }

    public static bool CheckPropertyCallbacks(IReadOnlyCollection<Assembly> assemblies) {
        long start = Stopwatch.GetTimestamp();
        bool sound = CommonRuntimeTypeChecker.CheckAll(assemblies, "check client property callback",
            type => !IsClientEntityOrClientComponent(type) || CheckPropertyCallbacks(type));
        Log.Info($"check property callback cost time: {Stopwatch.GetElapsedTime(start)}");
        return sound;
    }

    internal static bool CheckPropertyCallbacks(Type type) {
        Log.Info($"check property callbacks, type: {type.FullName}");
        // Shared by all methods of the type, so one path claimed by two methods counts as a
        // duplicate, just as one repeated on a single method does.
        HashSet<string> seen = [];
        bool sound = true;
        foreach (MethodInfo method in ReflectionUtil.GetAllInstanceMethods(type)) {
            // The parameters are compared once per method, with the first path that resolves;
            // further paths are only resolved and tested for duplicates.
            bool areParametersChecked = false;
            foreach (string path in method.GetCustomAttributes<PropertyCallbackAttribute>(false).SelectMany(callback => callback.Paths)) {
                if (PathLeafType(type, path) is not { } leaf) {
                    Log.Error($"found invalid property callback path: {path}, type: {type}");
                    sound = false;
                } else if (!areParametersChecked) {
                    CheckParameters(method.GetParameters(), leaf, path, type);
                    areParametersChecked = true;
                }
                if (seen.Add(path)) continue;
                Log.Error($"found duplicate property callback path: {path}, type: {type}");
                sound = false;
            }
        }
        return sound;
    }

    /// <summary>Wrong parameters are logged and no more: some of them work all the same.</summary>
    static void CheckParameters(ParameterInfo[] parameters, PathNodeContext leaf, string path, Type type) {
        if (parameters.Length != 5) Log.Error($"found invalid property callback parameter number, should be 5, callback path: {path}, type: {type}");
        // Null for a missing position makes Expect skip it, so a method with too few parameters
        // gets the count error and no index failure.
        Type? At(int position) => position < parameters.Length ? parameters[position].ParameterType : null;
        void Expect(int position, Type expected, bool orObject, string what, string tail) {
            if (At(position) is not { } actual || actual == expected || orObject && actual == typeof(object)) return;
            Log.Error($"found invalid property callback, {what} type should be {expected}, callback path: {path}{tail}");
        }
        string inType = $", type: {type}";
        Expect(0, leaf.ParentType, true, "container", inType);
        Expect(1, typeof(PNotify), false, "op", inType);
        Expect(2, leaf.LeafType, true, "pre value", inType);
        Expect(3, leaf.LeafType, true, "now value", inType);
        // A path that ends in a name has no key type and wants a string here; one that ends in "*"
        // wants the dictionary's key type, or int for a list.
        Expect(4, leaf.KeyType ?? typeof(string), false, "parameter key", leaf.KeyType == null ? "" : inType);
    }

    public static PathNodeContext? PathLeafType(Type type, string propertyPath) => GetPathLeafType(propertyPath.Split('.'), null, type, 0);

    /// <summary>
    /// Resolves one path element per call and descends into the type it found. For "items.*", where
    /// items is a dictionary from int to Item, depth 0 yields the field's type and depth 1 yields
    /// key int and leaf Item.
    /// </summary>
    public static PathNodeContext? GetPathLeafType(string[] elems, Type? parentType, Type type, int depth) {
        PathNodeContext? node;
        if (elems[depth] != "*") {
            // The table of replicated properties is asked first, then the instance fields by name.
            FieldInfo? field = TypeFieldCache.GetTypeProperties(type).Find(elems[depth])?.Field
                ?? ReflectionUtil.GetAllInstanceFields(type).FirstOrDefault(field => field.Name == elems[depth]);
            node = field == null ? null : new PathNodeContext(null, type, field.FieldType);
        } else if (PropertyAttribute.IsCustomDict(type) && Generic(type) is { } dict) {
            // The parent is the generic base, not the class derived from it, so a callback has to
            // declare its container as that base or as object.
            node = new PathNodeContext(dict.GetGenericArguments()[0], dict, dict.GetGenericArguments()[1]);
        } else if (PropertyAttribute.IsCustomList(type) && Generic(type) is { } list) {
            node = new PathNodeContext(typeof(int), list, list.GetGenericArguments()[0]);
        } else {
            node = null;
        }
        // An element that can't be resolved ends the walk with null, which the caller reports as
        // an invalid path.
        return node == null || depth == elems.Length - 1 ? node : GetPathLeafType(elems, type, node.LeafType, depth + 1);
    }

    /// <summary>The type itself or the first of its bases that is generic.</summary>
    internal static Type? Generic(Type? type) {
        while (type is { IsGenericType: false }) type = type.BaseType;
        // Null when no base is generic; the pattern in GetPathLeafType then fails and the path
        // counts as invalid.
        return type;
    }
}
