/*
 * Checks at run time that the property definitions of server entities, server components and
 * CustomObject types make sense. CheckServerDefinitions hands CommonRuntimeTypeChecker a test for
 * a type; that test joins the common property check with CheckPropertyFlag. CheckPropertyFlag
 * finds the CustomObject type behind a field, directly or through GetInnerConcreteType, and
 * CheckPropertyFlagRules compares the field's flags with those of the object's own properties.
 * Rule violations are logged and turn the result false, so one run reports several of them.
 */
using System.Diagnostics;
using System.Reflection;
using Kestrix.Logging;
using Kestrix.Property.Client;
using Kestrix.Property.Common;

namespace Kestrix.Property.Server;

/// <summary>The same for servers. There a container's flags also need fields inside it that have them.</summary>
public static class ServerRuntimeTypeChecker {
    /// <summary>
    /// Parent is tested for any common bit, Child for all of its bits, which matters if a flag has
    /// more than one bit.
    /// </summary>
    static readonly (string Name, uint Parent, uint Child)[] rules = [
        ("PERSISTENT", PropertyFlag.PERSISTENT, PropertyFlag.PERSISTENT),
        ("OTHER_CLIENTS", PropertyFlag.OTHER_CLIENTS, PropertyFlag.OTHER_CLIENTS),
        ("OWN_CLIENT", PropertyFlag.OWN_CLIENT, PropertyFlag.OWN_CLIENT),
        ("MIGRATABLE", PropertyFlag.MIGRATABLE, PropertyFlag.MIGRATABLE),
    ];

    public static bool IsServerEntityOrServerComponent(Type type) =>
        type.IsAssignableTo(typeof(IPropertyEntityServer)) || type.IsAssignableTo(typeof(IPropertyComponentServer));

    public static bool CheckServerDefinitions(IReadOnlyCollection<Assembly> assemblies) {
        long start = Stopwatch.GetTimestamp();
        bool sound = CommonRuntimeTypeChecker.CheckAll(assemblies, "check server definition", type => {
            // Other types count as sound, so they don't affect the result.
            if (!IsServerEntityOrServerComponent(type) && !type.IsSubclassOf(typeof(CustomObject))) return true;
            Log.Info($"found type: {type.FullName}");
            // The single & runs both checks even when the first fails, so the log shows the errors
            // of both.
            return CommonRuntimeTypeChecker.CheckPropertyType(type) & CheckPropertyFlag(type);
        });
        Log.Info($"check definition cost time: {Stopwatch.GetElapsedTime(start)}");
        return sound;
    }

    public static bool CheckPropertyFlag(Type type) {
        bool sound = true;
        foreach (PropertyDescriptor property in CommonRuntimeTypeChecker.DeclaredProperties(type)) {
            FieldInfo field = property.Field;
            Type? inner = field.FieldType;
            if (!inner.IsSubclassOf(typeof(CustomObject))) {
                // Fields with no CustomObject behind them have no children to compare and are
                // passed over.
                if (!PropertyAttribute.IsCustomTypeServer(inner) || ClientRuntimeTypeChecker.Generic(inner) is not { } collection) continue;
                inner = GetInnerConcreteType(collection);
            }
            if (inner.IsSubclassOf(typeof(CustomObject))) sound &= CheckPropertyFlagRules(field, property.Property.Flag, inner);
        }
        return sound;
    }

    public static bool CheckPropertyFlagRules(FieldInfo parentField, uint parentFlag, Type type) {
        List<PropertyDescriptor> children = TypeFieldCache.GetTypeProperties(type).PropertDiscriptors;
        bool sound = true;
        foreach ((string name, uint parent, uint child) in rules) {
            // A single child with the flag satisfies the rule; an object without properties fails
            // each rule whose flag the parent has.
            if ((parentFlag & parent) == 0 || children.Any(property => (property.Property.Flag & child) == child)) continue;
            string tagged = TypeFieldCache.Describe(parentField)?.Name ?? parentField.Name;
            Log.Error($"Type: `{parentField.DeclaringType}`, Field: `{tagged}` Is Tagged With {name}, "
                + $"but No Child Field Is Tagged With {name}, Child Type: {type.Name}");
            sound = false;
        }
        return sound;
    }

    /// <summary>What lies in a collection of collections in the end.</summary>
    public static Type GetInnerConcreteType(Type type) {
        while (true) {
            Type[] arguments = type.GetGenericArguments();
            if (arguments.Length is not (1 or 2)) throw new InvalidOperationException($"type name: {type.FullName}");
            // The last argument is the element of a list or the value of a map. For a map from int
            // to a list of some CustomObject, the first round takes the list and the second
            // returns the object.
            Type element = arguments[^1];
            if (!element.IsGenericType) {
                bool isObject = element == typeof(CustomObject) || element.IsSubclassOf(typeof(CustomObject));
                if (isObject || !PropertyAttribute.IsCustomTypeServer(element)) return element;
                // A custom type that is not generic itself is replaced by the generic type found
                // for it, and the loop goes on from there.
                element = ClientRuntimeTypeChecker.Generic(element)!;
            }
            type = element;
        }
    }
}
