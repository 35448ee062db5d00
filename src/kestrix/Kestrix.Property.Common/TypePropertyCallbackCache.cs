/*
 * Collects the methods that a class and its bases mark with PropertyCallbackAttribute, by the
 * paths they name. GetPropertyCallbacks scans a type on the first request and hands out the same
 * result afterwards. The scan only stores the methods; each is compiled when its Callback is first
 * read.
 */
using System.Reflection;

namespace Kestrix.Property.Common;

public sealed class PropertyCallbackDescriptor(MethodInfo method) {
    PropertyCallback? callback;

    public MethodInfo Method { get; } = method;

    /// <summary>Compiled when the property changes for the first time.</summary>
    internal PropertyCallback Callback => callback ??= PropertyCallbacks.Compile(Method);
}

/// <summary>The property callbacks of one class, by path.</summary>
public sealed class TypePropertyCallbacks {
    public Dictionary<string, PropertyCallbackDescriptor> OnMethodDescriptorMap { get; } = [];
}

public static class TypePropertyCallbackCache {
    static readonly Dictionary<Type, TypePropertyCallbacks> s_typeOnMethodsCache = [];

    public static TypePropertyCallbacks GetPropertyCallbacks(Type type) {
        // If the scan throws, nothing is stored, and the next request scans again.
        if (!s_typeOnMethodsCache.TryGetValue(type, out TypePropertyCallbacks? callbacks))
            s_typeOnMethodsCache.Add(type, callbacks = PreBuildTypePropertyCallbacks(type));
        return callbacks;
    }

    static TypePropertyCallbacks PreBuildTypePropertyCallbacks(Type type) {
        var callbacks = new TypePropertyCallbacks();
        foreach (MethodInfo method in ReflectionUtil.GetAllInstanceMethods(type)) {
            // Not inherited (false): the scan meets an override and its base method separately,
            // and an inherited attribute would bring the same path twice and throw below.
            foreach (string path in method.GetCustomAttributes<PropertyCallbackAttribute>(false).SelectMany(callback => callback.Paths)) {
                if (!callbacks.OnMethodDescriptorMap.TryAdd(path, new PropertyCallbackDescriptor(method)))
                    throw new Exception($"Duplicate properety callback path: {path} in {type.FullName}");
            }
        }
        return callbacks;
    }
}
