using System.Collections.Concurrent;
using System.Reflection;
using Kestrix.Logging;
using Kestrix.Property.Common;

namespace Kestrix.Common;

/// <summary>One callable method.</summary>
public sealed class RpcMethodDescriptor(MethodInfo method, RpcMethodAttribute attribute) {
    RpcCaller? caller;

    public MethodInfo Method { get; } = method;

    public RpcMethodAttribute Attribute { get; } = attribute;

    public int ParameterCount { get; } = method.GetParameters().Length;

    /// <summary>What reads the arguments and calls. The first who asks compiles it.</summary>
    internal RpcCaller GetCaller() => caller ??= RpcCallers.Compile(Method);
}

/// <summary>The callable methods of one class and its bases.</summary>
public sealed class TypeRpcMethods {
    public Dictionary<string, RpcMethodDescriptor> RpcMethodDescriptorMap { get; } = [];
}

public static class TypeRpcMethodCache {
    static readonly ConcurrentDictionary<Type, TypeRpcMethods> s_typeRpcMethodsCache = new();

    public static TypeRpcMethods GetRpcMethods(Type type) => s_typeRpcMethodsCache.GetOrAdd(type, PreBuildTypeRpcMethods);

    static TypeRpcMethods PreBuildTypeRpcMethods(Type type) {
        var methods = new TypeRpcMethods();
        foreach (MethodInfo method in ReflectionUtil.GetAllInstanceMethods(type)) {
            if (method.GetCustomAttribute<RpcMethodAttribute>(false) is not { } attribute) continue;
            if (!methods.RpcMethodDescriptorMap.TryAdd(method.Name, new RpcMethodDescriptor(method, attribute))) {
                throw new RpcMethodConflictException($"Conflict Method {method.Name} is registered on {type.FullName}");
            }
        }
        Task.Run(() => CompileAhead(type, methods));
        return methods;
    }

    // Beside what goes on: several milliseconds for each would hold up whoever is called first.
    static void CompileAhead(Type type, TypeRpcMethods methods) {
        foreach ((string name, RpcMethodDescriptor method) in methods.RpcMethodDescriptorMap) {
            try {
                method.GetCaller();
            } catch (Exception e) {                     // told now; the others go on, and who calls this one gets an error
                Log.Exception(e, $"method: {name} of {type.FullName} can't be called by name");
            }
        }
    }
}
